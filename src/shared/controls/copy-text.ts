import { ToasterAPI } from '../frame/notifications/toaster'

const trim = (text: string) => text.trim()

/** In a frame that may not use the clipboard, and in old browsers. */
function copyByCommand(text: string): boolean {
  let isCopied = false
  const give = (event: ClipboardEvent) => {
    event.clipboardData?.setData('text/plain', text)
    event.preventDefault()
    event.stopImmediatePropagation()
    isCopied = true
  }
  window.addEventListener('copy', give, { capture: true })
  document.execCommand('copy')
  window.removeEventListener('copy', give, { capture: true })
  return isCopied
}

let latest: symbol | undefined

/** Puts the text on the clipboard. Only the latest call reports that it did; the user hears of a failure. */
export async function copyText(
  text: string,
  onSuccess?: (copied: string) => void,
  transform: (text: string) => string = trim,
): Promise<boolean> {
  const call = (latest = Symbol())
  const copied = transform(text)
  try {
    await navigator.clipboard.writeText(copied)
  } catch (error) {
    if (!copyByCommand(copied)) {
      console.warn('Nothing was copied:', error)
      ToasterAPI.error('This could not be copied. Please select and copy it yourself.')
      return false
    }
  }
  if (call === latest) onSuccess?.(copied)
  return true
}
