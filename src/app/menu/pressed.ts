import { ref } from 'vue'

/** The entry of a menu that was pressed, for as long as its page is on its way. */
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
