/*
 * Collects the spans of frames in which a timeline is alive, once in a broad sense (whatever
 * moves) and once in a narrow one (events that a viewer notices). Both questions run through one
 * walk over the shown items, which takes the rule for a single item as a function and adds the
 * transitions of the view. Compound clips are walked the same way inside, and their spans are
 * carried back to outer time and trimmed to the clip. Results are in frames of the view passed in,
 * unsorted and unmerged, so a caller that adds up lengths has to merge them first.
 */
import { layoutTextMotionSlots } from '@/animation/presets/preset-plans'
import { itemEnd } from '@/document/core/item-rules'
import type { ItemKeyframes, TextItem, TextSelector, TimelineItem } from '@/document/records'
import type { FrameSpan } from '../../perception/layer-motion'
import type { ReviewTimeline } from '../../records'
import { changeBetween, keyPairsOf, motionTracksOf, pixelsOfChange, visibleMoves } from './key-moves'
import {
  isStillBackground,
  layerSizeOf,
  movesByItself,
  nestedPace,
  nestedView,
  readMotionTimeline,
} from './motion-timeline'
import { visibleSpans } from './opacity'
import type { MotionTimeline } from './records'

/**
 * The spans returned are in frames of the view, while keyframes count from the start of their
 * item, so an implementation has to add item.from itself.
 */
export type SpansOf = (
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  view: ReviewTimeline,
) => FrameSpan[]

/** How long a sound's start or a jump counts as something that happens. */
const EVENT_FRAMES = 6
/** A longer move is a drift: it keeps a picture alive, but nothing happens by it. */
export const LONG_MOVE_SECONDS = 1
/**
 * The outer view is depth 0, so content is opened down to four levels below it. At the fourth, a
 * compound clip still gives its own spans, but its content is no longer read. This also ends the
 * walk if clips contain each other.
 */
const MAX_DEPTH = 4

/**
 * A change of these counts at any length, because eventWindows asks for them before it drops long
 * moves.
 */
const ALWAYS_EVENT_PROPERTIES = new Set([
  ...['trimPathStart', 'trimPathEnd', 'trimPathOffset', 'morphProgress', 'counterValue', 'textPathOffset'],
])
const NEVER_EVENT_TYPES: readonly string[] = ['adjustment', 'light']

/** The frames in which something on screen moves or a sound starts, as they come; they may overlap. */
export function timelineMotionWindows(view: ReviewTimeline): FrameSpan[] {
  return collectSpans(view, motionWindows, { guides: true })
}

/** The frames in which a layer enters, accents, draws or counts, or a sound starts. */
export function timelineActivity(view: ReviewTimeline): FrameSpan[] {
  return collectSpans(view, eventWindows, { guides: false })
}

export function collectSpans(
  view: ReviewTimeline,
  spansOf: SpansOf,
  { guides }: { guides: boolean },
  depth = 0,
): FrameSpan[] {
  // Read anew for each nested view, since guide tracks, keyframes and transitions belong to the
  // view they are in.
  const timeline = readMotionTimeline(view)
  const shown = view.items.filter(
    (item) =>
      !item.hidden &&
      (guides || !timeline.guideTrackIds.has(item.trackId)) &&
      !isStillBackground(item, timeline),
  )
  const spans = shown.flatMap((item) => [
    ...spansOf(item, timeline.keyframesOf(item.id), view),
    ...(depth < MAX_DEPTH
      ? nestedSpans(item, view, (inner) => collectSpans(inner, spansOf, { guides }, depth + 1))
      : []),
  ])
  return [...spans, ...transitionSpans(timeline)]
}

/** Those of a compound clip's content, while the clip shows it. */
function nestedSpans(
  item: TimelineItem,
  view: ReviewTimeline,
  spansIn: (inner: ReviewTimeline) => FrameSpan[],
): FrameSpan[] {
  const inner = nestedView(item, view)
  if (!inner) return []
  const pace = nestedPace(item, inner, view)
  // Inverts the clip's trim and pace. With from 100, sourceStart 30 and pace 2, inner frame 50
  // becomes 100 + (50 - 30) / 2 = 110. The result may be a fraction of a frame.
  const toOuter = (frame: number) => item.from + (frame - (item.sourceStart ?? 0)) / pace
  // Content outside the trimmed part lands before or after the clip. Clamping turns such a span
  // empty or reversed, and the filter then drops it.
  return spansIn(inner)
    .map(
      ([start, end]): FrameSpan => [
        Math.max(item.from, toOuter(start)),
        Math.min(itemEnd(item), toOuter(end)),
      ],
    )
    .filter(([start, end]) => end > start)
}

