import { loadPart } from '@/core/lazy'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import type { PracticePatient } from '../top-bar-host'

/** The state of the practice system whose top bar shows the client in a panel. Loaded only there. */
export interface TopBarStore {
  pcsTopbarActive: boolean
  /** Whether a patient is open there who may be imported; null outside the top bar. */
  pcsPtStatus: 'NO_PATIENT' | 'NO_CONSENT' | 'ACTIVE' | null
  pcsCurrentPtObj: PracticePatient | null
}

export const topBarMixin = rootMixin<TopBarStore, MainRoot>()({
  ofPage: () => ({ pcsTopbarActive: false, pcsPtStatus: null, pcsCurrentPtObj: null }),

  created() {
    if ('topbarSyncRequests' in window)
      void loadPart(() => import('../top-bar-host')).then(({ followTopBar }) => followTopBar(this))
  },
})
