import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'

const page = besideList(() => import('./DDList.vue'))
const blank = () => import('@/lists/BlankPage.vue')

const demo = (name: string, types: string[], screen: Parameters<typeof page>[2]): RouteRecordRaw =>
  page(`/d/${name}`, undefined, screen, { types })

/** The demo pages. They are blocked on production hosts. */
export const demoRoutes: RouteRecordRaw[] = [
  page('/d', undefined, blank),
  demo('pan-item', ['component'], () => import('./PanItemDemo.vue')),
  demo('adaptable-layout', ['component', 'layout'], () => import('./AdaptableLayoutDemo.vue')),
  demo('slides-transition', ['component', 'utility'], () => import('./SlidesTransitionDemo.vue')),
  demo('slide-viewer', ['component', 'utility'], () => import('./SlideViewerDemo.vue')),
  demo('tag-label', ['css'], () => import('./TagLabelDemo.vue')),
  demo('country-inputs', ['component'], () => import('./CountryInputsDemo.vue')),
  demo('identifiers', ['component', 'utility', 'forms'], () => import('./IdentifiersDemo.vue')),
  demo('date-input', ['component', 'utility', 'forms'], () => import('./DateInputDemo.vue')),
  demo('wizard', ['component'], () => import('./WizardDemo.vue')),
]
