/*
 * Checks that timeline edits don't mark an agent's layers as changed by hand, and that a reset
 * brings the agent's keyframes back to where later edits have put them. The timeline is filled
 * anew before each test, and the animation is added inside one history group of type AGENT_EDIT.
 * The tests then edit outside that group and read ownership and keyframes from the stores.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { attachTrackFollow } from '@/animation/follow/track-follow'
import { applyPresets } from '@/animation/presets/apply-presets'
import { removeProjectItems } from '@/document/compositions/compositions'
import { HistoryStore } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { resetToAgentVersion } from '@/document/core/ownership-commands'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { wireEdits } from '../../wire-edits'
import { addKeyframes } from '../keys/keyframe-commands'
import { rateStretchItem } from './clip-modes'
import { splitItem } from './split'
import { rollingEdit, slipEdit, trimItem } from './trim'

beforeAll(wireEdits)

/**
 * Gives an empty list for a missing item too, so an empty result alone doesn't prove that the
 * layer is still there.
 */
const manualOf = (id: string) => Object.keys(ItemsStore.getState().itemById.get(id)?.ownership?.manual ?? {})
/**
 * Reads the store afresh at each call, so the same call before and after an edit can give
 * different keys.
 */
const opacityKeys = (id = 'layer') =>
  KeyframesStore.getState()
    .getKeyframesForItem(id)
    ?.properties.find(({ property }) => property === 'opacity')?.keyframes ?? []
const box = { x: 0, y: 0, width: 100, height: 100, rotation: 0, opacity: 1 }

beforeEach(() => {
  const ownership = { madeByAgent: { callId: 'call' } }
  // The face moves sideways only, from x = 0 to 0.595 at the clip's last frame, so a layer that
  // follows it has movement to take over.
  const samples = [0, 60, 119].map((frame) => ({ frame, x: frame / 200, y: 0.5, width: 0.1, height: 0.1 }))
  fillTimeline({
    items: [
      makeClip('layer', 'V1', 0, 120, {
        type: 'image',
        transform: box,
        fadeOut: 1,
        ownership,
        sourceStart: undefined,
        sourceEnd: undefined,
      }),
      makeClip('next', 'V1', 120, 200),
      makeClip('face', 'V2', 0, 120, {
        motionTracks: [{ id: 'track', label: 'Face', kind: 'face', samples, mediaId: 'media' }],
      } as ItemPatch),
      makeClip('hat', 'V3', 0, 120, { type: 'shape', transform: box, ownership } as ItemPatch),
    ],
  })
  // The type of the group is what sets these changes apart from the SET_PROPERTY change made
  // further down.
  HistoryStore.getState().group({ type: 'AGENT_EDIT' }, () => {
    addKeyframes([0, 100].map((frame) => ({ itemId: 'layer', property: 'rotation', frame, value: frame })))
    // Checked during setup because the tests below take their expected opacity keys from this
    // preset.
    expect(applyPresets([{ itemId: 'layer', presetId: 'motion:fade-out' }])[0]?.status).toBe('applied')
    attachTrackFollow('hat', { clipId: 'face', trackId: 'track', channels: ['position'] })
  })
})

// The last two rows edit `face` and not the agent's layers; `hat` follows it, which is why both
// layers are checked after each edit.
it.each<[name: string, edit: () => void]>([
  ['trims its start', () => void trimItem('layer', 'start', 5)],
  ['trims its end', () => void trimItem('layer', 'end', -60)],
  ['moves the cut beside it', () => rollingEdit('layer', 'next', -20)],
  ['cuts it', () => void splitItem('layer', 60)],
  ['cuts it in its exit', () => void splitItem('layer', 110)],
  ['trims the film that another one follows', () => void trimItem('face', 'start', 10)],
  ['slips that film', () => slipEdit('face', 5)],
])('the agent’s layers count as unchanged when the person %s', (_, edit) => {
  edit()
  expect([...manualOf('layer'), ...manualOf('hat')]).toEqual([])
})

// `frames` turns the exit's original key frames into those expected after the edit.
it.each<[name: string, edit: () => void, frames: (exit: number[]) => number[]]>([
  ['trimmed', () => void trimItem('layer', 'end', -60), (exit) => exit.map((frame) => frame - 60)],
  [
    'trimmed on both sides',
    () => {
      // Both trims move the keys towards the layer's start, by 30 and then by 20: a key at frame
      // 110 is expected at 60.
      trimItem('layer', 'end', -30)
      trimItem('layer', 'start', 20)
    },
    (exit) => exit.map((frame) => frame - 50),
  ],
  [
    'slowed down',
    () => {
      // `next` begins at frame 120, right where the layer ends, so it has to go before the layer
      // can grow to 240 frames.
      removeProjectItems(['next'])
      // Half the speed over twice the length: a key at frame 100 is expected at 200.
      rateStretchItem('layer', 0, 240, 0.5)
    },
    (exit) => exit.map((frame) => frame * 2),
  ],
])('the agent’s animation comes back in its place on a layer that was %s since', (_, edit, framesNow) => {
  // Frames and values are noted before anything changes, as the measure for what the reset brings
  // back.
  const exit = opacityKeys().map(({ frame }) => frame)
  const values = opacityKeys().map(({ value }) => value)
  const { id } = opacityKeys()[0]!
  HistoryStore.getState().group({ type: 'SET_PROPERTY' }, () =>
    KeyframesStore.getState()._updateKeyframe('layer', 'opacity', id, { value: 0.3 }),
  )
  // Makes sure that the new value counts as done by hand; otherwise the reset would have nothing
  // to take back.
  expect(manualOf('layer')).toEqual(['opacity'])
  // Comes between the change and the reset, so putting the old keys back at their old frames would
  // not pass.
  edit()
  resetToAgentVersion('layer', ['opacity'])
  expect(manualOf('layer')).not.toContain('opacity')
  // The overwritten 0.3 must be gone, and the number of keys must be as before.
  expect(opacityKeys().map(({ value }) => value)).toEqual(values)
  expect(opacityKeys().map(({ frame }) => frame)).toEqual(framesNow(exit))
})
