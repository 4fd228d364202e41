import { computed, reactive, ref, watch } from 'vue'
import { httpApi } from '@/core/http'
import { insist } from '@/core/persevere'
import type { Envelope } from '@/core/protocol/envelope'
import { hasServer } from '@/core/api-hosts'
import { useI18n, useI18nActions } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import type { GuestUpgrade } from '@/core/store/account'
import {
  anyInvalid,
  fieldState,
  isEmail,
  isFilled,
  passesRules,
  setValueIf,
  trimValues,
} from '@/shared/forms/form'
import { customBeforeRouteLeave } from '@/shared/forms/route-leave'
import { useSubmit } from '@/shared/forms/submit'
import { decoded, hashPairs, loginHints } from '../login/login-form'
import { newPasswordState } from '../new-password'
import { signInMeta } from '@/shared/frame/sign-in-meta'

const blankForm = () => ({
  first_name: null as string | null,
  last_name: null as string | null,
  email: null as string | null,
  password: null as string | null,
  agree: null as boolean | null,
  integration_type: null as string | null,
  custom_id: null as string | null,
  integration_webhook: null as string | null,
})

function hintsIn(hash: string) {
  const { first_name, last_name } = hashPairs(hash)
  return {
    ...loginHints(hash),
    ...(first_name && { first_name: decoded(first_name) }),
    ...(last_name && { last_name: decoded(last_name) }),
  }
}

/** Time that the practice system around the page needs to get ready (ms). */
const topbarDelay = 3000

/** Creates an account and signs in with it. Other programs and the links of guests fill in some fields. */
export function useRegister(root: MainRoot) {
  const { name, params } = root.$route
  const isUpgrade = name === 'Register-Upgrade'
  const { sending, failed, errors, submit } = useSubmit('register')

  const page = reactive({
    form: { ...blankForm(), ...hintsIn(root.$route.hash) },
    /** The user has confirmed that they work in health care. */
    canUseForm: false,
    /** The e-mail address of a guest who becomes a member, which cannot be changed. */
    guestEmail: null as string | null,
    guestName: null as string | null,
    /** Why the form is closed: the link is invalid, or the address uses single sign-on. */
    closed: null as 'link' | 'sso' | null,
    isRegistered: false,
  })
  const { form } = page

  const fields = computed(() => ({
    first_name: fieldState(form.first_name, { required: isFilled(form.first_name) }),
    last_name: fieldState(form.last_name, { required: isFilled(form.last_name) }),
    email: fieldState(form.email, { required: isFilled(form.email), email: isEmail(form.email) }),
    password: newPasswordState(form.password),
    agree: fieldState(form.agree, { required: form.agree === true }),
  }))

  /** Fills in known values, except in fields that the user has filled in or emptied. */
  function fillIn(known: object) {
    for (const [field, value] of Object.entries(known)) {
      const now = form[field as keyof typeof form]
      if (isFilled(value) && !isFilled(now) && now !== '') Object.assign(form, { [field]: value })
    }
  }

  const freeDomains = ref<string[]>([])
  const freeDomain = ref<string>()
  const { apiHost } = useI18n()

  function checkDomain() {
    const domain = form.email?.split('@')[1]?.trim().toLowerCase()
    freeDomain.value = domain && freeDomains.value.includes(domain) ? domain : undefined
  }

  async function loadFreeDomains() {
    const { data } = await httpApi<Envelope<string[]>>(`${root.config.apiHost}/api/free-email-domains`)
    freeDomains.value = data ?? []
    checkDomain()
  }
  watch(apiHost, loadFreeDomains, { immediate: true })

  /** False until the region of the organisation is known, because the account is created there. */
  const isRegionKnown = ref(name !== 'Org-Registration')
  async function findRegion() {
    const { data } = await root.getDirectRegoCountry(String(params.org_uid))
    if (data && hasServer(root.config.host, data)) await useI18nActions(root.config).setRegion(data)
    isRegionKnown.value = true
  }

  /** Checks the link of a guest. Gives false if the server's answer was lost. */
  async function checkUpgrade(): Promise<boolean> {
    const asked = apiHost.value
    const reply = await root.guestValidateUpgrade(String(params.code))
    if (asked !== apiHost.value) return checkUpgrade()
    if (isLostReply(reply)) return false
    takeUpgrade(reply)
    return true
  }

  function takeUpgrade({ data, error }: Envelope<GuestUpgrade>) {
    if (error || !data) {
      page.closed = 'link'
      root.$toaster.warn('Invalid Link')
      return
    }
    page.closed = null
    const known = Object.entries(data).map(([field, value]) => [
      field,
      typeof value === 'string' ? decoded(value) : value,
    ])
    fillIn(Object.fromEntries(known))
    page.guestName = form.first_name
    if (!data.email) return
    page.guestEmail = form.email = decoded(data.email)
  }

  async function askTopbar() {
    const known = await root.pcsTopbarRegisterObj?.()
    if (!known) return
    fillIn(known)
    page.canUseForm = true
  }

  if (root.registerObj) {
    Object.assign(form, root.registerObj)
    page.canUseForm = true
    root.registerObj = undefined
  }
  if (isUpgrade) void insist(checkUpgrade, () => root.$route.params.code === params.code)
  setTimeout(askTopbar, topbarDelay)
  // Checks again after a change of region, because each region's server knows only the links that it has
  // sent.
  watch(apiHost, () => page.closed === 'link' && checkUpgrade())
  if (!isRegionKnown.value) void findRegion()
  watch(
    () => root.$route.hash,
    (hash) => Object.assign(form, hintsIn(hash)),
  )

  async function signIn() {
    const { email, password } = form
    const reply = await root.loginUser({ email, password, meta: signInMeta(root.buildInfo) })
    if (reply?.data) return
    const reason = reply?.error ? `${reply.error} ` : ''
    root.$toaster.warn(`${reason}Your account is ready. Please login.`, { keepAlive: true })
    await root.$router.push('/')
  }

  async function register() {
    if (!page.canUseForm || page.isRegistered) return
    const $invalid = anyInvalid(fields.value)
    setValueIf(form, false, null, ['agree'])
    if (!passesRules(root, { $invalid }, form, ['first_name', 'last_name', 'email', 'password'])) return
    trimValues(form, ['first_name', 'last_name', 'email'])
    const reply = await submit<Envelope | false>(async () => {
      const answer = await root.registerUser({ ...form, ...(isUpgrade && { upgrade_token: params.code }) })
      if (answer.error === 'SSO_USER_EXISTS') {
        page.closed = 'sso'
        return false
      }
      return answer
    })
    if (!reply) return
    page.isRegistered = true
    globalThis.newRegistration = true
    await signIn()
  }

  customBeforeRouteLeave((to, from) => {
    const isChanged = Object.values(form).some((value) => value !== null && value !== '')
    if (to.path === from.path || !isChanged || page.isRegistered || page.closed) return true
    return root.$prompt.yesNo('Leave registration?', 'Leave without registering?').answer
  })

  return reactive({
    page,
    form,
    fields,
    errors,
    sending,
    failed,
    freeDomain,
    isRegionKnown,
    checkDomain,
    register,
  })
}
