import type { Page } from '@playwright/test'
import { password } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { expect, test } from './fixtures'

const me = personUid('amelia')
const setting = (page: Page, name: string) => page.getByRole('switch', { name })
const digest = 'Email me when I miss important activity'

for (const kind of ['app', 'SMS'])
  test(`a second factor is set up and signed in with, by ${kind}`, async ({
    openAs,
    page: elsewhere,
    sandbox,
  }) => {
    const [page, home] = [
      await openAs('amelia', '/account/settings'),
      await openAs('amelia', '/account/settings'),
    ]
    await expect(home.getByText('Enable multi-factor authentication')).toBeVisible()
    const dialog = page.getByRole('dialog')
    await setting(page, 'Multi-factor authentication').click()
    await dialog.getByRole('button', { name: kind === 'SMS' ? 'Use SMS' : 'Use authenticator app' }).click()

    const next = dialog.getByRole('button', { name: 'Next' })
    await expect(next).toBeDisabled()
    const download = page.waitForEvent('download')
    await dialog.getByText('download', { exact: true }).click()
    expect((await download).suggestedFilename()).toBe('zozi-recovery-codes.txt')
    await next.click()

    const code = dialog.getByPlaceholder('123456')
    if (kind === 'SMS') {
      await expect(code).toBeDisabled()
      await dialog.getByTestId('input:number').fill('0491570156')
      await dialog.getByRole('button', { name: 'Send code' }).click()
    }
    let sent = 0
    sandbox.onRequest = (name) => name === 'user-activate-mfa-device' && sent++
    await code.fill('000000')
    await expect(dialog.locator('.error-msg')).toBeVisible()
    // A refused code is not sent again.
    await code.press('Enter')
    await code.fill('123456')
    await dialog.getByRole('button', { name: 'Activate' }).click()
    await expect(dialog).toHaveCount(0)
    expect(sent).toBe(2)
    await expect(page.getByText('You enabled multi-factor authentication')).toContainText(
      kind === 'SMS' ? 'SMS for a number ending with 0156.' : 'an authenticator app',
    )
    await expect(home.getByText('You enabled multi-factor authentication')).toBeVisible()

    const field = (name: string) => elsewhere.getByRole('textbox', { name, exact: true })
    await elsewhere.goto('/')
    await field('Email Address').fill('amelia@zozi.example')
    await elsewhere.getByTestId('action:submit').click()
    await field('Password').fill(password)
    await elsewhere.getByTestId('action:submit').click()
    await field('Authentication code').fill('123456')
    await expect(elsewhere).toHaveURL('/messages')

    await setting(page, 'Multi-factor authentication').click()
    await dialog.getByRole('button', { name: 'Yes' }).click()
    await dialog.getByLabel('Code').fill('123456')
    for (const one of [page, home])
      await expect(one.getByText('Enable multi-factor authentication')).toBeVisible()
  })

test('two-factor protection is not shown as missing when its state cannot be loaded', async ({
  openAs,
  sandbox,
}) => {
  sandbox.faults.rule({ name: 'user-mfa-device', times: 2, error: 'Busy' })
  const page = await openAs('ingrid', '/account/settings')
  await expect(page.getByText('The setting could not be loaded.')).toBeVisible()
  await expect(page.getByText('Enable multi-factor authentication')).toHaveCount(0)
  await expect(setting(page, 'Multi-factor authentication')).toBeChecked()
})

test('settings are the same on two devices, and a refused change is undone', async ({ openAs, sandbox }) => {
  const [ward, home] = [
    await openAs('amelia', '/account/settings'),
    await openAs('amelia', '/account/settings'),
  ]
  await setting(ward, digest).uncheck()
  await expect(setting(home, digest)).not.toBeChecked()

  await setting(ward, digest).check()
  await expect(setting(home, digest)).toBeChecked()

  sandbox.faults.rule({ name: 'update-user-settings', times: 1, error: 'Not today' })
  await setting(home, digest).click()
  await expect(home.getByText('Not today')).toBeVisible()
  await expect(setting(home, digest)).toBeChecked()
})

test('the notifications of a team are saved, and a refused change is undone', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', `/teams/${uidOf('team:respiratory')}/preferences`)
  const level = page.getByLabel('Team chat: notification level')
  await level.selectOption('DIRECT')
  await expect(page.getByText('when any activity is directed to you only')).toBeVisible()
  await page.reload()
  await expect(level).toHaveValue('DIRECT')
  sandbox.faults.rule({ name: 'update-team-user-settings', times: 1, error: 'Not today' })
  await setting(page, 'Allow Notifications').click()
  await expect(page.getByText('Not today')).toBeVisible()
  await expect(setting(page, 'Allow Notifications')).toBeChecked()
})

test('others see the status, and a refused one is reported and undone', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/messages')
  await page.getByTestId('action:toggle-menu(text)').click()
  const status = page.getByRole('combobox', { name: 'Your status' })
  await status.click()
  await page.getByTestId('action:choose:Busy').click()
  await expect.poll(() => sandbox.world.people.get(me)!.online_status).toEqual({ type: 'BUSY', text: 'Busy' })
  await status.fill('In theatre')
  await status.press('Enter')
  await expect
    .poll(() => sandbox.world.people.get(me)!.online_status)
    .toEqual({ type: 'BUSY', text: 'In theatre' })

  sandbox.faults.rule({ name: 'set-user-online-status', times: 1, error: 'Not today' })
  await status.fill('On holiday')
  await status.press('Enter')
  await expect(page.getByText('Not today')).toBeVisible()
  await expect(status).toHaveValue('In theatre')
})

test('a pause ends by itself, in the menu and in the bar', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/account/settings')
  const control = page.getByTestId('pause-notifications')
  await control.getByTestId('action:toggle-options').click()
  await control.getByTestId('action:pause:60m').click()
  await expect(page.getByText('Notifications paused until')).toHaveCount(2)
  const pause_notifications_timestamp = Date.now() + 2000
  await sandbox.faults.act({
    as: me,
    requests: [['update-user-settings', { pause_notifications_timestamp }]],
  })
  await expect(page.getByText('Notifications paused until')).toHaveCount(0)
  await expect(control).toHaveText('Pause Notifications')
})

test('feedback is sent with a file, also from a phone', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/messages')
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByTestId('action:more-menu').click()
  await page.getByTestId('action:feedback').click()
  const form = page.getByTestId('feedback-form')
  await form.getByTestId('action:submit').click()
  await expect(page.getByText('Please fix errors')).toBeVisible()

  await form.getByTestId('select:screen').selectOption('Patient Card')
  await form.getByTestId('input:description').fill('The allergy is hard to read.')
  const chooser = page.waitForEvent('filechooser')
  await form.getByTestId('action:case-attach-media').click()
  await (await chooser).setFiles('sandbox/files/samples/Gas 0755.pdf')
  let sent: unknown
  sandbox.onRequest = (name, data) => {
    if (name === 'feedback-form') sent = data
  }
  await form.getByTestId('action:submit').click()
  await expect(page.getByText('Thank you, your feedback has been sent.')).toBeVisible()
  await expect(form).toHaveCount(0)
  expect(sent).toMatchObject({
    screen: 'Patient Card',
    description: 'The allergy is hard to read.',
    media: [{ name: 'Gas 0755.pdf' }],
  })
})
