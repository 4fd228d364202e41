import type { Root } from '@/core/root'

const batch = 10

/** Reports to the server, in batches of ten, which elements users reach with the Tab key. */
export function QETabCount(root: Root): void {
  let reached: string[] = []
  document.addEventListener('keydown', ({ key }) => {
    const element = document.activeElement
    if (key !== 'Tab' || !element || !root.userObj.token) return
    reached.push(`${element.tagName.toLowerCase()}[class="${element.className}"]`)
    if (reached.length < batch) return
    void root.qeLog({ activity: `/tabCount/${batch}/${reached.join(':')}`, event_type: 'tabCount' })
    reached = []
  })
}
