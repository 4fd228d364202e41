import { computed, reactive, ref, watch } from 'vue'
import { staffDomain } from '@/core/deployment'
import { httpApi } from '@/core/http'
import { stayAt } from '@/core/per-root'
import { insist } from '@/core/persevere'
import type { Envelope } from '@/core/protocol'
import type { GuestSignIn } from '@/core/protocol/guests'
import type { PhoneValue } from '@/core/records/identifiers'
import { lostReply } from '@/core/socket/messages'
import { resendPause, usePause } from '@/shared/controls/pause'
import { anyInvalid } from '@/shared/forms/form'
import { signInMeta } from '@/shared/frame/sign-in-meta'
import type { GuestRoot } from '../root'
import { chatPathIn } from '../router'
import type { GuestLoginForm } from './form'
import {
  addCountriesOf,
  allowCodes,
  emptyLoginForm,
  keepLoginForm,
  loginFormStates,
  storedLoginForm,
} from './form'
import { linkOf } from './link'

/** As long as the server refuses. */
const attemptPause = 300_005

/** Signing in with a passcode that is sent to an address or a number. `loadWindow` loads where it is entered. */
export function useGuestSignIn(root: GuestRoot, loadWindow: () => Promise<unknown>) {
  const loginObj = reactive(emptyLoginForm())
  /** What the guest has typed or chosen stays, whatever arrives later. */
  const touched = reactive(new Set<'auth_type' | 'email' | 'mobile_phone_obj'>())
  /** The token in the address is worth nothing any more: the contact that it stood for can be typed. */
  const isTokenRefused = ref(false)
  const link = computed(() => {
    const current = linkOf(root)
    return { ...current, isLocked: current.isLocked && !isTokenRefused.value }
  })
  const showEmail = computed(() =>
    link.value.isOutbound ? loginObj.auth_type === 'email_password' : link.value.isForGuests,
  )
  const showMobile = computed(() => !link.value.isOutbound || loginObj.auth_type === 'mobile_otp')
  const hasTried = ref(false)
  const states = computed(() => loginFormStates(loginObj, link.value.isLocked, hasTried.value))
  const isInvalid = computed(() => !loginObj.auth_type || anyInvalid(states.value))

  /** Whose code is awaited, and where it went, while its window is open. */
  const awaited = ref<{ user_uid: string; form: GuestLoginForm }>()
  const serverErrors = ref<Record<string, unknown>>({})
  const failed = ref(false)
  const isExpired = ref(false)
  const resendPermission = usePause(resendPause)
  const attemptPermission = usePause(attemptPause)
  const ipCountryCode = ref<string>()

  function prefill() {
    const { isOutbound, isForPatients, isForGuests, isLocked } = link.value
    const contact = root.currentTeamPublic?.caseContact
    const stored = storedLoginForm()
    // Without the token that stands for it, a masked contact is of no use.
    const source = contact ? (isLocked ? contact : {}) : stored
    const sourceType = contact ? (contact.email ? 'email_password' : 'mobile_otp') : stored.auth_type
    const isFree = (field: 'auth_type' | 'email' | 'mobile_phone_obj') => isLocked || !touched.has(field)

    if (isFree('auth_type'))
      loginObj.auth_type = !isOutbound && isForPatients ? 'mobile_otp' : (sourceType ?? 'email_password')
    if (isFree('email')) loginObj.email = source.email ?? null
    if (isFree('mobile_phone_obj'))
      loginObj.mobile_phone_obj = { ...loginObj.mobile_phone_obj, ...source.mobile_phone_obj }
    loginObj.first_name = source.first_name ?? null
    loginObj.last_name = source.last_name ?? null
    if (isForGuests) loginObj.keep_login = false
  }

  async function askCountry() {
    const url = `${root.config.apiHost}/api/ip-country-code`
    const { countryCode, error } = await httpApi<Envelope & { countryCode?: string }>(url)
    ipCountryCode.value = countryCode
    return !error
  }

  // The server of the team's region is asked, or that of the last visit when there is no such team.
  void root.currentTeamAnswer.then(() => insist(askCountry, stayAt(root)))

  watch(
    () => {
      const team = root.currentTeamPublic
      const isKnown = team?._loadState === 'OK' || (team?._loadState === 'LOAD' && !!link.value.loginType)
      return isKnown && [team.team_uid, team._loadState, link.value.loginType, link.value.isLocked].join()
    },
    (ready) => ready && prefill(),
    { immediate: true },
  )

  // What was chosen at another link may be no way at this one.
  watch(
    () => !!link.value.loginType && !showEmail.value && loginObj.auth_type === 'email_password',
    (isHidden) => isHidden && (loginObj.auth_type = 'mobile_otp'),
    { immediate: true },
  )

  /** Whoever types a contact of their own goes on without the token. */
  function dropToken() {
    const { guest_outbound_token: token, ...query } = root.$route.query
    if (isTokenRefused.value && token) void root.$router.replace({ path: root.$route.path, query })
  }

  const defaultCountry = computed(() =>
    allowCodes.includes(ipCountryCode.value ?? '') ? ipCountryCode.value : undefined,
  )

  const outboundToken = () => (root.$route.query.guest_outbound_token as string | undefined) || undefined

  function request(form: GuestLoginForm): GuestSignIn {
    const { auth_type, email, mobile_phone_obj, first_name, last_name, keep_login } = form
    const team = root.currentTeamPublic
    return {
      auth:
        auth_type === 'mobile_otp'
          ? { type: auth_type, mobile_phone_obj }
          : { type: 'email_password', email: email?.trim().toLowerCase() ?? '' },
      first_name,
      ...(last_name && { last_name }),
      meta: { ...signInMeta(root.buildInfo), keep_login },
      from:
        team && team._loadState !== 'NOT_FOUND'
          ? {
              team_uid: team.team_uid,
              name: team.name,
              org_uid: team.org_uid,
              org_name: team.org_name,
              link: window.location.href,
            }
          : undefined,
      guest_outbound_token: outboundToken(),
    }
  }

  function closePasscode() {
    awaited.value = undefined
    isExpired.value = false
    resendPermission.end()
  }

  function handleLoginError(failure: unknown) {
    failed.value = true
    const { errors, error } = failure as Envelope
    if (errors?.attemptLimit) {
      serverErrors.value = { attemptLimit: errors.attemptLimit }
      closePasscode()
      attemptPermission.begin()
      root.$toaster.error(error!, { duration: 10_000 })
      return
    }
    serverErrors.value = errors ?? {}
    if (error && !errors && link.value.isLocked) isTokenRefused.value = true
    if (String(errors?.otp ?? '').includes('code has expired')) {
      resendPermission.end()
      isExpired.value = true
    }
    // What browsers say about a lost line helps nobody.
    root.$toaster.response(failure instanceof TypeError ? lostReply() : failure)
  }

  /** One request at a time; what is refused is shown. */
  async function send(key: 'login' | 'otp', act: () => Promise<{ guest_case_link?: string } | undefined>) {
    if (root.isLoading(key)) return
    root.loading(key, true)
    serverErrors.value = {}
    failed.value = false
    root.$toaster.customClear()
    try {
      const path = chatPathIn(root.$router, (await act())?.guest_case_link)
      if (path) await root.$router.push(path)
    } catch (failure) {
      handleLoginError(failure)
    } finally {
      root.loading(key, false)
    }
  }

  /** Asks for a code, or for another one to the same address. Some guests are signed in at once. */
  const askCode = () =>
    send('login', async () => {
      const before = awaited.value
      const form = before?.form ?? { ...loginObj }
      try {
        await loadWindow()
      } catch {
        failed.value = true
        return undefined
      }
      resendPermission.begin()
      try {
        // The team decides which region's server sends the code, and what its guests have to be told.
        if (!(await root.isCurrentTeamKnown())) throw new TypeError('The team is not known')
        await root.followTeamRegion()
        const data = await root.registerGuestUser(request(form))
        isExpired.value = false
        if (data.token) keepLoginForm(root, form, data.canonicalPhone)
        // A window that was closed meanwhile stays closed.
        else if (awaited.value === before) awaited.value = { user_uid: data.user_uid, form }
        return data
      } catch (failure) {
        resendPermission.end()
        throw failure
      }
    })

  async function login() {
    if (!root.config.isProdHost && addCountriesOf(loginObj.email, staffDomain))
      return window.location.reload()
    hasTried.value = true
    if (isInvalid.value) {
      loginObj.email ??= ''
      loginObj.mobile_phone_obj.code ??= ''
      root.$toaster.error('Please fix errors')
    } else await askCode()
  }

  const otpSend = (code: string) =>
    send('otp', async () => {
      const { user_uid, form } = awaited.value!
      const data = await root.validateGuestOtp(user_uid, code, outboundToken())
      const canonical: PhoneValue | undefined =
        data.auth?.type === 'mobile_otp' ? data.canonicalPhone : undefined
      keepLoginForm(root, form, canonical)
      closePasscode()
      return data
    })

  return {
    loginObj,
    touched,
    link,
    showEmail,
    showMobile,
    dropToken,
    states,
    isInvalid,
    serverErrors,
    failed,
    awaited,
    isExpired,
    resendPermission: resendPermission.permission,
    attemptPermission: attemptPermission.permission,
    defaultCountry,
    login,
    resendOtp: askCode,
    otpSend,
    closePasscode,
  }
}
