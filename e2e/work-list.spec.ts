import type { Page } from '@playwright/test'
import { personUid } from '../sandbox/account/people'
import type { Sandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { expect, test, watchMove } from './fixtures'

const icu = uidOf('team:icu-outreach')
const respiratory = uidOf('team:respiratory')
const chat = (team: string) => `/teams/${team}/chat`

const rows = (page: Page) => page.getByTestId(/^work-list-row/)
const row = (page: Page, subject: string) => page.getByTestId(`work-list-row|${subject}`)
const headings = (page: Page) => page.getByTestId('work-list').locator('th')

async function choose(page: Page, filter: string) {
  await page.getByTestId('action:toggle(chevron)').click()
  await page.getByTestId(`item|${filter}`).getByTestId('action:choose').click()
}

const claim = (sandbox: Sandbox, who: string, team_uid: string, ids: number[]) =>
  sandbox.faults.act({
    as: personUid(who),
    requests: ids.map((case_id) => ['team-claim-case', { team_uid, case_id }]),
  })

/** Fills the work list of a team with four hundred open, unclaimed cases. */
function fillWorkList({ world }: Sandbox) {
  world.teams.get(respiratory)!.powerlist_enabled = true
  const cases = [...world.cases.values()].filter((one) => one.team_uid === respiratory)
  for (const one of cases)
    Object.assign(one, { state: 'OPEN', claimed_by: null, claimed_from_team: null, status_weight: 1 })
  return cases
}

test('a case that a colleague has claimed leaves the unclaimed ones, also if the update was lost', async ({
  openAs,
  sandbox,
}) => {
  const cases = fillWorkList(sandbox).sort((a, b) => b.date_created - a.date_created)
  const page = await openAs('amelia', chat(respiratory))
  await choose(page, 'Unclaimed')
  const [first, , , , , , , , far] = cases
  await expect(row(page, first!.subject!)).toContainText('Unclaimed')
  // The next row ignores presses at first, because they were meant for the one that has disappeared.
  const isNextHeld = await watchMove(page.getByTestId('work-list').locator('tbody'))
  await claim(sandbox, 'mei', respiratory, [first!.case_id])
  await expect(row(page, first!.subject!)).toHaveCount(0)
  expect(await isNextHeld()).toBe(true)

  await expect(row(page, far!.subject!)).toBeVisible()
  sandbox.faults.outage({ ms: 1500 })
  await claim(sandbox, 'mei', respiratory, [far!.case_id])
  await expect(row(page, far!.subject!)).toHaveCount(0)
})

test('scrolling to the end shows every case, although colleagues claim some meanwhile', async ({
  openAs,
  sandbox,
}) => {
  const cases = fillWorkList(sandbox)
  const page = await openAs('amelia', chat(respiratory))
  await choose(page, 'Unclaimed')
  await expect(rows(page).nth(10)).toBeVisible()

  const met = new Set<number>()
  const list = page.getByTestId('work-list').locator('..')
  const newest = cases.map(({ case_id }) => case_id).sort((a, b) => b - a)
  for (let step = 0, isAtEnd = false; !isAtEnd; step++) {
    if (step % 5 === 0) await claim(sandbox, 'mei', respiratory, newest.splice(0, 3))
    const shown = await rows(page).evaluateAll((all) => all.map((one) => Number(one.dataset.caseId)))
    for (const id of shown) met.add(id)
    await list.evaluate((box) => box.scrollBy(0, 500))
    await page.waitForTimeout(40)
    isAtEnd = await list.evaluate(
      (box) =>
        box.scrollTop + box.clientHeight > box.scrollHeight - 2 && !box.querySelector('[aria-label=Loading]'),
    )
  }
  const shown = await rows(page).evaluateAll((all) => all.map((one) => Number(one.dataset.caseId)))
  for (const id of shown) met.add(id)
  expect(cases.filter((one) => !one.claimed_by && !met.has(one.case_id))).toEqual([])
  expect(met.size).toBeGreaterThan(350)
})

test('columns are hidden, moved and sorted for each team, and stay so', async ({ openAs, sandbox }) => {
  sandbox.world.teams.get(respiratory)!.powerlist_enabled = true
  const page = await openAs('amelia', chat(icu))
  await expect(headings(page)).toHaveText(
    ['Priority', 'Case #', 'Subject', 'Status', 'Created', 'Recent', 'Creator', 'Claimer', 'Patient'].concat(
      'Labels',
      'Reset',
    ),
  )
  await headings(page).filter({ hasText: 'Creator' }).hover()
  await page.getByTestId('action:hide|Creator').click()
  await page.locator('th#status').dragTo(page.locator('th#labels'))
  const changed = ['Priority', 'Case #', 'Subject', 'Created', 'Recent', 'Claimer', 'Patient', 'Labels']
  await expect(headings(page)).toHaveText([...changed, 'Status', 'Reset'])
  await page.getByTestId('action:sort|Status').focus()
  await page.keyboard.press('Shift+ArrowLeft')
  await page.keyboard.press('Shift+ArrowLeft')
  await expect(headings(page)).toHaveText([...changed.slice(0, -2), 'Status', 'Patient', 'Labels', 'Reset'])
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Shift+ArrowRight')
  await page.getByTestId('action:sort|Created').click()
  await expect(rows(page).first()).toContainText('ICU0103')

  await page.reload()
  await expect(headings(page)).toHaveText([...changed, 'Status', 'Reset'])
  await expect(page.locator('th#created')).toHaveAttribute('aria-sort', 'ascending')
  await expect(rows(page).first()).toContainText('ICU0103')

  await page.getByTestId('item-team|Respiratory').getByRole('link').click()
  await expect(headings(page)).toHaveCount(11)
  await page.getByTestId('item-team|ICU Outreach').getByRole('link').click()
  await expect(headings(page)).toHaveCount(10)
  await page.getByTestId('action:reset-columns').click()
  await expect(headings(page)).toHaveCount(11)
})

test('a case opens beside the list, and a list that fails to load says so', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', chat(icu))
  await row(page, 'Birth centre: 1.4 L loss, lactate 3.1').click()
  await expect(page.getByTestId('team-case-thread')).toContainText('Birth centre')
  await expect(row(page, 'Birth centre: 1.4 L loss, lactate 3.1')).toHaveClass(/is-active/)
  // The team's chat is removed, because it would also accept files that are dropped on the case.
  await expect(page.getByTestId('team-thread')).toHaveCount(0)
  await page.getByTestId('action:tab(powerlist)').click()
  await expect(page.getByTestId('team-thread')).toBeVisible()

  sandbox.faults.rule({ name: 'get-case-objs', error: 'Refused' })
  await choose(page, 'Closed')
  await expect(page.getByText('Cases could not be loaded.')).toBeVisible()
  sandbox.faults.clear()
  await page.getByTestId('action:retry').click()
  await expect(page.getByText('No Cases Found')).toBeVisible()
})

