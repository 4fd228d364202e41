const trim = (text: string) => text.trim()

let latest: symbol | undefined

/** Puts the text on the clipboard. Only the latest call reports that it did. */
export async function copyText(
  text: string,
  onSuccess?: (copied: string) => void,
  transform: (text: string) => string = trim,
): Promise<void> {
  const call = (latest = Symbol())
  const copied = transform(text)
  try {
    await navigator.clipboard.writeText(copied)
    if (call === latest) onSuccess?.(copied)
  } catch (error) {
    console.warn('Nothing was copied:', error)
  }
}
