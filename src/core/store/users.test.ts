/*
 * Runs the users store on a test root whose server answers are scripted, under a fake clock, and
 * checks which requests go out, at what moment, and what the store shows afterwards. A test sets
 * the answers, reads a record or triggers 'connected', moves the clock, then counts the payloads
 * that `sentData` returns. The `answers` object stays live, so changing an entry decides how the
 * next request ends. Time must be advanced explicitly, because batches, pauses and refreshes all
 * wait on timers.
 */
import { nextTick, watch } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { KnownUser } from '../records/people'
import type { KnownTeam } from '../records/teams'
import { forgetUser } from '../root-mixin'
import { testRoot } from './test-root'
import { _users } from './users'

/**
 * Pads to 36 characters, the length the store demands of a uid: 'Tom' gets 33 hyphens. A string of
 * 36 characters already comes back unchanged.
 */
const uid = (name: string) => name.padEnd(36, '-')
/**
 * The last name matters: `myContacts` leaves out records without one.
 */
const person = (name: string, more: Partial<KnownUser> = {}) => ({
  user_uid: uid(name),
  first_name: name,
  last_name: 'Forde',
  ...more,
})

// The clock must be fake before a root exists, so that the timers it starts can be moved by the
// tests.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * `myTeams` is there by default because `myTeamContacts` reads it; `members` can override it.
 */
const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}, members = {}) =>
  testRoot({ slices: [_users], answers, members: { myTeams: [], ...members } })

