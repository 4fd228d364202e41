/*
 * Checks the way between message text and field markup in both directions, and the tokens that
 * stand for mentions. `fieldWith` builds a detached element, so `textOfField` reads plain nodes
 * without any layout. The first two tables send a text through `parseRawValue` and back; the third
 * starts from markup as an editor may leave it.
 */
import { describe, expect, it } from 'vitest'
import { parseRawValue, textOfField } from './field-text'
import type { Mention } from './mentions'
import { mentionToken, strUpdateGroupMentions } from './mentions'

const mei = '0a1b2c3d-0000-4000-8000-00000000000a'
const tom = '0a1b2c3d-0000-4000-8000-00000000000b'

const fieldWith = (markup: string) => {
  const field = document.createElement('div')
  field.innerHTML = markup
  return field
}

describe('a text in the field', () => {
  // Near misses must come back unchanged too: `{emoji:x}` is converted only if it is the whole
  // text, and a mention needs a 36-character id and a name, so the last two tokens stay plain
  // text.
  it.each([
    '2*5 mg  then 3*5 mg ',
    ' leading\n\n  and\ttrailing\n',
    '\n',
    'https://x.test/?a=1&section=2&lt=3&copy;',
    '&amp; &quot;quoted&quot; <b>bold</b> </span>',
    '{SpO2 88}% today {emoji:x} call back',
    `Ask {@user_uid:${mei}:Mei O'Neill & <Co>} or {@all:2:${mei},${tom}:all}, {@online:0::online}`,
    `{@user_uid:not-a-uid:Mei} {@user_uid:${mei}:}`,
  ])('reads as it was restored: %j', (text) => {
    expect(textOfField(fieldWith(parseRawValue(text)))).toBe(text)
  })

  it.each([
    ['a stored message', 'SpO2 &lt; 88 &gt; 80', 'SpO2 < 88 > 80'],
    ['a message of emoji', '{emoji:👍👍}', '👍👍'],
    [
      'the blanks of an inserted mention',
      `Hi  {@user_uid:${mei}:Mei} \u200b there`,
      `Hi  {@user_uid:${mei}:Mei} there`,
    ],
  ])('is shown as it was written: %s', (_, text, shown) => {
    expect(textOfField(fieldWith(parseRawValue(text)))).toBe(shown)
  })

  // A break counts only once something follows it, so of two at the end one is left, and a lone
  // one gives an empty text.
  it.each([
    ['a<div>b</div><div><br></div><div>c</div>', 'a\nb\n\nc'],
    ['<div>a</div><div>b<br></div>', 'a\nb'],
    ['a\nb\n\n', 'a\nb\n'],
    ['a<br><br>b<br><br>', 'a\n\nb\n'],
    ['<div><br></div><div>a</div>', '\na'],
    ['<br>', ''],
    ['\u200b', ''],
  ])('has the line breaks that the user sees: %j', (markup, text) => {
    expect(textOfField(fieldWith(markup))).toBe(text)
  })
})

describe('mentions', () => {
  const user = (user_uid: string, more = {}) =>
    ({ user_uid, fullName: 'Mei {Li}', online: true, online_status: {}, ...more }) as Mention & {
      isGroup?: undefined
    }

  it('keep a valid token whatever the name is', () => {
    expect(mentionToken(user(mei))).toBe(`{@user_uid:${mei}:Mei Li}`)
  })

  it('of groups list their current members when an edit is saved', () => {
    const text = `{@all:9:${tom}:everyone} and {@online:1:${tom}:online}!`
    // Tom is away, so he counts for `all` but not for `online`; the deactivated user counts for
    // neither.
    const pool = [
      user(mei),
      user(tom, { online_status: { type: 'AWAY' } }),
      user('gone', { deactivated: true }),
    ]
    expect(strUpdateGroupMentions(text, pool)).toBe(
      `{@all:2:${mei},${tom}:all} and {@online:1:${mei}:online}!`,
    )
    expect(strUpdateGroupMentions(text, [])).toBe('{@all:0::all} and {@online:0::online}!')
  })
})
