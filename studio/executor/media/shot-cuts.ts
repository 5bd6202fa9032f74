import { toThousandths } from '@/base/rounding'
import type { SourceStills } from '@/media/frames/source-stills'
import { histogramDistance, readSamples, type SeenMoment } from './shot-samples'

/** Share of the colours that change across a cut. */
const CUT_DISTANCE = 0.3
/** Into the frame, so that rounding does not read the one before. */
const FRAME_INSET = 0.2

/** The moments, in seconds, at which a film shows another shot, each on the frame that begins it. */
export async function findCuts(
  stills: Pick<SourceStills, 'series'>,
  samples: readonly SeenMoment[],
  fps: number,
): Promise<number[]> {
  const cuts: number[] = []
  for (const [index, later] of samples.entries()) {
    const earlier = samples[index - 1]
    if (!earlier || histogramDistance(earlier.histogram, later.histogram) < CUT_DISTANCE) continue
    cuts.push(await refineCut(stills, earlier, later, fps))
  }
  return cuts
}

/** Looks at every frame between two samples for the one that changes most. */
async function refineCut(
  stills: Pick<SourceStills, 'series'>,
  earlier: SeenMoment,
  later: SeenMoment,
  fps: number,
): Promise<number> {
  const between: number[] = []
  for (let frame = Math.floor(earlier.time * fps) + 1; frame / fps < later.time; frame++) {
    between.push((frame + FRAME_INSET) / fps)
  }
  let cut = later.time
  let largest = -1
  let before = earlier.histogram
  const compare = ({ time, histogram }: Pick<SeenMoment, 'time' | 'histogram'>) => {
    const distance = histogramDistance(before, histogram)
    if (distance > largest) {
      largest = distance
      cut = time
    }
    before = histogram
  }
  for await (const sample of readSamples(stills, between)) compare(sample)
  compare(later)
  return toThousandths(Math.floor(cut * fps + 0.01) / fps)
}
