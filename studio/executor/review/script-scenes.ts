import type { SafeArea } from '@quobrix/agent-core/records'
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { isSeen, type Picture } from '../perception/backdrops'
import {
  type FrameMeasures,
  isProbed,
  layoutFrameAt,
  measureBackgrounds,
  measureVisibility,
} from '../perception/frame-layers'
import { restingFrame } from '../perception/layer-motion'
import type { LayoutFinding, ReviewTimeline } from '../records'
import { reviewLayout } from './frame-layout'
import { motionSpans, pickEvenly, pictureEnd, type SampledFrame, sampleReviewFrames } from './frame-sampling'

export interface NewLayerContext {
  view: ReviewTimeline
  safeArea?: SafeArea
}

/** What renders told of new layers. */
export interface NewLayerMeasures {
  frames: ReadonlyMap<number, FrameMeasures>
  /** Layers that showed at some frame. */
  shown: ReadonlySet<string>
  /** Layers of which no render told; infinite when rendering failed as a whole. */
  unmeasured: number
}

interface Problem {
  /** The first frame that it was met at. */
  frame: number
  issue: LayoutFinding
  ids: string[]
}

const HELD_SAMPLE_SECONDS = 2
const HELD_FRAMES_MAX = 6
const NOTE_LINES_MAX = 12
const CONTRAST_FRAMES_MAX = 4
const VISIBILITY_RENDERS_MAX = 16

/** Problems of layers that stand still; a move may pass through them. */
const RESTING_CODES = new Set([
  ...['off_screen', 'cut_off', 'outside_safe_area', 'overlap', 'word_gap', 'mark_on_text', 'occluded'],
  ...['top_heavy', 'unbalanced', 'invisible', 'low_contrast', 'small_panel'],
])

const log = createLogger('LayoutNotes')

/** The layout problems of layers that were just made, one line each; nothing is rendered here. */
export function checkNewLayers(
  itemIds: readonly string[],
  context: NewLayerContext,
  measures: NewLayerMeasures = { frames: new Map(), shown: new Set(), unmeasured: itemIds.length },
): string[] {
  const problems = collectProblems(itemIds, context, measures)
  const nameOf = layerNames(context.view)
  const lines = problems.map(({ frame, issue, ids }) => {
    const others = ids.length > 1 ? ` and ${ids.length - 1} more` : ''
    return `at frame ${frame}: ${nameOf(ids[0]!)}${others} ${issue.code}: ${issue.message}`
  })
  const unlisted = lines.length - NOTE_LINES_MAX
  return [
    ...lines.slice(0, NOTE_LINES_MAX),
    ...(unlisted > 0 ? [`…and ${unlisted} more`] : []),
    ...(measures.unmeasured > 0 ? [tellUnmeasured(measures.unmeasured)] : []),
  ]
}

/** The same with what small renders tell. It never fails: what can't be rendered stays unmeasured. */
export async function measureNewLayers(
  itemIds: readonly string[],
  context: NewLayerContext,
  renders: {
    withoutText(frame: number): Promise<Picture>
    without(frame: number, itemIds: readonly string[]): Promise<Picture>
  },
): Promise<string[]> {
  try {
    const frames = checkFrames(itemIds, context.view)
    const backgrounds = await measureContrast(itemIds, frames, context, renders.withoutText)
    const { visibility, ...seen } = await measureShown(itemIds, frames, context, renders.without)
    const measured = frames.map(({ frame }) => {
      const [behind, changes] = [backgrounds.get(frame), visibility.get(frame)]
      return [
        frame,
        { ...(behind && { backgrounds: behind }), ...(changes && { visibility: changes }) },
      ] as const
    })
    return checkNewLayers(itemIds, context, { frames: new Map(measured), ...seen })
  } catch (error) {
    log.warn('The layout check on a script could not run', { error })
    return []
  }
}

/** The frames at which layers are judged: where the video rests or moves, and where they rest themselves. */
export function checkFrames(itemIds: readonly string[], view: ReviewTimeline): SampledFrame[] {
  const made = view.items.filter((item) => itemIds.includes(item.id))
  const isInSpan = (frame: number) => made.some((item) => frame >= item.from && frame < itemEnd(item))
  const frames = new Map(
    sampleReviewFrames(view)
      .filter(({ frame }) => isInSpan(frame))
      .map((entry) => [entry.frame, entry]),
  )
  const addNew = (frame: number, why: SampledFrame['why']) => {
    if (!frames.has(frame)) frames.set(frame, { frame, why })
  }
  for (const item of made) addNew(item.from + restOf(item, view), 'rest')
  const held = heldFrames(view).filter((frame) => isInSpan(frame) && !frames.has(frame))
  for (const frame of pickEvenly(held, HELD_FRAMES_MAX)) addNew(frame, 'held')
  return [...frames.values()].sort((a, b) => a.frame - b.frame)
}

