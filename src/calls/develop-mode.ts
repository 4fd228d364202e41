/*
 * Makes up a call, its participants and a shared screen, so that the call window can be shown
 * without a server, camera or other people.
 */
import { v4 as uuid } from 'uuid'
import type { CallObj } from '@/core/records/calls'
import type { KnownUser } from '@/core/records/people'
import type { CallParticipant } from './call-session'

/** A simulated call without a server, to try the layout with any number of participants. */
export const developCall = (): CallObj => ({
  callUid: 'develop',
  callType: 'Develop',
  members: [],
  creator: null,
  initTime: Date.now(),
  endTime: null,
  attended: [],
})

export function dummyParticipant(local = false): CallParticipant {
  const last_name = local ? ' [ Local ]' : String(Math.floor(Math.random() * 100))
  // Tells the dummies apart, even when two of them draw the same number from 0 to 99.
  const user_name = uuid()
  const user_id = `Dummy ${last_name}`
  const userObj = { user_uid: user_name, first_name: 'Dummy', last_name, fullName: user_id } as KnownUser
  return { user_id, user_name, userObj, local, joined_at: 0, audio: true, video: false, screen: false }
}

export function fakeScreen(): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
  const picture = canvas.getContext('2d')!
  const [track] = canvas.captureStream().getVideoTracks()
  Object.assign(picture, { fillStyle: '#fff', font: '64px sans-serif', textAlign: 'center' })
  // Drawn after captureStream(), which without a frame rate delivers a picture whenever the canvas
  // changes. 640, 360 is the middle of 1280 × 720.
  picture.fillText('[Develop]', 640, 360)
  return track!
}