describe('looking people up', () => {
  it('asks once for all users that a page shows, and for missing ones again after a reconnect', async () => {
    const { root, sentData } = setUp({ 'get-contact-objs': { data: [person('Amelia')] } })
    const look = () => ['Amelia', 'Tom', 'Tom'].map((name) => root.knownUser(uid(name)))

    // These objects are taken before any answer, and the checks below use the same ones, so they
    // prove that a record is filled in place and not replaced.
    const [amelia, tom] = look()
    expect(root.knownUser('too short')).toEqual({})
    await vi.advanceTimersByTimeAsync(49)
    // A batch waits 50 ms for more uids: nothing has gone out at 49 ms, and one request at 50.
    expect(sentData('get-contact-objs')).toEqual([])
    await vi.advanceTimersByTimeAsync(1)
    // Looking again just after the batch went out must not add a second request.
    look()
    await vi.advanceTimersByTimeAsync(1000)

    // Three look-ups give two uids, since the repeated Tom is sent once, and the uid of the wrong
    // length is left out.
    expect(sentData('get-contact-objs')).toEqual([[uid('Amelia'), uid('Tom')]])
    expect(amelia).toMatchObject({ fullName: 'Amelia Forde' })
    expect(tom).toMatchObject({ fullName: '' })

    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(1000)
    // Amelia has a first name by now, so the reconnect asks for Tom alone, whom the first answer
    // did not contain.
    expect(sentData('get-contact-objs').slice(1)).toEqual([[uid('Tom')]])
  })

  it('asks again for the next user who signs in', async () => {
    const { root, sentData } = setUp({ 'get-contact-objs': { data: [] } })
    root.knownUser(uid('Tom'))
    await vi.advanceTimersByTimeAsync(50)
    // Look-up state belongs to the signed-in user. Without dropping it here, Tom would count as
    // asked already and the second request would not go out.
    forgetUser(root)
    root.knownUser(uid('Tom'))
    await vi.advanceTimersByTimeAsync(50)
    expect(sentData('get-contact-objs')).toHaveLength(2)
  })

  it('sends a forced load at once, together with the pending look-ups', async () => {
    const { root, sentData } = setUp({ 'get-contact-objs': { data: [person('Amelia')] } })
    root.knownUser(uid('Tom'))
    // No time is advanced, so this settles only if the forced load skips the 50 ms wait. Tom,
    // still pending, travels in the same request and is not sent again later.
    await root.getKnownUsers(uid('Amelia'), true)
    expect(root.knownUser(uid('Amelia')).first_name).toBe('Amelia')
    await vi.advanceTimersByTimeAsync(1000)
    expect(sentData('get-contact-objs')).toEqual([[uid('Tom'), uid('Amelia')]])
  })

  describe('when it is refused', () => {
    // Leaves a page on which the request for Tom has been refused exactly once, 50 ms after the
    // look-up. Tests go on from there and may change `answers` to end the refusals.
    const refused = async () => {
      const page = setUp({ 'get-contact-objs': { error: 'Busy' } })
      const asked = () => page.sentData('get-contact-objs').length
      const look = () => page.root.knownUser(uid('Tom'))
      look()
      await vi.advanceTimersByTimeAsync(50)
      expect(asked()).toBe(1)
      return { ...page, asked, look }
    }

    it('is sent again after growing pauses, and then only when a view asks', async () => {
      const { asked, look, answers } = await refused()
      await vi.advanceTimersByTimeAsync(5000)
      expect(asked()).toBe(3)
      await vi.advanceTimersByTimeAsync(600_000)
      // The first request and five repeats make six; after that nothing is sent until a view asks.
      expect(asked()).toBe(6)
      answers['get-contact-objs'] = { data: [person('Tom')] }
      look()
      await vi.advanceTimersByTimeAsync(600_000)
      expect(look().first_name).toBe('Tom')
      expect(asked()).toBe(7)
    })

    it('is sent again when a view asks, but not on each render', async () => {
      const { asked, look, answers } = await refused()
      // The draws are 60 ms apart, longer than the 50 ms batch delay, so each would send a request
      // if a refusal did not hold further ones back.
      for (let draw = 0; draw < 5; draw++) {
        look()
        await vi.advanceTimersByTimeAsync(60)
      }
      expect(asked()).toBe(1)
      await vi.advanceTimersByTimeAsync(2000)
      answers['get-contact-objs'] = { data: [person('Tom')] }
      look()
      await vi.advanceTimersByTimeAsync(50)
      expect(look().first_name).toBe('Tom')
    })

    it('succeeds if the second attempt does', async () => {
      const { root, answers } = setUp({ 'get-contact-objs': { error: 'Busy' } })
      const first = root.getKnownUsers(uid('Tom'))
      await vi.advanceTimersByTimeAsync(50)
      answers['get-contact-objs'] = { data: [person('Tom')] }
      await vi.advanceTimersByTimeAsync(2000)
      // The promise outlives the first refusal: it settles with the result of the repeat, not of
      // the first attempt.
      expect(await first).toBe(true)

      answers['get-contact-objs'] = { error: 'Busy' }
      const second = root.getKnownUsers(uid('Tom'))
      await vi.advanceTimersByTimeAsync(2000)
      // A refused reload gives false even though Tom's record is still stored from the load
      // before.
      expect(await second).toBe(false)
    })

    it('is sent again on the next connection, and no more after the user has signed out', async () => {
      const { root, asked } = await refused()
      await vi.advanceTimersByTimeAsync(600_000)
      root.trigger('connected')
      await vi.advanceTimersByTimeAsync(50)
      root.trigger('connected')
      await vi.advanceTimersByTimeAsync(600_000)
      // Six attempts before the reconnect, one after the first 'connected', and a full new series
      // of six after the second, which starts the count afresh.
      expect(asked()).toBe(6 + 1 + 6)

      root.trigger('connected')
      await vi.advanceTimersByTimeAsync(50)
      forgetUser(root)
      await vi.advanceTimersByTimeAsync(600_000)
      // One more attempt follows the third 'connected', 13 + 1; signing out then cancels the
      // repeats.
      expect(asked()).toBe(14)
    })
  })

  it('never asks for a user outside the network', async () => {
    const { root, sent } = setUp()
    // The uid is wanted before the user is pushed as transient. The check happens when the batch
    // is due, so even this early look-up sends nothing.
    root.knownUser(uid('new'))
    root.pushTransientUsers({ user_uid: uid('new'), first_name: '' })
    void root.getKnownUsers([uid('new')])
    root.pushTransientUsers({ user_uid: uid('new'), title_name: 'Dr.', first_name: 'Ada', last_name: 'Lang' })
    await vi.advanceTimersByTimeAsync(1000)
    expect(root.knownUser(uid('new')).fullName).toBe('Dr. Ada Lang')
    expect(sent).toEqual([])
  })
})

