import '@/shared/styles/index.css'
import { createApp } from 'vue'
import { localStorageSupport } from '@/core/error-reporting'
import { patchGeneralData } from '@/core/persist-migrations'
import MsTeamsTab from './MsTeamsTab.vue'

// Shows a notice if the browser blocks storage for embedded pages.
if (localStorageSupport.can) {
  patchGeneralData()
  createApp(MsTeamsTab).mount('#app')
} else document.body.append(localStorageSupport.createNotice())
