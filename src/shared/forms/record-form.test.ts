import { effectScope, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import { useRecordForm } from './record-form'

const blank = { name: null as string | null, about: null as string | null, tags: [] as string[] }

const merge = {
  tags: (before: string[], mine: string[], theirs: string[]) => [
    ...mine,
    ...theirs.filter((tag) => !before.includes(tag) && !mine.includes(tag)),
  ],
}

function edit() {
  const record = reactive({ name: '', about: 'Ward 7B', tags: ['a'] })
  const read = () => (record.name ? record : null)
  const form = effectScope().run(() => useRecordForm(blank, read, undefined, merge))!
  return { record, ...form }
}

async function editArrived() {
  const opened = edit()
  opened.record.name = 'ICU'
  await nextTick()
  return opened
}

test('unchanged fields follow the record, changed ones stay, and a save distinguishes them', async () => {
  const { record, form, isDirty, save } = edit()
  expect(form).toEqual(blank)
  record.name = 'ICU'
  await nextTick()
  expect([form.about, isDirty.value]).toEqual(['Ward 7B', false])

  form.name = 'ICU Outreach'
  form.tags.push('b')
  expect(record.tags).toEqual(['a'])
  record.about = 'Ward 8'
  record.name = 'ICU 2'
  await nextTick()
  expect([form.name, isDirty.value]).toEqual(['ICU Outreach', true])

  record.about = 'Ward 9'
  await save(async (sent, changes) => {
    const touched = { name: 'ICU Outreach', tags: ['a', 'b'] }
    expect([sent, changes]).toEqual([{ ...touched, about: 'Ward 9' }, touched])
    return true
  })
})

test.each(['before', 'after'])('the record is updated %s the reply to a save', async (order) => {
  const { record, form, isDirty, save } = await editArrived()
  const push = () => Object.assign(record, { name: 'Trimmed' })
  form.name = ' Trimmed'
  await save(async () => {
    if (order === 'before') push()
    await nextTick()
    form.about = 'written meanwhile'
    return {}
  })
  record.tags.push('from elsewhere')
  await nextTick()
  if (order === 'after') {
    expect(form.name).toBe(' Trimmed')
    push()
    await nextTick()
  }
  expect(form).toEqual({ name: 'Trimmed', about: 'written meanwhile', tags: ['a', 'from elsewhere'] })
  expect(isDirty.value).toBe(true)
})

test('rejected changes stay until they are reset', async () => {
  const { form, isDirty, save, reset } = await editArrived()
  form.name = 'Other'
  await save(async () => undefined)
  expect([form.name, isDirty.value]).toEqual(['Other', true])
  reset()
  expect([form.name, isDirty.value]).toEqual(['ICU', false])
})

test('`news` gives a text that was changed elsewhere, until record and form are equal', async () => {
  const { record, form, isDirty, news } = await editArrived()
  record.about = 'Ward 8'
  await nextTick()
  expect(news('about')).toBeUndefined()
  form.about = 'Ward 9'
  expect(news('about')).toBeUndefined()
  record.about = ''
  await nextTick()
  expect([form.about, news('about')]).toEqual(['Ward 9', ''])
  record.about = 'Ward 9'
  await nextTick()
  expect([news('about'), isDirty.value]).toEqual([undefined, false])
})

test('fields that belong together count as changed together', async () => {
  const record = reactive({ isOn: true, text: 'Ring 777' })
  const { form } = effectScope().run(() =>
    useRecordForm({ isOn: false, text: '' }, () => record, undefined, {}, [['isOn', 'text']]),
  )!
  form.text = 'Ring 000'
  Object.assign(record, { isOn: false, text: '' })
  await nextTick()
  expect(form).toEqual({ isOn: true, text: 'Ring 000' })
})

test('`news` ignores changes that come from an own save whose reply was lost', async () => {
  const { record, form, news, save } = await editArrived()
  form.about = '50 mg'
  form.tags.push('50')
  await save(async () => ({ error: 'The connection was lost' }))
  Object.assign(record, { about: '50 mg', tags: ['a', '50'] })
  await nextTick()
  form.about = '10 mg'
  form.tags[1] = '10'
  expect(news('about')).toBeUndefined()
  await save(async (_, changes) => {
    expect(changes).toEqual({ about: '10 mg', tags: ['a', '10'] })
    return {}
  })
})
