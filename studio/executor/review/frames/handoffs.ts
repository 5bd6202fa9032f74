/*
 * Finds frames in which nothing but the background shows, by comparing measures of the full
 * picture with measures of the backgrounds alone at the same frame. One function picks the frames
 * around layer edges, another strips the timeline down to its backgrounds, and the last two
 * exported ones turn matching measures into findings. Rendering and measuring happen outside, so
 * both sets of measures come in as arguments.
 */
import type { VideoKind } from '@quobrix/agent-core/records'
import { itemEnd } from '@/document/core/item-rules'
import type { Composition, ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import { nestedLayerEntries } from '../../perception/composition-instances'
import type { ReviewFinding, ReviewTimeline } from '../../records'
import { isBackground } from '../motion/motion-timeline'
import { isShortForm } from '../motion/timing-problems'
import type { FrameMeasure } from './frame-measures'

/** Grey levels by which a frame may differ from its empty background. */
const SAME_LOOK = 0.3

/** The frames around the edges of layers, where one may be gone before the next is there. */
export function edgeFrames(view: ReviewTimeline, endFrame: number, reach = 3, limit = 240): number[] {
  const layers = [
    ...view.items,
    ...nestedLayerEntries(view.items, view.compositionById).map(({ item }) => item),
  ]
  // A compound clip adds no edges of its own, as the layers inside it are already in the list.
  const edges = layers
    .filter(
      (item) =>
        item.type !== 'audio' && item.type !== 'composition' && !item.hidden && !isBackground(item, view),
    )
    .flatMap((item) => [item.from, itemEnd(item)])
  // A reach of 3 gives the steps -3 to 3, so an edge at 100 yields frames 97 to 103; the set
  // removes what close edges share.
  const near = Array.from({ length: 2 * reach + 1 }, (_, index) => index - reach)
  const frames = [...new Set(edges.flatMap((edge) => near.map((step) => Math.round(edge) + step)))]
    .filter((frame) => frame >= 1 && frame < endFrame)
    .sort((a, b) => a - b)
  if (frames.length <= limit) return frames
  // Spreads the picks over the whole list instead of cutting off its end: 480 frames with a limit
  // of 240 give every second one.
  return Array.from({ length: limit }, (_, index) => frames[Math.floor((index * frames.length) / limit)]!)
}

/** The timeline with its backgrounds alone, those inside compound clips included. */
export function backdropComposition(view: ReviewTimeline): ReviewTimeline {
  const compositions = [...view.compositionById.values()].map((composition): Composition => {
    const canvas = { width: composition.width || view.width, height: composition.height || view.height }
    // This view serves only to decide what counts as a background, so its keys and transitions can
    // be empty; the real ones are taken from the composition itself. The canvas comes last so that
    // a missing or zero size falls back to that of the timeline.
    const inner = { ...view, ...composition, ...canvas, keyframes: [], transitions: [] }
    return { ...composition, ...keepBackdrop(inner, composition) }
  })
  return {
    ...view,
    ...keepBackdrop(view, view),
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  }
}

/** Frames between two layers that show nothing but the background. */
export function handoffFindings(
  measures: readonly FrameMeasure[],
  backdrops: ReadonlyMap<number, FrameMeasure>,
  kind: VideoKind | undefined,
): ReviewFinding[] {
  // A frame without a backdrop measure never counts as empty. The sort matters, since the loop
  // below joins a frame only to the run that ends right before it.
  const empty = measures
    .filter((measure) => measure.frame > 0 && looksLike(measure, backdrops.get(measure.frame)))
    .map(({ frame }) => frame)
    .sort((a, b) => a - b)
  const runs: [first: number, last: number][] = []
  // Empty frames 10, 11, 12 and 20 become the runs 10–12 and 20–20, and so two findings.
  for (const frame of empty) {
    const run = runs.at(-1)
    if (run && frame === run[1] + 1) run[1] = frame
    else runs.push([frame, frame])
  }
  return runs.map(([frame, toFrame]) => {
    const shown = frame === toFrame ? `frame ${frame} shows` : `frames ${frame}–${toFrame} show`
    const message = `${shown} only the background: one layer's exit ends before the next one's entrance starts. Overlap them by 3–6 frames (start the entrance earlier or end the exit later) so something always holds the frame`
    const severity = isShortForm(kind) ? 'fail' : 'warn'
    // A run of a single frame carries no `toFrame`.
    const place = { frame, ...(toFrame > frame && { toFrame }) }
    return { category: 'motion', code: 'empty_handoff', severity, message, ...place }
  })
}

/** A first frame that shows nothing but the background. */
export function emptyPosterFindings(
  measure: FrameMeasure | undefined,
  backdrop: FrameMeasure | undefined,
  kind: VideoKind | undefined,
): ReviewFinding[] {
  // Without both measures nothing is reported.
  if (!measure || !looksLike(measure, backdrop)) return []
  const message =
    'frame 0 shows only the background: every entrance starts invisible (a fade, a text preset or a reveal). Frame 0 is the poster, so open on the hook already visible: key its first entrance without a fade (a scale or position settle from full opacity)'
  const severity = isShortForm(kind) ? 'fail' : 'warn'
  return [{ category: 'pacing', code: 'empty_first_frame', severity, message, frame: 0 }]
}

function looksLike({ luma, spread }: FrameMeasure, other: FrameMeasure | undefined): boolean {
  // Brightness and spread must both agree: a layer may leave the average as it was and still
  // change the contrast. A difference of exactly 0.3 already counts as something showing.
  return (
    other !== undefined &&
    Math.abs(luma - other.luma) < SAME_LOOK &&
    Math.abs(spread - other.spread) < SAME_LOOK
  )
}

interface Layers {
  items: TimelineItem[]
  keyframes?: ItemKeyframes[]
  transitions?: Transition[]
}

function keepBackdrop(view: ReviewTimeline, { items, keyframes = [], transitions = [] }: Layers) {
  // Compound clips stay even when they aren't backgrounds, because a background inside them still
  // has to be drawn.
  const kept = items.filter((item) => item.type === 'composition' || isBackground(item, view))
  const ids = new Set(kept.map(({ id }) => id))
  return {
    items: kept,
    keyframes: keyframes.filter(({ itemId }) => ids.has(itemId)),
    transitions: transitions.filter(
      ({ leftClipId, rightClipId }) => ids.has(leftClipId) && ids.has(rightClipId),
    ),
  }
}