/** Each problem once for layers that read as one. */
function collectProblems(
  itemIds: readonly string[],
  { view, safeArea }: NewLayerContext,
  { frames, shown }: NewLayerMeasures,
): Problem[] {
  const groupOf = groupsOf(view)
  const problems = new Map<string, Problem>()
  for (const { frame, why } of checkFrames(itemIds, view)) {
    for (const issue of reviewLayout(layoutFrameAt(view, frame, safeArea, frames.get(frame)))) {
      const { code, itemId, otherItemId = '' } = issue
      const concerned = [itemId, otherItemId].find((id) => itemIds.includes(id))
      const isJudged = why !== 'move' || !RESTING_CODES.has(code)
      if (!concerned || !isJudged || (code === 'invisible' && shown.has(itemId))) continue
      const key = [code, groupOf(itemId), otherItemId].join('|')
      const known = problems.get(key)
      if (!known) problems.set(key, { frame, issue, ids: [itemId] })
      else if (!known.ids.includes(itemId)) known.ids.push(itemId)
    }
  }
  return [...problems.values()]
}

async function measureContrast(
  itemIds: readonly string[],
  frames: readonly SampledFrame[],
  { view }: NewLayerContext,
  withoutText: (frame: number) => Promise<Picture>,
): Promise<Map<number, FrameMeasures['backgrounds']>> {
  const measured = new Map<number, FrameMeasures['backgrounds']>()
  for (const { frame, why } of frames) {
    if (measured.size >= CONTRAST_FRAMES_MAX) break
    const { layers, canvas } = layoutFrameAt(view, frame)
    if (why === 'move' || !layers.some((layer) => layer.text && itemIds.includes(layer.id))) continue
    try {
      measured.set(frame, measureBackgrounds(layers, await withoutText(frame), canvas))
    } catch (error) {
      log.warn('A receipt could not render a frame for contrast', { frame, error })
      break
    }
  }
  return measured
}

async function measureShown(
  itemIds: readonly string[],
  frames: readonly SampledFrame[],
  { view }: NewLayerContext,
  without: (frame: number, itemIds: readonly string[]) => Promise<Picture>,
): Promise<Omit<NewLayerMeasures, 'frames'> & { visibility: Map<number, ReadonlyMap<string, number>> }> {
  const visibility = new Map<number, ReadonlyMap<string, number>>()
  const shown = new Set<string>()
  const seen = new Set<string>()
  const measured = new Set<string>()
  const still = frames.filter(({ why }) => why === 'rest' || why === 'end')
  let left = VISIBILITY_RENDERS_MAX
  try {
    for (const { frame } of [...still, ...frames.filter(({ why }) => why === 'move')]) {
      const { layers, canvas } = layoutFrameAt(view, frame)
      const candidates = layers.filter((layer) => itemIds.includes(layer.id) && isProbed(layer))
      for (const { id } of candidates) seen.add(id)
      const unknown = candidates.filter(({ id }) => !shown.has(id))
      // The whole frame takes one render, each layer another.
      if (unknown.length === 0 || left < 2) continue
      const draw = (ids: readonly string[]) => without(frame, ids)
      const shares = await measureVisibility(unknown, canvas, draw, left - 1)
      left -= shares.size + 1
      visibility.set(frame, shares)
      for (const [id, share] of shares) {
        measured.add(id)
        if (isSeen(share)) shown.add(id)
      }
    }
  } catch (error) {
    log.warn('A receipt could not render frames to measure visibility', { error })
    return { visibility: new Map(), shown: new Set(), unmeasured: Number.POSITIVE_INFINITY }
  }
  return { visibility, shown, unmeasured: [...seen].filter((id) => !measured.has(id)).length }
}

/** Frames inside long stretches without any motion. */
function heldFrames(view: ReviewTimeline): number[] {
  const hold = Math.max(1, Math.round(view.fps * HELD_SAMPLE_SECONDS))
  const end = pictureEnd(view)
  const frames: number[] = []
  let still = 0
  for (const [start, moved] of [...motionSpans(view), [end, end] as const]) {
    for (let frame = still + hold; frame < start; frame += hold) frames.push(frame)
    still = moved
  }
  return frames
}

function restOf({ id, durationInFrames }: TimelineItem, { keyframes }: ReviewTimeline): number {
  const container = keyframes.find((entry) => entry.itemId === id)
  return restingFrame(container, durationInFrames) ?? Math.floor(durationInFrames / 2)
}

/** Words that hang on one layer read as one. */
function groupsOf({ items }: ReviewTimeline): (id: string) => string {
  const parents = new Map(
    items
      .filter((item) => item.type === 'text' && item.transformParent)
      .map((item) => [item.id, item.transformParent!.parentItemId]),
  )
  return (id) => parents.get(id) ?? id
}

function layerNames({ items, compositionById }: ReviewTimeline): (id: string) => string {
  const nested = [...compositionById.values()].flatMap((composition) => composition.items)
  const labels = new Map([...nested, ...items].map((item) => [item.id, item.label]))
  return (id) => {
    const label = labels.get(id)
    return label ? `${id} ${JSON.stringify(label.slice(0, 24))}` : id
  }
}

function tellUnmeasured(count: number): string {
  const subject = Number.isFinite(count) ? `${count} new layer${count === 1 ? '' : 's'}` : 'its new layers'
  return `not measured here: whether ${subject} show at all (covered, or the colour of what is behind them); verify_video renders and checks it`
}
