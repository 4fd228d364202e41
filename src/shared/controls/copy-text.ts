import { ToasterAPI } from '../frame/notifications/toaster'

const trim = (text: string) => text.trim()

/** Copies with the old command, for frames without access to the clipboard and for old browsers. */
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

/** Copies a text to the clipboard. Only the latest call runs `onSuccess`; the user is told of a failure. */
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
