import type { Page } from '@playwright/test'
import { password } from '../sandbox/account/accounts'
import { personUid } from '../sandbox/account/people'
import { uidOf } from '../sandbox/uid'
import { answerPrompt, expect, rootOf, test, thread } from './fixtures'

const ward = uidOf('group:ward-7b')

const items = (page: Page) => page.getByTestId('thread').locator('.msg-item')
/** Finds a message by its own text, not by the text that it quotes. */
const item = (page: Page, text: string) =>
  items(page).filter({ has: page.locator('.msg-text', { hasText: text }) })
const field = (page: Page) => page.locator('.at-bottom').getByRole('textbox')
const editor = (page: Page) => page.locator('.thread-tool-edit').getByRole('textbox')
const replyBar = (page: Page) => page.locator('.thread-tool-reply-bar')
const resend = (page: Page, text: string) => item(page, text).getByTestId('action:resend')

async function send(page: Page, text: string) {
  await field(page).pressSequentially(text)
  await field(page).press('Enter')
  await expect(field(page)).toHaveText('')
}

async function use(page: Page, text: string, tool: 'Reply' | 'Edit' | 'History' | 'Delete') {
  // Retries, because the tools disappear when a thread that is still loading moves away from the pointer.
  await expect(async () => {
    await item(page, text).hover()
    await item(page, text).getByTitle(tool, { exact: true }).click({ timeout: 5000 })
  }).toPass()
}

const open = async (page: Page, path: string) =>
  (await rootOf(page)).evaluate((root, path) => root.$router.push(path), path)

test('a press on a patient opens no other one when a message arrives at the same moment', async ({
  openAs,
  sandbox,
}) => {
  const leila = uidOf('group:leila')
  const say = (message: string) =>
    sandbox.faults.act({
      as: personUid('leila'),
      requests: [['send-chat-message', { group_uid: leila, message, key: Date.now() }]],
    })
  const patient_uid = ['agnes-ashgrove', 'percival-okonjo'].map((name) => uidOf(`patient:${name}`))
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: [['send-share-patient', { group_uid: leila, patient_uid }]],
  })
  const page = await openAs('amelia', thread('leila'))
  await page.setViewportSize({ width: 1440, height: 600 })
  const seen = page.getByTestId('action:view|Agnes Ashgrove')
  await expect(seen).toBeVisible()
  await say('Which bed?')
  await expect(item(page, 'Which bed?')).toBeInViewport()
  const press = await seen.evaluateHandle((patient) => {
    const { x, y } = patient.getBoundingClientRect()
    const at = { clientX: x + 20, clientY: y + 10, detail: 1, bubbles: true }
    const isPressed = async () => {
      while (patient.getBoundingClientRect().y === y) await new Promise(requestAnimationFrame)
      document.elementFromPoint(at.clientX, at.clientY)!.dispatchEvent(new MouseEvent('click', at))
    }
    return { isPressed: isPressed() }
  })
  await say('And what is the potassium?')
  await press.evaluate(({ isPressed }) => isPressed)
  await seen.click()
  await expect(page).toHaveURL(`/patients/${patient_uid[0]}`)
  await page.goBack()
  await expect(page).toHaveURL(thread('leila'))
})

