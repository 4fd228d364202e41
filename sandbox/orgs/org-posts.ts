/*
 * Keeps the posts of organisations and answers the requests to list, write, edit, delete, read and
 * like them. Writing, editing and deleting go through `byAdmin`; marking as read and liking go
 * through `find`, which needs only the right to read. The handlers change the stored post first
 * and then push it, because the pushes are made from that same object.
 */
import type { OrgRequests, PostForm } from '../../src/core/protocol/orgs'
import type { SandboxOrg, SandboxPost } from './org-records'
import {
  byAdmin,
  isAdmin,
  isColleague,
  mayRead,
  notApproved,
  orgPeople,
  postFor,
  pushOrg,
  pushPost,
} from './org-records'
import { notify } from '../messages/message-records'
import type { Asker, Handlers, World } from '../world'

/**
 * Picks the requests by the pattern of their names, so a new one that fits, such as
 * "org-pin-post", needs a handler here before the types agree.
 */
type PostRequests = Pick<OrgRequests, Extract<keyof OrgRequests, `org-${string}post${string}`>>

const pageSize = 5
const notFound = { error: 'Post not found' }

/**
 * Shared by all organisations and worlds in the process. Ids only rise, which the paging by
 * `beforePostId` relies on.
 */
let lastPostId = 0

export function addPost(
  org: SandboxOrg,
  posted_by: string,
  date_posted: number,
  { content, ...form }: PostForm,
): SandboxPost {
  // The form overrides the defaults above it but not the fields below it, so it cannot set the
  // author, dates or likes. The author counts as the first reader.
  const post: SandboxPost = {
    post_id: ++lastPostId,
    org_uid: org.org_uid,
    body: { content },
    subject: null,
    attached: null,
    priority: 'NORMAL',
    public: false,
    post_type: null,
    ...form,
    posted_by,
    date_posted,
    date_edited: null,
    last_edited_by: null,
    state: null,
    likes: [],
    readers: new Set([posted_by]),
  }
  org.posts.push(post)
  return post
}

export const orgPostsHandlers = (world: World): Handlers<PostRequests> => {
  /** Gives the post if the asker may read it. */
  const find = ({ org_uid, post_id }: { org_uid: string; post_id: number }, me: Asker) => {
    const org = world.orgs.get(org_uid)
    const post = org?.posts.find((known) => known.post_id === post_id)
    return org && post && mayRead(org, post, me.uid) ? { org, post } : undefined
  }

  const like = (likes: boolean) => (payload: { org_uid: string; post_id: number }, me: Asker) => {
    const found = find(payload, me)
    if (!found) return notFound
    // Taking the user out first means that liking twice still counts once.
    const others = found.post.likes.filter((uid) => uid !== me.uid)
    found.post.likes = likes ? [...others, me.uid] : others
    pushPost(world, found.org, found.post)
    return {}
  }

  return {
    'org-posts': ({ org_uid, postId, beforePostId = Infinity, limit = pageSize }, me) => {
      const asked = org_uid ? [world.orgs.get(org_uid)] : [...world.orgs.values()]
      return {
        data: asked.flatMap((org) => {
          // Without `org_uid` only organisations the user belongs to or follows are listed. For a
          // named one `mayRead` alone decides. The limit applies to each organisation: of twelve
          // readable posts, the first page gives 12 to 8, and asking before 8 gives 7 to 3.
          if (!org || !(org_uid || isColleague(org, me.uid) || org.followers.has(me.uid))) return []
          return org.posts
            .filter((post) => !post.state && mayRead(org, post, me.uid))
            .filter((post) => (postId ? post.post_id === postId : post.post_id < beforePostId))
            .slice(-limit)
            .reverse()
            .map((post) => postFor(post, me.uid))
        }),
      }
    },

    'org-add-post': byAdmin(world, (org, { postObj }, me) => {
      if (!org.record.approved) return notApproved
      const post = addPost(org, me.uid, world.now(), postObj)
      pushPost(world, org, post)
      pushOrg(world, org.org_uid)
      const readers = [...orgPeople(org)].filter((uid) => uid !== me.uid && mayRead(org, post, uid))
      notify(world, readers, {
        title: org.record.org_name ?? '',
        body: post.subject ?? '',
        data: { type: 'new-org-post', postObj: { org_uid: org.org_uid, post_id: post.post_id } },
      })
      return undefined
    }),

    'org-edit-post': byAdmin(world, (org, { post_id, postObj: { content, ...form } }, me) => {
      const post = org.posts.find((known) => known.post_id === post_id)
      // A post of type "user" can be edited only by its author, even among admins.
      if (!post || (post.post_type === 'user' && post.posted_by !== me.uid)) return notFound
      Object.assign(post, form, { body: { content }, date_edited: world.now(), last_edited_by: me.uid })
      pushPost(world, org, post)
      return { data: postFor(post, me.uid) }
    }),

    'org-delete-post': byAdmin(world, (org, { post_id }) => {
      const post = org.posts.find((known) => known.post_id === post_id)
      if (!post) return notFound
      // The post stays in the list with its id; 'org-posts' leaves out those with a state.
      post.state = 'REMOVED'
      pushPost(world, org, post)
      pushOrg(world, org.org_uid)
      return { data: { post_id } }
    }),

    'org-mark-post-read': (payload, me) => {
      const found = find(payload, me)
      if (!found) return notFound
      const { org, post } = found
      // A repeated request changes no count and pushes nothing.
      if (post.readers.has(me.uid)) return {}
      post.readers.add(me.uid)
      const read_by = post.readers.size
      world.push([me.uid], 'org-post-user-context-push', { ...payload, hasRead: true, read_by })
      const admins = org.members.map((member) => member.user_uid).filter((uid) => isAdmin(org, uid))
      // Each admin gets a version of their own, because `postFor` depends on who is looking.
      for (const uid of admins) world.push([uid], 'org-post-push', postFor(post, uid))
      return {}
    },

    'org-like-post': like(true),
    'org-unlike-post': like(false),
  }
}
