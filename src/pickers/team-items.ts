import { useRoot } from '@/core/root'
import { useWarnExternal } from './external'
import type { Picked } from './picker'
import type { PickerFieldProps } from './picker-field'
import { pickedItems } from './picker-field'
import TeamResultItem from './TeamResultItem.vue'

/** Gives the selected teams as items of a form field, deleted ones first. */
export function useTeamItems(props: PickerFieldProps & { warnExternal?: boolean }) {
  const root = useRoot()
  const { isExternalTeam } = useWarnExternal(props)
  const isDeleted = ({ uid }: { uid: string }) => Number(root.knownTeam(uid).deleted)

  return (picked?: Picked) =>
    pickedItems(picked, props, (uid) => {
      const teamObj = root.knownTeam(uid)
      return {
        name: teamObj.name,
        row: TeamResultItem,
        props: { teamObj },
        external: isExternalTeam(uid) && 'Team',
      }
    }).sort((one, other) => isDeleted(other) - isDeleted(one))
}
