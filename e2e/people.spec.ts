/*
 * Drives the organisation and team pages in browser pages backed by a sandbox, whose world the
 * tests also read and change directly. People get their own pages through openAs, so an action on
 * one page can be checked on another that is still open. Within a test the steps form a chain, and
 * later ones rely on the levels, lists and filters that earlier ones left behind.
 */
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, holdLonger, test } from './fixtures'

/**
 * The same key finds the organisation in the world: orgPath('southside') ends in
 * uidOf('org:southside'), which is also its key in sandbox.world.orgs.
 */
const orgPath = (name: string) => `/orgs/${uidOf(`org:${name}`)}`
const teamPath = (name: string) => `/teams/${uidOf(`team:${name}`)}`

test('an organisation is joined by request, and its only admin cannot step down before there is another', async ({
  openAs,
  sandbox,
}) => {
  const southside = `${orgPath('southside')}`
  const tom = await openAs('tom', southside)
  await tom.getByTestId('action:join-org').click()
  await expect(tom.getByTestId('action:cancel-join')).toBeVisible()

  // The admin is looked up in the world instead of being named here. The lower-cased first name
  // must therefore also be one that openAs accepts.
  const admin = sandbox.world.orgs
    .get(uidOf('org:southside'))!
    .members.find(({ level }) => level === 'ADMIN')!
  const { first_name } = sandbox.world.people.get(admin.user_uid)!
  const page = await openAs(first_name.toLowerCase(), `${southside}/people`)
  const row = (name: string) => page.locator('.member-row').filter({ hasText: name })
  // Checks order as well as presence: Tom's open request has to be the first row.
  await expect(page.locator('.member-row').first()).toContainText('Tom Aldridge')

  // Must be set before the click. With times: 1 the first acceptance is refused and the same click
  // then succeeds, which also shows that the button survives a failure.
  sandbox.faults.rule({ name: 'org-change-level', error: 'The registry is closed', times: 1 })
  await row('Tom').getByTestId('action:accept-request').click()
  await expect(page.getByText('The registry is closed')).toBeVisible()
  await row('Tom').getByTestId('action:accept-request').click()
  await expect(row('Tom').getByTestId('action:change-role:member')).toHaveAttribute('aria-pressed', 'true')
  // Tom's page is not reloaded, so the link can only appear if the new level reaches a page that
  // is already open.
  await expect(tom.getByTestId('goto:org-teams')).toBeVisible()

  // With one admin this leads to a message with OK. After Tom's promotion the same button leads to
  // a Yes confirmation instead.
  await row(first_name).getByTestId('action:change-role:member').click()
  await expect(page.getByText('Please add another Admin')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await row('Tom').getByTestId('action:change-role:admin').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  // Waits until the promotion has taken effect, since stepping down earlier could meet the refusal
  // again.
  await expect(tom.getByTestId('goto:org-settings')).toBeVisible()

  // A user who is no longer an admin has no buttons for members.
  await row(first_name).getByTestId('action:change-role:member').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(row(first_name)).toContainText('MEMBER')
  await expect(page.getByTestId('action:remove-member')).toHaveCount(0)
})

test('an invitation is sent and withdrawn, and members are found among forty', async ({ openAs }) => {
  const page = await openAs('amelia', `${orgPath('harbourside')}/people`)
  const rows = page.locator('.member-row')
  await expect(rows).toHaveCount(20)
  await page.getByTestId('action:next').first().click()
  // At 20 rows a page, three pages mean between 41 and 60 members.
  await expect(page.getByText('2 of 3').first()).toBeVisible()
  // Typed in lower case and without the accent, yet it has to match Álvarez.
  await page.getByPlaceholder('Filter Members').fill('mateo alv')
  await expect(rows).toHaveCount(1)
  await expect(rows).toContainText('Mateo Álvarez')
  // Without clearing the filter, Yuki's row would stay hidden in the steps below.
  await page.getByPlaceholder('Filter Members').fill('')

  await page.getByTestId('org-people').getByTestId('action:invite-users').click()
  const picker = page.getByTestId('user-picker')
  await picker.getByPlaceholder('Find by Name').fill('yuki')
  await picker.getByTestId(/^action:user-item\|.*Yuki/).click()
  await picker.getByTestId('action:submit').click()
  await page.getByTestId('choose:PENDING').click()
  // A locator is resolved again at each use, so this one follows the list after the switch to
  // PENDING.
  const yuki = rows.filter({ hasText: 'Yuki' })
  await yuki.getByTestId('action:uninvite').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(yuki).toHaveCount(0)
})

test('a team is deleted and restored, and a team without an admin gets one', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', `${orgPath('harbourside')}/teams`)
  const rows = page.getByTestId(/^action:team-item\|/)
  const pharmacy = page.locator('.picker-row').filter({ hasText: 'Pharmacy' })
  await pharmacy.getByTestId('action:remove-team').click()
  await page.getByTestId('input:delete-entity').fill('Pharmacy')
  // A patient must not lose the team, so a case that arrives meanwhile prevents the deletion.
  const fromOutside = [...sandbox.world.cases.values()].find(
    ({ case_type, state }) => case_type === 'GUEST_INBOUND' && state === 'OPEN',
  )!
  // Kept so that the case can be handed back. If it stayed with the pharmacy, the second press
  // would be refused like the first.
  const { team_uid } = fromOutside
  fromOutside.team_uid = uidOf('team:pharmacy')
  await page.getByTestId('action:delete').click()
  await expect(page.getByText('A guest has written to the team meanwhile')).toBeVisible()
  fromOutside.team_uid = team_uid
  await page.getByTestId('action:delete').click()
  await expect(pharmacy).toHaveCount(0)

  await page.getByTestId('choose:DELETED').click()
  // A second deleted team is needed here, because it has to slide under the pointer once Pharmacy
  // leaves the list.
  await expect(rows).toHaveCount(2)
  const restore = pharmacy.getByTestId('action:restore-team')
  // Measured before the click, as the button is gone afterwards. The 5 pixels added later keep the
  // second press inside the button instead of on its edge.
  const { x, y } = (await restore.boundingBox())!
  await restore.click()
  await expect(pharmacy).toHaveCount(0)
  // The next team moves to the same place and ignores a second press.
  await page.mouse.click(x + 5, y + 5)
  // Nothing should happen, so there is no change to wait for. Without the pause the check could
  // pass before a wrong restore reached the world.
  await page.waitForTimeout(300)
  expect(sandbox.world.teams.get(uidOf('team:sleep-lab'))!.deleted).toBe(true)

  await page.getByTestId('choose:NO_ADMIN').click()
  await page.getByTestId('action:become-admin').click()
  await expect(page.getByText('No Admin')).toHaveCount(0)
  await expect(page.getByTestId('org-teams')).toContainText('Falls Prevention')
})

