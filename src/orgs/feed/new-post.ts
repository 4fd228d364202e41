/*
 * Shares a post in an organisation's feed while avoiding a duplicate. Before sending, the mark
 * notes the latest time and the highest known post id; `find` then searches the server's list for
 * a post by the user with the same words that lies past both. When the callback of `send` is given
 * such a post, it answers with an empty reply instead of adding another.
 */
import { latestTime, once } from '@/core/once'
import type { PostForm, PostRecord } from '@/core/protocol/orgs'
import type { Root } from '@/core/root'
import { hasSameWords, processHtmlTags } from '@/core/text'

type Sent = PostForm & { org_uid: string }

export const sharingPost = once<Sent, { since: number; newest: number }, PostRecord>({
  kind: 'post',
  // With known ids 4 and 9, `newest` is 9 and only ids from 10 can match; the 0 keeps it finite
  // when no posts are known.
  mark: (root, { org_uid }) => ({
    since: latestTime(root),
    newest: Math.max(0, ...root.knownOrg(org_uid).posts.map(({ post_id }) => post_id)),
  }),
  async find(root, { org_uid, subject, content }, { since, newest }) {
    const { data, error } = await root.getOrgPosts(org_uid)
    const made = data?.find(
      (post) =>
        post.post_id > newest &&
        post.date_posted! > since &&
        post.posted_by === root.userObj.user_uid &&
        hasSameWords(post.subject, subject) &&
        hasSameWords(post.body?.content, content),
    )
    return { error, made }
  },
  names: (_, made, { org_uid, subject }) => ({
    there: made.subject ?? '',
    path: `/orgs/${org_uid}?announcement=${made.post_id}`,
    wanted: subject ?? '',
  }),
  missing: (_, { subject }, made) =>
    made ? undefined : `Your post <b>${processHtmlTags(subject ?? '')}</b> was not shared.`,
})

/** Shares a post once. `writing` is the key of its draft. */
export const sharePost = (root: Root, writing: string, org_uid: string, post: PostForm) =>
  sharingPost.send(root, writing, { ...post, org_uid }, async (made) =>
    made ? {} : root.orgAddPost(org_uid, post),
  )
