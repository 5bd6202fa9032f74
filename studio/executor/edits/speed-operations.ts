/*
 * Changes how fast a clip plays: by a constant speed, by frame blending, or by one of two keyed
 * lanes, time remap and speed ramp. Each entry pairs a check that refuses bad input with a
 * sentence for the user and a step that makes the change. A clip holds one way of timing at a
 * time, so the checks look for a lane that stands in the way before anything is written. Both
 * lanes share one key shape and one replacement step, which swaps the whole set of keys and never
 * edits single ones.
 */
import { TIME_REMAPPABLE } from '@quobrix/agent-core/catalogue/properties'
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { resolveEasingName } from '@/animation/values/easing'
import { propertyKeysOf } from '@/animation/values/interpolation'
import { updateItem } from '@/document/core/item-commands'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { canRateStretch, rateStretchItem, setTimeRemapEnabled } from '@/editing/clips/clip-modes'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { refuseInvalid } from '../core/errors'
import { clipName, editableClip, watchCutNotes } from './edit-targets'
import type { FamiliesOf } from './operation-family'
import { accepted } from './refusals'

type TimeLane = 'timeRemap' | 'speedRamp'

interface TimeKey {
  /** From the clip's start. */
  frame: number
  /**
   * Source time in seconds for a time remap, a speed for a ramp; both operations map their own
   * field to this one.
   */
  value: number
  /**
   * A name, turned into a full easing only when the keys are stored.
   */
  easing?: string
}

/**
 * Keyed by the lane that is being set, so `hasOther` names the opposite lane as the one to turn
 * off.
 */
const REFUSALS: Record<TimeLane, { hasOther: string; outside: string; repeated: string }> = {
  timeRemap: {
    hasOther: 'Turn off speed ramp before setting time remap.',
    outside: 'Time-remap key frames must be inside the clip, counted from its start.',
    repeated: 'Give each time-remap key one frame.',
  },
  speedRamp: {
    hasOther: 'Turn off time remap before setting a speed ramp.',
    outside: 'Speed-ramp key frames must be inside the clip, counted from its start.',
    repeated: 'Give each speed-ramp key one frame.',
  },
}

const BLENDING_NAMES = { off: 'Off', mix: 'Frame mix', interpolate: 'Motion interpolation' }

export const SPEED_OPERATIONS: FamiliesOf<EditOperation> = {
  set_speed: {
    check({ itemId }) {
      const clip = editableClip(itemId)
      if (!canRateStretch(clip)) refuseInvalid('Only clips that play a source have a speed.')
      if (hasTimeLane(clip, 'timeRemap') || hasTimeLane(clip, 'speedRamp')) {
        refuseInvalid('Turn off time remap or speed ramp before setting a constant speed.')
      }
    },
    describe: ({ itemId, speed }) => `Set ${clipName(itemId)} to ${speed}×; later/linked clips may ripple`,
    apply({ itemId, speed }, _canvas, { notes }) {
      // A clip that stores no speed plays at 1.
      const { id, from, durationInFrames, speed: before = 1 } = editableClip(itemId)
      // The stretch of source that plays stays the same, so the length scales by old speed over
      // new: 120 frames at 1× become 60 at 2× and 240 at 0.5×. However high the speed, one frame
      // is left.
      const length = Math.max(1, Math.round((durationInFrames * before) / speed))
      // The watch starts before the stretch and is read out after it, so these steps must keep
      // their order.
      const findCuts = watchCutNotes([id])
      accepted(rateStretchItem(id, from, length, speed), {
        'no-room': 'Other clips leave no room for that speed. Move them first or choose a higher speed.',
      })
      notes.push(...findCuts())
    },
  },
  set_frame_blending: {
    // `void` drops the clip that the guard hands back; only its refusal matters here.
    check: ({ itemId }) => void remappableClip(itemId, 'frame blending'),
    describe: ({ itemId, mode }) => `Set ${clipName(itemId)} frame blending to ${BLENDING_NAMES[mode]}`,
    // Off is stored as no value, not as a mode of its own.
    apply: ({ itemId, mode }) =>
      updateItem(editableClip(itemId).id, { frameBlending: mode === 'off' ? undefined : mode }),
  },
  set_time_remap: {
    check: ({ itemId, keys }) => checkTimeKeys(remappableClip(itemId, 'time remap'), 'timeRemap', keys),
    describe: ({ itemId, keys, extrapolation }) =>
      keys.length === 0
        ? `Turn off time remap on ${clipName(itemId)}`
        : `Set ${clipName(itemId)} time remap with ${counted(keys.length, 'source-time key')} (${extrapolation} after the last key)`,
    apply({ itemId, keys, extrapolation }) {
      const { id } = editableClip(itemId)
      const { fps } = useTimelineStore.getState()
      setTimeRemapEnabled({ itemIds: [id], enabled: keys.length > 0, fps, extrapolation })
      const timed = keys.map(({ frame, seconds, easing }) => ({ frame, value: seconds, easing }))
      // An empty list ends with the switch above, which then got `enabled` as false. Keys are
      // written only for a lane that is on.
      if (keys.length > 0) replaceTimeKeys(id, 'timeRemap', timed)
    },
  },
  set_speed_ramp: {
    check: ({ itemId, keys }) => checkTimeKeys(remappableClip(itemId, 'speed ramp'), 'speedRamp', keys),
    describe: ({ itemId, keys }) =>
      keys.length === 0
        ? `Turn off speed ramp on ${clipName(itemId)}`
        : `Set ${clipName(itemId)} speed ramp with ${counted(keys.length, 'key')}`,
    apply({ itemId, keys }) {
      const timed = keys.map(({ frame, speed, easing }) => ({ frame, value: speed, easing }))
      // A ramp has no switch beside its keys, so replacing them with an empty list is what turns
      // it off.
      replaceTimeKeys(editableClip(itemId).id, 'speedRamp', timed)
    },
  },
}

