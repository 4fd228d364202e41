import type { Ref } from 'vue'
import { ref, watch } from 'vue'
import { loadPart } from '@/core/lazy'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import type { QELogger } from '../qe/logger'

/** Gives a switch whose state is stored in the browser. */
function storedSwitch(key: string, onChange: (isOn: boolean) => void): Ref<boolean> {
  const isOn = ref(!!persist.getItem(key))
  watch(isOn, (now) => {
    persist.setItem(key, now || null)
    onChange(now)
  })
  return isOn
}

/** Gives a switch that sets a class on the document element. */
function classSwitch(key: string, name: string): Ref<boolean> {
  const apply = (isOn: boolean) => document.documentElement.classList.toggle(name, isOn)
  const isOn = storedSwitch(key, apply)
  apply(isOn.value)
  return isOn
}

/** Gives a switch that reloads the page, because its value is read only at the start. */
const startSwitch = (key: string): Ref<boolean> => storedSwitch(key, () => location.reload())

interface StoredInspector {
  inspectLogger?: boolean
  inspectLoggerDev?: boolean
}

function useInspectorSwitches(logger: QELogger) {
  const key = 'qe:inspector'
  const stored = persist.getItem<StoredInspector>(key, {})
  const inspectLogger = ref(!!stored.inspectLogger)
  const inspectLoggerDev = ref(!!stored.inspectLoggerDev)
  watch(
    [inspectLogger, inspectLoggerDev],
    ([isOn, isDev], [wasOn]) => {
      if (!isOn && isDev) inspectLoggerDev.value = false
      if (isOn || wasOn) void logger.inspectorEnable(isOn, isDev ? 'dev' : undefined)
      persist.setItem(key, isOn ? { inspectLogger: isOn, inspectLoggerDev: isDev } : null)
    },
    { immediate: true },
  )
  return { inspectLogger, inspectLoggerDev }
}

export type QeSwitches = ReturnType<typeof useSwitches>

/** Gives all switches of the panel. Those that are on take effect when the page starts. */
export function useSwitches(root: Root, logger: QELogger) {
  const showActiveElement = ref(false)
  watch(showActiveElement, async (isOn) => {
    const { qeShowActiveElement } = await loadPart(() => import('../qe/active-element'))
    qeShowActiveElement(isOn)
  })
  return {
    ...useInspectorSwitches(logger),
    showActiveElement,
    fakeSafeArea: classSwitch('qe:fakeSafeArea', 'fakeSafeArea'),
    showDebugElement: classSwitch('qe:showDebugElement', 'show-debug'),
    debugNoPointer: classSwitch('qe:debugNoPointer', 'debugNoPointer'),
    dangerAllowPhoneWebApp: storedSwitch('qe:dangerAllowPhoneWebApp', () => {
      // Makes the router check at once whether the current page is allowed.
      if (root.isMobile) root.trigger('tierChange', 'mobile')
    }),
    forceInlineWorker: startSwitch('FORCE_INLINE_WORKER'),
    forceEmailPassLogin: startSwitch('FORCE_EMAIL_PASSWORD_LOGIN'),
  }
}