function transitionSpans({ view, itemById }: MotionTimeline): FrameSpan[] {
  return view.transitions.flatMap(({ rightClipId, durationInFrames = 0, alignment = 0.5 }): FrameSpan[] => {
    const cut = itemById.get(rightClipId)?.from
    if (cut === undefined) return []
    // Alignment is the share of the transition that lies before the cut. For a cut at 100 and 20
    // frames, 0.5 gives 90 to 110, 0 gives 100 to 120 and 1 gives 80 to 100.
    const start = cut - durationInFrames * alignment
    return [[start, start + durationInFrames]]
  })
}

const motionWindows: SpansOf = (item, keyframes, view) => {
  const whole: FrameSpan = [item.from, itemEnd(item)]
  if (item.type === 'audio') return soundStart(item)
  // A layer that moves by itself fills its whole length, so its keys, fades and text motion could
  // add nothing.
  return movesByItself(item, keyframes) ? [whole] : keyedWindows(item, keyframes, view)
}

/** The moves of a layer that doesn't play by itself. */
export const keyedWindows: SpansOf = (item, keyframes, view) => {
  // A loop keeps the text moving from its first frame to its last, so the single span stands for
  // all other moves.
  if (item.type === 'text' && item.textMotion?.loop !== undefined) return [[item.from, itemEnd(item)]]
  const size = layerSizeOf(item, view)
  const keyed = motionTracksOf(keyframes).flatMap((track) =>
    keyPairsOf(track).flatMap(([from, to]) => {
      const pixels = pixelsOfChange(track.property, changeBetween(from, to), size)
      // The moves are counted from the first key of the pair, so both the key's frame and the
      // item's start are added here.
      return movedBy(visibleMoves(from, to, pixels, view.fps), item.from + from.frame)
    }),
  )
  return [...keyed, ...fadeSpans(item, view.fps), ...textMotionSpans(item), ...contentChanges(item, view.fps)]
}

const eventWindows: SpansOf = (item, keyframes, view) => {
  if (item.type === 'audio') return soundStart(item)
  if (NEVER_EVENT_TYPES.includes(item.type)) return []
  const { fps } = view
  const size = layerSizeOf(item, view)
  // Spans stay in frames of the item until movedBy shifts them below, together with the switched
  // ones. Adding item.from in here would shift them twice.
  const keyed = motionTracksOf(keyframes).flatMap((track) =>
    keyPairsOf(track).flatMap(([from, to]): FrameSpan[] => {
      const pixels = pixelsOfChange(track.property, changeBetween(from, to), size)
      if (pixels === 0) return []
      // A held value stays put until the next key and jumps there, so the event begins at the
      // second key and not at the first.
      if (from.easing === 'hold') return [[to.frame, to.frame + EVENT_FRAMES]]
      if (ALWAYS_EVENT_PROPERTIES.has(track.property)) return [[from.frame, to.frame]]
      // At 30 fps, a move over 30 frames still counts and one over 31 is a drift.
      if (to.frame - from.frame > LONG_MOVE_SECONDS * fps) return []
      return movedBy(visibleMoves(from, to, pixels, fps), from.frame)
    }),
  )
  // A switch at frame 0 only sets the state that the item starts with, so nothing is seen to
  // change.
  const switched = (keyframes?.discreteProperties ?? [])
    .flatMap((lane) => lane.keyframes)
    .filter(({ frame }) => frame > 0)
    .map(({ frame }): FrameSpan => [frame, frame + EVENT_FRAMES])
  const loops = item.textMotion?.loop !== undefined
  const spans = [
    ...movedBy([...keyed, ...switched], item.from),
    ...fadeSpans(item, fps),
    ...(loops ? [] : textMotionSpans(item)),
    ...contentChanges(item, fps),
  ]
  const shown = visibleSpans(item, keyframes)
  // A span is kept whole as soon as part of it is visible. Touching is not enough: with the layer
  // visible from 16 on, a span of 10 to 16 is dropped and one of 10 to 17 stays.
  return spans.filter(([start, end]) => shown.some(([from, to]) => start < to && end > from))
}

