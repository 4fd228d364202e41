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

/** How long the server refuses further attempts (ms). */
const attemptPause = 300_005

/** Signs a guest in with a passcode. `loadWindow` loads the window where the guest enters it. */
export function useGuestSignIn(root: GuestRoot, loadWindow: () => Promise<unknown>) {
  const loginObj = reactive(emptyLoginForm())
  /** Fields that the guest has changed, which later data does not overwrite. */
  const touched = reactive(new Set<'auth_type' | 'email' | 'mobile_phone_obj'>())
  /** The server has refused the token in the address, so the guest can type a contact. */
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

  /** The user and the form for which a passcode was sent, while its window is open. */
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

  // Waits for the team, because it decides which region's server is asked.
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

  // Switches to the phone if the link does not offer to sign in by e-mail.
  watch(
    () => !!link.value.loginType && !showEmail.value && loginObj.auth_type === 'email_password',
    (isHidden) => isHidden && (loginObj.auth_type = 'mobile_otp'),
    { immediate: true },
  )

  /** Removes a refused token from the address when the guest types a contact. */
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
    // Replaces the browser's own message about a lost connection, which does not help users.
    root.$toaster.response(failure instanceof TypeError ? lostReply() : failure)
  }

  /** Sends one request at a time and shows its error. */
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

  /** Requests a passcode, or another one for the same address. Some guests are signed in without one. */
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
        // Needs the team, because it decides the server's region and has a disclaimer to show first.
        if (!(await root.isCurrentTeamKnown())) throw new TypeError('The team is not known')
        await root.followTeamRegion()
        const data = await root.registerGuestUser(request(form))
        isExpired.value = false
        if (data.token) keepLoginForm(root, form, data.canonicalPhone)
        // Does not reopen a window that the guest has closed meanwhile.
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