test('two people write, reply, mention, edit and delete, and a third sees the same', async ({ openAs }) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const tom = await openAs('tom', thread('ward-7b'))
  const priya = await openAs('priya', thread('ward-7b'))
  const everybody = [amelia, tom, priya]

  const dose = 'Bed 4: 2*5 mg then 3*5 mg, SpO2 <88 & rising'
  await send(amelia, dose)
  for (const page of everybody) await expect(item(page, dose)).toHaveCount(1)
  // The message shows the pictures of the users who have read it.
  await expect(item(amelia, dose).locator('.read-by .avatar-thumbnail')).toHaveCount(2)

  await use(tom, dose, 'Reply')
  await expect(replyBar(tom)).toContainText('Replying to Amelia')
  await field(tom).pressSequentially('Given, @ame')
  await expect(tom.getByTestId('action:mention|Amelia Forde')).toBeVisible()
  await field(tom).press('Enter')
  // A press on the mention puts the cursor behind it.
  await field(tom).locator('.mention').click()
  await tom.keyboard.type('please sign')
  await tom.keyboard.press('Enter')
  await expect(replyBar(tom)).toHaveCount(0)
  const answer = item(amelia, 'please sign')
  await expect(answer.locator('.thread-line-reply-quote')).toContainText(dose)
  await expect(answer).toContainText('Given, @Amelia Forde please sign')

  await use(amelia, dose, 'Edit')
  await editor(amelia).press('End')
  await editor(amelia).pressSequentially(', stop at 92')
  await editor(amelia).press('Enter')
  for (const page of everybody)
    await expect(item(page, `${dose}, stop at 92`).last()).toContainText('(edited)')
  await use(priya, `${dose}, stop at 92`, 'History')
  await expect(priya.getByTestId('thread-tool-history')).toContainText(dose)

  await use(tom, 'please sign', 'Delete')
  await answerPrompt(tom, 'Delete')
  for (const page of everybody) await expect(item(page, 'please sign')).toHaveCount(0)
  await expect(items(amelia).last()).toContainText('(deleted)')

  await amelia.getByTestId('action:thumbsup').click()
  for (const page of everybody) await expect(items(page).last().locator('svg')).toBeVisible()
})

test('a text that is written while an edit is being saved becomes a new message', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await send(page, 'Give 5 mg')
  await use(page, 'Give 5 mg', 'Edit')
  await editor(page).pressSequentially(' slowly')
  sandbox.faults.rule({ name: 'edit-chat-message', times: 1, delay: 2000 })
  await page.keyboard.press('Enter')
  await page.keyboard.type('Stop heparin', { delay: 30 })
  await page.keyboard.press('Enter')
  await expect(item(page, 'Stop heparin')).toHaveCount(1)
  await expect(item(page, 'Give 5 mg slowly')).toContainText('(edited)')

  // If an editor is open, the arrow key moves the focus there.
  await use(page, 'Give 5 mg slowly', 'Edit')
  await send(page, 'Bed 6: 50 mg')
  await page.keyboard.press('ArrowUp')
  await expect(editor(page)).toHaveText('Give 5 mg slowly')
  await expect(editor(page)).toBeFocused()
})

test('a table keeps its columns and crossed-out doses, also when it is copied into another chat', async ({
  openAs,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const doses = 'Drug\tMorning\tNight\nAmoxicillin clavulanate\t\t875 mg\n~~Warfarin\t5 mg\t2 mg~~'
  await field(page).evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, doses)
  await field(page).press('Enter')

  const expectColumns = async () => {
    const table = item(page, 'Amoxicillin').last().locator('.msg-text')
    const left = (text: string) =>
      table
        .getByText(text, { exact: true })
        .evaluate((cell) => cell.closest('span')!.getBoundingClientRect().x)
    // Retries, because the stored message replaces the one that is being sent.
    await expect(async () => expect(await left('875 mg')).toBe(await left('Night'))).toPass()
    await expect(table.locator('s')).toHaveText(['Warfarin', '5 mg', '2 mg'])
    return table
  }
  const table = await expectColumns()
  await table.evaluate((element) => getSelection()!.selectAllChildren(element))
  await page.keyboard.press('Control+C')
  await open(page, thread('night-handover'))
  await field(page).click()
  await page.keyboard.press('Control+V')
  await field(page).press('Enter')
  await expectColumns()
})

test('a failed message is sent again as the same reply, although the user now replies to another message', async ({
  openAs,
  sandbox,
}) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const tom = await openAs('tom', thread('ward-7b'))
  await use(amelia, 'Bed 9 is ready to go home', 'Reply')
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, error: 'Refused' })
  await send(amelia, 'Taxi at 3')
  await expect(amelia.getByText('Message failed to send, please try again')).toBeVisible()
  await expect(replyBar(amelia)).toContainText('Replying to Tom')

  await use(amelia, 'chest physio done', 'Reply')
  await resend(amelia, 'Taxi at 3').click()
  await expect(item(tom, 'Taxi at 3').locator('.thread-line-reply-quote')).toContainText('Bed 9 is ready')
  await expect(resend(amelia, 'Taxi at 3')).toHaveCount(0)
  await expect(replyBar(amelia)).toContainText('Replying to Mei')

  // A message that the user has started meanwhile does not become a reply.
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, delay: 3000, error: 'Refused' })
  await send(amelia, 'Ring his son')
  await amelia.keyboard.type('Bed 3 needs a drain')
  await expect(resend(amelia, 'Ring his son')).toBeVisible()
  await expect(replyBar(amelia)).toHaveCount(0)
})

