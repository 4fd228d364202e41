import type { PhoneFiles, PhonePictureSource } from '@/core/phone-shell'
import type { PickedFile, PickRequest } from './file-picking'
import { Prompt } from '../../dialogs/prompt'
import { fitTo } from './resize-image'
import { ToasterAPI } from '../../frame/notifications/toaster'

const largestDocument = 20 * 1024 * 1024
const mostPhotos = 4

interface PhoneFile {
  name?: string
  dataURI: string
}

async function isAllowed(phone: PhoneFiles, source: PhonePictureSource, permission?: string) {
  if (permission === 'granted') return true
  const answer = await phone.requestPermission(source).catch((failure: unknown) => {
    console.warn('The phone was not asked for permission:', failure)
  })
  return answer === 'granted' || answer === 'limited'
}

function isAccepted({ mime, size }: { mime: string; size: number }): boolean {
  const isKnown = mime.startsWith('image/') || mime === 'application/pdf'
  if (isKnown && size <= largestDocument) return true
  ToasterAPI.error(isKnown ? 'File size too large' : 'File type not supported')
  return false
}

async function chooseDocuments(phone: PhoneFiles): Promise<PhoneFile[]> {
  const documents = (await phone.chooseDocument('application/pdf')).filter(isAccepted)
  const read = async ({ name, mime, path }: (typeof documents)[number]) => ({
    name,
    dataURI: `data:${mime};base64,${await phone.read(path)}`,
  })
  return Promise.all(documents.map(read))
}

async function choosePictures(phone: PhoneFiles, source: PhonePictureSource, limit?: number) {
  const pictures =
    source === 'photos'
      ? await phone.choosePhotos(limit || mostPhotos)
      : [await phone.takePhoto({ quality: 50, allowEditing: false, correctOrientation: true })]
  return pictures.map((dataURI): PhoneFile => ({ dataURI }))
}

async function describe({ name, dataURI }: PhoneFile, { resize }: PickRequest): Promise<PickedFile> {
  const isPdf = dataURI.includes('application/pdf')
  const content = isPdf ? dataURI : await fitTo(resize, dataURI)
  return {
    name: isPdf ? name || 'document.pdf' : 'mobile_file_upload.jpg',
    dataURI: content,
    // Four characters of base64 hold three bytes.
    byteSize: 0.75 * content.length,
  }
}

/**
 * Picks with the phone's own camera, library or documents. Never settles if the user refuses the permission.
 */
export async function pickOnPhone(
  phone: PhoneFiles,
  request: PickRequest,
  permissions: Awaited<ReturnType<PhoneFiles['permissions']>>,
): Promise<PickedFile[]> {
  const source = request.source ?? (await Prompt.deviceFile())
  if (!source) return []
  if (source !== 'pdf' && !(await isAllowed(phone, source, permissions[source]))) return new Promise(() => {})
  try {
    const files =
      source === 'pdf' ? await chooseDocuments(phone) : await choosePictures(phone, source, request.limit)
    return await Promise.all(files.map((file) => describe(file, request)))
  } catch (failure) {
    console.warn('Nothing was picked:', failure)
    return []
  }
}
