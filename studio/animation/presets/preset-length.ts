import type { Size } from '@/base/geometry'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { textMotionPresetDefinition } from './catalogue'
import type { AnimationPreset, MotionLook } from './records'

/** Long enough for every look to play whole. */
const SAMPLE_SECONDS = 60

/** Frames that the look takes by itself, for text those of one unit; nothing for one that fills its clip. */
export function presetLength(preset: AnimationPreset, frame: Size, fps: number): number | undefined {
  if (preset.library === 'motion') return motionPresetLength(preset, frame, fps)
  return preset.engine === 'text-motion'
    ? textMotionPresetDefinition(preset.legacyId).defaults.durationFrames
    : lengthInFrames(preset.timing.durationSeconds, fps)
}

function motionPresetLength(preset: MotionLook, frame: Size, fps: number): number | undefined {
  if (preset.engine === 'modifier' || preset.slot === 'span') return undefined
  const pose = { x: 0, y: 0, ...frame, rotation: 0, opacity: 1 }
  const scene = { pose, frame, durationInFrames: SAMPLE_SECONDS * fps, fps }
  const frames = [...(preset.keys?.(scene) ?? []), ...(preset.effect?.keys(scene) ?? [])].map(
    (key) => key.frame,
  )
  return frames.length > 0 ? Math.max(...frames) - Math.min(...frames) : undefined
}
