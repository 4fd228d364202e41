import { ref } from 'vue'

/** Keeps which entry of a menu was pressed, until its page has opened. */
export function usePressed() {
  const pressed = ref<string>()
  async function press(entry: string, opening: unknown) {
    pressed.value = entry
    try {
      await opening
    } finally {
      if (pressed.value === entry) pressed.value = undefined
    }
  }
  return { pressed, press }
}
