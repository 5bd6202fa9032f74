import { presetLength } from '@/animation/presets/preset-length'
import type { AnimationPreset, SavedPreset } from '@/animation/presets/records'
import { isSavedPreset } from '@/animation/presets/saved-presets'
import { createStore } from '@/base/store'
import type { PresetApplyOptions } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'

export interface PresetSettings {
  /** Of the preset's own length, from 0.25 to 3. */
  durationScale: number
  /** From 0 to 2. */
  intensityScale: number
  /** From 0 to 30; without one each preset keeps its own. */
  staggerFrames?: number
}

/** What the next preset is applied with. */
export const PresetSettingsStore = createStore<PresetSettings>(() => ({
  durationScale: 1,
  intensityScale: 1,
}))

export function presetApplyOptions(
  preset: AnimationPreset | SavedPreset,
  { durationScale, intensityScale, staggerFrames }: PresetSettings,
): PresetApplyOptions {
  const canvas = openTimelineCanvas()
  const length = isSavedPreset(preset) ? undefined : presetLength(preset, canvas, canvas.fps)
  return {
    ...(durationScale !== 1 &&
      length !== undefined && { durationFrames: Math.max(1, Math.round(length * durationScale)) }),
    ...(intensityScale !== 1 && { intensity: intensityScale }),
    ...(staggerFrames !== undefined && { staggerFrames }),
  }
}
