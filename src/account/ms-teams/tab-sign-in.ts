import { reactive } from 'vue'
import { buildInfo } from '@/core/build-info'
import type { MsTeamsContext } from '@/core/ms-teams'
import { getMsTeamsContext, loadMsTeamsHost, msTeamsHost } from '@/core/ms-teams'
import type { OwnUser } from '@/core/records/own-user'
import { useI18nActions } from '@/core/region'
import { readStoredSession, writeStoredSession } from '@/core/stored-session'
import { wait } from '@/core/wait'
import { readTabPage, tabTarget } from './tab-target'

interface AuthReply {
  type?: 'retry' | 'register'
  /** The registration page for a user without an account. */
  regoLink?: string
  data?: OwnUser & { first_name?: string }
  message?: string
}

/** Why the sign-in has stopped; "refused" may come with the server's reason. */
export type Problem = 'phone' | 'outside' | 'unexpected' | 'unreachable' | 'refused'

/** Time limit for an answer of the host (ms). Its library first loads the list of hosts that it may trust. */
const hostPatience = 2500
const step = 1000
const mostRetries = 3

/** Replaces the tab's page, so that it leaves no entry in the history. */
const leaveFor = (path: string) => window.location.replace(path)

/** Signs in the user of Microsoft Teams, then opens the main app. */
export function useTabSignIn() {
  const page = reactive({
    /** False until there is something to show. */
    show: false,
    loading: true,
    problem: null as Problem | null,
    /** HTML from the server. */
    message: '',
    firstName: null as string | null,
    finishRegoUrl: null as string | null,
  })
  let teams: MsTeamsContext
  let retryAttempts = 0

  const config = { host: buildInfo.host.replace(/\/$/, ''), apiHost: '', buildInfo }
  const post = (path: string, data: object) =>
    fetch(config.apiHost + path, { method: 'POST', body: JSON.stringify(data) })

  const stop = (problem: Problem, message = '') => Object.assign(page, { loading: false, problem, message })

  async function open() {
    const { subPageId } = (await getMsTeamsContext()) ?? {}
    leaveFor(tabTarget(readTabPage(subPageId), readStoredSession()?.userObj?.user_uid))
  }

  async function welcome({ user_uid, token, approved, validated, registrationStatus, first_name }: OwnUser) {
    const before = readStoredSession()
    const userObj = { user_uid, token, approved, validated, registrationStatus }
    writeStoredSession({ ...before, aadObjId: teams.user?.id, userObj }, before)
    Object.assign(page, { loading: false, firstName: first_name ?? '' })
    await wait(step)
    await open()
  }

  async function signIn(): Promise<void> {
    Object.assign(page, { show: true, loading: true, problem: null, message: '' })
    if (!teams.isTeams) {
      stop('outside')
      await wait(step)
      return leaveFor('/')
    }
    try {
      const teamsToken = await msTeamsHost()!.authentication.getAuthToken()
      const response = await post('/api/sso/ms-teams/auth', { teamsToken, teamsUser: teams.user })
      const { type, regoLink, data, message }: AuthReply = await response.json()
      if (!response.ok) return void stop('refused', message)
      if (type === 'retry') {
        if (retryAttempts >= mostRetries) return void stop('unexpected')
        retryAttempts++
        await wait(step)
        return signIn()
      }
      if (type === 'register') Object.assign(page, { loading: false, finishRegoUrl: regoLink ?? null })
      else if (data?.token) await welcome(data)
      else stop('unexpected')
    } catch (failure) {
      console.error('Signing in did not work', failure)
      stop('refused')
    }
  }

  /**
   * Replaces another user's session. Stops if the server is unreachable, because it has to end that session.
   */
  async function changeUser() {
    Object.assign(page, { show: true, loading: true, problem: null })
    const stored = readStoredSession()
    const { user_uid, token } = stored?.userObj ?? {}
    try {
      await post('/api/sso/ms-teams/logout', { user: { user_uid, token } })
    } catch {
      return stop('unreachable')
    }
    const { userObj: _, aadObjId: __, ...device } = stored ?? {}
    writeStoredSession(device, stored)
    await wait(step)
    await signIn()
  }

  async function start() {
    const context = await Promise.race([loadMsTeamsHost().then(getMsTeamsContext), wait(hostPatience)])
    if (!context) return leaveFor('/')
    teams = context
    await useI18nActions(config).checkRegion()
    document.documentElement.classList.toggle('dark-mode', teams.theme !== 'default')
    if (!teams.isPhone) return again()
    page.show = true
    stop('phone')
  }

  /** Opens the app if the user is signed in already, otherwise signs in. */
  function again() {
    const { userObj, aadObjId } = readStoredSession() ?? {}
    if (!userObj?.user_uid) return signIn()
    return aadObjId === teams.user?.id ? open() : changeUser()
  }

  void start()
  return { page, again, finishRegistration: () => msTeamsHost()!.app.openLink(page.finishRegoUrl!) }
}
