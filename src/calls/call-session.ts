import type { ComputedRef, InjectionKey, Ref, ShallowRef } from 'vue'
import { computed, inject, onBeforeUnmount, provide, ref, shallowRef } from 'vue'
import { helpSite, iceServers } from '@/core/deployment'
import { msTeamsHost } from '@/core/ms-teams'
import { persist } from '@/core/persist'
import type { CallObj } from '@/core/records/calls'
import type { KnownUser } from '@/core/records/people'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { holdCall } from '@/core/store/calls'
import { processHtmlTags } from '@/core/text'
import type { ToastHandle } from '@/shared/frame/notifications/toaster'
import { leaveCall } from './call-actions'
import { callLink } from './call-link'
import { playSound } from './call-sounds'
import { developCall, dummyParticipant } from './develop-mode'
import { openRoom } from './room/open-room'
import type { Participant, RoomEvents, VideoRoom } from './room/video-room'
import { useTileChoice } from './tile-choice'

export interface CallParticipant extends Participant {
  userObj: KnownUser
}

/** The devices that the call settings store, shared by all users of the browser. */
export interface CallDevices {
  video: string | null
  audioInput: string | null
  audioOutput: string | null
}

/** The media of the call that this page holds, shared by all components of the call window. */
export interface CallSession {
  call: ComputedRef<CallObj | null>
  /** Set once the server lets this page in. */
  room: ShallowRef<VideoRoom | undefined>
  /** One entry for each person; empty before the room is joined. */
  participants: ShallowRef<CallParticipant[]>
  local: ComputedRef<CallParticipant | undefined>
  /** The participant who shares a screen. */
  sharer: ComputedRef<CallParticipant | undefined>
  /** The participant who speaks, otherwise the first. */
  preview: ComputedRef<CallParticipant | undefined>
  tiles: ReturnType<typeof useTileChoice>
  /** Incremented when the devices that the browser offers change. */
  deviceChanges: Ref<number>
  /** Mutes the microphone. The returned function restores it, unless the user has switched it since. */
  hush(): () => void
  toggleAudio(): void
  toggleVideo(): void
  toggleScreenShare(): void
}

const sessionKey: InjectionKey<CallSession> = Symbol('call session')

export const useCallSession = (): CallSession => inject(sessionKey)!

const storedDevices = (): Partial<CallDevices> => persist.getItem<Partial<CallDevices>>('callSettings', {})

function devicesRefused(root: MainRoot) {
  if (root.isMicrosoftTeams) return root.promptMSTeamsPermissionsIndicator?.()
  const { $toaster } = root
  $toaster.error('Insufficient permissions. Allow camera and microphone access.', {
    action: [
      {
        text: 'Help',
        onClick(_event, toast) {
          window.open(`${helpSite}/camera-microphone-and-screen-share-setup`)
          toast.goAway(0)
        },
      },
      $toaster.CLOSE_ACTION,
    ],
  })
}

const soundRefused = ({ $toaster }: MainRoot, playSound: () => void) =>
  $toaster.show('Your browser keeps the call silent.', {
    duration: null,
    action: [
      {
        text: 'Play sound',
        onClick(_event, toast) {
          playSound()
          toast.goAway(0)
        },
      },
    ],
  })

/** How long the user's other pages may take to drop the call after this page has asked them to (ms). */
const rejoinGrace = 5000

/** Gives one entry per person (a reload may leave two): the local one, otherwise the latest. */
function oneEach(entries: Participant[]): Participant[] {
  const people = new Map<string, Participant>()
  for (const entry of entries) {
    const known = people.get(entry.user_name)
    if (!known || (!known.local && entry.joined_at > known.joined_at)) people.set(entry.user_name, entry)
  }
  return [...people.values()]
}

/** Whether the user has joined on another device since. Only that one keeps the call, to prevent an echo. */
const isTakenOver = (entries: Participant[]) => {
  const own = entries.find((entry) => entry.local)
  return entries.some(
    ({ user_id, user_name, joined_at, link }) =>
      link === 'connected' &&
      user_name === own?.user_name &&
      (joined_at > own.joined_at || (joined_at === own.joined_at && user_id > own.user_id)),
  )
}

