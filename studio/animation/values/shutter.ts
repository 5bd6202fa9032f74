import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import type { Point } from '@/base/geometry'
import type { ItemKeyframes, MotionBlurSettings } from '@/document/records'
import { laneIndexOf } from './lane-index'

const DEFAULT_SHUTTER: Required<MotionBlurSettings> = {
  shutterAngle: 180,
  shutterPhase: -90,
  samplesPerFrame: 16,
  adaptiveSampleLimit: 128,
}

/** Samples of a preview, however far a layer moves. */
const PREVIEW_SAMPLE_LIMIT = 16
/** px of travel that need no blur. */
const NO_TRAVEL = 0.25

/** Frames of the timeline, evenly over the time that the shutter is open. */
export function shutterSampleTimes(
  frame: number,
  count: number,
  settings: MotionBlurSettings | undefined,
): number[] {
  const { shutterAngle, shutterPhase } = shutterOf(settings)
  const opens = frame + shutterPhase / 360
  const open = shutterAngle / 360
  return Array.from({ length: count }, (_, at) => opens + (open * (at + 0.5)) / count)
}

/** Pictures that lie about a pixel apart; 1 when nothing moves or the shutter is closed. */
export function adaptiveSampleCount(
  { travel, contentChanges }: { travel: number; contentChanges: boolean },
  settings: MotionBlurSettings | undefined,
  quality: 'preview' | 'export',
): number {
  const { shutterAngle, samplesPerFrame, adaptiveSampleLimit } = shutterOf(settings)
  if (shutterAngle <= 0 || (travel <= NO_TRAVEL && !contentChanges)) return 1
  const wanted = Math.max(samplesPerFrame, Math.ceil(samplesPerFrame * travel))
  const limit =
    quality === 'preview' ? Math.min(adaptiveSampleLimit, PREVIEW_SAMPLE_LIMIT) : adaptiveSampleLimit
  return Math.max(1, Math.min(limit, wanted))
}

/** The longest step on screen between two moments of any point; null stands for one behind the camera. */
export function screenTravel(paths: readonly (readonly (Point | null)[])[]): number {
  let longest = 0
  for (const path of paths) {
    for (const [at, point] of path.entries()) {
      const previous = path[at - 1]
      if (point && previous) {
        longest = Math.max(longest, Math.hypot(point.x - previous.x, point.y - previous.y))
      }
    }
  }
  return longest
}

/** Whether keys change what the layer shows, not only where it stands. */
export function changesContent(keyframes: ItemKeyframes | undefined): boolean {
  if (!keyframes) return false
  const { lanes, driven } = laneIndexOf(keyframes)
  const moved = [...lanes.keys(), ...driven]
  return moved.some((property) => !isTransformProperty(property) && !MOVES_ALONE.has(property))
}

const MOVES_ALONE = new Set(['position', 'scale', 'anchor', 'volume', 'audioPan'])

function shutterOf(settings: MotionBlurSettings | undefined): Required<MotionBlurSettings> {
  return { ...DEFAULT_SHUTTER, ...settings }
}
