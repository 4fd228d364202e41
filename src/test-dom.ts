/** Mends the test DOM where the client relies on what every browser does. */
import { afterAll } from 'vitest'

// A page that ends takes its timers along.
const timers: ReturnType<typeof setTimeout>[] = []
globalThis.setTimeout = new Proxy(setTimeout, {
  apply(start, self, given) {
    const timer = Reflect.apply(start, self, given)
    timers.push(timer)
    return timer
  },
})
afterAll(() => timers.forEach(clearTimeout))

if (typeof Document !== 'undefined') {
  const names: Record<number, string> = {
    3: '#text',
    8: '#comment',
    9: '#document',
    11: '#document-fragment',
  }

  Object.defineProperty(Node.prototype, 'nodeName', {
    configurable: true,
    get(this: Element) {
      return this.tagName ?? names[this.nodeType] ?? ''
    },
  })

  // Continues when the current node is removed, as a browser's iterator does.
  Document.prototype.createNodeIterator = (root, whatToShow = NodeFilter.SHOW_ALL) => {
    const nodes: Node[] = []
    const collect = (node: Node) => {
      nodes.push(node)
      node.childNodes.forEach(collect)
    }
    collect(root)
    const isShown = (node: Node) => root.contains(node) && !!(whatToShow & (1 << (node.nodeType - 1)))
    const nextNode = () => {
      while (nodes.length) {
        const node = nodes.shift()!
        if (isShown(node)) return node
      }
      return null
    }
    return { nextNode } as NodeIterator
  }

  // Tests see markup as people do once the page has settled.
  const { loadSanitizer } = await import('./core/sanitize')
  await loadSanitizer()
}