/** Joins the room of the call, and leaves it when the component is unmounted. */
export function provideCallSession(callUid: string): CallSession {
  const root = useRoot<MainRoot>()
  const pretended = callLink.developMode && developCall()
  const call = computed(() => pretended || root.currentCall)
  const room = shallowRef<VideoRoom>()
  const participants = shallowRef<CallParticipant[]>([])
  const activeSpeakerId = ref<string>()
  const deviceChanges = ref(0)
  const phoneAudio = window.phoneShell?.callManager
  const life = new AbortController()

  const local = computed(() => participants.value.find((entry) => entry.local))
  const sharer = computed(() => participants.value.find((entry) => entry.screenVideoTrack))
  const preview = computed(
    () =>
      participants.value.find((entry) => entry.user_id === activeSpeakerId.value) ?? participants.value[0],
  )

  function update() {
    const entries = room.value!.participants()
    if (isTakenOver(entries) && !callLink.isRejoining) callLink.startedCall = false
    participants.value = oneEach(entries).map((entry) => ({
      ...entry,
      userObj: root.knownUser(entry.user_name),
    }))
  }

  /** Leaves the call on the server, too: otherwise the user and their colleagues could start no other. */
  function fail(failure: unknown) {
    if (life.signal.aborted) return
    leaveCall(root)
    root.$toaster.response(failure)
  }

  let silenceNotice: ToastHandle | undefined
  const events: RoomEvents = {
    joined: () => playSound('user_enters'),
    participantJoined: () => playSound('user_enters'),
    participantLeft: () => playSound('user_leaves'),
    changed: update,
    devicesChanged: () => void deviceChanges.value++,
    activeSpeakerChanged: (userId) => void (activeSpeakerId.value = userId),
    devicesRefused: () => devicesRefused(root),
    screenShareRefused: () =>
      void root.$toaster.warn('Insufficient permissions. Screen sharing blocked by browser.'),
    unreachable: (uid) =>
      void root.$toaster.warn(
        `No connection to ${processHtmlTags(root.knownUser(uid).fullName)}. One of your networks may block video calls.`,
      ),
    soundRefused() {
      // The browser refuses the sound of each participant.
      silenceNotice?.goAway(0)
      silenceNotice = soundRefused(root, () => room.value?.playSound())
    },
    error: (failure) => console.warn('The video call reports', failure),
    ended: (reason) => fail({ error: reason }),
  }

  async function startPhoneAudio() {
    try {
      if ((await phoneAudio?.checkMicrophonePermission())?.granted) await phoneAudio!.startAudioService()
    } catch (failure) {
      events.error(failure)
    }
  }

  const stopPhoneAudio = () => phoneAudio?.stopAudioService().catch(events.error)

  async function connect() {
    try {
      const url = call.value?.room_url
      const { token, ice_servers = iceServers, error } = await root.rtcDailyRoomToken(callUid)
      if (life.signal.aborted) return
      if (!url || !token) throw new Error(error ?? 'The call has no room')
      await startPhoneAudio()
      if (life.signal.aborted) return void stopPhoneAudio()
      room.value = openRoom({ url, token, ice_servers, user_name: root.userObj.user_uid! }, events)
      setTimeout(() => {
        if (life.signal.aborted) return
        callLink.isRejoining = false
        // A page that was still joining has missed the request to drop the call.
        update()
      }, rejoinGrace)
      const { video, audioInput, audioOutput } = storedDevices()
      void room.value.setInputDevices({ video, audio: audioInput })
      if (audioOutput) room.value.setOutputDevice(audioOutput).catch(events.error)
      await room.value.join()
    } catch (failure) {
      fail(failure)
    }
  }

  holdCall(new Promise((resolve) => life.signal.addEventListener('abort', resolve)))

  /** Leaves the call when the page is closed. */
  const handleUnload = () => root.rtcLeaveCall(callUid)
  addEventListener('pagehide', handleUnload, { signal: life.signal })
  if (root.isMicrosoftTeams) {
    msTeamsHost()?.teamsCore?.registerBeforeUnloadHandler((readyToUnload) => {
      if (!life.signal.aborted) handleUnload()
      readyToUnload()
      return true
    })
  }

  onBeforeUnmount(() => {
    life.abort()
    room.value?.leave()
    void stopPhoneAudio()
  })
  if (!pretended) void connect()

  let isHushed = false

  const session: CallSession = {
    call,
    room,
    participants,
    local,
    sharer,
    preview,
    tiles: useTileChoice(participants, sharer),
    deviceChanges,
    hush() {
      isHushed = !!room.value?.localAudio
      void room.value?.setLocalAudio(false)
      return () => {
        if (isHushed) void room.value?.setLocalAudio(true)
        isHushed = false
      }
    },
    toggleAudio() {
      isHushed = false
      void room.value?.setLocalAudio(!room.value.localAudio)
    },
    toggleVideo: () => void room.value?.setLocalVideo(!room.value.localVideo),
    toggleScreenShare: () =>
      void (local.value?.screen ? room.value?.stopScreenShare() : room.value?.startScreenShare()),
  }
  provide(sessionKey, session)
  if (pretended) participants.value = [dummyParticipant(true)]
  return session
}
