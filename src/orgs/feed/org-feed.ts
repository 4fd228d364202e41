import { computed, ref, watch } from 'vue'
import type { KnownOrg, PostObj } from '@/core/records/orgs'
import { isColleague, PostObjs } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** Gives how many posts to load again after a lost connection, because pushes were missed meanwhile. */
const readAgain = (known: number) => (known ? Math.min(Math.max(known, 5), 50) : undefined)

const isShown = ({ state }: PostObj) => state !== 'REMOVED'

/** Gives the loaded posts of an organisation, or a single one that the user has opened. */
export function useOrgFeed(org: KnownOrg) {
  const root = useRoot<MainRoot>()

  /** The id of the oldest post, once the server has no older ones; null if it has no posts at all. */
  const end = ref<number | null>()
  const failed = ref(false)
  const { isRunning: isLoading, run } = useLatestRequest()

  const oldest = computed(() => org._postRun?.oldest ?? null)
  const isEnd = computed(
    () => end.value === oldest.value || (!!oldest.value && oldest.value <= (org.first_post_id ?? 0)),
  )

  /** Leaves out older posts from pushes or the search until the list has been loaded that far. */
  const posts = computed(() => {
    const from = oldest.value ?? (isEnd.value ? 0 : Infinity)
    return org.posts
      .filter((post) => isShown(post) && post.post_id >= from)
      .sort((a, b) => (b.date_posted ?? 0) - (a.date_posted ?? 0))
  })

  async function load(before: number | null, limit?: number) {
    failed.value = false
    const reply = await run(() => root.getOrgPosts(org.org_uid, before ?? undefined, limit))
    if (!reply) return
    failed.value = !reply.data
    if (reply.data?.length === 0) end.value = before
  }

  const focusId = ref<number>()
  const focus = useLatestRequest()
  const focusPost = computed(() => {
    const post = PostObjs(org.posts).get(focusId.value)
    return post && isShown(post) ? post : undefined
  })

  async function focusOn(post_id: number) {
    focusId.value = post_id
    const reply = await focus.run(() => root.getOrgPost(org.org_uid, post_id, true))
    if (reply?.error && !focusPost.value) root.succeeded(reply)
  }

  function showAll() {
    focus.cancel()
    focusId.value = undefined
  }

  function connect() {
    void load(null, readAgain(posts.value.length))
    if (focusId.value && !focusPost.value) void focusOn(focusId.value)
  }
  if (root.wsConnected && !posts.value.length) void load(null)
  // Loads the list again when the user joins or leaves, because members see other posts.
  watch(
    () => isColleague(org),
    () => {
      end.value = undefined
      void load(null)
    },
  )
  useWhen('connected', connect)

  return {
    posts,
    isEnd,
    isLoading,
    failed,
    showMore: () => load(oldest.value),
    focusPost,
    /** The opened post is still loading. */
    isFocusing: computed(() => focus.isRunning.value && !focusPost.value),
    focusOn,
    showAll,
  }
}
