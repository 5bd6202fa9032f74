/*
 * Finds texts that a transition pushes over other texts while both can be read. For each
 * transition window the two clips are first held visible throughout; then the layers of each frame
 * are shifted and faded as the transition would do it, and overlapping pairs are gathered into
 * crossings. Crossings that last long enough become failing findings. The work is a generator that
 * yields after each frame, so the caller decides when it goes on.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { endsOf, firstOf } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { transitionProgressAt } from '@/gpu/transitions/transition-values'
import { overlapArea, quoteLayer } from '../perception/layer-edges'
import type { InspectedLayer, ReviewFinding, ReviewTimeline } from '../records'

/** How a transition moves the picture of one of its clips; px, alpha 0 to 1. */
interface SideShift {
  /**
   * Added to a layer's bounds, so positive values move right and down.
   */
  dx: number
  dy: number
  alpha: number
}

/**
 * The texts of one clip that run over the same other text, with the frames in which at least one
 * of them does. Frames ascend without repeats but may have gaps.
 */
interface Crossing {
  moving: InspectedLayer[]
  other: InspectedLayer
  frames: number[]
}

/**
 * A crossing has to last longer than this: four frames are let pass, five are reported.
 */
const CROSSING_FRAMES_MIN = 4
/**
 * Above one half on purpose of the sums below: in a dissolve the two sides' alphas add up to 1, so
 * texts of both sides can't pass together.
 */
const LEGIBLE_ALPHA = 0.55
/** Of the smaller of two texts. */
const CROSSING_OVERLAP = 0.15

/** Words that a transition carries over other words. Pauses between frames. */
export function* findTransitionTextCollisions(
  view: ReviewTimeline,
  layersAt: (frame: number, view: ReviewTimeline) => readonly InspectedLayer[],
): Generator<void, ReviewFinding[]> {
  const windows = buildTransitionWindows(view.transitions, new Map(view.items.map((item) => [item.id, item])))
  const crossings: Crossing[] = []
  for (const window of windows) {
    // Layers are asked for from the held view, since a clip that ends or starts inside the window
    // would otherwise lack its words for part of it.
    const shown = holdClips(view, window)
    crossings.push(...(yield* crossingsIn(window, view, (frame) => layersAt(frame, shown))))
  }
  return crossings
    .filter(({ frames }) => frames.length > CROSSING_FRAMES_MIN)
    .map(({ moving, other, frames }) => {
      // A crossing gets its first frame and its first moving text as soon as it is stored, so
      // neither list is empty here.
      const first = firstOf(moving)
      const [frame, toFrame] = endsOf(frames)
      const who =
        moving.length === 1
          ? `${quoteLayer(first)} crosses`
          : `${quoteLayer(first)} and ${counted(moving.length - 1, 'more word')} moving with it cross`
      const message = `through the transition at ${(frame / view.fps).toFixed(2)} s, ${who} ${quoteLayer(other)} for ${counted(frames.length, 'frame')} with both legible, so the words pile up; keep the text that stays clear of the moving text's path (or fade it out across the cut), move the text that enters, or crossfade instead`
      const about = {
        category: 'composition',
        code: 'transition_collision',
        severity: 'fail',
        message,
      } as const
      return { ...about, frame, toFrame, itemId: first.id }
    })
}

function* crossingsIn(
  { transition, leftClip, rightClip, startFrame, endFrame, durationInFrames }: TransitionWindow,
  view: ReviewTimeline,
  layersAt: (frame: number) => readonly InspectedLayer[],
): Generator<void, Crossing[]> {
  const crossings = new Map<string, Crossing>()
  // The end frame is exclusive.
  for (let frame = startFrame; frame < endFrame; frame++) {
    const progress = transitionProgressAt(transition, frame - startFrame, durationInFrames)
    const shifts = sideShifts(transition.presentation, transition.direction, progress, view)
    // The presentation is the same for the whole window, so this leaves on the first frame, before
    // anything is gathered.
    if (!shifts) return []
    const sides = new Map([
      [leftClip.id, shifts.outgoing],
      [rightClip.id, shifts.incoming],
    ])
    for (const [moving, other] of movingTextPairs(layersAt(frame), sides)) {
      // Keyed by the clip that moves, not by its text: a title and a subtitle sliding over the
      // same caption make one finding, not two.
      const key = `${clipOf(moving)} ${other.id}`
      const crossing = crossings.get(key) ?? { moving: [], other, frames: [] }
      crossings.set(key, crossing)
      // Several texts of the clip may cross in the same frame, which still counts once.
      if (crossing.frames.at(-1) !== frame) crossing.frames.push(frame)
      if (!crossing.moving.some(({ id }) => id === moving.id)) crossing.moving.push(moving)
    }
    yield
  }
  return [...crossings.values()]
}

