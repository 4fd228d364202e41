/*
 * Builds the registration link of the current organisation, a mailto address that contains it, and
 * an action that copies it. Both values are computed from `orgObj`. They are undefined while
 * `allow_direct_registration` is off.
 */
import { computed } from 'vue'
import type { KnownOrg } from '@/core/records/orgs'
import { useI18n } from '@/core/region'
import { useRoot } from '@/core/root'
import { copyText } from '@/shared/controls/copy-text'

/** The link by which new people register for an organisation, once its admins allow that. */
export function useInviteLink(orgObj: () => KnownOrg) {
  const root = useRoot()
  const { i18n } = useI18n()

  const link = computed(() => {
    const { allow_direct_registration, org_uid } = orgObj()
    return allow_direct_registration ? `${root.config.host}/organisations/${org_uid}/register` : undefined
  })

  const mail = computed(() => {
    if (!link.value) return undefined
    const { org_name } = orgObj()
    // The whole body is encoded below, so that an & in the name does not end the mailto parameter.
    const body = `Join "${org_name}"  ${i18n.value.org} on Zozi for compliant instant messaging and real-time clinical collaboration. Zozi was built for Healthcare professionals to connect and share clinical information.\r\n\r\n${link.value}`
    return `mailto:?subject=${encodeURIComponent(`Join ${org_name} on Zozi`)}&body=${encodeURIComponent(body)}`
  })

  // Call this only while `link` has a value, because the `!` checks nothing at run time.
  const copyLink = () => copyText(link.value!, () => root.$toaster.success('Link copied to clipboard'))

  return { link, mail, copyLink }
}
