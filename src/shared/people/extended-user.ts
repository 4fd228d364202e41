import type { KnownUser, OrgPosition } from '@/core/records/people'
import { joinNames } from '@/core/records/people'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'

type NamedPosition = OrgPosition & { org_name: string }

/** A user with the texts that the screens show. */
export interface ExtendedUser extends Omit<KnownUser, 'location' | 'profession' | 'specialty'> {
  readonly isContact: boolean
  /** Markup; the names in it are escaped. */
  readonly name: string
  location: string
  profession: string
  specialty: string
  professionSpecialty: string
  /** Empty unless a position is asked for; the primary one comes first. */
  orgPositions: NamedPosition[]
  orgPosition?: NamedPosition
}

export interface ExtendedUserOptions {
  field: keyof ExtendedUser
  lastNameBold?: boolean
  orgUid?: string | null
  noName: string
  noLocation: string
}

const labelOf = (entry: KnownUser['profession']) => (typeof entry === 'string' ? entry : entry?.label) ?? ''

function nameMarkup(user: KnownUser, lastNameBold?: boolean): string {
  const name = lastNameBold
    ? `${processHtmlTags(joinNames(user.title_name, user.first_name))} <b>${processHtmlTags(user.last_name)}</b>`
    : processHtmlTags(user.fullName)
  return `<span class="usr_name${user.deactivated ? ' deactivated' : ''}">${name}</span>`
}

export function extendUser(root: Root, user: KnownUser, options: ExtendedUserOptions): ExtendedUser {
  const { field, lastNameBold, orgUid, noName, noLocation } = options
  const profession = labelOf(user.profession)
  const specialty = labelOf(user.specialty)
  const orgPositions = field.startsWith('orgPosition')
    ? (user.org_positions ?? [])
        .map((position) => ({ ...position, org_name: root.knownOrg(position.org_uid).org_name ?? '' }))
        .sort((a, b) => Number(!!b.org_position_primary) - Number(!!a.org_position_primary))
    : []
  return {
    ...user,
    get isContact() {
      return root.myContactsStore.includes(user.user_uid)
    },
    get name() {
      return user.first_name ? nameMarkup(user, lastNameBold) : processHtmlTags(noName)
    },
    fullName: user.fullName || noName,
    location: user.location?.label || noLocation,
    profession,
    specialty,
    professionSpecialty: [profession, specialty].filter(Boolean).join(', '),
    orgPositions,
    orgPosition: orgUid ? orgPositions.find(({ org_uid }) => org_uid === orgUid) : orgPositions[0],
  }
}
