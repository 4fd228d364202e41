import { formatter } from '@/core/dates'
import type { PhoneShell } from '@/core/phone-shell'
import { asDataUrl } from '@/core/data-url'

/** A multiple of three bytes, so that the base64 texts of the pieces can be joined. */
const pieceSize = 3 * 128 * 1024

const stampOf = formatter('yyyyMMdd_HHmm')

/** Writes a file to the phone's documents and offers it to other apps. */
export async function saveOnPhone({ files, share }: PhoneShell, file: Blob, name: string): Promise<void> {
  const title = `${stampOf(Date.now()).slice(2)}-${name.replace(/[\\/\p{Cc}]/gu, '_')}`
  let url = ''
  for (let at = 0; at === 0 || at < file.size; at += pieceSize) {
    const [, content = ''] = (await asDataUrl(file.slice(at, at + pieceSize))).split(',')
    if (at) await files.append(title, content)
    else url = await files.write(title, content)
  }
  await share({ title, url })
}
