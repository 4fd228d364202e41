import type { Envelope } from '@/core/protocol'
import type { PostForm, PostRecord } from '@/core/protocol/orgs'
import type { MainRoot } from '@/core/root'
import { sendOnce } from '@/core/send-once'
import { hasSameWords, processHtmlTags } from '@/core/text'

/** Shares a post once. Whether another one is meant after the answer was lost is left to the user. */
export async function sharePost(root: MainRoot, org_uid: string, postObj: PostForm): Promise<Envelope> {
  const org = root.knownOrg(org_uid)
  // The newest of the older ones has to be known, or one of them may be taken for this one.
  const { error } = org.posts.length ? {} : await root.getOrgPosts(org_uid)
  if (error) return { error }
  return sendOnce<PostForm, Envelope, number, PostRecord>(root, `post:${org_uid}`, {
    mark: () => Math.max(0, ...org.posts.map(({ post_id }) => post_id)),
    async search(newest, { subject, content }) {
      const { data, error } = await root.getOrgPosts(org_uid)
      const made = data?.find(
        (post) =>
          post.post_id > newest &&
          post.posted_by === root.userObj.user_uid &&
          hasSameWords(post.subject, subject) &&
          hasSameWords(post.body?.content, content),
      )
      return { error, made }
    },
    send: (post) => root.orgAddPost(org_uid, post),
    async found({ subject }, _, isCertain) {
      if (isCertain) return {}
      const text = `You have just shared <b>${processHtmlTags(subject ?? '')}</b>.`
      const buttons = { yesText: 'Share', noText: 'Cancel' }
      const isAnother = await root.$prompt.yesNo('Share another post?', text, buttons).answer
      return isAnother ? undefined : { error: 'The post was not shared again' }
    },
  })(postObj)
}
