import { readdirSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import { emblemPictures } from './emblems'
import { personUid } from '../account/people'
import { uidOf } from '../uid'
import type { World } from '../world'

export interface StoredMedia {
  bytes: Uint8Array
  mime: string
}

export interface MediaWorld {
  /**
   * The content of pictures and files: "media/<file_uid>", "user_profile/<uid>",
   * "group_image/<uid>", "team_image/<uid>", "org_image/<uid>".
   */
  media: Map<string, StoredMedia>
}

const mimes: Record<string, string> = {
  '.svg': 'image/svg+xml',
  '.jpg': 'image/jpeg',
  '.pdf': 'application/pdf',
  '.wav': 'audio/wav',
}

const filesIn = (folder: string) => {
  const path = join(import.meta.dirname, folder)
  return readdirSync(path).map((name) => ({
    name,
    stored: { bytes: readFileSync(join(path, name)), mime: mimes[extname(name)]! },
  }))
}

function* beginning(): Generator<[key: string, stored: StoredMedia]> {
  yield* emblemPictures()
  for (const { name, stored } of filesIn('portraits'))
    yield [`user_profile/${personUid(name.split('-')[0]!)}`, stored]
  for (const { name, stored } of filesIn('samples')) yield [`media/${uidOf(`file:${name}`)}`, stored]
}

let read: [key: string, stored: StoredMedia][] | undefined

/**
 * Loads the portraits and the sample files. The uid of "Chest film.jpg" is `uidOf('file:Chest film.jpg')`.
 */
export function seedMedia(world: World): void {
  read ??= [...beginning()]
  world.media = new Map(read)
}

/** Stores a picture or file that was sent as a data URL. Gives nothing if it is not a data URL. */
export function storeDataUrl(world: World, key: string, dataUrl: unknown): StoredMedia | undefined {
  const [, mime, base64, content] = /^data:([^;,]*)[^,]*?(;base64)?,(.*)$/s.exec(String(dataUrl)) ?? []
  if (content === undefined) return undefined
  const bytes = base64 ? Buffer.from(content, 'base64') : Buffer.from(decodeURIComponent(content))
  const stored = { bytes, mime: mime || 'application/octet-stream' }
  world.media.set(key, stored)
  return stored
}
