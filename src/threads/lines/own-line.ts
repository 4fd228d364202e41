import type { ComputedRef } from 'vue'
import { computed } from 'vue'
import { useRoot } from '@/core/root'
import type { SingleLine, TextLine } from './display-line'

/** Whether the user wrote the line. Such lines have a background of their own. */
export function useIsOwn(props: { msg: TextLine | SingleLine }): ComputedRef<boolean> {
  const root = useRoot()
  return computed(() => !!props.msg.user_uid && props.msg.user_uid === root.userObj.user_uid)
}
