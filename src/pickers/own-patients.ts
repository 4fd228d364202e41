import { computed, ref, watch } from 'vue'
import { wordSearch } from '@/core/list'
import type { PatientSkel } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { searchable } from '@/core/text'
import { useEndlessList } from '@/lists/endless-list'
import { perRecord } from '@/lists/per-record'
import type { MapMyPatients, PickablePatient } from './pickable-patient'

const searchText = perRecord((patient: PatientSkel) => searchable(patient._s))

/** Gives the patients whose primary carer is the user, filtered by text and tag. */
export function useOwnPatients(mapMyPatients: () => MapMyPatients | null | undefined) {
  const root = useRoot<MainRoot>()
  const fields = ref({ searchText: '' })
  const tag = ref<string>()

  const own = computed(() =>
    root.myPatientsSkel.filter(
      ({ _primaryCarer, archived }) => _primaryCarer === root.userObj.user_uid && !archived,
    ),
  )

  function records(): PickablePatient[] {
    const isFound = wordSearch(fields.value.searchText)
    const found = own.value.filter(
      (patient) => isFound(searchText(patient)) && (!tag.value || patient.tags.includes(tag.value)),
    )
    const map = mapMyPatients()
    if (!map) return found
    // Puts patients who cannot be selected last.
    return found
      .map((patient) => map({ ...patient }))
      .sort((a, b) => Number(!!a._disabled) - Number(!!b._disabled))
  }

  const list = useEndlessList({
    records,
    keyOf: (patient) => patient.patient_uid,
    filter: () => ({ textFind: fields.value.searchText, selectFilter: { slug: tag.value } }),
    async load({ olderThan }, options) {
      const searchString = fields.value.searchText || undefined
      const filters = { archived: false, ownedByUser: true, tag: tag.value, searchString, olderThan }
      const page = await root.getMyPatients({ filters }, options)
      // Loads other patients, too, because the text of an empty list depends on whether there are any.
      if (!own.value.length) await root.getMyPatients({ filters: { archived: false } })
      return page
    },
    refetch: (uids) => root.syncKnownPatients(uids),
  })

  watch(
    () => root.wsConnected,
    (isConnected) => isConnected && root.getMyPatientsTags(),
    { immediate: true },
  )

  return { fields, tag, list, hasPatients: computed(() => own.value.length > 0) }
}
