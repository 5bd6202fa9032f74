import type { EffectEntry, MotionLayer, TextItem, TimelineItem } from '../records'
import { shiftCueTimes } from '../values/cue-times'
import { shownTextChange, withTextChange } from '../values/text-changes'
import { type ItemPatch, patchItem } from './item-patch'
import { patchRecord } from './patch-record'

/** The piece behind a cut goes on with its entrance, if it is not over; a trimmed layer enters anew at its new start. */
export type NewStart = 'cut' | 'trim'

type ShiftFrame = <Timed extends { frame: number }>(entry: Timed) => Timed

/**
 * The item as it is when it begins `frames` later: all that runs in time stays with the frame that it stood on, as its
 * keys do by `shiftItemKeyframes`. Its place, length and source are those of the caller.
 */
export function startLater(item: TimelineItem, frames: number, fps: number, start: NewStart): TimelineItem {
  if (frames === 0) return item
  const shift: ShiftFrame = (entry) => ({ ...entry, frame: entry.frame - frames })
  const { groupStates, motionLayers, effects, ageAtStart = 0 } = item
  return patchItem(continueWords(item, frames, fps, start), {
    ageAtStart: ageAtStart + frames || undefined,
    ...shiftReverseConform(item, frames),
    ...(groupStates && { groupStates: { ...groupStates, changes: groupStates.changes.map(shift) } }),
    ...(motionLayers &&
      start === 'cut' && { motionLayers: motionLayers.map((layer) => continueMotion(layer, shift)) }),
    ...(effects?.some((entry) => entry.audioPulse) && {
      effects: effects.map((entry) => continuePulse(entry, shift)),
    }),
  })
}

/** Frames since the layer began, with those that cuts and trims took off its beginning. */
export function layerAge(item: Pick<TimelineItem, 'from' | 'ageAtStart'>, frame: number): number {
  return frame - item.from + (item.ageAtStart ?? 0)
}

/**
 * Where a clip that starts later begins in the reversed copy made for it. Frames from before the copy began
 * are not in it, so it goes.
 */
function shiftReverseConform(item: TimelineItem, frames: number): ItemPatch {
  if (!(item.reverseConformSrc || item.reverseConformPreviewSrc)) return {}
  const reverseConformLocalStart = (item.reverseConformLocalStart ?? 0) + frames
  if (reverseConformLocalStart >= 0) return { reverseConformLocalStart }
  const fields = Object.keys(item).filter((field) => field.startsWith('reverseConform'))
  return Object.fromEntries(fields.map((field) => [field, undefined]))
}

function continueMotion(layer: MotionLayer, shift: ShiftFrame): MotionLayer {
  return {
    ...layer,
    tracks: layer.tracks.map((track) => ({ ...track, keyframes: track.keyframes.map(shift) })),
  }
}

function continuePulse(entry: EffectEntry, shift: ShiftFrame): EffectEntry {
  if (!entry.audioPulse) return entry
  return { ...entry, audioPulse: { ...entry.audioPulse, beats: entry.audioPulse.beats.map(shift) } }
}

/** Lines from before a trimmed start stay, for when it moves back. */
function continueWords(item: TimelineItem, frames: number, fps: number, start: NewStart): TimelineItem {
  if (item.type === 'text') return continueText(item, frames, start)
  if (item.type !== 'subtitle') return item
  const cues = item.cues.map((cue) => shiftCueTimes(cue, -frames / fps))
  return { ...item, cues: start === 'cut' ? cues.filter((cue) => cue.endSeconds > 0) : cues }
}

/** Its own words are those shown at the new start. Letters that a look scrambles are no words: they are made anew. */
function continueText(item: TextItem, frames: number, start: NewStart): TextItem {
  const { textChanges = [] } = item
  const written = textChanges.filter(({ source }) => !source)
  const shown = withTextChange(item, shownTextChange({ ...item, textChanges: written }, frames))
  const later = textChanges.flatMap((change) => {
    if (change.source && start === 'trim') return [change]
    return change.frame > frames ? [{ ...change, frame: change.frame - frames }] : []
  })
  return patchRecord<TextItem>(shown, {
    textChanges: later.length > 0 ? later.sort((a, b) => a.frame - b.frame) : undefined,
  })
}
