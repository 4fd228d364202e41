import { expect, it } from 'vitest'
import { sanitizeHTML, serverWords } from './sanitize'

const blob = 'blob:http://localhost/1'

it.each([
  [
    'keeps classes and own attributes',
    '<b class="x" data-path="/a">a</b>',
    {},
    '<b class="x" data-path="/a">a</b>',
  ],
  ['drops scripts', '<img src="x.png" onerror="alert(1)"><script>alert(1)</script>', {}, '<img src="x.png">'],
  ['drops what asks for a password', '<b style="position:fixed">Sign in</b><input>', {}, '<b>Sign in</b>'],
  [
    'keeps checkboxes on demand',
    '<label style="position:fixed"><input type="checkbox"> a</label><input type="password">',
    { allowCheckboxes: true },
    '<label><input type="checkbox"> a</label><input type="checkbox">',
  ],
  ['drops odd links', '<a href="javascript:alert(1)">a</a><a href="ftp://x">b</a>', {}, '<a>a</a><a>b</a>'],
  [
    'keeps usual links',
    '<a href="tel:+61">a</a><a href="/b">b</a>',
    {},
    '<a href="tel:+61">a</a><a href="/b">b</a>',
  ],
  [
    'keeps targets on demand',
    '<a target="_blank">a</a>',
    { ADD_ATTR: ['target'] },
    '<a target="_blank">a</a>',
  ],
  ['keeps buttons', '<b data-action="yes">a</b>', {}, '<b data-action="yes">a</b>'],
  [
    'drops buttons on demand',
    '<b data-join-call="1" data-id="2">a</b>',
    { allowActions: false },
    '<b data-id="2">a</b>',
  ],
  [
    'leaves a message nothing but words and links',
    '<div class="modal-outer strike" style="position:fixed;inset:0" id="x">Sign in</div>' +
      '<span style="position:fixed">a</span><a href="/b" target="_top" rel="opener" onclick="x()">b</a><img src="https://x.test/seen">',
    { onlyText: true },
    '<div class="strike">Sign in</div><span>a</span><a href="/b">b</a>',
  ],
  ['drops local pictures', `<img src="${blob}">`, {}, '<img>'],
  [
    'keeps them on demand',
    `<img src="${blob}"><a href="${blob}">a</a>`,
    { allowLocalImages: true },
    `<img src="${blob}"><a>a</a>`,
  ],
])('%s', (_, markup, options, expected) => {
  expect(sanitizeHTML(markup, options)).toBe(expected)
})

it.each([
  ['https://app.zozi.test/messages', 'https://evil.test/?a=1'],
  ['See <b>app.zozi</b>.test', 'See https://evil.test/?a=1'],
  ['https:\u200b//app.\u2060zozi.test', 'https://evil.test/?a=1'],
  ['//evil.test.zozi.test/x', 'https://evil.test/?a=1'],
  ['https://evil.test/…1', 'https://evil.test/…1'],
  ['zozi.test/messages', 'https://evil.test/?a=1'],
  ['Results of 3.5.', 'Results of 3.5.'],
])('a link shows its true address and opens in a new tab: %s', (text, shown) => {
  const link = (attributes: string, words: string) =>
    `<a href="https://evil.test/?a=1" ${attributes}>${words}</a>`
  expect(sanitizeHTML(link('target="zozi" rel="opener"', text), { onlyText: true })).toBe(
    link('target="_blank" rel="noopener nofollow"', shown),
  )
})

it('handles a link with a very long word quickly', () => {
  const link = `<a href="/b">${'a'.repeat(100_000)}</a>`
  expect(sanitizeHTML(link, { onlyText: true })).toBe(link)
})

it('removes classes and data attributes from texts of the server', () => {
  const words =
    '<b class="icon-alert" data-qe-new="x" data-id="2">Taken</b>, <a href="/b" class="button">see</a>'
  expect(serverWords(words)).toBe('<b>Taken</b>, <a href="/b">see</a>')
})