test('a message stays in the conversation in which it was written, and each conversation keeps its draft', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, delay: 3000, error: 'Refused' })
  await use(page, 'Bed 9 is ready to go home', 'Reply')
  await send(page, 'For the ward only')
  const draft = 'see ?a=1&section=2 &amp; <b>  two'
  await page.keyboard.insertText(draft)

  await open(page, thread('leila'))
  await expect(item(page, 'Potassium back at 5.9')).toBeVisible()
  await expect(field(page)).toHaveText('')
  await expect(page.getByText('Message failed to send, please try again')).toBeVisible()
  await expect(replyBar(page)).toHaveCount(0)
  await expect(item(page, 'For the ward only')).toHaveCount(0)

  await open(page, thread('ward-7b'))
  await expect(resend(page, 'For the ward only')).toBeVisible()
  await expect(field(page)).toHaveText(draft, { useInnerText: true })
  await page.reload()
  await expect(field(page)).toHaveText(draft, { useInnerText: true })
  await field(page).press('Enter')
  await expect(item(page, draft)).toBeVisible()
  await page.reload()
  await expect(item(page, draft)).toBeVisible()
  await expect(field(page)).toHaveText('')
})

test('a draft is still a reply when the user returns to the conversation', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await use(page, 'Bed 9 is ready to go home', 'Reply')
  await field(page).pressSequentially('Yes please')
  await open(page, thread('leila'))
  await expect(item(page, 'Potassium back at 5.9')).toBeVisible()
  await expect(replyBar(page)).toHaveCount(0)
  await page.goBack()
  await expect(replyBar(page)).toContainText('Replying to Tom')
  // The reply is also kept if it is sent before the thread has loaded.
  sandbox.faults.rule({ name: 'chat-history', times: 1, delay: 2000 })
  await page.reload()
  await expect(page.getByTestId('chat-input')).not.toHaveClass(/isOffline/)
  await field(page).press('Enter')
  await expect(replyBar(page)).toHaveCount(0)
  await expect(item(page, 'Yes please').locator('.thread-line-reply-quote')).toContainText('Bed 9 is ready')
  await page.reload()
  await expect(item(page, 'Yes please')).toBeVisible()
  await expect(replyBar(page)).toHaveCount(0)
})

test('no message is lost or sent twice while the connection is down', async ({ openAs, sandbox }) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  await expect(items(amelia).last()).toBeVisible()
  // The server receives the message, but the connection is cut before it answers.
  sandbox.onRequest = (name) => {
    if (name === 'send-chat-message') sandbox.faults.outage({ ms: 60_000 })
  }
  await send(amelia, 'Said in the lift')
  await expect(amelia.getByText('You are currently offline')).toBeVisible()
  await amelia.keyboard.type('Not if the pulse ')
  await amelia.keyboard.press('Enter')
  const message = { group_uid: ward, message: 'Said meanwhile', key: 1 }
  await sandbox.faults.act({ as: personUid('tom'), requests: [['send-chat-message', message]] })
  sandbox.onRequest = undefined
  sandbox.faults.clear()

  await expect(item(amelia, 'Said meanwhile')).toHaveCount(1)
  await expect(item(amelia, 'Said in the lift')).toHaveCount(1)
  await expect(item(amelia, 'Said in the lift').getByLabel('Sending')).toHaveCount(0)
  await expect(resend(amelia, 'Said in the lift')).toHaveCount(0)
  await amelia.keyboard.type('is below 50')
  await amelia.keyboard.press('Enter')
  await expect(items(amelia).last()).toContainText('Not if the pulse is below 50')
})

