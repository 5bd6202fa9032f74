/*
 * Compares layer boxes within one frame and turns collisions, crowding and excess fonts into
 * findings whose messages carry the measured pixels or percentages. The checks share no state and
 * leave their input unchanged, so each can run alone; checkOverlap alone needs an earlier result,
 * the ids of occluded texts, to keep hidden ones out. Layers still in transition are left out as
 * subjects throughout, since their boxes are not yet where they will be read. Distances are
 * signed: below zero means overlap.
 */
import { captionsOverContent } from '@/text/captions/placement'
import {
  bottomOf,
  fillsCanvas,
  outsideBy,
  overlapArea,
  overlapOf,
  quoteLayer,
  rightOf,
  unionArea,
} from '../perception/layer-edges'
import type { InspectedLayer, LayerEdges, LayoutFinding, LayoutFrame } from '../records'

type Finding = Omit<LayoutFinding, 'category'>
type TextLayer = InspectedLayer & Required<Pick<InspectedLayer, 'text'>>

/** Of the smaller layer. */
const SAME_LINE_OVERLAP = 0.6
const SAME_LINE_SIZE_RATIO = 1.5
const MIN_WORD_GAP_EM = 0.15
/** More words than this are a line of their own. */
const MAX_PART_WORDS = 3

const OCCLUDED_SHARE = 0.9
/** Of the smaller of two texts. */
const TEXT_OVERLAP_SHARE = 0.1
const MAX_FAMILIES = 2
const MARK_ROOM_PX = 8

const CONTENT_TYPES: ReadonlySet<InspectedLayer['type']> = new Set(['shape', 'graphic', 'image', 'lottie'])

/** Words set as separate layers that read as one. */
export function checkWordGaps(layers: readonly InspectedLayer[]): Finding[] {
  const words = layers.filter(isText).filter(({ text, transitioning }) => {
    return (
      text.words > 0 && text.words <= MAX_PART_WORDS && text.lines === 1 && !text.vertical && !transitioning
    )
  })
  // The pair is put in reading order by left edge, so the gap runs from the end of the first word
  // to the start of the second.
  return pairsOf(words).flatMap(([one, other]) => {
    const [first, second] = one.bounds.left <= other.bounds.left ? [one, other] : [other, one]
    if (first.scope !== second.scope) return []
    // Turns negative when one box lies wholly above the other, which then fails the same-line
    // test.
    const sharedHeight = Math.min(bottomOf(first.bounds), bottomOf(second.bounds)) - topOfBoth(first, second)
    const sizes = [first.text.fontSizePx, second.text.fontSizePx]
    // The smaller font size sets the scale. At 60 px the least gap is 9 px, so words 6 px apart
    // are reported as 0.10 em.
    const em = Math.min(...sizes)
    const isOneLine =
      sharedHeight >= SAME_LINE_OVERLAP * Math.min(first.bounds.height, second.bounds.height) &&
      Math.max(...sizes) <= SAME_LINE_SIZE_RATIO * em
    const gap = second.bounds.left - rightOf(first.bounds)
    // An overlap deeper than half the narrower word is a stack, not a row with tight spacing.
    const isPile = gap < -Math.min(first.bounds.width, second.bounds.width) / 2
    if (!isOneLine || isPile || gap >= MIN_WORD_GAP_EM * em) return []
    const place =
      gap < 0
        ? `runs ${Math.round(-gap)} px into ${quoteLayer(second)}`
        : `sits ${Math.round(gap)} px from ${quoteLayer(second)} (${(gap / em).toFixed(2)} em)`
    const message = `${place}, so the two read as one word; keep a word space (0.25 em) between them, or scale their row as one`
    return [{ code: 'word_gap', itemId: first.id, otherItemId: second.id, message }]
  })
}

/** Layers under solid ones. Backgrounds are there to be covered. */
export function checkOcclusion(layers: readonly InspectedLayer[], { canvas }: LayoutFrame): Finding[] {
  return layers.flatMap((layer) => {
    const { id, z, bounds, transitioning, revealing, ui } = layer
    const area = bounds.width * bounds.height
    // The zero-area case must leave here, because the covered share below divides by the area.
    const isExempt = transitioning || revealing || fillsCanvas(bounds, canvas) || area === 0
    if (z === undefined || isExempt) return []
    // Equal z does not cover, and a coverer without z counts as 0. Two layers that are both part
    // of an interface do not count against each other.
    const coverers = layers.filter(
      (other) => other.opaque && other.id !== id && (other.z ?? 0) > z && !(ui && other.ui),
    )
    // The union matters: two halves side by side cover 100 %, while two coverers on the same spot
    // count once.
    const covered = unionArea(coverers.map((other) => overlapOf(other.bounds, bounds))) / area
    // The message names the layer that hides the largest part, even if several do it together.
    const [coverer] = coverers.toSorted(
      (a, b) => overlapArea(b.bounds, bounds) - overlapArea(a.bounds, bounds),
    )
    if (!coverer || covered < OCCLUDED_SHARE) return []
    const message = `is hidden under ${quoteLayer(coverer)} (${Math.round(100 * covered)} % covered)`
    return [{ code: 'occluded', itemId: id, otherItemId: coverer.id, message }]
  })
}

