import address from '../styles/more-icons.css?url'

let isAsked = false

/**
 * Loads the icons of menus, dialogs, cards and calls. Tries again after a failure, or many buttons stay
 * blank.
 */
export function loadMoreIcons(): void {
  if (isAsked) return
  isAsked = true
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: address })
  link.addEventListener('error', () => {
    link.remove()
    isAsked = false
    setTimeout(loadMoreIcons, 5000)
  })
  document.head.append(link)
}
