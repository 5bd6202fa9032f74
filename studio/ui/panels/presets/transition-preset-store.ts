/*
 * Stores transitions with a person's own settings as a look and a length in seconds, and turns
 * them back into transition settings at a given frame rate. What comes from the workspace passes
 * through a reader that drops unusable entries one by one and normalizes the others. Saved and
 * loaded looks are cut to the same five fields, so both have one shape.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { normalizeTransition } from '@/document/core/transition-rules'
import type { Transition, TransitionSettings } from '@/document/records'
import { TRANSITION_PRESETS_PATH } from '@/storage/workspace/paths'
import { createPresetStore, findNamed } from '@/storage/workspace/preset-store'

/** A transition with settings of the person's own. */
export interface SavedTransition {
  id: string
  name: string
  /**
   * Seconds keep the length independent of the frame rate: 15 frames at 30 fps are kept as 0.5.
   */
  seconds: number
  look: Pick<Transition, 'presentation' | 'direction' | 'timing' | 'easing' | 'properties'>
}

export const TransitionPresetStore = createPresetStore({
  path: TRANSITION_PRESETS_PATH,
  read: readTransitionPresets,
})

/** Drawn by a composition or a shader of one project. */
export function isTransitionOfProject(presentation: string): boolean {
  return presentation === 'composition' || presentation === 'shader'
}

/** False when another preset has the name. */
export function saveTransitionPreset(name: string, transition: Transition, fps: number): Promise<boolean> {
  const preset = { id: newId(), name: name.trim(), seconds: transition.durationInFrames / fps }
  // Returning `null` refuses the change and leaves the list as it was.
  return TransitionPresetStore.getState().change((presets) =>
    findNamed(presets, name) ? null : [...presets, { ...preset, look: lookOf(transition) }],
  )
}

export function transitionPresetSettings(
  { name, seconds, look }: SavedTransition,
  fps: number,
): TransitionSettings {
  const durationInFrames = lengthInFrames(seconds, fps)
  // `presetId` is set to undefined on purpose: spread over a transition, it clears the id of a
  // preset applied earlier.
  return { ...look, durationInFrames, presetId: undefined, presetName: name }
}

export function readTransitionPresets(stored: unknown): SavedTransition[] {
  // Anything but a record with a `presets` array counts as an empty list.
  const list: unknown[] = isRecord(stored) && Array.isArray(stored.presets) ? stored.presets : []
  return list.flatMap((entry) => {
    if (!isRecord(entry) || !isRecord(entry.look)) return []
    const { id, name, seconds, look } = entry
    const { presentation, properties, direction } = look
    if (typeof id !== 'string' || typeof name !== 'string' || typeof presentation !== 'string') return []
    const definition = transitionDefinition(presentation)
    // Written as a negated comparison so that NaN is dropped along with zero and negative lengths:
    // 'abc' fails, while '0.5' passes and becomes 0.5. Looks tied to a project are dropped too.
    if (!definition || isTransitionOfProject(presentation) || !(Number(seconds) > 0)) return []
    // A direction that the definition does not know gives way to its first one, or to undefined
    // where it has none. Properties that are not a record become an empty object.
    const clean = normalizeTransition({
      ...(look as Transition),
      properties: isRecord(properties) ? (properties as Transition['properties']) : {},
      direction: definition.directions?.find((known) => known === direction) ?? definition.directions?.[0],
    })
    return { id, name, seconds: Number(seconds), look: lookOf(clean) }
  })
}

/** With all fields, so that a transition lets go of what it had. */
function lookOf({ presentation, direction, timing, easing, properties = {} }: Transition) {
  return { presentation, direction, timing, easing, properties }
}