describe('contacts', () => {
  const group = { contact_group_uid: 'g1', contact_group_name: 'On call', contact_uids: [uid('Tom')] }
  // Mei is a contact for whom no record is ever answered, so the list has to leave her out.
  const answers = {
    'my-contacts-array': { data: [uid('Amelia'), uid('Tom'), uid('Mei')] },
    'my-team-contacts-array': { data: ['mine', 'deleted', 'other'] },
    'people-i-may-know': { data: [uid('Owen')] },
    'my-contact-groups': { data: [group] },
    'get-contact-objs': { data: [person('Amelia'), person('Tom')] },
  }
  // Two of these each meet one reason for exclusion, membership or deletion, and only 'other'
  // passes.
  const teams: Record<string, Partial<KnownTeam>> = {
    mine: { team_uid: 'mine', name: 'ICU Outreach', myLevel: 'MEMBER' },
    deleted: { team_uid: 'deleted', name: 'Old ward', deleted: true },
    other: { team_uid: 'other', name: 'Pharmacy' },
  }

  const answersOf = (uids: string[]) => ({
    'my-contacts-array': { data: uids },
    'my-team-contacts-array': { data: [] },
  })

  // One second covers the 500 ms debounce of groups and suggestions as well as the batches of
  // records.
  const connect = async () => {
    const made = setUp(answers, { myTeams: [teams.mine], knownTeam: (team: string) => teams[team] })
    made.root.trigger('connected')
    await vi.advanceTimersByTimeAsync(1000)
    return made
  }

  it('lists contacts whose records have arrived, without own and deleted teams', async () => {
    const { root } = await connect()
    expect(root.myContacts.map((contact) => contact.first_name)).toEqual(['Amelia', 'Tom'])
    expect(root.myTeamContacts.map((team) => team.name)).toEqual(['Pharmacy'])
    expect(root.myContactGroups).toMatchObject([{ _label: 'On call' }])
    expect(root.suggestedContacts).toEqual([uid('Owen')])
    expect(root.wsComplete.toSorted()).toEqual(['my-contact-groups', 'my-contacts'])
  })

  it('does not load thousands of colleagues again at once on a later connection', async () => {
    const uids = Array.from({ length: 2000 }, (_, at) => uid(`${at} `))
    const { root, answers, sentData } = setUp({
      ...answersOf(uids),
      'get-contact-objs': (asked) => ({ data: asked.map((user_uid) => person(user_uid)) }),
    })
    // Returns a function, not a list, so that a test can read later what has been sent since this
    // connection.
    const connect = async () => {
      const before = sentData('get-contact-objs').length
      root.trigger('connected')
      await vi.advanceTimersByTimeAsync(100)
      return () => sentData('get-contact-objs').slice(before)
    }
    // On the first connection no contact has a record, so all 2000 go out in one request.
    expect((await connect())()).toEqual([uids])

    const newcomer = uid('new ')
    Object.assign(answers, answersOf([...uids, newcomer]))
    const asked = await connect()
    root.knownUser(uids[7])
    await vi.advanceTimersByTimeAsync(50)
    // The newcomer loads at once. Looking at a known colleague brings that one's refresh forward,
    // in a request of its own.
    expect(asked()).toEqual([[newcomer], [uids[7]]])
    await vi.advanceTimersByTimeAsync(3_600_000)
    // Within an hour everyone is refreshed exactly once, the colleague who was brought forward
    // included, in batches of up to 250.
    expect(asked().flat().sort()).toEqual([...uids, newcomer].sort())
    expect(Math.max(...asked().map(({ length }) => length))).toBe(250)

    const first = await connect()
    const second = await connect()
    forgetUser(root)
    await vi.advanceTimersByTimeAsync(3_600_000)
    // Signing out stops the planned refreshes of both connections.
    expect([first(), second()]).toEqual([[], []])
  })

  it('does not take a refusal for an empty list', async () => {
    const { root, answers } = setUp({ 'my-contacts-array': { error: 'Not now' } })
    expect(await root.getMyContacts()).toEqual({ error: 'Not now' })
    expect(root.wsReady('my-contacts')).toBe(false)
    answers['my-contacts-array'] = { data: [] }
    await root.getMyContacts()
    // An empty array is an answer and completes the load, whereas the refusal above did not.
    expect(root.wsReady('my-contacts')).toBe(true)
  })

  it('triggers no watcher without changes, nor that of the list when one contact is online', async () => {
    const { root, push } = await connect()
    const everything = vi.fn()
    const list = vi.fn()
    // The computed list depends on uids and last names, so a change of `online` reaches the deep
    // watcher below but not this one.
    watch(() => root.myContacts, list)
    watch(
      () => [root.knownUserStore, root.myContactsStore, root.myTeamContactsStore, root.myContactGroupsStore],
      everything,
      { deep: true },
    )

    // The same answers arrive a second time; equal lists and records must leave the stores
    // untouched.
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(1000)
    expect(everything).not.toHaveBeenCalled()

    push('update-contact', { user_uid: uid('Tom'), online: true })
    await nextTick()
    expect(everything).toHaveBeenCalledOnce()
    expect(list).not.toHaveBeenCalled()
  })

  it('keeps a contact group whose deletion is refused', async () => {
    const { root, answers } = await connect()
    answers['contact-group-delete'] = { error: 'Not yours' }
    expect(await root.contactGroupDelete('g1')).toEqual({ error: 'Not yours' })
    expect(root.myContactGroups).toHaveLength(1)

    answers['contact-group-delete'] = { data: 'g1' }
    await root.contactGroupDelete('g1')
    expect(root.myContactGroups).toEqual([])
  })
})
