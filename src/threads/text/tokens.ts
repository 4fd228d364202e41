import type { VNodeChild } from 'vue'
import { h } from 'vue'
import { useI18n } from '@/core/region'
import type { Root } from '@/core/root'
import KnownTeam from '@/shared/people/KnownTeam.vue'
import KnownUser from '@/shared/people/KnownUser.vue'
import type { ExtendedUser } from '@/shared/people/extended-user'
import { casePath } from '../case-path'
import SvgThumbsUp from './SvgThumbsUp.vue'

interface TokenLink {
  before?: string
  text: string
  qeId: string
  /** For opening the link in a new tab. */
  path: string
  open(): unknown
  class?: string | object
}

/** Isolates a name, because one written from right to left would move the text after it, such as a dose. */
const drawName = (name = '') => h('bdi', name)

function drawLink(root: Root, { before, text, qeId, path, open, class: className }: TokenLink) {
  const onClick = (event: MouseEvent) => {
    if (event.ctrlKey || event.metaKey || event.shiftKey) return
    event.preventDefault()
    open()
  }
  return h('a', { class: className, href: root.config.host + path, 'data-qe-new': qeId, onClick }, [
    before,
    drawName(text),
  ])
}

const openProfile = (root: Root, uid: string) => () => (root.globalModals.profilePreviewUID = uid)

function drawUser(root: Root, uid: string, field: string | undefined, isLinked: boolean): VNodeChild {
  if (!isLinked) return h(KnownUser, { tag: 'bdi', uid, field: field as keyof ExtendedUser, noName: 'User' })
  const text = root.knownUser(uid).fullName || 'User'
  const qeId = `action:preview-user(link)|${text}`
  return drawLink(root, { text, qeId, path: `/profile/${uid}`, open: openProfile(root, uid) })
}

function drawMention(root: Root, uid: string, isLinked: boolean): VNodeChild {
  const user = root.knownUser(uid)
  const name = user.fullName || 'User'
  const className = ['mention', { me: uid === root.userObj.user_uid }]
  if (!isLinked || user.is_guest) return h('span', { class: className }, ['@', drawName(name)])
  const qeId = `action:preview-user(mention)|${name}`
  return drawLink(root, {
    before: '@',
    text: name,
    qeId,
    path: `/profile/${uid}`,
    open: openProfile(root, uid),
    class: className,
  })
}

function drawTeam(root: Root, uid: string, isLinked: boolean): VNodeChild {
  const { name, individual_uid } = root.knownTeam(uid)
  if (!isLinked || !name) return drawName(name || 'Team')
  const open = individual_uid
    ? openProfile(root, individual_uid)
    : () => (root.globalModals.teamPreviewUID = uid)
  return drawLink(root, { text: name, qeId: `action:preview-team|${name}`, path: `/teams/${uid}`, open })
}

function drawOrg(root: Root, uid: string, isLinked: boolean): VNodeChild {
  const name = root.knownOrg(uid).org_name
  if (!isLinked || !name) return drawName(name || useI18n().i18n.value.Org)
  const open = () => (root.globalModals.orgPreviewUID = uid)
  return drawLink(root, { text: name, qeId: `action:preview-org|${name}`, path: `/orgs/${uid}`, open })
}

function drawCase(
  root: Root,
  [team_uid = '', case_id = '', msg_id]: string[],
  isLinked: boolean,
): VNodeChild {
  const hash = msg_id ? `#${msg_id}` : ''
  const path = `/teams/${team_uid}/case/${case_id}${hash}`
  const open = () => {
    const opened = casePath(root, team_uid, Number(case_id))
    return opened && root.$router.push(opened + hash)
  }
  return h(
    KnownTeam,
    { uid: `${team_uid}:${case_id}` },
    {
      default: ({ team: { caseDisplay: text } }: { team: { caseDisplay?: string } }) =>
        isLinked && text
          ? drawLink(root, { text, qeId: `action:view-case|${text}`, path, open })
          : drawName(text),
    },
  )
}

function drawGroupMention(kind: string, count = ''): VNodeChild {
  const title = `${Number(count) ? count : 'no'} users mentioned`
  return h('span', { class: 'mention grouped-mention', 'data-length': count }, [
    `${kind} `,
    h('span', { class: 'show-zero', 'data-count-item': count || '0', title }),
  ])
}

/** Renders what a token stands for. Names follow their records. */
export function drawToken([kind = '', ...parts]: string[], root: Root, isLinked: boolean): VNodeChild {
  const [first = ''] = parts
  switch (kind.toLowerCase()) {
    case 'user_uid':
      return drawUser(root, first, parts[2], isLinked)
    case '@user_uid':
      return drawMention(root, first, isLinked)
    case 'team_uid':
      return drawTeam(root, first, isLinked)
    case 'org_uid':
      return drawOrg(root, first, isLinked)
    case 'patient_uid':
      return drawName(root.knownPatient(first).fullName)
    case 'case_key':
      return drawCase(root, parts, isLinked)
    case 'icon':
      return h('i', { class: first.split(' ').filter((name) => name.startsWith('icon-')) })
    case 'emoji':
      return first === 'thumbs-up'
        ? h(SvgThumbsUp, { mode: parts[1] })
        : h('span', { class: 'onlyEmoji' }, parts.join(':'))
    case 'subtext':
      return undefined
    default:
      return drawGroupMention(kind, first)
  }
}
