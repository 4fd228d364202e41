import { asDataUrl } from '@/core/data-url'
import { plainFileName } from '@/core/text'
import { pickOnPhone } from './phone-file-picking'
import type { Size } from './resize-image'
import { fitTo } from './resize-image'

export interface PickedFile {
  name: string
  /** The content as a data URL. */
  dataURI: string
  byteSize: number
}

export interface PickRequest {
  /** On a phone the user is asked if it is missing. */
  source?: 'camera' | 'photos' | 'pdf' | null
  multi?: boolean
  /** The most pictures from a phone's library. */
  limit?: number
  resize?: Size
}

interface ReadOptions {
  resize?: Size
}

interface PickOptions extends ReadOptions {
  /** In the phone app: offers the camera, the library and the documents of the phone. */
  deviceFile?: boolean
}

/** A file field, or what was dropped or pasted. */
type FileHolder = Pick<HTMLInputElement, 'files'>

const invalidFile = () => new Error('INVALID_FILE')

async function read(file: File, { resize }: ReadOptions): Promise<PickedFile> {
  const content = await asDataUrl(file)
  if (!file.size) throw invalidFile()
  return { name: plainFileName(file.name), dataURI: await fitTo(resize, content), byteSize: file.size }
}

/** Reads one file. Gives an error for an unreadable one, such as a dropped folder. */
export async function readFile(
  file: File,
  options: ReadOptions = {},
): Promise<PickedFile[] | { error: true }> {
  try {
    return [await read(file, options)]
  } catch (failure) {
    if (failure instanceof DOMException) return { error: true }
    throw failure
  }
}

/** Fails as a whole when one of the files is empty or can't be read. */
export async function pullFiles({ files }: FileHolder, options: ReadOptions = {}): Promise<PickedFile[]> {
  try {
    return await Promise.all([...(files ?? [])].map((file) => read(file, options)))
  } catch {
    throw invalidFile()
  }
}

const chooser = document.createElement('input')
chooser.type = 'file'
chooser.hidden = true

/** Never settles if the user cancels the file dialog. */
const pickInBrowser = (request: PickRequest) =>
  new Promise<PickedFile[]>((resolve) => {
    chooser.value = ''
    chooser.multiple = !!request.multi
    chooser.onchange = () => {
      resolve(pullFiles(chooser, request))
      chooser.remove()
    }
    document.body.append(chooser)
    chooser.click()
  })

/** Lets the user choose files, or reads the given ones. */
export function getFile(file: File, options?: PickOptions): ReturnType<typeof readFile>
export function getFile(what: FileHolder | PickRequest, options?: PickOptions): Promise<PickedFile[]>
export async function getFile(what: File | FileHolder | PickRequest, options: PickOptions = {}) {
  if (what instanceof File) return readFile(what, options)
  if ('files' in what) return pullFiles(what, options)
  const phone = options.deviceFile ? window.phoneShell?.files : undefined
  const permissions = await phone?.permissions().catch(() => undefined)
  return phone && permissions?.camera ? pickOnPhone(phone, what, permissions) : pickInBrowser(what)
}
