import type { InjectionKey } from 'vue'

/** The id of the element that names the modal around it. */
export const modalTitleId: InjectionKey<string> = Symbol('modalTitleId')
