/*
 * Mirrors the patient who is open in the practice system onto the root, and shows the number of
 * unread items on the top bar's panel. followTopBar loads the library, and connect then subscribes
 * to its patient events. The events serve only as signals: each one, like the timer after the
 * start, runs the same read, which sets pcsPtStatus and pcsCurrentPtObj from a fresh answer.
 */
import { birthDate } from '@/core/birth-date'
import { loadScript } from '@/core/load-script'
import type { MainRoot } from '@/core/root'
import type { PatientForm } from '@/patients/form/patient-form'

type Texts<Names extends string> = Partial<Record<Names, string | null>>

interface PatientData {
  Consent?: { PatientConsentGiven?: boolean }
  Demographics?: {
    Name?: Texts<'FirstName' | 'Surname'>
    DoB?: string
    Gender?: string
    Address?: Texts<'AddressLine1' | 'PostCode'>
  }
  Telecoms?: Texts<'PhoneHome' | 'PhoneMobile' | 'PhoneWork'>
}

interface ProviderData {
  Name?: Texts<'Title' | 'FirstName' | 'Surname'>
  Telecoms?: Texts<'PhoneMobile' | 'Email'>
}

type PatientEvent = `OnPatient${'Changed' | 'DataChanged' | 'Closed' | 'ConsentChanged'}Event`

/** The part of the top bar's library that the client uses. */
interface TopBarLibrary {
  isTopbarAvailable(): boolean
  Provider: new () => { getProviderData(): Promise<{ Data: ProviderData }> }
  Patient: new () => {
    getPatientData(): Promise<{ Data: PatientData } | null>
    /** Sets the number on the panel; null removes it. */
    notify(count: number | null): void
  }
  TopbarEvents: new () => Record<PatientEvent, () => { on(handler: () => void): void }>
}

declare global {
  interface Window {
    TPALib?: TopBarLibrary
    pcsTopbar?: MainRoot
  }
}

/** The patient who is open in the practice system, as fields of the form for a new patient. */
export type PracticePatient = Omit<PatientForm, 'provider' | 'identifiers'>

function patientFrom({ Demographics = {}, Telecoms }: PatientData): PracticePatient {
  const { Name, DoB, Gender, Address } = Demographics
  // An empty postcode gives null like a missing one, while '3000' gives { label: '3000', postcode:
  // '3000' }.
  const postcode = Address?.PostCode
  return {
    first_name: Name?.FirstName ?? null,
    last_name: Name?.Surname ?? null,
    dob: birthDate(String(DoB ?? '')),
    gender: Gender ?? null,
    contact_phone: Telecoms?.PhoneHome ?? null,
    mobile_phone: Telecoms?.PhoneMobile ?? null,
    work_phone: Telecoms?.PhoneWork ?? null,
    address_street: Address?.AddressLine1 ?? null,
    suburbPostcode: postcode ? { label: postcode, postcode } : null,
    medicalLocation: null,
    clinical_info: null,
    patient_id: null,
  }
}

/**
 * 'Dr' becomes 'Dr.'; an empty or missing title becomes null.
 */
const registrationFrom = ({ Name, Telecoms }: ProviderData) => ({
  title_name: Name?.Title ? `${Name.Title}.` : null,
  first_name: Name?.FirstName,
  last_name: Name?.Surname,
  country: { text: 'Australia', value: 'AU' },
  mobile_phone: Telecoms?.PhoneMobile,
  email: Telecoms?.Email,
})

const firstRead = 1000

/** Keeps the root up to date with the practice system. */
export async function followTopBar(root: MainRoot): Promise<void> {
  window.pcsTopbar = root
  root.pcsPtStatus = 'NO_PATIENT'
  await loadScript('/libs/tpalib-2.5.0')
  // The script must have run by now, because window.TPALib comes from it; if the await throws,
  // nothing is connected.
  connect(root, window.TPALib!)
}

function connect(root: MainRoot, library: TopBarLibrary) {
  root.pcsTopbarActive = library.isTopbarAvailable()
  const provider = new library.Provider()
  const patient = new library.Patient()
  const events = new library.TopbarEvents()

  // Asks for the provider anew at each call, and resolves to false while the top bar is not
  // available.
  root.pcsTopbarRegisterObj = async () =>
    root.pcsTopbarActive && registrationFrom((await provider.getProviderData()).Data)

  // Number of the newest read. If two events start reads 1 and 2 and answer 1 comes last, 1
  // differs from `latest`, so the old patient cannot overwrite the new one.
  let latest = 0
  /** Reads the open patient. Clears the current one first, because it may be the previous patient. */
  async function readPatient() {
    const reading = ++latest
    root.pcsCurrentPtObj = null
    // A failed read counts as no patient: null leads to 'NO_PATIENT' below.
    const answer = await patient.getPatientData().catch((failure: unknown) => {
      console.error('The top bar does not tell the patient', failure)
      return null
    })
    if (reading !== latest) return
    const data = answer?.Data
    // Only an explicit false withholds the patient; missing consent data goes on to the next test.
    if (data?.Consent?.PatientConsentGiven === false) root.pcsPtStatus = 'NO_CONSENT'
    else if (!data?.Demographics) root.pcsPtStatus = 'NO_PATIENT'
    else {
      root.pcsPtStatus = 'ACTIVE'
      root.pcsCurrentPtObj = patientFrom(data)
    }
  }
  for (const name of ['Changed', 'DataChanged', 'Closed', 'ConsentChanged'] as const)
    events[`OnPatient${name}Event`]().on(() => void readPatient())
  setTimeout(readPatient, firstRead)

  // Sends the count once at the start and after each change; 0 becomes null, which removes the
  // number.
  root.$watch(
    () => {
      const { groups, cases, patients, teams } = root.unreads
      return groups.all.length + cases.all.length + patients.total.length + teams.length
    },
    (count: number) => patient.notify(count || null),
    { immediate: true },
  )
}
