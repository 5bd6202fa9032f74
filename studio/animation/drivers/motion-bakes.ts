/*
 * Turns the enabled motion of items into linear keys and lists what has to be cleared once those
 * keys take its place. Modifiers and layers are sampled together over the whole clip, on top of
 * the item's own keys, while beat pulses get keys just at their turning points. Nothing is written
 * here: the caller receives plans. The work is a generator that pauses before each sampled frame,
 * so a caller can spread it out or run it at once.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { NewKeyframe } from '@/document/core/keyframes-store'
import type { EffectEntry, ItemKeyframes, MotionModifier, TimelineItem } from '@/document/records'
import { beatPulseAt, PULSE_RISE } from '../values/beat-pulse'
import { fittedTransform } from '../values/fitted-transform'
import {
  applyMotionModifiers,
  applyMotionOffsets,
  isMotionModifierType,
  MOTION_MODIFIER_CHANNELS,
  motionLayerOffsets,
} from '../values/motion-layers'
import { animateTransform } from '../values/transform-values'

/** What an item's own motion comes to as keys, and what these replace. */
export interface MotionBakePlan {
  itemId: string
  keyframes: NewKeyframe[]
  /**
   * The sampled values already contain the item's own keys in these properties, so keeping the old
   * ones beside them would mix two versions of one lane.
   */
  clearProperties: string[]
  clearMotionModifiers: boolean
  clearMotionLayers: boolean
  clearAudioPulseEffectIds: string[]
}

interface BakeScene {
  fps: number
  frameWidth: number
  frameHeight: number
}

/** Keys for every swing of a modifier. */
const SAMPLES_PER_CYCLE = 16

/** Modifiers, motion layers and beat pulses as plain keys; items without any have no plan. */
export function* planMotionBake({
  items,
  keyframesByItemId,
  ...scene
}: BakeScene & {
  items: readonly TimelineItem[]
  keyframesByItemId: { get(itemId: string): ItemKeyframes | undefined }
}): Generator<void, MotionBakePlan[]> {
  const plans: MotionBakePlan[] = []
  for (const item of items) {
    const clearMotionModifiers = item.motionModifiers?.some(({ enabled }) => enabled) ?? false
    const clearMotionLayers = item.motionLayers?.some(({ enabled }) => enabled) ?? false
    const pulsing = (item.effects ?? []).filter(({ audioPulse }) => audioPulse?.enabled)
    if (!clearMotionModifiers && !clearMotionLayers && pulsing.length === 0) continue
    const motion = yield* sampleMotionForBake(item, keyframesByItemId.get(item.id), scene)
    const pulses = pulsing.flatMap((entry) => planAudioPulseBake(item, entry))
    plans.push({
      itemId: item.id,
      keyframes: [...motion.keyframes, ...pulses],
      clearProperties: [...new Set([...motion.properties, ...pulses.map(({ property }) => property)])],
      clearMotionModifiers,
      clearMotionLayers,
      clearAudioPulseEffectIds: pulsing.map(({ id }) => id),
    })
  }
  return plans
}

function* sampleMotionForBake(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  { fps, frameWidth, frameHeight }: BakeScene,
): Generator<void, { keyframes: NewKeyframe[]; properties: string[] }> {
  const modifiers = (item.motionModifiers ?? []).filter(({ enabled }) => enabled)
  const layers = (item.motionLayers ?? []).filter(({ enabled }) => enabled)
  // Layers and modifiers may move the same property, which must be keyed once per frame. A
  // modifier of unknown type adds no property.
  const properties = [
    ...new Set<string>([
      ...layers.flatMap(({ tracks }) => tracks.map(({ property }) => property)),
      ...modifiers.flatMap(({ type }) => (isMotionModifierType(type) ? MOTION_MODIFIER_CHANNELS[type] : [])),
    ]),
  ]
  const last = item.durationInFrames - 1
  if (properties.length === 0 || last <= 0) return { keyframes: [], properties: [] }
  // Layers can carry tracks of any shape, so they are sampled at every frame; modifiers alone need
  // just enough keys for their fastest swing.
  const step = layers.length > 0 ? 1 : stepFor(modifiers, fps)
  const base = fittedTransform(item, { width: frameWidth, height: frameHeight })
  const keys: NewKeyframe[] = []
  // The last frame is always keyed, even when the step does not land on it: with last 89 and step
  // 4 the keys run 0, 4 and so on to 88, then 89.
  for (let frame = 0; ; frame = Math.min(last, frame + step)) {
    yield
    const keyed = animateTransform(base, keyframes, frame, fps)
    const laid = applyMotionOffsets(keyed, motionLayerOffsets(layers, frame, fps))
    // Modifiers run on the age of the clip, which need not be 0 at its first frame; keys and
    // layers count from the start of the item.
    const age = frame + (item.ageAtStart ?? 0)
    const moved = applyMotionModifiers(laid, modifiers, { frame: age, fps, frameWidth, frameHeight })
    for (const property of properties) {
      const value = moved[property as 'x'] ?? 0
      keys.push({ itemId: item.id, property, frame, value, easing: 'linear' })
    }
    if (frame === last) return { keyframes: keys, properties }
  }
}

function stepFor(modifiers: readonly MotionModifier[], fps: number): number {
  // The floor of 0.01 keeps the division below from meeting zero. At 30 fps a frequency of 0.5
  // gives 30 / 8 = 3.75, so a key every 4 frames.
  const fastest = modifiers.reduce((highest, { frequency }) => Math.max(highest, frequency), 0.01)
  return Math.max(1, Math.round(fps / (fastest * SAMPLES_PER_CYCLE)))
}

/** Keys where each pulse begins, peaks and ends. */
function planAudioPulseBake(item: TimelineItem, { id, effect, audioPulse }: EffectEntry): NewKeyframe[] {
  const last = item.durationInFrames - 1
  if (!audioPulse || audioPulse.beats.length === 0 || last <= 0) return []
  const duration = Math.max(1, audioPulse.durationFrames)
  const rise = Math.round(PULSE_RISE * duration)
  const frames = new Set([0, last])
  for (const beat of audioPulse.beats) {
    const start = Math.min(last, Math.max(0, beat.frame))
    // The key one frame before the start pins the value there; without it the line from the
    // previous key would climb long before the beat. A beat at 30 with duration 10 and rise 2
    // gives 29, 30, 32 and 40.
    for (const frame of [start - 1, start, start + rise, start + duration]) {
      frames.add(Math.min(last, Math.max(0, frame)))
    }
  }
  return [...frames]
    .sort((a, b) => a - b)
    .flatMap((frame) => {
      const pulse = beatPulseAt(audioPulse, frame)
      if (!pulse) return []
      const { glowColor, ...numbers } = pulse
      // Padding keeps leading zeros: 0xff becomes #0000ff, not #ff.
      const values = { ...numbers, glowColor: `#${glowColor.toString(16).padStart(6, '0')}` }
      return Object.entries(values).map(
        ([param, value]): NewKeyframe => ({
          itemId: item.id,
          property: effectPropertyKey(effect.gpuEffectType, id, param),
          frame,
          value,
          easing: 'linear',
        }),
      )
    })
}
