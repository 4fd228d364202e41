import { effectScope, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import { useRecordForm } from './record-form'

const blank = { name: null as string | null, about: null as string | null, tags: [] as string[] }

function edit() {
  const record = reactive({ name: '', about: 'Ward 7B', tags: ['a'] })
  const form = effectScope().run(() => useRecordForm(blank, () => (record.name ? record : null)))!
  return { record, ...form }
}

async function editArrived() {
  const opened = edit()
  opened.record.name = 'ICU'
  await nextTick()
  return opened
}

test('untouched fields follow the record, touched ones stay, and all are sent', async () => {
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
  await save(async (sent) =>
    expect(sent).toEqual({ name: 'ICU Outreach', about: 'Ward 9', tags: ['a', 'b'] }),
  )
})

test.each(['before', 'after'])('the server tells of a save %s it answers', async (order) => {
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

test('what was refused stays a change until it is given up', async () => {
  const { form, isDirty, save, reset } = await editArrived()
  form.name = 'Other'
  await save(async () => undefined)
  expect([form.name, isDirty.value]).toEqual(['Other', true])
  reset()
  expect([form.name, isDirty.value]).toEqual(['ICU', false])
})
