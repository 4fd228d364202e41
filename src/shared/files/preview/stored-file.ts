import { onScopeDispose, shallowRef } from 'vue'
import { addressOf, disarm } from '@/core/file-address'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '../../forms/latest-request'

/**
 * Loads files of the server and gives an object URL for the latest one. The URL is released when another file
 * is requested or the component is unmounted, because it keeps the file in memory.
 */
export function useStoredFile() {
  const root = useRoot()
  const { run } = useLatestRequest()
  const url = shallowRef<string>()

  function release() {
    const old = url.value
    url.value = undefined
    // A closing preview still shows the picture while it fades out, and a download may be about to start.
    if (old) setTimeout(() => URL.revokeObjectURL(old), 1000)
  }
  onScopeDispose(release)

  /**
   * Gives the URL, or undefined if another file was requested meanwhile. `type` replaces the type that the
   * uploader's device has given.
   */
  async function load(path: string, type?: string): Promise<string | undefined> {
    release()
    const file = await run(async () => {
      const blob = await root.authFetchBlob(path)
      return disarm(type ? new Blob([blob], { type }) : blob)
    })
    if (file) url.value = addressOf(file)
    return file && url.value
  }

  return { url, load }
}
