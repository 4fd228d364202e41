/**
 * Plays the sounds of a call; a playback that fails is only logged.
 */
export const soundPath = (name: string) => `/sounds/zozi_call_${name}.wav`

export function playSound(name: 'user_enters' | 'user_leaves'): void {
  new Audio(soundPath(name)).play().catch((failure) => console.warn('A sound cannot be played', failure))
}
