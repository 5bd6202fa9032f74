/*
 * Holds the built-in looks for a text's `in`, `out` and `loop` slots, as an ordered list and as a
 * map by id. Each row goes through a builder for its slot, which picks the easing and the
 * thumbnail, and all builders fill in the remaining defaults through `settings`. The list is built
 * while the module loads; that works because the builders are function declarations, which are
 * hoisted, so turning them into constants below the list would break it.
 */
import type { TextMotionSlot } from '@/document/records'
import type { PresetLabel, PresetThumbnail, TextMotionSlotName } from './records'

/**
 * The id is the key of the map and the offset belongs to a placed slot, so a look holds neither.
 * The unit is required here, which gives slotTiming something to fall back on.
 */
type SlotSettings = Omit<TextMotionSlot, 'presetId' | 'offsetFrames'> & Required<Pick<TextMotionSlot, 'unit'>>

export interface TextMotionLook {
  name: string
  slot: TextMotionSlotName
  unit: SlotSettings['unit']
  /** Frames; the timing that a slot starts with. */
  defaults: SlotSettings
  thumbnail: PresetThumbnail
}

/** The looks of a text's three motion slots, with the id that a slot stores. */
export const textMotionLookList: readonly (readonly [PresetLabel, TextMotionLook])[] = [
  entrance('typewriter', 'Typewriter', 'character', [1, 2], { opacity: 0 }, { easing: 'linear' }),
  entrance('fade-up', 'Fade Up', 'word', [15, 3], { y: 0.3, opacity: 0 }),
  entrance('rise', 'Rise', 'line', [18, 5], { y: 0.8, opacity: 0 }),
  entrance('cascade', 'Cascade', 'character', [14, 2], { y: -0.5, rotate: -20, opacity: 0 }),
  entrance('pop', 'Pop', 'word', [12, 3], { scale: 0.4, opacity: 0 }, { easing: 'overshoot' }),
  entrance('blur-in', 'Blur In', 'word', [18, 3], { opacity: 0 }),
  entrance('slide-mask', 'Slide & Reveal', 'line', [18, 4], { x: -0.6, opacity: 0 }),
  entrance('wave-in', 'Wave In', 'character', [18, 2], { y: 0.5, opacity: 0 }),
  exit('fade-down', 'Fade Down', 'word', [15, 3], { y: 0.3, opacity: 0 }),
  exit('sink', 'Sink', 'line', [18, 5], { y: 0.8, opacity: 0 }),
  exit('pop-out', 'Pop Out', 'word', [12, 3], { scale: 0.4, opacity: 0 }),
  exit('blur-out', 'Blur Out', 'word', [18, 3], { opacity: 0 }),
  exit(
    'typewriter-erase',
    'Erase',
    'character',
    [1, 2],
    { opacity: 0 },
    { easing: 'linear', order: 'backward' },
  ),
  loop('pulse', 'Pulse', 'whole-clip', [40, 0], 'pulse'),
  loop('wave', 'Wave', 'character', [40, 3], 'drift'),
  loop('shimmer', 'Shimmer', 'character', [45, 3], 'breathe'),
  loop('swing', 'Swing', 'word', [45, 4], 'sway'),
]

/**
 * As a map it has no inherited names, so an id such as `constructor` finds nothing. Of two rows
 * with the same id the later would win.
 */
export const textMotionLooks: ReadonlyMap<string, TextMotionLook> = new Map(textMotionLookList)

/** Frames of one unit's motion and between the starts of two. */
type Pace = readonly [durationFrames: number, staggerFrames: number]
/**
 * Taken from the entering thumbnail, and used for the end pose of exits too.
 */
type Pose = Extract<PresetThumbnail, { motion: 'enter' }>['from']
type Unit = SlotSettings['unit']

function entrance(
  id: PresetLabel,
  name: string,
  unit: Unit,
  pace: Pace,
  from: Pose,
  more: Partial<SlotSettings> = {},
): [PresetLabel, TextMotionLook] {
  // The thumbnail tells only two eases apart: `pop` overshoots, while even the linear `typewriter`
  // is shown as smooth.
  const ease = more.easing === 'overshoot' ? 'overshoot' : 'smooth'
  // `more` comes last, so `typewriter` replaces `ease-out` with `linear`.
  const defaults = settings(unit, pace, { easing: 'ease-out', ...more })
  return [id, { name, slot: 'in', unit, defaults, thumbnail: { motion: 'enter', from, ease } }]
}

function exit(
  id: PresetLabel,
  name: string,
  unit: Unit,
  pace: Pace,
  to: Pose,
  more: Partial<SlotSettings> = {},
): [PresetLabel, TextMotionLook] {
  // `typewriter-erase` overrides both the easing and the order here, so it runs backward.
  const defaults = settings(unit, pace, { easing: 'ease-in', ...more })
  return [id, { name, slot: 'out', unit, defaults, thumbnail: { motion: 'exit', to } }]
}

function loop(
  id: PresetLabel,
  name: string,
  unit: Unit,
  pace: Pace,
  motion: 'pulse' | 'drift' | 'breathe' | 'sway',
): [PresetLabel, TextMotionLook] {
  const defaults = settings(unit, pace, { easing: 'linear' })
  return [id, { name, slot: 'loop', unit, defaults, thumbnail: { motion } }]
}

function settings(
  unit: Unit,
  [durationFrames, staggerFrames]: Pace,
  more: Partial<SlotSettings>,
): SlotSettings {
  // The pace is in frames: `[15, 3]` lets each unit move for 15 frames and start 3 after the one
  // before, so a unit of rank 2 ends at 15 + 2 × 3 = 21. The spread comes last and may replace any
  // default.
  return {
    durationFrames,
    staggerFrames,
    intensity: 1,
    order: 'forward',
    easing: 'linear',
    seed: 0,
    unit,
    ...more,
  }
}
