import '@/shared/styles/index.css'
import { createApp } from 'vue'
import { localStorageSupport } from '@/core/error-reporting'
import { patchGeneralData } from '@/core/persist-migrations'
import MsTeamsTab from './MsTeamsTab.vue'

// Some browsers let no page inside another one store anything.
if (localStorageSupport.can) {
  patchGeneralData()
  createApp(MsTeamsTab).mount('#app')
} else document.body.append(localStorageSupport.createNotice())