test('a team writes messages, and its logs can be hidden', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', chat(respiratory))
  const mei = await openAs('mei', chat(respiratory))
  const field = mei.getByTestId('team-thread').getByRole('textbox')
  await field.fill('Bed 7 is ready for the bronchoscopy')
  await field.press('Enter')
  const thread = page.getByTestId('team-thread')
  await expect(thread).toContainText('Bed 7 is ready')

  const open = [...sandbox.world.cases.values()].find(
    (one) => one.team_uid === respiratory && one.state === 'OPEN' && !one.claimed_by,
  )!
  await claim(sandbox, 'mei', respiratory, [open.case_id])
  const log = thread.getByTestId('thread-line-log').filter({ hasText: 'claimed' })
  await expect(log).toBeVisible()
  await thread.getByTestId(/^action:toggle-hide-team-logs/).click()
  await expect(log).toHaveCount(0)
  await expect(thread).toContainText('Bed 7 is ready')

  // The newest entry is a log that the page hides.
  let isBack = false
  sandbox.onRequest = (name, _, { uid }) =>
    (isBack ||= name === 'team-message-history' && uid === personUid('amelia'))
  sandbox.faults.drop()
  await expect.poll(() => isBack).toBe(true)
  await field.fill('Moved to 11')
  await field.press('Enter')
  await expect(thread).toContainText('Moved to 11')
  await page.reload()
  await expect(thread).toContainText('Bed 7 is ready')
  await expect(log).toHaveCount(0)
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('a team is found, and its cases are in a tab', async ({ openAs }) => {
    const page = await openAs('amelia', '/teams')
    await page.getByPlaceholder('Filter Teams').fill('respi')
    await page.getByTestId('team-list-item|Respiratory').click()
    await expect(page).toHaveURL(chat(respiratory))
    await page.getByTestId('action:tab:CASES').click()
    const list = page.getByTestId('team-cases-list')
    await choose(page, 'My Cases')
    await list.getByTestId('cases-list-item|Home oxygen: resting sats 84 %').click()
    await expect(page.getByTestId('team-case-thread')).toBeVisible()
  })
})

test('a second press on a case opens no other one, although the list has moved', async ({
  openAs,
  sandbox,
}) => {
  fillWorkList(sandbox)
  const page = await openAs('amelia', chat(respiratory))
  const pressed = rows(page).nth(6)
  const id = await pressed.getAttribute('data-case-id')
  const { x, y } = (await pressed.boundingBox())!
  await page.mouse.dblclick(x + 150, y + 10, { delay: 100 })
  await page.waitForTimeout(500)
  await expect(page).toHaveURL(new RegExp(`/case/${id}$`))
})
