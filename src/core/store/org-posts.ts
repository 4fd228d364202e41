import { command } from '../command'
import { unique } from '../list'
import type { Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { OrgPushes, PostForm, PostRecord } from '../protocol/orgs'
import type { KnownOrg } from '../records/orgs'
import { KnownOrgs, PostObjs } from '../records/orgs'
import { askFor } from '../pushed'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { countUnreadPosts } from './orgs'

type PostPushes = Pick<OrgPushes, 'org-post-push' | 'org-post-user-context-push'>
type PostCommand = (org_uid: string, post_id: number) => Promise<Envelope>

/** The news feeds of organisations. */
export interface OrgPostsStore extends PushHandlers<PostPushes> {
  /** Loads posts older than `beforePostId`, or the newest; without `org_uid`, of all own organisations. */
  getOrgPosts(org_uid?: string, beforePostId?: number, limit?: number): Promise<ReplyOf<'org-posts'>>
  /** Loads one post. With `isKept` it is stored, and later pushes update it. */
  getOrgPost(org_uid: string, postId: number, isKept?: boolean): Promise<ReplyOf<'org-posts'>>
  orgAddPost(org_uid: string, postObj: PostForm): Promise<Envelope>
  orgEditPost(org_uid: string, post_id: number, postObj: PostForm): Promise<ReplyOf<'org-edit-post'>>
  orgDeletePost(org_uid: string, post_id: number): Promise<ReplyOf<'org-delete-post'>>
  orgMarkPostRead(org_uid: string, post_id: number): void
  orgLikePost: PostCommand
  orgUnlikePost: PostCommand
}

function storePosts(root: Root, posts: PostRecord[]) {
  for (const org_uid of unique(posts.map((post) => post.org_uid))) {
    const org = root.knownOrg(org_uid)
    const ofOrg = posts.filter((post) => post.org_uid === org_uid)
    PostObjs(org.posts).upsert(ofOrg, 'COMPARE')
    countUnreadPosts(root, org)
  }
}

/** Removes posts that were known before the request and that the page lacks: they were withdrawn. */
function forgetMissing(org: KnownOrg, page: PostRecord[], known: number[], beforePostId = Infinity) {
  const ids = new Set(page.map((post) => post.post_id))
  const oldest = page.length ? Math.min(...ids) : 0
  for (const id of known)
    if (id >= oldest && id < beforePostId && !ids.has(id)) PostObjs(org.posts).remove(id)
}

/** Extends the gapless range of posts by a page that touches it. Otherwise the newest page starts one. */
function extendRuns(root: Root, page: PostRecord[], beforePostId?: number) {
  for (const org_uid of unique(page.map((post) => post.org_uid))) {
    const org = root.knownOrg(org_uid)
    const ids = page.filter((post) => post.org_uid === org_uid).map((post) => post.post_id)
    const oldest = Math.min(...ids)
    const newest = Math.max(...ids)
    const run = org._postRun
    if (run && oldest <= run.newest && (beforePostId ?? Infinity) >= run.oldest) {
      run.oldest = Math.min(run.oldest, oldest)
      run.newest = Math.max(run.newest, newest)
    } else if (!beforePostId) org._postRun = { oldest, newest }
  }
}

export const _orgPosts = rootMixin<OrgPostsStore>()({
  methods: {
    async getOrgPosts(org_uid, beforePostId, limit) {
      const orgs = org_uid ? [this.knownOrg(org_uid)] : this.myOrgs
      const known = orgs.map((org) => ({ org, ids: PostObjs(org.posts).keys() }))
      const { reply, store, isOvertaken, partly } = await askFor(this, 'post', () =>
        this.wsApi('org-posts', { org_uid, beforePostId, limit }),
      )
      if (!reply.data) return reply
      if (partly(reply.data).length) return this.getOrgPosts(org_uid, beforePostId, limit)
      for (const { org, ids } of known) {
        const page = reply.data.filter((post) => post.org_uid === org.org_uid)
        const isOld = (post_id: number) => !isOvertaken({ org_uid: org.org_uid, post_id })
        forgetMissing(org, page, ids.filter(isOld), beforePostId)
        if (!beforePostId && !page.length) org._postRun = null
        countUnreadPosts(this, org)
      }
      extendRuns(this, reply.data, beforePostId)
      await store((posts) => storePosts(this, posts))
      return reply
    },

    async getOrgPost(org_uid, postId, isKept) {
      const { reply, store } = await askFor(this, 'post', () => this.wsApi('org-posts', { org_uid, postId }))
      if (isKept) await store((posts) => storePosts(this, posts))
      return reply
    },

    orgAddPost: command('org-add-post', 'org_uid', 'postObj'),

    async orgEditPost(org_uid, post_id, postObj) {
      const reply = await this.wsApi('org-edit-post', { org_uid, post_id, postObj })
      if (reply.data) storePosts(this, [{ ...reply.data, org_uid, post_id }])
      return reply
    },

    async orgDeletePost(org_uid, post_id) {
      const reply = await this.wsApi('org-delete-post', { org_uid, post_id })
      if (reply.data) storePosts(this, [{ org_uid, post_id: reply.data.post_id, state: 'REMOVED' }])
      return reply
    },

    orgMarkPostRead(org_uid, post_id) {
      void this.wsApi('org-mark-post-read', { org_uid, post_id })
    },
    orgLikePost: command('org-like-post', 'org_uid', 'post_id'),
    orgUnlikePost: command('org-unlike-post', 'org_uid', 'post_id'),

    'on-org-post-push'(posts) {
      storePosts(this, [posts].flat())
    },

    'on-org-post-user-context-push'(changes) {
      const org = KnownOrgs(this.knownOrgStore).get(changes.org_uid)
      if (org && PostObjs(org.posts).has(changes.post_id)) storePosts(this, [changes])
    },
  },
})
