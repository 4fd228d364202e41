/*
 * Runs the paged conversation list through three loads, one that succeeds, one that is refused and
 * one that is retried, and checks that all three ask the server for the same thing.
 */
import { ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { mount } from '@/shared/test-mount'
import { useConversationPages } from './conversation-pages'

test('when the list could not be refreshed after a lost connection, another try refreshes it', async () => {
  const page = { keys: ['a'], hasMore: false, lastLoaded: { group_uid: 'a', last_message_timestamp: 1 } }
  const answers = [page, { keys: [], hasMore: false, lastLoaded: {}, error: 'Refused' }, page]
  const getMyMessageGroups = vi.fn(async () => answers.shift())
  let list!: ReturnType<typeof useConversationPages>
  const screen = {
    setup() {
      list = useConversationPages(useRoot<MainRoot>(), ref([]), {
        scrollBox: shallowRef(null),
        end: shallowRef(null),
      })
      return () => null
    },
  }
  // With isDone true, a refresh sends no request for the archive, which would take one of the
  // three answers.
  const { root } = mount(
    screen,
    {},
    {
      messagesFilterObj: { selectFilter: null, textFind: null },
      onboardingStatusMessages: { isDone: true },
      wsConnected: true,
      getMyMessageGroups,
    },
  )
  await vi.waitFor(() => expect(list.isLoading.value).toBe(false))
  root.trigger('connected')
  await vi.waitFor(() => expect(list.hasFailed.value).toBe(true))
  // The failed load had no olderThan cursor, so retry runs a whole refresh, again with forceFetch.
  list.retry()
  await vi.waitFor(() => expect(list.hasFailed.value).toBe(false))
  expect(getMyMessageGroups.mock.calls).toEqual(
    Array(3).fill([{ filters: { archived: false, olderThan: undefined } }, { forceFetch: true }]),
  )
})