test('editing or discarding a message changes no other one, and nothing that was written in another tab', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const said = () => sandbox.world.messages.get(ward)!.map(({ body }) => body.message)
  await send(page, 'Bed 44: 50 mg at 8')
  await expect(item(page, 'Bed 44').getByLabel('Sending')).toHaveCount(0)
  const other = await page.context().newPage()
  await other.goto(thread('ward-7b'))
  await use(page, 'Bed 44', 'Edit')
  await editor(page).press('End')
  await editor(page).pressSequentially(' and 12')
  await use(other, 'Bed 44', 'Edit')
  await editor(other).fill('Bed 44: 5 mg at 8')
  await editor(other).press('Enter')
  // The change takes a moment to reach the other tab.
  await expect(page.getByTestId('message-list-item|Ward 7B Respiratory')).toContainText('Bed 44: 5 mg at 8')
  await editor(page).press('Enter')
  await expect(page.getByText('The message was changed meanwhile')).toContainText('Bed 44: 5 mg at 8')
  expect(said()).toContain('Bed 44: 5 mg at 8')
  await editor(page).fill('Bed 44: 5 mg at 8 and 12')
  await editor(page).press('Enter')
  await expect.poll(said).toContain('Bed 44: 5 mg at 8 and 12')

  // While the newest message is being sent, the arrow key does not edit an older one.
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, delay: 3000, error: 'Refused' })
  await send(page, 'Bed 55: 50 mg')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.type('Potassium 6.8, please repeat')
  await expect(field(page)).toHaveText('Potassium 6.8, please repeat')
  await field(page).blur()
  await field(other).fill('ok')
  await field(other).press('Enter')
  await expect(item(page, 'ok').last()).toBeVisible()
  await expect(field(page)).toHaveText('Potassium 6.8, please repeat')

  // The arrow key skips a failed message and edits the newest sent one.
  await field(page).press('Enter')
  await expect(item(page, 'Potassium 6.8')).toHaveAttribute('data-tt-msg-id', /^\d{1,9}$/)
  await field(page).press('ArrowUp')
  await expect(editor(page)).toHaveText('Potassium 6.8, please repeat')
  await editor(page).press('Escape')

  // The server has received the message, but the page does not know.
  sandbox.onRequest = (name) => {
    if (name === 'send-chat-message') sandbox.faults.outage({ ms: 60_000 })
  }
  await resend(page, 'Bed 55').click()
  await item(page, 'Bed 55').getByTestId('action:discard').click()
  await answerPrompt(page, 'Discard')
  sandbox.onRequest = undefined
  sandbox.faults.clear()
  await expect(page.getByText('The message had been sent')).toBeVisible()
  await expect(item(page, 'Bed 55')).toHaveCount(1)
  await expect(resend(page, 'Bed 55')).toHaveCount(0)
})

test('a patient card in a message shows changes that were made while the connection was down', async ({
  openAs,
  sandbox,
}) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const card = amelia.getByTestId('thread').locator('.msg-item', { hasText: 'Harold' }).last()
  await expect(card).toContainText('COPD')
  sandbox.faults.outage({ ms: 60_000 })
  const update = {
    patient_uid: uidOf('patient:harold-finchley'),
    patientObj: { clinical_info: 'Penicillin: anaphylaxis in 2019' },
  }
  await sandbox.faults.act({ as: personUid('amelia'), requests: [['update-patient', update]] })
  sandbox.faults.clear()
  await expect(card).toContainText('anaphylaxis in 2019')
})

test('loading older messages moves neither the view nor an open edit', async ({ openAs, sandbox }) => {
  const texts = Array.from({ length: 70 }, (_, index) => `Round ${index}.`)
  await sandbox.faults.act({
    as: personUid('amelia'),
    requests: texts.map((message, key) => ['send-chat-message', { group_uid: ward, message, key }]),
  })
  const page = await openAs('amelia', thread('ward-7b'))
  await page.getByTestId('action:load-more(before)').scrollIntoViewIfNeeded()
  await use(page, 'Round 25.', 'Edit')
  await editor(page).pressSequentially(' Give 5')
  const before = await editor(page).boundingBox()
  await page.getByTestId('action:load-more(before)').click()
  await expect(item(page, 'Round 0.')).toBeAttached()
  await page.keyboard.type(' mg')
  await expect(editor(page)).toHaveText('Round 25. Give 5 mg')
  expect(await editor(page).boundingBox()).toEqual(before)
})

