import { createLogger } from '@/base/logger'
import { isSeen, type RenderFrame } from '../perception/backdrops'
import type { ReviewTimeline } from '../records'
import {
  type FrameMeasures,
  isProbed,
  layoutFrameAt,
  measureBackgrounds,
  measureVisibility,
} from './frame-layers'
import type { SampledFrame } from './frame-sampling'

/** What renders told of some layers at some frames. */
export interface MeasuredFrames {
  frames: ReadonlyMap<number, FrameMeasures>
  /** Layers that showed at some frame. */
  shown: ReadonlySet<string>
  /** Layers of which no render told; infinite when rendering failed as a whole. */
  unmeasured: number
}

/** Problems of layers that stand still; a move may pass through them. */
const RESTING_CODES = new Set([
  ...['off_screen', 'cut_off', 'outside_safe_area', 'overlap', 'word_gap', 'mark_on_text', 'occluded'],
  ...['top_heavy', 'unbalanced', 'invisible', 'low_contrast', 'small_panel', 'captions_over_content'],
])

const log = createLogger('LayoutMeasures')

export function isJudgedAt(code: string, why: SampledFrame['why']): boolean {
  return why !== 'move' || !RESTING_CODES.has(code)
}

/** The contrast behind texts, and whether layers show at all, as far as the renders go. */
export async function measureFrames(
  itemIds: readonly string[],
  frames: readonly SampledFrame[],
  view: ReviewTimeline,
  renderFrame: RenderFrame,
  budget: { contrastFrames: number; visibilityRenders: number },
): Promise<MeasuredFrames> {
  const measured = new Map<number, FrameMeasures>()
  await measureContrast(measured, itemIds, frames, view, renderFrame, budget.contrastFrames)
  const seen = await measureShown(measured, itemIds, frames, view, renderFrame, budget.visibilityRenders)
  return { frames: measured, ...seen }
}

async function measureContrast(
  measured: Map<number, FrameMeasures>,
  itemIds: readonly string[],
  frames: readonly SampledFrame[],
  view: ReviewTimeline,
  renderFrame: RenderFrame,
  maxFrames: number,
): Promise<void> {
  for (const { frame, why } of frames) {
    if (measured.size >= maxFrames) return
    const { layers } = layoutFrameAt(view, frame)
    const hasText = layers.some((layer) => layer.text && itemIds.includes(layer.id))
    if (!hasText || !isJudgedAt('low_contrast', why)) continue
    try {
      measured.set(frame, { backgrounds: await measureBackgrounds(view, frame, layers, renderFrame) })
    } catch (error) {
      log.warn('A receipt could not render a frame for contrast', { frame, error })
      return
    }
  }
}

/** A layer is followed until it has shown once. */
async function measureShown(
  measured: Map<number, FrameMeasures>,
  itemIds: readonly string[],
  frames: readonly SampledFrame[],
  view: ReviewTimeline,
  renderFrame: RenderFrame,
  maxRenders: number,
): Promise<Pick<MeasuredFrames, 'shown' | 'unmeasured'>> {
  const shown = new Set<string>()
  const seen = new Set<string>()
  const known = new Set<string>()
  const still = frames.filter(({ why }) => why === 'rest' || why === 'end')
  let left = maxRenders
  try {
    for (const { frame } of [...still, ...frames.filter(({ why }) => why === 'move')]) {
      const candidates = layoutFrameAt(view, frame).layers.filter(
        (layer) => itemIds.includes(layer.id) && isProbed(layer),
      )
      for (const { id } of candidates) seen.add(id)
      const unknown = candidates.filter(({ id }) => !shown.has(id))
      // The whole frame takes one render, each layer another.
      if (unknown.length === 0 || left < 2) continue
      const visibility = await measureVisibility(view, frame, unknown, renderFrame, left - 1)
      left -= visibility.size + 1
      measured.set(frame, { ...measured.get(frame), visibility })
      for (const [id, share] of visibility) {
        known.add(id)
        if (isSeen(share)) shown.add(id)
      }
    }
  } catch (error) {
    log.warn('A receipt could not render frames to measure visibility', { error })
    // A layer that one frame didn't show may show at the next.
    for (const [frame, { backgrounds }] of measured) measured.set(frame, { backgrounds })
    return { shown: new Set(), unmeasured: Number.POSITIVE_INFINITY }
  }
  return { shown, unmeasured: [...seen].filter((id) => !known.has(id)).length }
}
