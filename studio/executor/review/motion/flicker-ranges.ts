/*
 * Turns the keys that flashing presets left on layers into spans of timeline frames, one for each
 * pair of layer and application. It walks the lanes of each item it knows, keeps the keys whose
 * source names a flickering preset, and widens the span held in a map whenever another key of the
 * same application turns up.
 */
import { findPreset } from '@/animation/presets/catalogue'
import type { ItemKeyframes, PresetSource, TimelineItem } from '@/document/records'

interface FlickerRange extends Pick<PresetSource, 'applicationId' | 'presetId'> {
  itemId: string
  /** Of the timeline, as `toFrame`, which is the frame of the last key. */
  fromFrame: number
  toFrame: number
}

/** Keys of group states have a source without a preset. */
interface MarkedKey {
  frame: number
  source?: object
}

/** Where presets flash on purpose, by each of their applications. */
export function flickerPresetRanges(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
): FlickerRange[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const ranges = new Map<string, FlickerRange>()
  for (const { itemId, properties, vectorProperties = [], discreteProperties = [] } of keyframes) {
    const item = itemById.get(itemId)
    if (!item) continue
    const lanes = [...properties, ...vectorProperties, ...discreteProperties]
    const keys = lanes.flatMap((lane): readonly MarkedKey[] => lane.keyframes)
    for (const { frame, source } of keys) {
      // The empty object lets the next line drop keys without a source and keys with a source but
      // no preset in one test.
      const { applicationId, presetId } = (source ?? {}) as Partial<PresetSource>
      if (!applicationId || !presetId || !flickers(presetId)) continue
      const at = item.from + frame
      const key = `${itemId}\n${applicationId}`
      const known = ranges.get(key) ?? { itemId, applicationId, presetId, fromFrame: at, toFrame: at }
      const fromFrame = Math.min(known.fromFrame, at)
      // Keys arrive lane by lane and not in order of time, so either end may move.
      ranges.set(key, { ...known, fromFrame, toFrame: Math.max(known.toFrame, at) })
    }
  }
  return [...ranges.values()]
}

function flickers(presetId: string): boolean {
  const { preset } = findPreset(presetId)
  return preset !== undefined && 'flicker' in preset && preset.flicker === true
}
