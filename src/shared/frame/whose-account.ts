import type { OwnUser } from '@/core/records/own-user'
import { joinNames } from '@/core/records/people'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'

/** Tells the user whose account a link has signed them in to, because they will write in that name. */
export function tellWhoseAccount({ $toaster }: Root, { first_name, last_name, email }: OwnUser): void {
  const name = processHtmlTags(joinNames(first_name, last_name) || 'a guest')
  const address = email ? ` (${processHtmlTags(email)})` : ''
  $toaster.info(`The link has signed you in as <b>${name}</b>${address}.`, {
    duration: null,
    keepAlive: true,
  })
}
