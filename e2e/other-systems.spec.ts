import type { Page } from '@playwright/test'
import { password, startSession } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test } from './fixtures'

const heading = (page: Page, name: string) => page.getByText(name, { exact: true }).first()

test('an image viewer’s link creates one patient after the sign-in, also after a wrong password', async ({
  page,
  sandbox,
}) => {
  const made = () => [...sandbox.world.patients.values()].filter(({ card }) => card.first_name === 'Harriet')
  await page.goto('/wi/nilread?pn=Harriet^Quill&Sex=F&dob=19630209&urn=U77&studyuid=1.2&site=north')
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })
  await field('Email Address').fill('tom@zozi.example')
  await page.getByTestId('action:submit').click()
  await field('Password').fill('a typo')
  await page.getByTestId('action:submit').click()
  await expect(page.locator('.toast--error')).toBeVisible()

  sandbox.faults.rule({ name: 'create-patient', times: 1, error: 'Not today' })
  await field('Password').fill(password)
  await page.getByTestId('action:submit').click()
  // The page asks first, because the link could come from an attacker.
  await answerPrompt(page, 'No')
  await expect(page.getByText('The patient was not created.')).toBeVisible()
  expect(made()).toHaveLength(0)
  await page.getByTestId('action:retry').click()
  await answerPrompt(page, 'Yes')
  await expect(page.getByText('Not today')).toBeVisible()
  await page.getByTestId('action:retry').click()
  await expect(page).toHaveURL(/\/patients\/[\da-f-]{36}/)
  await expect(heading(page, 'NilRead')).toBeVisible()
  await page.goBack()
  await page.waitForTimeout(500)
  expect(made()).toHaveLength(1)
  expect(made()[0]!.card).toMatchObject({ last_name: 'Quill', gender: 'Female', dob: '1963-02-09' })
})

test('an image viewer’s patient is created after a single sign-on', async ({ page, sandbox }) => {
  // Switches off the random faults, because the app sends the patient while the session starts. If the
  // connection breaks at that moment, the user has to press "Try again".
  sandbox.faults.rule({ delay: 0 })
  await page.goto('/wi/nilread?pn=Harriet^Quill&urn=U78', { referer: 'https://nilread.zozi.example/' })
  await page.getByRole('textbox', { name: 'Email Address', exact: true }).fill('olivia@zozi.example')
  await page.getByTestId('action:submit').click()
  await expect(page).toHaveURL(/\/patients\/[\da-f-]{36}/)
  await expect(heading(page, 'Harriet Quill')).toBeVisible()
})

test('another system passes on its session, which is removed from the address', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('tom', '/external-login?user_uid=1')
  await expect(page.getByText('No login credentials found.')).toBeVisible()
  const token = startSession(sandbox.world, personUid('amelia'))
  await page.goto(`/external-login?token=made-up&user_uid=${personUid('amelia')}`)
  await expect(page.getByText('This link is not valid any more.')).toBeVisible()
  await page.goto(`/external-login?token=${token}&user_uid=${personUid('amelia')}`)
  await answerPrompt(page, 'Yes')
  await expect(page).toHaveURL('/messages')
  await expect(page.getByTestId('action:toggle-menu(text)')).toContainText('Amelia')
  await expect(
    page.getByText('The link has signed you in as Amelia Forde (amelia@zozi.example).'),
  ).toBeVisible()
  await page.goBack()
  expect(page.url()).not.toContain(token)
})

