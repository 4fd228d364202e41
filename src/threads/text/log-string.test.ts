import { expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import { loadLinkDetector } from './links'
import LogString from './LogString.vue'

await loadLinkDetector()

const names: Record<string, string> = { tom: 'Tom <i>Aldridge</i>' }

const draw = (text: string, props: object = {}) =>
  mount(
    LogString,
    { text, ...props },
    {
      userObj: { user_uid: 'amelia' },
      globalModals: {},
      knownUser: (uid: string) => ({ user_uid: uid, fullName: names[uid] ?? '', first_name: names[uid] }),
      knownTeam: () => ({ name: 'ICU' }),
      knownOrg: () => ({ org_name: 'North' }),
      knownPatient: () => ({ fullName: 'Harold *F* <b>' }),
      zoziParseURI: (href: string) => ({ type: 'external', href }),
    },
  ).element.firstElementChild!

test.each([
  '2*5 mg then 3*5 mg',
  '2 * 5 mg, 3 *5 mg, 4* 5 mg',
  '500 mg*2 then 250 mg*3',
  '10 mg *2 at 8, 5 mg* 3 at noon',
  '(140-80)*70*(1.04)/90, 5%*70*(2)',
  'BP _/_, pain _/10',
  'Apixaban (*) and aspirin (*)',
  '* Bed 1: K 5.9\n* Bed 2: fine',
  'MRN AB_12_34 and 12_345_678',
  '{SpO2 88}% today, call back',
  '{referral: see letter} 50% {unknown:kind}',
  '{@all: come at 5} {icon:see notes} {team_uid: unknown}',
  '# NOF left',
  'K < 3 & Na > 150 ?a=1&region=2&copy=3 &amp;',
  'Name: ____ Date: ____',
  'Doses:\nDrug\tAM\tPM\nAmoxicillin\t500\t250\n\nThanks',
  '---',
])('%s reaches the eye as it was written', (text) => {
  const stored = text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  expect(draw(stored).textContent).toBe(text)
})

test.each([
  ['*stat* and **now**', '<strong>stat</strong> and <strong>now</strong>'],
  ['give *5 mg* 3 times', 'give <strong>5 mg</strong> 3 times'],
  ['*give _10 mg_*', '<strong>give <em>10 mg</em></strong>'],
  ['~~10~~ 5 `2*5*3` 4', '<s class="strike">10</s> 5 <code class="code-highlight">2*5*3</code> 4'],
  ['#12 *a b* #13', '#12 *a b* #13'],
])('%s is formatted', (text, markup) => {
  expect(draw(` ${text}`).innerHTML).toContain(markup)
})

test('lines with tabs are a table, also with names in it and with text struck across cells', () => {
  const table = draw('\tAM\tPM\n~~Amoxicillin\t500\t250~~\n{@user_uid:tom}\t5\t10').querySelector(
    '.tabbed > span',
  )!
  expect([...table.children].map(({ children }) => [...children].map(({ innerHTML }) => innerHTML))).toEqual([
    ['', 'AM', 'PM'],
    ['Amoxicillin', '500', '250'].map((dose) => `<s class="strike">${dose}</s>`),
    [expect.stringContaining('Tom'), '5', '10'],
  ])
})

test('only web addresses are linked, with all their characters', () => {
  const link = draw('See https://ward.test/a_b_c?t=1:2,3&x="y, *now*').querySelector('a')!
  expect(link.getAttribute('href')).toMatch(/^https:\/\/ward\.test\/a_b_c\?t=1:2,3&x=/)
  expect(link.target).toBe('_blank')
  expect(draw('javascript:alert(1) ftp://ward.test').querySelector('a')).toBeNull()
  expect(draw('https://ward.test', { dontLink: true }).querySelector('a')).toBeNull()
})

test('names are never read as markup', () => {
  expect(draw('{@user_uid:tom:Old Name} hello').textContent).toBe('@Tom <i>Aldridge</i> hello')
  expect(draw('for {patient_uid:harold}').textContent).toBe('for Harold *F* <b>')
  // In the address of an image, a name would be sent to another server.
  expect(draw('<b>x</b><img src="https://x.test/{patient_uid:harold}">').querySelector('img')).toBeNull()
})

test.each(['{@user_uid:tom}', '{user_uid:tom}', '{patient_uid:harold}', '{team_uid:icu}', '{org_uid:north}'])(
  'the name of %s does not move the dose after it',
  (token) => {
    for (const dontLink of [true, false])
      expect(draw(`${token} 5 mg`, { dontLink }).querySelector('bdi')!.textContent).not.toBe('')
  },
)

test('markup of a message has no event handlers and triggers no actions', () => {
  const text = '<b data-join-call="x" data-tt-option="delete" onclick="x()">Join</b><img src=x onerror="x()">'
  const { innerHTML } = draw(text)
  expect(innerHTML).toContain('<b>Join</b>')
  expect(innerHTML).not.toMatch(/data-|onclick|onerror/)
})

test.each([
  ['all of it', [0, 0, 2, 3], 'Give ~~500 mg~~ 25'],
  ['a part of it', [1, 0, 1, 3], '~~500~~'],
  ['what follows', [1, 6, 2, 7], ' 250 mg'],
])('struck text is copied with its marks: %s', (_, [from, start, to, end], copied) => {
  const text = draw('Give ~~500 mg~~ 250 mg').querySelector('span')!
  const parts = [...text.childNodes].map((node) => node.firstChild ?? node)
  getSelection()!.setBaseAndExtent(parts[from!]!, start!, parts[to!]!, end!)
  const setData = vi.fn()
  const event = Object.assign(new Event('copy', { bubbles: true }), { clipboardData: { setData } })
  text.dispatchEvent(event)
  expect(setData.mock.calls[0]?.[1] ?? `${getSelection()}`).toBe(copied)
  expect(text.textContent).toBe('Give 500 mg 250 mg')
})
