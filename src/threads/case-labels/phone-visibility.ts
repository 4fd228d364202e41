import type { InjectionKey, Ref } from 'vue'
import { onScopeDispose, provide, ref } from 'vue'

export interface PhoneVisibility {
  itlPhoneVisible: Readonly<Ref<boolean>>
  itlShowPhone(): void
}

export const phoneVisibilityKey: InjectionKey<PhoneVisibility> = Symbol('phone visibility')

/** Shows the phone numbers on a screen for a minute after the user has asked for them. */
export function usePhoneVisibility(): PhoneVisibility {
  const itlPhoneVisible = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  const visibility = {
    itlPhoneVisible,
    itlShowPhone() {
      itlPhoneVisible.value = true
      clearTimeout(timer)
      timer = setTimeout(() => (itlPhoneVisible.value = false), 60_000)
    },
  }
  onScopeDispose(() => clearTimeout(timer))
  provide(phoneVisibilityKey, visibility)
  return visibility
}
