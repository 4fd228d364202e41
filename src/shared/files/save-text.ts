import { saveOnPhone } from './preview/save-on-phone'

/** Saves a text as a file on the device. */
export async function saveText(text: string, type: string, fileName: string): Promise<void> {
  if (window.phoneShell) {
    const file = new Blob([text], { type: `${type};charset=utf-8` })
    return saveOnPhone(window.phoneShell, file, fileName).catch((failure: Error) => {
      if (failure.message !== 'Share canceled') throw failure
    })
  }
  const link = document.createElement('a')
  link.href = `data:${type};charset=utf-8,${encodeURIComponent(text)}`
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
}
