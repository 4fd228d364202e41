import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test, thread } from './fixtures'

const ward = thread('ward-7b')

test('a link opens a team, which one user asks to join and another is invited to', async ({ openAs }) => {
  const amelia = await openAs('amelia', ward)
  const mei = await openAs('mei', ward)
  const samir = await openAs('samir', ward)

  const field = amelia.locator('.at-bottom').getByRole('textbox')
  await field.fill(`${new URL(amelia.url()).origin}/teams/${uidOf('team:icu-outreach')}`)
  await field.press('Enter')
  const preview = mei.getByTestId('team-preview')
  const open = () => mei.getByTestId('thread').getByRole('link', { name: '/teams/' }).last().click()
  await open()
  await expect(preview).toContainText('ICU Outreach')
  await preview.getByTestId('action:join-team').click()
  await expect(preview).toHaveCount(0)
  await open()
  await expect(preview.getByTestId('action:cancel-join')).toBeVisible()

  await amelia.getByTestId('thread').getByRole('link', { name: '/teams/' }).last().click()
  await amelia.getByTestId('action:invite-users').click()
  const picker = amelia.getByTestId('user-picker')
  await picker.getByPlaceholder('Find by Name').fill('samir')
  await picker.getByTestId('action:user-item|Samir Haddad').click()
  await picker.getByTestId('action:submit').click()
  await expect(picker).toHaveCount(0)
  await expect(samir.getByTestId('item-team|ICU Outreach')).toBeVisible()
})

test('a user who accepts an invitation or whose request is accepted can take part at once', async ({
  openAs,
  sandbox,
}) => {
  const team = `/teams/${uidOf('team:icu-outreach')}`
  const amelia = await openAs('amelia', `${team}/people`)
  const invited = await openAs('lachlan', team)
  const asking = await openAs('benjamin', team)

  const accept = invited.getByTestId('action:accept-invite')
  sandbox.faults.rule({ name: 'team-change-level', times: 1, error: 'The server is busy' })
  await accept.click()
  await expect(invited.getByText('The server is busy')).toBeVisible()
  await accept.click()
  await expect(invited).toHaveURL(`${team}/chat`)
  await invited.getByTestId('team-thread').getByRole('textbox').fill('Hello from theatre')
  await invited.keyboard.press('Enter')

  await expect(asking.getByTestId('action:cancel-join')).toBeVisible()
  await amelia.getByTestId('action:accept-request').click()
  await asking.getByTestId('action:tab(powerlist)').click()
  await expect(asking.getByTestId('team-thread')).toContainText('Hello from theatre')

  // Colleagues can join this team without a request, and choose their notifications at once.
  const colleague = await openAs('hana', `/teams/${uidOf('team:respiratory')}`)
  await colleague.getByTestId('action:join-team').click()
  await colleague.getByRole('button', { name: 'Options' }).click()
  await colleague.getByRole('button', { name: 'My Team Preferences' }).click()
  await expect(colleague.getByLabel('Team cases: notification level')).toBeVisible()
})

test('a user who writes elsewhere stays there when a team has been created or left', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', '/teams/new')
  const goOn = async (text: string) => {
    await page.getByTestId(/^item-msg-group\|.*7B/).click()
    const field = page.locator('.at-bottom').getByRole('textbox')
    await field.pressSequentially(text, { delay: 60 })
    await expect(page).toHaveURL(ward)
    await expect(field).toHaveText(text)
    await field.press('Enter')
  }

  await page.getByTestId('input:name').fill('Night Respiratory')
  await page.getByTestId('input:description').fill('Nights only')
  await page.getByTestId('action:open-picker').click()
  await page.getByTestId(/item\|Harbourside/).click()
  sandbox.faults.rule({ name: 'team-create', times: 1, delay: 1500 })
  await page.getByRole('button', { name: 'Create Team' }).click()
  await goOn('Discharge at 3 PM, please call her daughter')
  const made = page.getByTestId('item-team|Night Respiratory')
  await expect(made).toBeVisible()

  // The draft is deleted once the team is created.
  await page.goto('/teams/new')
  await expect(page.getByTestId('input:name')).toHaveValue('')

  await page.goto(`/teams/${uidOf('team:respiratory')}/preferences`)
  await page.getByRole('button', { name: 'Leave Team' }).click()
  sandbox.faults.rule({ name: 'team-change-level', times: 1, delay: 1500 })
  await page.getByLabel('I understand').check()
  await answerPrompt(page, 'Yes')
  await goOn('Her potassium is 6.8, I am on my way')
})
