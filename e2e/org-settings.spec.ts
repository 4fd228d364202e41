import { uidOf } from '../sandbox/uid'
import { expect, test } from './fixtures'

const org_uid = uidOf('org:harbourside')
const settings = `/orgs/${org_uid}/settings`

test('two admins change the settings of an organisation', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', settings)
  const esther = await openAs('esther', settings)
  await esther.getByTestId('input:description').fill('Written by Esther')
  await amelia.getByTestId('input:org_name').fill('Harbourside Health')
  await amelia.getByRole('button', { name: 'Save Changes' }).click()

  await expect(esther.getByTestId('input:org_name')).toHaveValue('Harbourside Health')
  sandbox.faults.rule({ name: 'org-update', times: 1, error: 'The server is busy' })
  await esther.getByRole('button', { name: 'Save Changes' }).click()
  await expect(esther.getByText('The server is busy')).toBeVisible()
  await expect(esther.getByTestId('input:description')).toHaveValue('Written by Esther')
  await esther.getByRole('button', { name: 'Save Changes' }).click()
  await expect(amelia.getByTestId('input:description')).toHaveValue('Written by Esther')
  expect(sandbox.world.orgs.get(org_uid)?.record).toMatchObject({
    org_name: 'Harbourside Health',
    description: 'Written by Esther',
  })
})

test('the provisioning token is shown, and renewed only on request', async ({ openAs, sandbox }) => {
  const org = sandbox.world.orgs.get(org_uid)!
  org.provisioningToken = 'the-working-token'
  sandbox.faults.rule({ name: 'org-get-ad-provisioning-token', times: 1, error: 'Not now' })
  const page = await openAs('amelia', `${settings}/sso`)
  const token = page.getByTestId('input:provisioning-token')
  await expect(page.getByText('Not now')).toBeVisible()
  await expect(token).toHaveValue(/^#+$/)
  await expect(page.getByTestId('action:copy-token')).toBeDisabled()

  await page.reload()
  await expect(token).toHaveValue('the-working-token')
  await expect(token).toHaveAttribute('type', 'password')
  await page.getByTestId('action:regenerate-token').click()
  await page.getByRole('button', { name: 'No', exact: true }).click()
  expect(org.provisioningToken).toBe('the-working-token')
  await page.getByTestId('action:regenerate-token').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect(page.getByText('Token Regenerated')).toBeVisible()
  await expect(token).toHaveValue(org.provisioningToken)
})

test('an organisation is created once its creator has agreed to the terms', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', '/orgs/new')
  await page.getByTestId('input:org_name').fill('Lighthouse Clinic')
  await page.getByTestId('input:description').fill('By the sea')
  await page.getByPlaceholder('Search by Location').fill('harbour')
  await page
    .getByTestId(/^choose:/)
    .first()
    .click()
  const create = page.getByRole('button', { name: 'Create Organisation' })
  await create.click()
  await expect(page.getByText('Please fix errors')).toBeVisible()
  await page.getByTestId('input:agree').check()
  const made = () =>
    [...sandbox.world.orgs.values()].filter(({ record }) => record.org_name === 'Lighthouse Clinic')
  await create.click()
  await expect(page).toHaveURL(/\/orgs\/[^/]+\/feed$/)
  await expect(page.getByText('Lighthouse Clinic').first()).toBeVisible()
  expect(made()).toHaveLength(1)
  await page.goto('/orgs/new')
  await expect(page.getByTestId('input:org_name')).toHaveValue('')
})
