import { toRaw } from 'vue'
import { debounce } from '../debounce'
import { perRoot } from '../per-root'
import type { Envelope } from '../protocol'
import type { IntegrationChange, IntegrationForm } from '../protocol/integrations'
import type { Integration } from '../records/integrations'
import { Integrations } from '../records/integrations'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { isLostReply } from '../socket/messages'

/** A clinical system that can pass patients into Zozi. */
export interface IntegrationProduct {
  type: string
  alias: string
  desc: string
  /** The maker's page. */
  productLink?: string
}

/** An integration with the catalogue entry of its type. */
export type MyIntegration = Omit<Integration, 'integration'> & { integration?: IntegrationProduct }

/** Connections to practice systems. */
export interface IntegrationsStore {
  myIntegrationsStore: Integration[]
  /** The systems that can be connected. */
  integrations: IntegrationProduct[]
  /** Copies of the records, last used first. The first read loads them. */
  myIntegrations: MyIntegration[]

  /** Loads all records, and gives nothing after a failure. With `only`, just these are stored. */
  getMyIntegrations(only?: string[]): Promise<Integration[] | undefined>
  newIntegration(form: IntegrationForm): Promise<Envelope<Integration>>
  changeIntegration(change: IntegrationChange): Promise<Envelope<Integration>>
  changeIntegrationStatus(status: { int_key: string; disabled: boolean }): Promise<Envelope>
  removeIntegration(integration: MyIntegration): Promise<Envelope>
}

const catalogue: IntegrationProduct[] = [
  {
    type: 'AGFA',
    alias: 'Agfa HealthCare: Enterprise Imaging',
    desc: 'Discover the latest Enterprise Imaging functionalities and workflows',
    productLink: 'https://www.agfahealthcare.com/',
  },
  {
    type: 'BESTPRAC',
    alias: 'Best Practice Premiere (on-premise)',
    desc: 'The Market Leader in Practice Management Software for GPs',
    productLink: 'https://bpsoftware.net/',
  },
  {
    type: 'CANON',
    alias: 'Canon: Vitrea Read',
    desc: 'Providing healthcare systems meaningful data - helping you unlock, analyze and share information',
    productLink: 'https://global.medical.canon/',
  },
  {
    type: 'GENIE',
    alias: 'Genie Solutions: Genie (on-premise)',
    desc: 'Step into the future with Practice Management Software that works the way you do',
    productLink: 'https://www.geniesolutions.com.au/',
  },
  {
    type: 'VURN',
    alias: 'Vurn Group',
    desc: 'Custom integration for the Vurn Group, a provider of cancer care',
  },
  {
    type: 'CLARIO',
    alias: 'InteleOrchestrator (was Clario SmartWorklist)',
    desc: 'Cloud-Based, Vendor-Neutral, Zero-Footprint Radiology Worklist',
    productLink: 'https://www.intelerad.com/',
  },
  {
    type: 'KARISMA',
    alias: 'Kestral: Karisma 3 & 4',
    desc: 'Comprehensive software solution for a more streamlined workflow, featuring integrated reporting, billing and more',
    productLink: 'https://www.kestral.com.au/',
  },
  {
    type: 'MEDDIRECT',
    alias: 'MedicalDirector (on-premise)',
    desc: 'Clinical and Practice Management Software to enable ideal healthcare',
    productLink: 'https://www.medicaldirector.com/',
  },
  {
    type: 'VISAGE',
    alias: 'Pro Medicus: Visage RIS',
    desc: 'Comprehensive, enterprise-class and state-of-the-art Radiology Information System',
    productLink: 'https://www.promed.com.au/',
  },
  {
    type: 'VOYAGER',
    alias: 'Voyager: Voyager PACS',
    desc: 'Voyager PACS is a web-enabled, server-based PACS that provides medical images of any patient to any doctor, anytime, anywhere.',
  },
]

const lastTouched = ({ last_used, create_date }: Pick<Integration, 'last_used' | 'create_date'>) =>
  last_used || create_date || 0

/** Counts the changes made here, because an answer that was already on its way lacks them. */
const changes = perRoot(() => ({ count: 0 }))

const store = (root: Root, data: Integration | Integration[]) =>
  Integrations(root.myIntegrationsStore).upsert([data].flat(), 'COMPARE')

function storeChange(root: Root, { data }: Envelope<Integration>) {
  changes(root).count++
  if (data) store(root, data)
}

/** Stores a complete list, and removes the records that it lacks. */
function storeAll(root: Root, data: Integration[]) {
  const keys = new Set(data.map(({ int_key }) => int_key))
  const known = Integrations(root.myIntegrationsStore)
  for (const { int_key } of [...root.myIntegrationsStore]) if (!keys.has(int_key)) known.remove(int_key)
  store(root, data)
}

const listLoad = perRoot((root) =>
  debounce(async (only: string[]): Promise<Integration[] | undefined> => {
    const { count } = changes(root)
    const { data } = await root.wsApi('my-integrations')
    if (count !== changes(root).count) return root.getMyIntegrations(only)
    if (data && only.length)
      store(
        root,
        data.filter(({ int_key }) => only.includes(int_key)),
      )
    else if (data) storeAll(root, data)
    root.wsCompleted('my-integrations')
    return data
  }, 500),
)

/** The lists that were loaded by a read. Without this, an empty list would be loaded for ever. */
const loadedByReading = new WeakSet<object>()

export const _integrations = rootMixin<IntegrationsStore>()({
  ofUser: () => ({ myIntegrationsStore: [] }),

  computed: {
    integrations: () => catalogue,

    myIntegrations() {
      const list = toRaw(this.myIntegrationsStore)
      if (!this.myIntegrationsStore.length && !loadedByReading.has(list)) {
        loadedByReading.add(list)
        void this.getMyIntegrations()
      }
      const copies = JSON.parse(JSON.stringify(this.myIntegrationsStore)) as Integration[]
      return copies
        .map((record) => ({ ...record, integration: catalogue.find(({ type }) => type === record.type) }))
        .sort((a, b) => lastTouched(b) - lastTouched(a))
    },
  },

  methods: {
    getMyIntegrations(only = []) {
      return listLoad(this)(only)
    },

    async newIntegration(form) {
      const reply = await this.wsApi('new-integration', form)
      storeChange(this, reply)
      return reply
    },

    async changeIntegration(change) {
      const reply = await this.wsApi('change-integration', change)
      storeChange(this, reply)
      return reply
    },

    async changeIntegrationStatus(status) {
      const reply = await this.wsApi('change-integration-status', status)
      storeChange(this, reply)
      return reply
    },

    async removeIntegration({ integration: _product, ...record }) {
      const reply = await this.wsApi('change-integration', { ...record, expired: true })
      changes(this).count++
      if (!reply.error) Integrations(this.myIntegrationsStore).remove(record.int_key)
      // After a lost answer, the server may have removed it.
      if (isLostReply(reply)) void this.getMyIntegrations()
      return reply
    },
  },
})