test('a patient is imported from the practice system, but only with consent', async ({ openAs }) => {
  const page = await openAs('amelia')
  await page.route('/libs/tpalib-2.5.0', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `
        const handlers = []
        const event = () => ({ on: (handler) => handlers.push(handler) })
        window.openPatient = (data) => { window.patient = data && { Data: data }; handlers.forEach((tell) => tell()) }
        window.TPALib = {
          isTopbarAvailable: () => true,
          Provider: class { getProviderData = async () => ({ Data: {} }) },
          Patient: class { getPatientData = async () => window.patient; notify = (count) => (window.panelCount = count) },
          TopbarEvents: class {
            OnPatientChangedEvent = event
            OnPatientDataChangedEvent = event
            OnPatientClosedEvent = event
            OnPatientConsentChangedEvent = event
          },
        }`,
    }),
  )
  await page.addInitScript('window.topbarSyncRequests = true')
  await page.goto('/patients/new')
  const tell = (data: object | null) => page.evaluate(`openPatient(${JSON.stringify(data)})`)
  await expect.poll(() => page.evaluate('window.panelCount > 0')).toBe(true)
  const button = page.getByTestId('action:import-from-pcs')
  await expect(button).toHaveCount(0)

  const Demographics = {
    Name: { FirstName: 'Harriet', Surname: 'Quill' },
    DoB: '1963-02-09',
    Gender: 'Female',
    Address: { PostCode: '2065' },
  }
  await tell({ Demographics, Consent: { PatientConsentGiven: false } })
  await expect(page.getByText('Waiting for patient data consent')).toBeVisible()
  await expect(button).toBeDisabled()
  await tell({ Demographics, Consent: { PatientConsentGiven: true } })
  await button.click()
  // The box is ticked if the practice system was connected before the form opened.
  await page.getByTestId('input:createCase').uncheck()
  await page.getByTestId('patient-create').getByTestId('action:submit').click()
  await expect(page).toHaveURL(/\/patients\/[\da-f-]{36}/)
  await expect(page.getByText('Harriet Quill').first()).toBeVisible()
  await expect(page.getByText('9 Feb 1963').or(page.getByText('Feb 09 1963')).first()).toBeVisible()
})

/** A page that answers the tab like Microsoft Teams. */
const teamsHost = (email: string, subEntityId = '') => `
  <iframe src="/ms-teams" style="width: 1300px; height: 800px"></iframe>
  <script>
    const answers = {
      initialize: ['content', 'desktop', JSON.stringify({ apiVersion: 4, supports: {} }), '2.58.0'],
      getContext: [{
        hostName: 'Teams',
        hostClientType: 'desktop',
        theme: 'dark',
        userObjectId: 'aad-${email}',
        subEntityId: ${JSON.stringify(subEntityId)},
      }],
      'authentication.getAuthToken': [true, '${email}'],
    }
    addEventListener('message', ({ data: { id, func }, source, origin }) => {
      if (answers[func]) source.postMessage({ id, args: answers[func] }, origin)
    })
  </script>`

test('the tab in Microsoft Teams signs each user in and opens the target of its link', async ({
  page,
  sandbox,
}) => {
  const group_uid = uidOf('group:ward-7b')
  const tab = page.frameLocator('iframe')
  let host = teamsHost('amelia@zozi.example', JSON.stringify({ type: 'chat-message', group_uid }))
  // The library also trusts a host with the same origin as the page.
  await page.route('/microsoft-teams', (route) => route.fulfill({ contentType: 'text/html', body: host }))
  await page.route('https://res.cdn.office.net/**', (route) => route.abort())
  // Waits from the start, because the welcome is only shown for a short time.
  await Promise.all([tab.getByText('Welcome Back Amelia!').waitFor(), page.goto('/microsoft-teams')])
  await expect.poll(() => page.frames()[1]!.url()).toContain(`/messages/${group_uid}`)
  await expect(tab.locator('html.is-ms.dark-mode')).toBeVisible()

  const sessions = () =>
    [...sandbox.world.sessions.values()].filter((one) => one.user_uid === personUid('amelia') && !one.ended)
  expect(sessions()).toHaveLength(1)
  host = teamsHost('tom@zozi.example')
  await Promise.all([tab.getByText('Welcome Back Tom!').waitFor(), page.reload()])
  await expect.poll(() => page.frames()[1]!.url()).toContain('/messages')
  expect(sessions()).toEqual([])
})
