import AvatarThumbnail from './AvatarThumbnail.vue'
import BackHeader from './BackHeader.vue'
import CopyText from './CopyText.vue'
import FormatTime from './FormatTime.vue'
import KnownOrg from './KnownOrg.vue'
import KnownTeam from './KnownTeam.vue'
import KnownUser from './KnownUser.vue'
import MetaTitle from './MetaTitle.vue'
import ScrollBox from './ScrollBox.vue'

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
