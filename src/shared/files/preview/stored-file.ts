import { onScopeDispose, shallowRef } from 'vue'
import { addressOf, disarm } from '@/core/file-address'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '../../forms/latest-request'

/**
 * A file of the server as an address that this page can show. It lasts until another file is
 * asked for or the component is gone: a page that is open all day must not collect them.
 */
export function useStoredFile() {
  const root = useRoot()
  const { run } = useLatestRequest()
  const url = shallowRef<string>()

  function release() {
    const old = url.value
    url.value = undefined
    // The preview still fades away with the picture in it, and the browser may just begin a download.
    if (old) setTimeout(() => URL.revokeObjectURL(old), 1000)
  }
  onScopeDispose(release)

  /**
   * Gives the address, or nothing when another file was asked for meanwhile. The type is what the
   * page takes the file for, whatever its uploader said.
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
