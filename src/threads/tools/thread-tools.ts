import { provide, shallowReactive, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { FileObj } from '@/core/records/files'
import type { MessageBody, ThreadMessage } from '@/core/records/messages'
import { editedBody } from '@/core/records/messages'
import { isSame } from '@/core/plain'
import { useRoot } from '@/core/root'
import { askRemoval } from '@/shared/files/ask-removal'
import { useSubmit } from '@/shared/forms/submit'
import { quoteOf } from '@/shared/frame/give-back'
import { useUnsavedWork } from '@/shared/forms/unsaved-work'
import { parseMediaMessage } from '../editor/caption'
import { lineToolsKey } from '../lines/display-line'
import type {
  PoolMessage,
  ThreadMediaItem,
  ThreadTools,
  ThreadToolsHost,
  ThreadToolStore,
  ToolOption,
} from './message-actions'
import { threadToolsKey } from './message-actions'
import { ttButtonHTML } from './tool-buttons'

const withoutFiles = (body: MessageBody, isRemoved: (file_uid?: string) => boolean) =>
  body.attachedMedia?.map((file) => (isRemoved(file.file_uid) ? { ...file, deleted: true } : file))

/** Creates the tools of a thread and provides them to all components of its screen. */
export function useThreadTools(host: ThreadToolsHost): ThreadTools {
  const root = useRoot()
  const router = useRouter()
  const { thread, scrollBox } = host
  const { submit } = useSubmit(undefined, { inParallel: true, about: () => thread.name })

  const ttStore = shallowReactive<ThreadToolStore>({
    msgPool: [],
    editMsgObj: null,
    editorDirty: null,
    historyMsgObj: null,
    replyMsgObj: null,
    toggledMsgDates: [],
    initLoaded: false,
    drawings: 0,
  })

  useUnsavedWork(() => ttStore.editorDirty)

  const ttEditCheck: ThreadTools['ttEditCheck'] = (proceed, keep, mode) => {
    if (!ttStore.editorDirty) return proceed()
    if (mode !== 'prompt') return keep?.()
    void root.$prompt
      .yesNo('Discard current edit?', 'You are editing a message, discard changes?', {
        yesText: 'Discard',
        noText: 'Keep editing',
        destructive: true,
      })
      .answer.then((isDiscarded) => (isDiscarded ? proceed() : keep?.()))
  }

  function startEdit(message: PoolMessage, idx: number, event: Event) {
    const open = () => {
      ttStore.editorDirty = null
      ttStore.editMsgObj = { ...message, idx }
    }
    const { key = '', shiftKey = false, altKey = false } = event as Partial<KeyboardEvent>
    const isMove = shiftKey && ['PageUp', 'PageDown'].includes(key)
    if (isMove && altKey) return open()
    const dirCmdWarn = isMove
      ? [navigator.userAgent.includes('Mac') ? 'Opt' : 'Alt', 'shift', key].join(' + ')
      : undefined
    const keep = () =>
      ttStore.editMsgObj && tools.ttHighlightMsgItem(ttStore.editMsgObj.msg_id, { dirCmdWarn })
    ttEditCheck(open, keep, event.type === 'click' ? 'prompt' : undefined)
  }

  const ttPromptDelete: ThreadTools['ttPromptDelete'] = (message, { yes, no, noText = 'Dismiss' } = {}) => {
    const { msg_id } = message
    const { body } = message.message
    const files = body.attachedMedia?.filter((file) => !file.deleted).length ?? 0
    const text = quoteOf(body.message, 80)
    const quote = text && `“${text}”<br>`
    const warning = files ? `${files} file${files > 1 ? 's' : ''} will be removed<br>` : ''
    root.$prompt
      .yesNo('Delete Message?', `${quote}${warning}Deleted messages are always visible in message history`, {
        yesText: 'Delete',
        noText,
        destructive: true,
        while: () => isSame(thread.known(msg_id)?.body, body),
        outdated: 'The message has been changed meanwhile',
      })
      .yes(async () => {
        yes?.()
        const attachedMedia = withoutFiles(body, () => true)
        const emptied = editedBody(body, { message: '', ...(attachedMedia && { attachedMedia }) })
        const isDeleted = await submit(() => thread.edit(msg_id, emptied))
        if (isDeleted && ttStore.replyMsgObj?.msg_id === msg_id) ttStore.replyMsgObj = null
      })
      .no(() => no?.())
  }

  /**
   * Files that are being removed. Each edit sends all files of a message, and must not restore one of these.
   */
  const leaving = new Set<string>()

  function removeMedia({ file_uid, msgId }: ThreadMediaItem, after?: () => void) {
    const isStored = (file: Partial<FileObj>) => file.file_uid === file_uid && !file.deleted
    const stored = () => thread.known(msgId)?.body.attachedMedia?.find(isStored)
    askRemoval(root, stored()?.name, stored).yes(async () => {
      // The message may have been changed while the question was open.
      const { body } = thread.known(msgId) ?? {}
      if (!body) return
      leaving.add(file_uid)
      const attachedMedia = withoutFiles(body, (uid) => !!uid && leaving.has(uid))
      // When the last file goes, only the user's caption stays; in conversations the message is deleted.
      const left = attachedMedia?.filter((file) => !file.deleted).length
      const message = left
        ? body.message?.replace(/Uploaded \d+ files?$/, `Uploaded ${left} file${left > 1 ? 's' : ''}`)
        : parseMediaMessage(body.message ?? '', body.attachedMedia)
      const changed = editedBody(body, { message, ...(attachedMedia && { attachedMedia }) })
      if (!(await submit(() => thread.edit(msgId, changed)))) return void leaving.delete(file_uid)
      after?.()
      const group = host.mediaPreviewGroup
      if (group) group.value = group.value.filter((item) => item.file_uid !== file_uid)
    })
  }

  let highlightStart: ReturnType<typeof setTimeout> | undefined

  /** Whether the newest message of the user can be edited already. The server may not have it yet. */
  function hasNewest(): boolean {
    const { user_uid: me } = root.userObj
    const own = thread.messages.filter(({ user_uid, body }) => user_uid === me && !body.type)
    // Failed messages are last in the list, whenever they were written.
    const writtenAt = ({ key, timestamp }: ThreadMessage) => key ?? timestamp
    const newest = own.sort((a, b) => writtenAt(a) - writtenAt(b)).at(-1)
    const shown = ttStore.msgPool.find(({ msg_id }) => msg_id === newest?.msg_id)
    return !newest || (!!shown && !shown.options.pending)
  }

  const tools: ThreadTools = {
    thread,
    ttStore,
    ttButtonHTML,
    ttEditCheck,
    ttPromptDelete,

    ttDiscard(msg_id) {
      root.$prompt
        .yesNo('Discard message?', 'It has not been sent.', {
          yesText: 'Discard',
          destructive: true,
          while: () => thread.messages.some((one) => one.msg_id === msg_id && one.pending),
          outdated: 'The message has been sent',
        })
        .yes(() =>
          submit(
            () => thread.discard(msg_id),
            ({ msgObj }) => msgObj && root.$toaster.warn('The message had been sent', { keepAlive: true }),
          ),
        )
    },

    ttToggleMsgDate(msg_id) {
      const { toggledMsgDates } = ttStore
      ttStore.toggledMsgDates = toggledMsgDates.includes(msg_id)
        ? toggledMsgDates.filter((id) => id !== msg_id)
        : [...toggledMsgDates, msg_id]
    },

    ttHandleButtonEvent(event) {
      const button = (event.target as Element).closest<HTMLElement>('[data-tt-option]')
      const item = button?.closest<HTMLElement>('[data-tt-msg-id]')
      if (!button || !item) return
      const option = button.dataset.ttOption as ToolOption
      const msg_id = Number.parseInt(item.dataset.ttMsgId!)
      const idx = ttStore.msgPool.findIndex((message) => message.msg_id === msg_id)
      const message = ttStore.msgPool[idx]
      if (!message) return console.warn('msgObj not found for thread-tool: ', option)
      tools.ttRunOption(option, message, idx, event)
    },

    ttRunOption(option, message, idx, event) {
      if (option === 'close' || !message.options[option])
        return console.warn(`This message has no tool "${option}"`)
      if (option === 'edit') startEdit(message, idx, event)
      else if (option === 'delete') ttPromptDelete(message)
      else if (option === 'reply') ttStore.replyMsgObj = message
      else ttStore.historyMsgObj = message
    },

    ttRequestEdit(event) {
      const { msgPool, editMsgObj } = ttStore
      const isInside = !!(event.target as Element).closest('.thread-tool-edit')
      const direction = event.shiftKey && { PageUp: -1, PageDown: 1 }[event.key]
      if (isInside && !direction) return
      event.preventDefault()
      if (!isInside && editMsgObj) return tools.ttFocusEditField(editMsgObj.msg_id)
      // The user wants to correct the message that they have just sent, not an older one.
      if (!isInside && !hasNewest()) return
      const step = isInside ? (direction as number) : -1
      const current = msgPool.findIndex(({ msg_id }) => msg_id === editMsgObj?.msg_id)
      let idx = current < 0 ? msgPool.length - 1 : current + step
      while (msgPool[idx] && (msgPool[idx]!.deleted || !msgPool[idx]!.options.edit)) idx += step
      if (msgPool[idx]) tools.ttRunOption('edit', msgPool[idx]!, idx, event)
    },

    ttFocusEditField(msg_id) {
      document
        .querySelector(`[data-thread-tool-edit="${msg_id}"] :not([inert]) > .chat-input`)
        ?.dispatchEvent(new CustomEvent('runComponentMethod', { detail: { method: 'focusFieldSelection' } }))
    },

    ttDeleteMediaItem(item, after) {
      if (item.canDelete === false) return
      if (thread.known(item.msgId)) removeMedia(item, after)
      else console.warn('msg not found')
    },

    ttHighlightMsgItem(msg_id, { dirCmdWarn, ...options } = {}) {
      clearTimeout(highlightStart)
      const box = scrollBox.value
      const item = box?.$el.querySelector(`[data-tt-msg-id="${msg_id}"]`)?.closest<HTMLElement>('.msg-item')
      if (!box) return
      if (!item) {
        // The thread loads the messages around the one in the hash; `force` repeats this for the same hash.
        const hash = `#${msg_id}`
        return void router.push({ hash, force: true, replace: router.currentRoute.value.hash === hash })
      }
      item.classList.remove('msg-highlight')
      item.removeAttribute('data-dir-cmd-warn')
      box.scrollTo(item, { topOffset: 44, ...options })
      highlightStart = setTimeout(() => {
        item.classList.add('msg-highlight')
        // Moves the focus to a message that was opened from the search, because the search result fades away.
        if (document.activeElement?.matches('body, [role="search"] *, [role="heading"]')) {
          item.tabIndex = -1
          item.focus({ preventScroll: true })
        }
        if (dirCmdWarn) item.dataset.dirCmdWarn = dirCmdWarn
        setTimeout(
          () => {
            item.classList.remove('msg-highlight')
            item.removeAttribute('data-dir-cmd-warn')
          },
          dirCmdWarn ? 1500 : 4500,
        )
      }, 100)
    },

    ttRequestScrollTo(target, options) {
      scrollBox.value?.scrollTo(target, options)
    },
  }

  watch(
    () => host.ttDisabled?.() ?? {},
    ({ edit }) => {
      if (edit) ttStore.editMsgObj = null
    },
  )

  provide(threadToolsKey, tools)
  provide(lineToolsKey, tools)
  return tools
}
