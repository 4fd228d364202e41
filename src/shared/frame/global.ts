import AvatarThumbnail from '../people/AvatarThumbnail.vue'
import BackHeader from '../controls/BackHeader.vue'
import CopyText from '../controls/CopyText.vue'
import FormatTime from '../controls/FormatTime.vue'
import KnownOrg from '../people/KnownOrg.vue'
import KnownTeam from '../people/KnownTeam.vue'
import KnownUser from '../people/KnownUser.vue'
import MetaTitle from './MetaTitle.vue'
import ScrollBox from '../controls/ScrollBox.vue'

/** The components that every template uses without an import. */
export const globalComponents = {
  ScrollBox,
  AvatarThumbnail,
  KnownUser,
  FormatTime,
  KnownOrg,
  KnownTeam,
  MetaTitle,
  BackHeader,
  CopyText,
}

type Globals = typeof globalComponents

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface GlobalComponents extends Globals {}
}
