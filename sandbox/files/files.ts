/*
 * Keeps the records of shared files and lists them page by page. Uploads and seeded files both
 * pass through `describe`, which looks up the content in `world.media`, so the content should be
 * stored there before the record is made. Access follows the people of the conversation, case or
 * team chat whose uid the bucket carries; a removed member still sees what was there at the time
 * of removal.
 */
import type { FileRequests } from '../../src/core/protocol/files'
import type { FileObj } from '../../src/core/records/files'
import { groupPeople, removalOf } from '../messages/group-records'
import { personUid } from '../account/people'
import { teamMembers } from '../teams/team-records'
import { uidOf } from '../uid'
import type { Handlers, World } from '../world'

export interface FilesWorld {
  /** By file uid. The content is in `media`. */
  files: Map<string, FileObj>
}

/**
 * Gives everybody who takes part in a conversation, a case or a team's chat now. Its uid is also that of its
 * bucket.
 */
export function threadPeople(world: World, uid: string): string[] {
  // A uid that belongs to no group is taken for that of a team.
  const group = world.groups.get(uid)
  return group ? groupPeople(world, group) : teamMembers(world, uid)
}

type NewFile = Pick<FileObj, 'file_uid' | 'bucket' | 'user_uid' | 'name' | 'mime'> & Partial<FileObj>

/** Gives the width and height of a PNG or JPEG picture. */
function pictureSize(bytes: Uint8Array): { width?: number; height?: number } {
  // The bytes may be a window into a larger buffer, as is common with Node's Buffer. Without the
  // offset, the view would read somebody else's data.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // A PNG has its width at byte 16 and its height at byte 20, both big-endian, which is the
  // default of DataView.
  if (view.byteLength > 24 && view.getUint32(0) === 0x89504e47)
    return { width: view.getUint32(16), height: view.getUint32(20) }
  // A JPEG consists of segments; the start-of-frame segment holds the size.
  for (let at = 2; at + 9 < view.byteLength && view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    // Each segment has a two-byte marker and a length that counts its own two bytes but not the
    // marker. A segment at 2 with length 16 is thus followed by one at 20. In the frame segment,
    // marker, length and one byte of precision come before the height.
    if ([0xc0, 0xc1, 0xc2].includes(view.getUint8(at + 1)))
      return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) }
  }
  // Other formats and broken pictures get no size, and the spread in `describe` then adds nothing.
  return {}
}

/**
 * `more` is spread last, so that the seeded dates and pins win over the defaults. A record with
 * the same `file_uid` is replaced.
 */
function describe(world: World, { file_uid, bucket, user_uid, name, mime, ...more }: NewFile): FileObj {
  const stored = world.media.get(`media/${file_uid}`)
  const format = mime?.split('/')[1]
  const file: FileObj = {
    file_uid,
    bucket,
    user_uid,
    name,
    mime,
    date_added: world.now(),
    pinned: false,
    pinned_by: null,
    meta: { format, ...(stored && mime?.startsWith('image/') && pictureSize(stored.bytes)) },
    deleted: false,
    ...more,
  }
  world.files.set(file_uid, file)
  return file
}

/** Adds an uploaded file and informs everybody who shares its bucket. */
export function addFile(world: World, { file_uid, bucket, user_uid, name, mime }: NewFile): FileObj {
  // Only these five fields are passed on: an upload cannot bring its own date or pin.
  const file = describe(world, { file_uid, bucket, user_uid, name, mime })
  // The record is stored before the push, so whoever reloads the list on receiving it finds the
  // file.
  if (bucket && user_uid) world.push(threadPeople(world, bucket), 'new-file', { bucket, user_uid })
  return file
}

/** Pins a file for everybody; without `pinned_by`, unpins it. */
export function pinFile(world: World, file_uid: string, pinned_by: string | null): void {
  const file = world.files.get(file_uid)
  // Changes the record in place, so the map needs no update.
  if (file) Object.assign(file, { pinned: !!pinned_by, pinned_by })
}

export function seedFiles(world: World): void {
  world.files = new Map()
  const add = (
    bucket: string,
    name: string,
    by: string,
    date_added: number,
    like = name,
    pinned_by?: string,
  ) => {
    // The uid depends on the name alone. Two seeded files with the same name would overwrite each
    // other, even in different buckets.
    const file_uid = uidOf(`file:${name}`)
    // `like` names the sample that lends its content: "Roster week 12.pdf" gets the bytes of "Gas
    // 0755.pdf" under its own key. The sample must have been loaded by `seedMedia`.
    const content = world.media.get(`media/${uidOf(`file:${like}`)}`)!
    world.media.set(`media/${file_uid}`, content)
    const pin = pinned_by ? { pinned: true, pinned_by: personUid(pinned_by) } : {}
    describe(world, {
      file_uid,
      bucket,
      user_uid: personUid(by),
      name,
      mime: content.mime,
      date_added,
      ...pin,
    })
  }
  const [film, gas] = ['Chest film.jpg', 'Gas 0755.pdf']

  const ward = uidOf('group:ward-7b')
  add(ward, film, 'Samir', world.at(0, '8:11'))
  add(ward, gas, 'Samir', world.at(0, '8:11'))
  add(ward, 'NIV settings card.pdf', 'Amelia', world.at(9, '10:20'), gas, 'Tom')
  add(ward, 'Roster week 12.pdf', 'Tom', world.at(6, '15:02'), gas)
  add(ward, 'Bed 4 film before drain.jpg', 'Priya', world.at(4, '11:47'), film)
  add(ward, 'Bed 4 film after drain.jpg', 'Priya', world.at(4, '14:10'), film)
  add(ward, 'audio_recording.wav', 'Priya', world.at(4, '16:10'))
  add(ward, 'Inhaler technique.pdf', 'Mei', world.at(2, '9:33'), gas)

  const outreach = uidOf('team:icu-outreach')
  add(outreach, 'Escalation criteria.pdf', 'Dmitri', world.at(8, '13:15'), gas, 'Dmitri')
  add(outreach, 'Line position.jpg', 'Aroha', world.at(1, '22:41'), film)
}

export const filesHandlers = (world: World): Handlers<FileRequests> => ({
  'files-list': ({ bucket, opts: { offset = 0, limit = 5, filters = {} } }, me) => {
    const group = world.groups.get(bucket)
    // Set for somebody who was removed from the group. It replaces the membership check below and
    // cuts the list off at that time.
    const removedAt = group && removalOf(group, me.uid)
    if (!removedAt && !threadPeople(world, bucket).includes(me.uid))
      return { error: 'You have no access to these files' }
    const name = filters.name?.trim().toLowerCase() ?? ''
    // Files without a name drop out even when no name is searched for, because the comparison
    // gives undefined.
    const files = [...world.files.values()]
      .filter((file) => file.bucket === bucket && !file.deleted)
      .filter((file) => !removedAt || (file.date_added ?? 0) <= removedAt)
      .filter((file) => (!filters.pinned || file.pinned) && file.name?.toLowerCase().includes(name))
      .sort((a, b) => (b.date_added ?? 0) - (a.date_added ?? 0))
    // `total` counts the matches before paging: with the 8 seeded files of the ward and the
    // default limit, a member gets 5 files and a total of 8.
    return { data: files.slice(offset, offset + limit), total: files.length }
  },
})
