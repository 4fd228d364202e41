import type { VNode } from 'vue'
import { Comment, Fragment, onBeforeUpdate, reactive, Text, watchEffect } from 'vue'

const isSomething = ({ type, children }: VNode): boolean => {
  if (type === Comment) return false
  if (type === Text) return !!String(children).trim()
  return type !== Fragment || (children as VNode[]).some(isSomething)
}

/** Gives which slots have content, and keeps this up to date. */
export function useSlotContent<Name extends string>(
  slots: { [N in Name]?: () => VNode[] },
  names: readonly Name[],
): Readonly<Record<Name, boolean>> {
  const has = reactive({}) as Record<Name, boolean>
  const look = () => {
    for (const name of names) has[name] = !!slots[name]?.().some(isSomething)
  }
  watchEffect(look)
  onBeforeUpdate(look)
  return has
}
