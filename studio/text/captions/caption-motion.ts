import { evaluateEasing } from '@/animation/values/easing'
import { clampUnit } from '@/base/clamp'
import type { TextIn } from '@/base/translate'
import type { CaptionMotionSettings } from '@/document/records'

/** Away from rest: ems, a factor and degrees. */
export interface CaptionPose {
  opacity: number
  x: number
  y: number
  scale: number
  rotation: number
}

interface CaptionMotion {
  id: TextIn<'captionEditor.motions'>
  /** From 0, not yet there, to 1 at rest. */
  enter(progress: number): Partial<CaptionPose>
}

const REST: CaptionPose = { opacity: 1, x: 0, y: 0, scale: 1, rotation: 0 }

/** For lines, words and emoji alike. */
export const captionMotions: readonly CaptionMotion[] = [
  { id: 'none', enter: () => ({}) },
  { id: 'fade', enter: (at) => ({ opacity: at }) },
  { id: 'rise', enter: (at) => ({ opacity: at, y: 0.6 * (1 - at) }) },
  { id: 'drop', enter: (at) => ({ opacity: at, y: -0.6 * (1 - at) }) },
  { id: 'slide', enter: (at) => ({ opacity: at, x: -1.2 * (1 - at) }) },
  { id: 'zoom', enter: (at) => ({ opacity: at, scale: 1.4 - 0.4 * at }) },
  { id: 'pop', enter: (at) => ({ opacity: Math.min(1, 3 * at), scale: beyond(at) }) },
  { id: 'bounce', enter: (at) => ({ opacity: Math.min(1, 3 * at), y: beyond(at) - 1 }) },
  { id: 'tilt', enter: (at) => ({ opacity: at, rotation: -14 * (1 - beyond(at)) }) },
]

const LONGEST_ENTRANCE_SECONDS = 0.35
/** Of the time that the line or word takes. */
const ENTRANCE_SHARE = 0.4
const SLOWEST_SECONDS = 1.2
const FASTEST_SECONDS = 0.08
const DEFAULT_SPEED = 70

/** How far something has come in that appeared these seconds ago and takes so long to say. */
export function captionPoseAt(
  id: string | undefined,
  elapsedSeconds: number,
  spokenSeconds: number,
  { speedMode, speed = DEFAULT_SPEED }: CaptionMotionSettings,
): CaptionPose {
  const motion = captionMotions.find((entry) => entry.id === id)
  if (!motion) return REST
  const entrance =
    speedMode === 'manual'
      ? SLOWEST_SECONDS - ((speed - 1) / 99) * (SLOWEST_SECONDS - FASTEST_SECONDS)
      : Math.min(LONGEST_ENTRANCE_SECONDS, ENTRANCE_SHARE * spokenSeconds)
  const progress = entrance > 0 ? clampUnit(elapsedSeconds / entrance) : 1
  return { ...REST, ...motion.enter(evaluateEasing(progress, 'ease-out')) }
}

/** From 0 past 1 and back to it. */
function beyond(progress: number): number {
  const left = progress - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}
