/*
 * Carries tracked places from one stabilisation to another by undoing the old warp and applying
 * the new one, both taken at the sample's own time.
 */
import { invert, multiply } from '@/animation/values/box-matrix'
import type { MotionTrackSample, StabilisationRecord } from '@/document/records'
import { stabilisationWarpAt } from '@/media/frames/stabilisation'
import { moveSample } from './move-sample'

type Steadying = StabilisationRecord | undefined

/** Places on a clip that was drawn through one stabilisation, as another, or none, draws them. */
export function steadySamples(
  samples: readonly MotionTrackSample[],
  { before, after, sourceFps }: { before: Steadying; after: Steadying; sourceFps: number },
): MotionTrackSample[] {
  return samples.map((sample) => {
    const seconds = sample.frame / sourceFps
    const back = before && stabilisationWarpAt(before, seconds)
    const forth = after && stabilisationWarpAt(after, seconds)
    const undo = back && invert(back)
    // `undo` acts first, then `forth`. With one record that warp is used alone; with none the
    // sample is returned as it is.
    const change = undo && forth ? multiply(forth, undo) : (forth ?? undo)
    return change ? moveSample(sample, change) : sample
  })
}