function remappableClip(itemId: string, feature: string): TimelineItem {
  const clip = editableClip(itemId)
  if (TIME_REMAPPABLE.some((type) => type === clip.type)) return clip
  return refuseInvalid(`A ${clip.type} clip has no ${feature}. Choose a video or compound clip.`)
}

/** Without keys the lane is taken away, whatever else the clip has. */
function checkTimeKeys(clip: TimelineItem, lane: TimeLane, keys: readonly { frame: number }[]): void {
  if (keys.length === 0) return
  const { hasOther, outside, repeated } = REFUSALS[lane]
  if (hasTimeLane(clip, lane === 'timeRemap' ? 'speedRamp' : 'timeRemap')) refuseInvalid(hasOther)
  const frames = keys.map(({ frame }) => frame)
  // The clip's end is exclusive: in a clip of 90 frames a key may sit at 89, while 90 is refused.
  if (frames.some((frame) => frame >= clip.durationInFrames)) refuseInvalid(outside)
  // The set drops repeats, so keys at 0, 30 and 30 leave two entries against three frames and are
  // refused.
  if (new Set(frames).size < frames.length) refuseInvalid(repeated)
}

function hasTimeLane(clip: TimelineItem, lane: TimeLane): boolean {
  // Time remap counts as set by its stored extrapolation even when it has no keys. A ramp is known
  // by its keys alone.
  if (lane === 'timeRemap' && clip.timeRemapExtrapolation) return true
  return propertyKeysOf(KeyframesStore.getState().getKeyframesForItem(clip.id), lane).length > 0
}

/** A transition keeps no key of these lanes out: they tell what the clip plays, below it too. */
function replaceTimeKeys(itemId: string, property: TimeLane, keys: readonly TimeKey[]): void {
  // Old keys go first. Otherwise one at a frame that the new list doesn't name would stay and
  // still shape the lane.
  removeKeyframesForProperty(itemId, property)
  // `toSorted` makes a new array, so the caller's read-only list keeps its order.
  const inOrder = keys.toSorted((a, b) => a.frame - b.frame)
  KeyframesStore.getState()._addKeyframes(
    inOrder.map(({ frame, value, easing }) => {
      // A key without an easing gets neither easing field, because spreading null adds nothing.
      const easingConfig = easing === undefined ? null : resolveEasingName(easing)
      return {
        itemId,
        property,
        frame,
        value,
        ...(easingConfig && { easing: easingConfig.type, easingConfig }),
      }
    }),
  )
}