/** Sound that opens the video is no event. */
function soundStart({ from }: TimelineItem): FrameSpan[] {
  return from > 0 ? [[from, from + EVENT_FRAMES]] : []
}

function fadeSpans(item: TimelineItem, fps: number): FrameSpan[] {
  // Fades are in seconds and positions in frames: a fadeIn of 0.5 at 30 fps covers the first 15
  // frames.
  const { fadeIn = 0, fadeOut = 0, from } = item
  return [
    ...(fadeIn > 0 ? [[from, from + fadeIn * fps] as FrameSpan] : []),
    ...(fadeOut > 0 ? [[itemEnd(item) - fadeOut * fps, itemEnd(item)] as FrameSpan] : []),
  ]
}

function textMotionSpans(item: TimelineItem): FrameSpan[] {
  if (item.type !== 'text') return []
  // The slots are used as frames of the timeline already, so unlike keys they are not shifted by
  // item.from.
  return layoutTextMotionSlots(item)
    .filter(({ slot }) => slot !== 'loop')
    .map(({ fromFrame, toFrame }) => [fromFrame, toFrame])
}

/** Where the words of a text or caption change, and where its letters move one after another. */
function contentChanges(item: TimelineItem, fps: number): FrameSpan[] {
  if (item.type === 'subtitle') {
    // Cues and words both count their seconds from the start of the item. A word that starts with
    // its cue gives the same span twice, which is allowed here.
    return item.cues
      .filter((cue) => !cue.hidden)
      .flatMap(({ startSeconds, words = [] }) => [startSeconds, ...words.map((word) => word.startSeconds)])
      .map((seconds): FrameSpan => [item.from + seconds * fps, item.from + seconds * fps + EVENT_FRAMES])
  }
  if (item.type !== 'text') return []
  const changed = (item.textChanges ?? []).map(({ frame }): FrameSpan => [frame, frame + EVENT_FRAMES])
  return [...movedBy(changed, item.from), ...animatorSpans(item)]
}

function animatorSpans(item: TextItem): FrameSpan[] {
  // These selectors have no end of their own, so the text counts as moving for its whole length.
  const neverRests = selectorsOf(item).some(({ type }) => type === 'wiggly' || type === 'expression')
  return [...(neverRests ? [[item.from, itemEnd(item)] as FrameSpan] : []), ...staggerSpans(item)]
}

/** The frames in which letters, words or lines move one after another. */
export function staggerSpans(item: TextItem): FrameSpan[] {
  return selectorsOf(item).flatMap((selector): FrameSpan[] => {
    if (selector.type !== 'stagger') return []
    const { startFrame, delayFrames, durationFrames, basedOn, anchor } = selector
    // Characters include the spaces; any other basis counts the pieces between white space.
    const units = basedOn.startsWith('characters') ? item.text.length : item.text.split(/\s+/).length
    // With the anchor at the end, startFrame counts backwards from where the item ends.
    const start = anchor === 'end' ? itemEnd(item) - startFrame : item.from + startFrame
    // The last unit starts after all delays and then takes its full duration. Three words with a
    // delay of 5 and a duration of 12 take 12 + 5 * 2 = 22 frames, cut off at the end of the item.
    return [[start, Math.min(itemEnd(item), start + durationFrames + delayFrames * Math.max(0, units - 1))]]
  })
}

function selectorsOf({ textAnimators = [] }: TextItem): TextSelector[] {
  return textAnimators.filter(({ enabled }) => enabled).flatMap(({ selectors }) => selectors)
}

function movedBy(spans: readonly FrameSpan[], frames: number): FrameSpan[] {
  return spans.map(([start, end]) => [start + frames, end + frames])
}