/** Legible texts that lie on each other and are not carried alike, the moving one first. */
function movingTextPairs(
  layers: readonly InspectedLayer[],
  sides: ReadonlyMap<string, SideShift>,
): [moving: InspectedLayer, other: InspectedLayer][] {
  const texts = layers
    .filter((layer) => layer.text && layer.text.words > 0 && !layer.faint)
    .map((layer) => ({ layer, clip: clipOf(layer), side: sides.get(clipOf(layer)) }))
    .filter(({ layer, side }) => layer.opacity * (side?.alpha ?? 1) >= LEGIBLE_ALPHA)
    .map(({ layer, clip, side }) => {
      const { left, top, width, height } = layer.bounds
      const box = { left: left + (side?.dx ?? 0), top: top + (side?.dy ?? 0), width, height }
      // The clip's id if the transition carries the layer, otherwise undefined. Two texts at rest
      // thus compare as equal below and are skipped, just like two texts of one clip.
      return { layer, box, side: side && clip }
    })
  return texts.flatMap((earlier, index) =>
    texts.slice(index + 1).flatMap((later): [InspectedLayer, InspectedLayer][] => {
      if (earlier.side === later.side) return []
      const smaller = Math.min(earlier.box.width * earlier.box.height, later.box.width * later.box.height)
      // For two boxes of 80 by 20 the limit is 240 square px, or 12 px of width at full height.
      // The floor of 1 keeps boxes without area from passing with an overlap of 0.
      if (overlapArea(earlier.box, later.box) < CROSSING_OVERLAP * Math.max(1, smaller)) return []
      // At least one of the two is carried here; where both are, the earlier layer counts as the
      // moving one.
      return earlier.side ? [[earlier.layer, later.layer]] : [[later.layer, earlier.layer]]
    }),
  )
}

/** Null where the pictures are changed in a way that words can't be followed through. */
function sideShifts(
  presentation: string,
  direction: string | undefined,
  progress: number,
  { width, height }: ReviewTimeline,
): { outgoing: SideShift; incoming: SideShift } | null {
  if (presentation === 'dissolve' || presentation === 'fade') {
    return { outgoing: { dx: 0, dy: 0, alpha: 1 - progress }, incoming: { dx: 0, dy: 0, alpha: progress } }
  }
  if (presentation !== 'slide') return null
  const isVertical = direction === 'from-top' || direction === 'from-bottom'
  // A missing direction falls through to a horizontal move to the right, like "from-left".
  const forward = direction === 'from-right' || direction === 'from-bottom' ? -1 : 1
  const shiftBy = (travel: number): SideShift =>
    isVertical ? { dx: 0, dy: travel * height, alpha: 1 } : { dx: travel * width, dy: 0, alpha: 1 }
  // Both pictures travel together, one picture size apart. At progress 0.25 and a width of 1920
  // from the left, the outgoing one stands at 480 and the incoming one at -1440.
  return { outgoing: shiftBy(forward * progress), incoming: shiftBy(forward * (progress - 1)) }
}

/** The compound clip that holds a layer, or the layer itself. */
function clipOf({ id, scope }: InspectedLayer): string {
  // For nested scopes such as "a/b" the outermost clip "a" counts, as that is the one a transition
  // joins.
  return scope.split('/')[0] || id
}

/** Both clips show through the whole transition, as they do when it is drawn. */
function holdClips(view: ReviewTimeline, { leftClip, rightClip, startFrame, endFrame }: TransitionWindow) {
  // Changed clips are copies, so the caller's view stays as it was. The left clip is only ever
  // lengthened; the right one starts earlier but keeps its end: one from 60 to 180 in a window
  // from 50 gets 130 frames.
  const held = view.items.map((item): TimelineItem => {
    if (item.id === leftClip.id)
      return { ...item, durationInFrames: Math.max(item.durationInFrames, endFrame - item.from) }
    if (item.id !== rightClip.id) return item
    return {
      ...item,
      from: Math.min(item.from, startFrame),
      durationInFrames: itemEnd(item) - Math.min(item.from, startFrame),
    }
  })
  return { ...view, items: held }
}
