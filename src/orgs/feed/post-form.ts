/*
 * Gives the form values of a post, either blank or taken from an existing one, with the same
 * defaults in both cases: a missing priority becomes NORMAL and a missing public flag becomes
 * false.
 */
import type { PostObj } from '@/core/records/orgs'
import type { Priority } from '@/core/records/priority'

/** The fields of a post. The uploader holds its files. */
export interface PostFields {
  subject: string | null
  content: string | null
  priority: Priority
  public: boolean
  post_type: PostObj['post_type']
}

export const blankPost = (): PostFields => ({
  subject: null,
  content: null,
  priority: 'NORMAL',
  public: false,
  post_type: null,
})

export const fieldsOfPost = ({
  subject,
  body,
  priority,
  public: isPublic,
  post_type,
}: PostObj): PostFields => ({
  subject,
  content: body?.content ?? null,
  priority: priority ?? 'NORMAL',
  public: !!isPublic,
  post_type,
})
