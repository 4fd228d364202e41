import type { Page } from '@playwright/test'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, test } from './fixtures'

const harbourside = uidOf('org:harbourside')
const northside = uidOf('org:northside-imaging')
const feedOf = (org_uid: string) => `/orgs/${org_uid}/feed`
const post = (page: Page, subject: string) => page.getByRole('article', { name: subject, exact: true })

test('a post with a file is refused once, then read by a follower, edited and liked', async ({
  openAs,
  sandbox,
}) => {
  const yuki = await openAs('yuki', feedOf(northside))
  const leila = await openAs('leila', feedOf(northside))
  await expect(post(leila, 'MR 2 is up again')).toBeVisible()
  await expect(leila.getByText('Share an update')).toHaveCount(0)

  await yuki.getByText('Share an update').click()
  await yuki.getByTestId('input:subject').fill('Gas of the month')
  await yuki.getByTestId('input:content').fill('K <3.0 is phoned through.\n'.repeat(20))
  await yuki.getByLabel('Make this post public').check()
  await yuki.getByRole('button', { name: 'High' }).click()
  const chooser = yuki.waitForEvent('filechooser')
  await yuki.getByTestId('action:attach-media').click()
  await (await chooser).setFiles('sandbox/files/samples/Gas 0755.pdf')
  sandbox.faults.rule({ name: 'org-add-post', times: 1, error: 'The server is busy' })
  await yuki.getByRole('button', { name: 'Post', exact: true }).click()
  await expect(yuki.getByText('The server is busy')).toBeVisible()
  await expect(yuki.getByTestId('input:subject')).toHaveValue('Gas of the month')
  await expect(yuki.getByTestId('file-thumb')).toHaveCount(1)
  await yuki.getByRole('button', { name: 'Post', exact: true }).click()
  await expect(yuki.getByTestId('input:subject')).toBeHidden()
  await expect(yuki.getByTestId('input:subject')).toHaveValue('')

  const read = post(leila, 'Gas of the month')
  await expect(read).toContainText('HIGH')
  await expect(read.getByText('K <3.0 is phoned through.')).toBeVisible()
  const folded = (await read.boundingBox())!.height
  await read.getByRole('button', { name: 'Read More' }).click()
  await expect(read.getByRole('button', { name: 'Show Less' })).toBeVisible()
  await expect.poll(async () => (await read.boundingBox())!.height).toBeGreaterThan(folded + 100)
  await read.getByTestId('action:preview-file|Gas 0755.pdf').getByRole('button').first().click()
  await expect(leila.getByTestId('media-preview')).toContainText('Yuki')
  await leila.keyboard.press('Escape')

  // A like that arrives while the post is edited does not change the edit.
  const written = post(yuki, 'Gas of the month')
  await written.getByTestId('action:options-button').click()
  await written.getByRole('button', { name: 'Edit' }).click()
  const form = yuki.getByRole('region', { name: 'Edit Post' })
  await form.getByTestId('input:subject').fill('Gas of the week')
  await read.getByRole('button', { name: 'Like' }).click()
  await expect(written).toContainText('1 Like')
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form).toHaveCount(0)
  const edited = post(leila, 'Gas of the week')
  await expect(edited).toContainText('edited')
  await expect(edited.getByTestId('action:preview-file|Gas 0755.pdf')).toBeVisible()
  await expect(edited).toContainText('1 Like')

  await post(yuki, 'Gas of the week').getByTestId('action:options-button').click()
  await post(yuki, 'Gas of the week').getByRole('button', { name: 'Delete' }).click()
  await yuki.getByRole('button', { name: 'Yes' }).click()
  await expect(edited).toHaveCount(0)
})

test('a notification opens its post, and the feed around it loads to its end without posts of other organisations', async ({
  openAs,
  sandbox,
}) => {
  const { posts } = sandbox.world.orgs.get(harbourside)!
  const oldest = posts[0]!
  const page = await openAs('amelia', `/orgs/${harbourside}?announcement=${oldest.post_id}`)
  const shown = page.getByRole('article')
  await expect(post(page, oldest.subject!)).toBeVisible()
  await expect(shown).toHaveCount(1)
  await page.getByRole('button', { name: 'Show All Posts' }).click()
  await expect(shown).toHaveCount(5)
  await expect(post(page, oldest.subject!)).toHaveCount(0)

  sandbox.faults.rule({ name: 'org-posts', times: 1, error: 'The server is busy' })
  await page.getByTestId('action:show-more').click()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(shown).toHaveCount(posts.length)
  await expect(page.getByTestId('action:show-more')).toHaveCount(0)

  await page.getByText('Share an update').click()
  await page.getByTestId('input:subject').fill('For Harbourside only')
  await page.getByTestId('item-org|Northside Imaging').click()
  await expect(post(page, 'MR 2 is up again')).toBeVisible()
  await expect(shown).toHaveCount(2)
  await page.goBack()
  await expect(page.getByTestId('input:subject')).toHaveValue('For Harbourside only')
})

test('the editor asks before it switches to another post', async ({ openAs }) => {
  const yuki = await openAs('yuki', feedOf(northside))
  await yuki.getByText('Share an update').click()
  await expect(yuki.getByTestId('input:subject')).toBeFocused()
  await yuki.keyboard.type('Theatre 4 is closed')
  await yuki.getByTestId('input:content').fill('Until noon')
  await yuki.getByRole('button', { name: 'Post', exact: true }).click()
  await expect(yuki.getByTestId('input:subject')).toBeHidden()

  const edit = async (subject: string) => {
    await post(yuki, subject).getByTestId('action:options-button').click()
    await post(yuki, subject).getByRole('button', { name: 'Edit' }).click()
  }
  const form = yuki.getByRole('region', { name: 'Edit Post' })
  await edit('Theatre 4 is closed')
  await form.getByTestId('input:subject').fill('Theatre 4 is closed today')
  await edit('MR 2 is up again')
  await answerPrompt(yuki, 'Yes')
  await expect(form.getByTestId('input:subject')).toHaveValue('MR 2 is up again')
  await expect(post(yuki, 'Theatre 4 is closed today')).toBeVisible()
})
