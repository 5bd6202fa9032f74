/*
 * Builds the lists of text, motion and transition presets from which a caller picks an ID. Times
 * kept in seconds are turned into frames at the rate of the open timeline, so the same preset can
 * show other lengths in another project. The text and motion lists end with the saved presets,
 * which pass through a shorter entry without timing. Optional facts are left out when empty, which
 * keeps the lists short.
 */
import { listPresets, textMotionPresetDefinition } from '@/animation/presets/catalogue'
import { presetLength } from '@/animation/presets/preset-length'
import type { MotionLook, SavedPreset, TextPreset } from '@/animation/presets/records'
import { listSavedPresets } from '@/animation/presets/saved-presets'
import { textMotionLooks } from '@/animation/presets/text-motion-looks'
import { clampPresetDuration } from '@/animation/presets/transition-presets'
import { easingName } from '@/animation/values/easing'
import type { Size } from '@/base/geometry'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'

/**
 * A unit without an entry gives undefined, and the basedOn field is then left out.
 */
const BASIS_OF_UNIT: Partial<Record<string, string>> = {
  character: 'characters',
  word: 'words',
  line: 'lines',
}

/** The looks of the motion slots, as `set_text_motion` takes them. */
export function listTextMotions(): object[] {
  return Array.from(textMotionLooks, ([id, { name, slot, defaults }]) => ({ id, name, slot, ...defaults }))
}

export function listTextPresets(): object[] {
  const { fps } = openTimelineCanvas()
  const builtIn = listPresets({ library: 'text' }).map((preset) => ({
    id: preset.id,
    name: preset.name,
    slot: preset.slot,
    ...textPresetTiming(preset, fps),
    ...labelsOf(preset),
    ...(preset.caret && { caret: preset.caret }),
  }))
  return [...builtIn, ...listSavedPresets('text').map(savedEntry)]
}

export function listMotionPresets(): object[] {
  const { width, height, fps } = openTimelineCanvas()
  // Motion facts take the canvas size as well as the rate, because presetLength works from both.
  const builtIn = listPresets({ library: 'motion' }).map((preset) => ({
    id: preset.id,
    name: preset.name,
    slot: preset.slot,
    ...motionFacts(preset, { width, height }, fps),
    ...(preset.properties.length > 0 && { settings: preset.properties }),
    ...(preset.scalesBox && { scalesBox: true }),
    ...labelsOf(preset),
  }))
  return [...builtIn, ...listSavedPresets('motion').map(savedEntry)]
}

export function listTransitionPresets(): object[] {
  const { fps } = openTimelineCanvas()
  return listPresets({ library: 'transition' }).flatMap((preset) => {
    const definition = transitionDefinition(preset.presentation)
    // A preset whose presentation has no definition is dropped from the list; flatMap turns the
    // empty array into no entry.
    if (!definition) return []
    // Only the frame rate is passed, no clips, so the length listed belongs to the preset and its
    // definition. On a real cut it may be held shorter.
    const { patch } = clampPresetDuration(preset, definition, { fps })
    const { id, name, energy, presentation, easing, parameters } = preset
    return {
      id,
      name,
      energy,
      presentation,
      durationFrames: patch.durationInFrames,
      easing: easingName(easing.type, easing),
      ...(patch.direction && { direction: patch.direction }),
      ...(parameters && { settings: parameters }),
      ...labelsOf(preset),
    }
  })
}

/** Frames of the project. */
function textPresetTiming(preset: TextPreset, fps: number): object {
  // Presets of this engine have their defaults in frames already; converting them by fps would
  // scale them twice.
  if (preset.engine === 'text-motion') {
    const { defaults, unit } = textMotionPresetDefinition(preset.legacyId)
    // A unit in the defaults wins over the one of the definition: word as default with character
    // in the definition gives words.
    const basedOn = BASIS_OF_UNIT[defaults.unit ?? unit]
    const { durationFrames, staggerFrames } = defaults
    return { durationFrames, staggerFrames, ...(basedOn && { basedOn }) }
  }
  const { durationSeconds, staggerSeconds } = preset.timing
  return {
    basedOn: preset.basedOn,
    durationFrames: lengthInFrames(durationSeconds, fps),
    staggerFrames: secondsToFrames(staggerSeconds, fps),
  }
}

function motionFacts(preset: MotionLook, frame: Size, fps: number): object {
  // Returns before presetLength, so a modifier is listed without a length.
  if (preset.engine === 'modifier') return { writes: ['a modulator'] }
  const { keys, effect, behaviours } = preset
  const durationFrames = presetLength(preset, frame, fps)
  // Absent parts are falsy and are filtered out: a preset with keys and behaviours but no effect
  // gives keyframes and behaviours. A length of 0 would stay, since only undefined is dropped.
  return {
    ...(durationFrames !== undefined && { durationFrames }),
    writes: [keys && 'keyframes', effect && 'an effect', behaviours && 'behaviours'].filter(Boolean),
  }
}

function labelsOf({ tags, aliases }: { tags: string[]; aliases?: string[] }): object {
  // Spreading the 0 of an empty list or an undefined adds no field, so a preset without tags and
  // aliases gives an empty object.
  return { ...(tags.length > 0 && { tags }), ...(aliases?.length && { aliases }) }
}

/**
 * The saved flag tells these apart from built-in presets. Properties may be missing here, unlike
 * in the motion looks above, hence the optional access.
 */
function savedEntry({ id, name, slot, properties, scalesBox }: SavedPreset): object {
  return {
    id,
    name,
    slot,
    saved: true,
    ...(properties?.length && { settings: properties }),
    ...(scalesBox && { scalesBox }),
  }
}