test('new messages do not move an open edit, also in browsers without scroll anchoring', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia')
  await page.addInitScript(() => {
    CSS.supports = () => false
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('* { overflow-anchor: none !important }')
    document.adoptedStyleSheets = [sheet]
  })
  await page.goto(thread('ward-7b'))
  await send(page, 'Give 5 mg')
  await use(page, 'Give 5 mg', 'Edit')
  await editor(page).pressSequentially(' at 8')
  const before = await editor(page).boundingBox()
  const texts = Array.from({ length: 40 }, (_, index) => `Round ${index}.`)
  await sandbox.faults.act({
    as: personUid('tom'),
    requests: texts.map((message, key) => ['send-chat-message', { group_uid: ward, message, key }]),
  })
  await expect(item(page, 'Round 39.')).toBeAttached()
  expect(await editor(page).boundingBox()).toEqual(before)
})

test('a link opens an old message, and another link leads back to the newest', async ({
  openAs,
  sandbox,
}) => {
  const { msg_id } = sandbox.world.messages.get(ward)![1]!
  const page = await openAs('amelia', `${thread('ward-7b')}#${msg_id}`)
  const newest = item(page, 'chest physio done')
  await expect(item(page, 'Short one nurse until 11')).toHaveClass(/msg-highlight/)
  await expect(newest).toHaveCount(0)
  await open(page, `${thread('ward-7b')}#force-scroll-to-bottom`)
  await expect(newest).toBeInViewport()
  await expect(page).toHaveURL(thread('ward-7b'))

  await open(page, `${thread('ward-7b')}#${msg_id}`)
  await expect(item(page, 'Short one nurse until 11')).toBeInViewport()
  await send(page, 'Where was I')
  await expect(item(page, 'Where was I')).toBeInViewport()
  await expect(newest).toBeVisible()

  await page.goto(`${thread('leila')}#force-scroll-to-bottom`)
  await expect(page).toHaveURL(thread('leila'))
})

test('pasted text arrives unchanged', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', thread('hana'))
  const texts = [
    '\n lead',
    'a\n\n\nb',
    'a  b\tc   ',
    'x\u00a0y <b>&lt;&section=&amp;',
    '  two\n   indented',
    '- a\n- b\n\n\tc',
  ]
  for (const text of texts) {
    await field(page).evaluate((element, text) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      clipboardData.setData('text/html', '<b>bold</b>')
      const how = { clipboardData, bubbles: true, cancelable: true }
      element.dispatchEvent(new ClipboardEvent('paste', how))
    }, text)
    await send(page, '|')
  }
  const sent = () => sandbox.world.messages.get(uidOf('group:hana'))!.slice(-texts.length)
  await expect
    .poll(() => sent().map(({ body }) => body.message!.replaceAll('&lt;', '<').replaceAll('&gt;', '>')))
    .toEqual(texts.map((text) => `${text.replaceAll('&lt;', '<')}|`))
})

test('deleting a mention keeps the line breaks', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await field(page).pressSequentially('Give 5 mg')
  await field(page).press('Shift+Enter')
  await field(page).pressSequentially('@tom')
  await field(page).press('Tab')
  await expect(field(page)).toContainText('Tom Aldridge')
  await field(page).press('Backspace')
  await field(page).pressSequentially('10 mg at night')
  await expect(field(page)).toHaveText('Give 5 mg\n10 mg at night', { useInnerText: true })
})

test('an invitation is answered on a phone', async ({ openAs, sandbox }) => {
  const page = await openAs('amelia', thread('ada'))
  await page.setViewportSize({ width: 390, height: 844 })
  const card = page.getByTestId('message-approval')
  await expect(card).toContainText('You have been invited to chat with')
  await expect(field(page)).toHaveCount(0)
  sandbox.faults.rule({ name: 'group-approve', times: 1, error: 'Not today' })
  await card.getByTestId('action:accept').click()
  await expect(page.getByText('Not today')).toBeVisible()
  await card.getByTestId('action:accept').click()
  await expect(card).toHaveCount(0)
  await field(page).fill('Of course')
  await page.getByTestId('action:send').click()
  await expect(item(page, 'Of course')).toBeInViewport()
  await page.getByTestId('back-header').getByTestId('action:back').click()
  await expect(page).toHaveURL('/messages')
})

