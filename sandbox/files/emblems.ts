/*
 * Draws the pictures of groups, teams and organisations as SVG: a diagonal gradient of two colours
 * with a white icon on it. The two icon outlines are read once per call and shared by the
 * pictures, which come back as pairs of key and content, ready for a map of stored media.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { StoredMedia } from './media'
import { uidOf } from '../uid'

const iconPath = (name: string) => {
  // An ES module has no `require` of its own; this one finds the icon package wherever it is
  // installed.
  const file = createRequire(import.meta.url).resolve(`@phosphor-icons/core/assets/fill/${name}-fill.svg`)
  // The space before `d=` keeps the pattern from matching the end of a longer attribute name such
  // as `id`.
  return / d="([^"]+)"/.exec(readFileSync(file, 'utf8'))?.[1] ?? ''
}

/**
 * The two background colours of the pictures of groups, teams and organisations. The figure on them is white.
 */
const emblems: Record<string, [from: string, to: string]> = {
  'group:ward-7b': ['#2459c4', '#3fb8ef'],
  'group:night-handover': ['#39407f', '#7b74c4'],
  'group:dialysis-tuesday': ['#8a4a2c', '#dda35a'],
  'group:palliative-link': ['#41633a', '#a3b566'],
  'group:pharmacy-on-call': ['#2c6e93', '#7fc6d0'],
  'team:icu-outreach': ['#c4573f', '#e39a5f'],
  'team:respiratory': ['#157a7c', '#63c09f'],
  'team:pharmacy': ['#2c6e93', '#7fc6d0'],
  'team:ct-and-mr-booking': ['#54607a', '#9aa6bb'],
  'org:harbourside': ['#153469', '#3f8bcb'],
  'org:northside-imaging': ['#7a3d64', '#d07a9c'],
}

export function emblemPictures(): [key: string, stored: StoredMedia][] {
  const people = iconPath('users-three')
  const buildings = iconPath('buildings')
  return Object.entries(emblems).map(([name, [from, to]]) => {
    // "team:respiratory" gives the kind "team", but the uid is made from the whole name, prefix
    // included. The icon, 256 units wide, shrinks to about 148, so moving it by 54 centres it.
    const kind = name.split(':')[0]!
    const svg =
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256"><defs><linearGradient id="g" x2="1" y2="1">` +
      `<stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs>` +
      `<path fill="url(#g)" d="M0 0h256v256H0z"/>` +
      `<path fill="#fff" transform="translate(54 54) scale(.58)" d="${kind === 'org' ? buildings : people}"/></svg>`
    return [`${kind}_image/${uidOf(name)}`, { bytes: Buffer.from(svg), mime: 'image/svg+xml' }]
  })
}
