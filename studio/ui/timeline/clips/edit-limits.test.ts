/*
 * Checks clip edits against a small timeline that is rebuilt in the store before each test. One
 * table pairs the clamp that an edit offers beforehand with the command that carries it out, and
 * demands that both reach the same number of frames. The other tests read a clamp as a pair of
 * limits and see a locked track turn an edit down.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import {
  type EditClamp,
  rippleClamp,
  rippleTrimItem,
  rollClamp,
  rollingEdit,
  slideClamp,
  slideItem,
  slipClamp,
  slipEdit,
  trimClamp,
  trimItem,
} from '@/editing/clips/trim'
import { editLimits } from './edit-limits'

/**
 * Looks the clip up afresh on each call, so a value read after a command is the changed one.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

// The commands write to the shared store, so without a refill one case would start from the result
// of the one before.
beforeEach(() => {
  // The clips have unequal room, so different bounds come into play: "shot" has 30 source frames
  // before its start and 25 after its end, its companion "sound" 30 and 20. "noise" touches the
  // start of "sound", and a gap of 40 frames follows "last".
  fillTimeline({
    items: [
      makeClip('first', 'V1', 0, 100, { sourceStart: 40, sourceEnd: 140, sourceDuration: 170 }),
      makeClip('shot', 'V1', 100, 200, {
        sourceStart: 30,
        sourceEnd: 130,
        sourceDuration: 155,
        linkedGroupId: 'pair',
      }),
      makeClip('last', 'V1', 200, 300, { sourceStart: 25, sourceEnd: 125, sourceDuration: 400 }),
      makeClip('far', 'V1', 340, 400),
      makeClip('sound', 'A1', 100, 200, {
        sourceStart: 30,
        sourceEnd: 130,
        sourceDuration: 150,
        linkedGroupId: 'pair',
      }),
      makeClip('noise', 'A1', 90, 100),
    ],
    transitions: [makeCrossfade('first', 'shot', 20)],
  })
})

/** What is shown during a drag must be what its release does. */
describe('an edit is allowed as much as its command takes', () => {
  // For each edit: its clamp, its command, and the change measured against the fixture. A ripple
  // of the start is measured by the length lost, the others by the value that they shift.
  const edits: Record<string, [() => { clamp?: EditClamp } | null, (frames: number) => void, () => number]> =
    {
      'trim of the start': [
        () => trimClamp('shot', 'start'),
        (frames) => trimItem('shot', 'start', frames),
        () => item('shot').from - 100,
      ],
      'trim of the end': [
        () => trimClamp('last', 'end'),
        (frames) => trimItem('last', 'end', frames),
        () => item('last').durationInFrames - 100,
      ],
      'ripple of the end': [
        () => rippleClamp('shot', 'end'),
        (frames) => rippleTrimItem('shot', 'end', frames),
        () => item('shot').durationInFrames - 100,
      ],
      'ripple of the start': [
        () => rippleClamp('last', 'start'),
        (frames) => rippleTrimItem('last', 'start', frames),
        () => 100 - item('last').durationInFrames,
      ],
      roll: [
        () => rollClamp('shot', 'last'),
        (frames) => rollingEdit('shot', 'last', frames),
        () => item('last').from - 200,
      ],
      slide: [() => slideClamp('shot'), (frames) => slideItem('shot', frames), () => item('shot').from - 100],
      slip: [
        () => slipClamp('shot'),
        (frames) => slipEdit('shot', frames),
        () => item('shot').sourceStart! - 30,
      ],
    }
  // 500 frames exceed every clip edited here, so those amounts have to be cut down; the small ones
  // test the range between.
  const wanted = [-500, -12, 7, 500]
  test.each(Object.keys(edits).flatMap((name) => wanted.map((frames) => [name, frames] as const)))(
    '%s by %i',
    (name, frames) => {
      // The clamp has to be asked before the commit, since the commit changes the clips that it is
      // worked out from.
      const [plan, commit, done] = edits[name]!
      const allowed = plan()!.clamp!(frames)
      commit(frames)
      expect(done()).toBe(allowed)
    },
  )
})

test('the limits of an edit are what it gives for any amount', () => {
  // One frame of the 100 has to remain, hence -99; "far" begins at 340, 40 frames after the end at
  // 300, although the source would go on for 275.
  expect(editLimits(trimClamp('last', 'end')!.clamp)).toEqual({ min: -99, max: 40 })
})

test('a companion on a locked track refuses the edit', () => {
  const { tracks, setTracks } = ItemsStore.getState()
  setTracks(tracks.map((track) => ({ ...track, locked: track.id === 'A1' })))
  // "shot" itself lies on an open track; its link to "sound" on A1 is what refuses it, while
  // "last" has no companion.
  expect(trimClamp('shot', 'end')).toBeNull()
  expect(trimClamp('last', 'end')).not.toBeNull()
})