test('no message can imitate a part of the app, in the thread or in the list', async ({
  openAs,
  sandbox,
}) => {
  const group_uid = uidOf('group:ward-7b')
  const trap =
    '<div class="modal-outer" style="position:fixed;inset:0;z-index:99999;background:#fff" id="login" onclick="alert(1)">' +
    '<form action="https://evil.test"><input type="password" name="password"></form>' +
    '<img src="https://evil.test/seen.png"><a href="https://evil.test" target="_blank" onclick="alert(1)">Sign in again</a></div>'
  const page = await openAs('amelia', thread('ward-7b'))
  await sandbox.faults.act({
    as: personUid('tom'),
    requests: [['send-chat-message', { group_uid, message: trap, key: Date.now() }]],
  })
  const said = page.getByText('Sign in again')
  await expect(said).toHaveCount(2)
  for (const one of await said.all())
    expect(
      await one.evaluate((element) => {
        const text = element.closest('.log-string')!
        return text.querySelectorAll('form, input, img, [style], [id], [onclick], .modal-outer').length
      }),
    ).toBe(0)
})

test('a user who reads older messages is told of new ones, which stay unread', async ({
  openAs,
  sandbox,
}) => {
  const { msg_id } = sandbox.world.messages.get(ward)![1]!
  const amelia = await openAs('amelia', `${thread('ward-7b')}#${msg_id}`)
  const tom = await openAs('tom', thread('ward-7b'))
  await expect(item(amelia, 'Short one nurse until 11')).toBeInViewport()
  const stop = 'STOP the heparin in bed 5'
  await send(tom, stop)

  const toast = amelia.locator('.toast', { hasText: stop }).first()
  const readBy = item(tom, stop).locator('.read-by .avatar-thumbnail')
  await expect(toast).toBeVisible()
  await expect(item(amelia, stop)).toHaveCount(0)
  await expect(readBy).toHaveCount(0)
  await amelia.getByTestId('action:new-messages').click()
  await expect(item(amelia, stop)).toBeInViewport()
  await expect(readBy).toHaveCount(1)
  await expect(amelia.getByTestId('action:new-messages')).toHaveCount(0)

  // The row of the open conversation also scrolls to the newest message.
  await open(amelia, `${thread('ward-7b')}#${msg_id}`)
  await expect(item(amelia, stop)).not.toBeInViewport()
  await amelia.getByTestId('messages-list').getByTestId('message-list-item|Ward 7B Respiratory').click()
  await expect(item(amelia, stop)).toBeInViewport()

  // While the user looks at the files of a conversation, new messages stay unread.
  await open(amelia, `${thread('ward-7b')}/files`)
  await send(tom, 'Now really')
  await expect(amelia.locator('.toast', { hasText: 'Now really' }).first()).toBeVisible()
  await expect(item(tom, 'Now really').locator('.read-by .avatar-thumbnail')).toHaveCount(0)
})