test.describe('on a phone', () => {
  // hasTouch is required for touchscreen.tap, and the narrow width gives the overhang check its
  // meaning.
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('an admin opens an organisation from the list and accepts a request to join a team', async ({
    openAs,
    sandbox,
  }) => {
    const page = await openAs('amelia', '/orgs')
    await page.getByRole('link', { name: 'Harbourside' }).click()
    await page.getByTestId('action:tab:PEOPLE').click()
    await expect(page.locator('.member-row').first()).toContainText('Ada Whitfield')

    const team_uid = uidOf('team:icu-outreach')
    // Two requests are needed, so that Mei's can take the place of Hana's. They are made before
    // the page loads.
    for (const name of ['hana', 'mei'])
      await sandbox.faults.act({
        as: personUid(name),
        requests: [['team-change-level', { team_uid, level: 'PENDING_REQUEST' }]],
      })
    await page.goto(`${teamPath('icu-outreach')}/people`)
    const row = (name: string) => page.locator('.member-row').filter({ hasText: name })
    const [hana, mei] = [row('Hana Kovac'), row('Mei')]
    const { x, y } = (await hana.getByTestId('action:accept-request').boundingBox())!
    await holdLonger(page)
    await hana.getByTestId('action:accept-request').click()
    // Shows that Hana is accepted before the second tap lands.
    await expect(hana.getByTestId('action:remove-member')).toBeAttached()
    // A second press accepts no other request and opens nothing.
    await page.touchscreen.tap(x + 5, y + 5)
    await page.waitForTimeout(500)
    await expect(mei.getByTestId('action:accept-request')).toBeAttached()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    // Anything wider than the screen makes the page scroll sideways: a row of 400 pixels on a 390
    // pixel screen would give 10.
    const overhang = await page.evaluate(() => {
      const { scrollWidth, clientWidth } = document.documentElement
      return scrollWidth - clientWidth
    })
    expect(overhang).toBe(0)
  })
})
