import { lastOf } from '@/base/known-entries'
import type { SceneCut } from '../records'
import type { FrameScore } from './frame-changes'

interface AdaptiveCut extends SceneCut {
  /** 0 to 1. */
  confidence: number
}

/** Times the changes around it. */
const LEAST_RATIO = 3
const LEAST_CONTENT_SCORE = 15
/** Changes on each side that a change is compared with. */
const NEIGHBOURS = 2
const SHORTEST_SHOT_FRAMES = 3
/** Of the frames around a flash, which are of one shot. */
const LARGEST_FLASH_RETURN = 10

/** Changes that stand out from those around them; a single odd frame is no shot. */
export function detectAdaptiveCuts(scores: readonly FrameScore[]): AdaptiveCut[] {
  if (scores.length < 3) return []
  const flashes = flashFrames(scores)
  const candidates = scores.flatMap((score, at) => {
    const { time, contentScore, frameIndex } = score
    if (flashes.has(at) || contentScore < LEAST_CONTENT_SCORE) return []
    const ratio = adaptiveRatioAt(scores, at)
    if (ratio < LEAST_RATIO) return []
    return [
      { frameIndex, cut: { time, score: contentScore, confidence: cutConfidence(contentScore, ratio) } },
    ]
  })
  const cuts: AdaptiveCut[] = []
  let anchor = Number.NEGATIVE_INFINITY
  for (const { frameIndex, cut } of candidates) {
    if (frameIndex - anchor >= SHORTEST_SHOT_FRAMES) {
      cuts.push(cut)
      anchor = frameIndex
    } else if (cut.score > lastOf(cuts).score) {
      cuts[cuts.length - 1] = cut
    }
  }
  return cuts
}

function adaptiveRatioAt(scores: readonly FrameScore[], at: number): number {
  const around = [
    ...scores.slice(Math.max(0, at - NEIGHBOURS), at),
    ...scores.slice(at + 1, at + NEIGHBOURS + 1),
  ]
  const mean = around.reduce((sum, { contentScore }) => sum + contentScore, 0) / Math.max(1, around.length)
  return scores[at]!.contentScore / Math.max(1, mean)
}

/** Places of the changes to a flash and back. */
function flashFrames(scores: readonly FrameScore[]): Set<number> {
  const flashes = new Set<number>()
  scores.slice(0, -1).forEach(({ returnScore = Number.POSITIVE_INFINITY, contentScore }, at) => {
    const goesBack = returnScore <= LARGEST_FLASH_RETURN
    if (goesBack && Math.min(contentScore, scores[at + 1]!.contentScore) >= LEAST_CONTENT_SCORE) {
      flashes.add(at).add(at + 1)
    }
  })
  return flashes
}

function cutConfidence(contentScore: number, ratio: number): number {
  const above = (value: number, least: number) => Math.tanh((value - least) / least) / 4
  return Math.max(0, Math.min(1, 0.5 + above(contentScore, LEAST_CONTENT_SCORE) + above(ratio, LEAST_RATIO)))
}