test('a failed message is shown on every screen, and is kept after a reload and a sign-out', async ({
  openAs,
  sandbox,
}) => {
  const amelia = await openAs('amelia', thread('ward-7b'))
  const row = amelia.getByTestId('message-list-item|Ward 7B Respiratory')
  const mark = row.getByLabel('A message was not sent')
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, delay: 1500, error: 'Refused' })
  await send(amelia, 'Hold the warfarin')
  await open(amelia, thread('leila'))
  const toast = amelia.locator('.toast', { hasText: 'Message failed to send' })
  await expect(toast).toContainText('Ward 7B Respiratory')
  await expect(mark).toBeVisible()
  await amelia.getByText('Settings & Profile').click()
  await amelia.getByTestId('action:logout').click()
  await expect(amelia.getByTestId('unsent')).toBeVisible()
  await amelia.keyboard.press('Escape')

  // A message that the server received before it ended the session is not offered again.
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, lose: 'reply' })
  await send(amelia, 'Potassium at 6')
  await expect(amelia.getByText('Potassium at 6')).not.toHaveCount(0)
  sandbox.faults.drop({ code: 1000, reason: 'LOGOUT' })
  await expect(amelia.getByRole('textbox', { name: 'Email Address' })).toBeVisible()
  await (
    await rootOf(amelia)
  ).evaluate((root, password) => root.loginUser({ email: 'amelia@zozi.example', password }), password)
  await expect(mark).toBeVisible()
  await expect(amelia.getByLabel('A message was not sent')).toHaveCount(1)
  const tom = await openAs('tom', thread('ward-7b'))
  await row.click()
  await resend(amelia, 'Hold the warfarin').click()
  await expect(item(tom, 'Hold the warfarin')).toHaveCount(1)
  await expect(mark).toHaveCount(0)
  await amelia.reload()
  await expect(item(amelia, 'Hold the warfarin')).toHaveCount(1)
  await expect(resend(amelia, 'Hold the warfarin')).toHaveCount(0)
})

test('a user who closed the page before a message was sent is told where to find it', async ({
  openAs,
  sandbox,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  const later = await page.context().newPage()
  await send(page, 'Heparin 500 units')
  await use(page, 'Heparin 500 units', 'Edit')
  await editor(page).fill('Heparin 5000 units')
  let isCorrected = false
  sandbox.onRequest = (name) => (isCorrected ||= name === 'edit-chat-message')
  sandbox.faults.rule({ name: 'edit-chat-message', times: 1, lose: 'request' })
  await editor(page).press('Enter')
  await expect.poll(() => isCorrected).toBe(true)
  sandbox.faults.rule({ name: 'send-chat-message', times: 1, lose: 'request' })
  await send(page, 'Give 5 mg now')
  await expect(page.getByText('Give 5 mg now')).not.toHaveCount(0)
  await page.close()
  await later.goto('/patients')
  const told = later.locator('.toast', { hasText: 'Your message to Ward 7B Respiratory was not sent.' })
  await expect(told).toBeVisible({ timeout: 60_000 })
  await expect(
    later.getByText('Your change of a message to Ward 7B Respiratory was not saved.'),
  ).toBeVisible()
  await told.getByText('view').click()
  await expect(later).toHaveURL(thread('ward-7b'))
  await resend(later, 'Give 5 mg now').click()
  const tom = await openAs('tom', thread('ward-7b'))
  await expect(item(tom, 'Give 5 mg now')).toHaveCount(1)
})

test('a narrower window keeps an open edit and the chosen files', async ({ openAs }) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await send(page, 'Give 5 mg')
  await use(page, 'Give 5 mg', 'Edit')
  await editor(page).press('End')
  await editor(page).pressSequentially(' at 8')
  await page.setViewportSize({ width: 390, height: 844 })
  await expect(page.getByTestId('main-menu')).toBeAttached()
  await expect(editor(page)).toHaveText('Give 5 mg at 8')
  await editor(page).press('Enter')
  await expect(item(page, 'Give 5 mg at 8')).toBeInViewport()

  await page.getByTestId('action:toggle-options').click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByTestId('action:Share Media').click()
  await page.getByTestId('action:add-file').click()
  await (await choosing).setFiles({ name: 'ECG.png', mimeType: 'image/png', buffer: Buffer.from('x') })
  await expect(page.getByTestId('file-upload')).toContainText('1')
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect(page.getByTestId('messages-list')).toBeVisible()
  await expect(page.getByTestId('file-upload').getByRole('listitem')).toHaveCount(1)
})

