import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

const page = (name: string, ...types: string[]): RouteRecordRaw => ({
  ...blankPage(`/d/${name}`),
  meta: { types },
})

/** Each component on a page of its own; blocked where real people work. */
export const demoRoutes: RouteRecordRaw[] = [
  blankPage('/d'),
  page('pan-item', 'component'),
  page('adaptable-layout', 'component', 'layout'),
  page('slides-transition', 'component', 'utility'),
  page('slide-viewer', 'component', 'utility'),
  page('tag-label', 'css'),
  page('country-inputs', 'component'),
  page('identifiers', 'component', 'utility', 'forms'),
  page('date-input', 'component', 'utility', 'forms'),
  page('wizard', 'component'),
]
