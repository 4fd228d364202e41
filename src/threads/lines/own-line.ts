import type { ComputedRef } from 'vue'
import { computed } from 'vue'
import { useRoot } from '@/core/root'
import type { SingleLine, TextLine } from './display-line'

/** What the viewer has written lies on a band. */
export function useIsOwn(props: { msg: TextLine | SingleLine }): ComputedRef<boolean> {
  const root = useRoot()
  return computed(() => !!props.msg.user_uid && props.msg.user_uid === root.userObj.user_uid)
}
