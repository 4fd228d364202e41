import type { Words } from '@/core/region'
import type { Root } from '@/core/root'

/** A screen that feedback can be about. */
export interface ScreenOption {
  value: string
  /** The label, if it differs from the value. */
  text?: string
}

export const feedbackScreens = ({ Orgs }: Words): ScreenOption[] => [
  { value: 'Single Chat', text: 'Single Message Chat' },
  { value: 'Group Chat', text: 'Group Message Chat' },
  ...[
    'Patient Card',
    'Referral',
    'Handover',
    Orgs,
    'Profile',
    'Zozi Call',
    'Settings',
    'Login',
    'Case Create',
    'Case View',
    'Team Chat',
    'Team Join/ Create',
    'Guest Chat',
    'Register',
  ].map((value) => ({ value })),
  { value: 'Other Screen', text: 'Other - please specify' },
]

/** Bucket names by host, kept until the page is reloaded. */
const buckets = new Map<string, string>()

/** Gives the bucket for attachments, or undefined if the server names none; the form then takes no files. */
export async function feedbackBucket(root: Root): Promise<string | undefined> {
  const { host } = root.config
  if (!buckets.has(host)) {
    const name = await root.submitFeedback({ getBucket: 'feedback' })
    if (typeof name === 'string' && name) buckets.set(host, name)
  }
  return buckets.get(host)
}