/** Texts that lie on each other. */
export function checkOverlap(layers: readonly InspectedLayer[], occludedIds: ReadonlySet<string>): Finding[] {
  const texts = layers.filter(isText).filter(({ id, text, transitioning, faint, revealing }) => {
    return text.words > 0 && !transitioning && !faint && !revealing && !occludedIds.has(id)
  })
  // Pairs keep list order, and the earlier layer is taken as the lower one; z is not consulted.
  return pairsOf(texts).flatMap(([below, above]) => {
    const smaller = Math.min(areaOf(below.bounds), areaOf(above.bounds))
    // Measured against the smaller text, so a short word wholly inside a long title gives 1. The
    // floor of 1 avoids dividing by zero.
    const share = overlapArea(below.bounds, above.bounds) / Math.max(1, smaller)
    // The same words again are a shadow or an echo.
    if (share < TEXT_OVERLAP_SHARE || below.name === above.name) return []
    const message = `lies over ${quoteLayer(below)} (${Math.round(100 * share)} % of the smaller text): move them apart, or take one out before the other comes in`
    return [{ code: 'overlap', itemId: above.id, otherItemId: below.id, message }]
  })
}

export function checkFamilies(layers: readonly InspectedLayer[]): Finding[] {
  const families = new Set<string>()
  for (const { id, text, transitioning } of layers) {
    if (!text || text.words === 0 || transitioning) continue
    for (const family of text.families) families.add(family)
    // The layer that takes the count past two is blamed, and the check stops there with one
    // finding.
    if (families.size <= MAX_FAMILIES) continue
    const all = new Set(layers.flatMap((layer) => layer.text?.families ?? []))
    const message = `brings a third font family into the frame (${[...all].join(', ')}): keep to ${MAX_FAMILIES}`
    return [{ code: 'too_many_families', itemId: id, message }]
  }
  return []
}

/** Lines, arrows and outlines too near to words; those that strike, underline or encircle them are meant. */
export function checkMarks(layers: readonly InspectedLayer[]): Finding[] {
  const marks = layers.filter(({ transitioning, revealing }) => !transitioning && !revealing)
  const texts = layers.filter(isText).filter(({ text }) => text.words > 0)
  // Pulls the drawn pieces out under their own name; the rest of the layer goes on as `mark`.
  return marks.flatMap(({ mark: pieces, ...mark }) =>
    texts.flatMap((text): Finding[] => {
      if (!pieces || mark.scope !== text.scope || belongsToText(mark.bounds, text.bounds)) return []
      // Measured from the pieces, not the bounds: a bent arrow can have a box that reaches over
      // words its strokes never touch. Rounding comes before the limits, so 7.6 px counts as 8 and
      // passes.
      const distance = Math.round(Math.min(...pieces.map((piece) => distanceBetween(piece, text.bounds))))
      const place = { code: 'mark_on_text', itemId: mark.id, otherItemId: text.id }
      if (distance < 0) {
        const message = `sits ${-distance} px onto ${quoteLayer(text)}: move it clear of the letters, with at least ${MARK_ROOM_PX} px of room`
        return [{ ...place, message }]
      }
      if (distance >= MARK_ROOM_PX) return []
      const message = `crowds ${quoteLayer(text)}, ${distance} px from its letters: give it at least ${MARK_ROOM_PX} px of room`
      return [{ ...place, message }]
    }),
  )
}

/** Captions on the video's own words and graphics, but not on what is there to stand behind them. */
export function checkCaptionsOverContent(
  layers: readonly InspectedLayer[],
  { captions = [], canvas }: Pick<LayoutFrame, 'captions' | 'canvas'>,
): Finding[] {
  // A layer with text counts by its words alone; the type and the full-canvas test apply to layers
  // without text.
  const content = layers.filter(({ type, text, bounds, faint, revealing, transitioning }) => {
    const isPassing = faint || revealing || transitioning
    const isContent = text ? text.words > 0 : CONTENT_TYPES.has(type) && !fillsCanvas(bounds, canvas)
    return isContent && !isPassing
  })
  return captions.flatMap((caption) => {
    // A wordless layer that holds the whole caption box is taken as its plate. Text is never
    // excused this way.
    const isBehind = ({ text, bounds }: InspectedLayer) => !text && outsideBy(caption.bounds, bounds) <= 0
    const others = content.filter((layer) => !isBehind(layer))
    // Captions go in one at a time, because the layers standing behind differ from caption to
    // caption.
    return captionsOverContent(
      [caption],
      others.map((layer) => ({ ...layer, itemId: layer.id, name: quoteLayer(layer) })),
      canvas,
    )
  })
}

/** An underline, a strike or a ring runs along the words or around them. */
function belongsToText(mark: LayerEdges, text: LayerEdges): boolean {
  const isAround = outsideBy(text, mark) <= 0
  const shared = Math.min(rightOf(mark), rightOf(text)) - Math.max(mark.left, text.left)
  // Long and flat, over at least half of the narrower width: a 500x6 line under 500 px of words
  // belongs to them. The vertical distance plays no part.
  const isAlong = mark.width > 4 * mark.height && shared >= 0.5 * Math.min(mark.width, text.width)
  return isAround || isAlong
}

/** Negative when they overlap. */
function distanceBetween(a: LayerEdges, b: LayerEdges): number {
  // The largest of the four signed gaps. One positive gap is enough to separate the boxes;
  // diagonal neighbours get the larger axis gap, not the straight-line distance.
  return Math.max(b.left - rightOf(a), a.left - rightOf(b), b.top - bottomOf(a), a.top - bottomOf(b))
}

function topOfBoth(a: InspectedLayer, b: InspectedLayer): number {
  return Math.max(a.bounds.top, b.bounds.top)
}

function areaOf({ width, height }: LayerEdges): number {
  return width * height
}

function isText(layer: InspectedLayer): layer is TextLayer {
  return layer.text !== undefined
}

function pairsOf<Entry>(entries: readonly Entry[]): [Entry, Entry][] {
  // Each entry is paired with those after it, so three entries give three pairs and none meets
  // itself.
  return entries.flatMap((one, index) =>
    entries.slice(index + 1).map((other): [Entry, Entry] => [one, other]),
  )
}