test('turning a phone keeps the scroll position', async ({ openAs, sandbox }) => {
  const { msg_id } = sandbox.world.messages.get(ward)![1]!
  const page = await openAs('amelia', `${thread('ward-7b')}#${msg_id}`)
  await expect(item(page, 'Short one nurse until 11')).toHaveClass(/msg-highlight/)
  const place = item(page, 'Thank you for the speed')
  await expect(place).toBeInViewport()
  // Waits until nothing moves, because only then the page stores the position.
  const rest = () =>
    expect(async () => {
      const before = await place.boundingBox()
      await page.waitForTimeout(1000)
      expect(await place.boundingBox()).toEqual(before)
    }).toPass()
  await rest()
  for (const [width, height] of [
    [390, 844],
    [844, 390],
  ] as const) {
    await page.setViewportSize({ width, height })
    await rest()
    await expect(place).toBeInViewport()
  }
})

test('a link to a missing message opens the newest', async ({ openAs }) => {
  const page = await openAs('amelia', `${thread('ward-7b')}#999999`)
  await expect(page.getByText('This message is not available')).toBeVisible()
  await expect(items(page).last()).toBeInViewport()
  await expect(page).toHaveURL(thread('ward-7b'))
})

test('for the keyboard a thread is one tab stop, and its tools are named after their message', async ({
  openAs,
}) => {
  const page = await openAs('amelia', thread('ward-7b'))
  await send(page, 'On my way')
  // Waits for the stored message, because the one that is being sent cannot take the focus.
  await expect(items(page).last()).toHaveAttribute('data-tt-msg-id', /^\d{1,9}$/)
  const inThread = () => page.evaluate(() => !!document.activeElement!.closest('.thread-display'))
  await field(page).focus()
  await expect(async () => {
    await page.keyboard.press('Shift+Tab')
    expect(await inThread()).toBe(true)
  }).toPass()
  await expect(items(page).last()).toBeFocused()
  await page.keyboard.press('ArrowUp')
  const focused = page.locator('.msg-item:focus')
  await expect(focused).toHaveAccessibleName(/^\w+ .+, \d+:\d\d [AP]M: /)
  const name = await focused.getAttribute('aria-label')
  await page.keyboard.press('ArrowRight')
  await expect(page.locator(':focus')).toHaveAccessibleName(`Reply to ${name}`)
  await page.keyboard.press('Tab')
  expect(await inThread()).toBe(false)
  await page.keyboard.press('Shift+Tab')
  await expect(focused).toHaveAccessibleName(name!)
  await page.keyboard.press('Shift+Tab')
  expect(await inThread()).toBe(false)

  await page.getByRole('button', { name: 'Emoji' }).focus()
  for (const key of ['Enter', 'Tab', 'Enter', '!']) await page.keyboard.press(key)
  await expect(field(page)).toHaveText('😊!')
})

test.describe('on a touch screen', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('a tap on a message opens its tools below the text, where they stay until one is used', async ({
    openAs,
  }) => {
    const page = await openAs('amelia', thread('ward-7b'))
    await field(page).fill('Bed 3 is free')
    await page.getByTestId('action:send').click()
    const message = item(page, 'Bed 3 is free')
    const reply = message.getByTitle('Reply', { exact: true })
    await expect(message).toBeVisible()
    await message.locator('.msg-text').tap()
    await openAs('tom', thread('ward-7b'))
    await expect(message).toHaveClass(/isRead/)
    const [tool, words] = [await reply.boundingBox(), await message.locator('.msg-text').boundingBox()]
    expect(tool!.y).toBeGreaterThanOrEqual(words!.y + words!.height)
    expect(tool!.height).toBe(44)
    await reply.tap()
    await expect(replyBar(page)).toContainText('Replying to')
    await expect(message).not.toHaveAttribute('data-faux-hover')
  })

  test('a menu stays open when its button is pressed twice, and the tap that closes it presses nothing else', async ({
    openAs,
  }) => {
    const page = await openAs('amelia', '/messages')
    await page.getByTestId('messages-list').getByText('Ward 7B Respiratory').tap()
    const header = page.getByTestId('back-header')
    const options = header.getByTestId('action:options-button')
    await options.dblclick({ delay: 100 })
    await expect(options).toHaveAttribute('aria-expanded', 'true')
    await header.getByTestId('action:back').tap()
    await expect(options).toHaveAttribute('aria-expanded', 'false')
    await expect(page).toHaveURL(thread('ward-7b'))
    await header.getByTestId('action:back').tap()
    await expect(page).toHaveURL('/messages')
  })
})
