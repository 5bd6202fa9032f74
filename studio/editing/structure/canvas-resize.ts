/*
 * Lays layers out again when a canvas changes its size, in the open timeline and in the
 * compositions that go along with it. timelinesAlong picks those, layOutAgain goes through the
 * layers of each, and homeOf finds the place and canvas from which layOutItem then works. Both
 * layers and keys are mapped, so that animated places and sizes follow too. Nothing is stored
 * until all is worked out; a single history command then writes the lot.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { GetItem } from '@/animation/records'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { bindTransformParent } from '@/animation/values/parents'
import type { Size } from '@/base/geometry'
import { groupBy } from '@/base/group-by'
import { allCompositions } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import {
  CompositionNavigationStore,
  currentTimeline,
  TopLevelSequencesStore,
} from '@/document/core/navigation-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type {
  Canvas,
  CanvasHome,
  Composition,
  ItemKeyframes,
  ItemTransform,
  TimelineItem,
} from '@/document/records'
import {
  type CanvasMapping,
  canvasMappingOf,
  fillsAxis,
  type Growth,
  growthOf,
  mapBox,
  mapKeyframes,
  type Proportions,
  proportionsOf,
  reversed,
  stretchBox,
  withoutMoving,
} from './canvas-constraints'

/** px by which a place may differ from the one that a layout gave. */
const SAME_PLACE = 0.01

/**
 * `from` is set anew for each layer, as a layer may be laid out from an older canvas than the
 * present one.
 */
interface Resize {
  from: Canvas
  to: Size
  getItem: GetItem
  /** Layers that others hang on. */
  carriers: ReadonlySet<string | undefined>
  /** Compositions that change their size along with the canvas. */
  along: ReadonlySet<string | null | undefined>
}

/**
 * The patch alone is not enough for the callers: layOutAgain needs mapping and growth for the
 * keys, homeOf needs the proportions to tell whether the axes can be treated apart.
 */
interface Laid {
  patch: ItemPatch
  /** How the layer's keys follow. */
  mapping: CanvasMapping
  growth: Growth
  proportions: Proportions
}

/**
 * Every layer that hangs on no other follows the new size of its canvas, by its constraints, and so do the sequences and
 * compound clips that are shown on all of it; or only the `moved` ones, which have come from a canvas of the old size.
 */
export function resizeCanvasWithConstraints(
  oldSize: Size,
  newSize: Size,
  moved?: readonly TimelineItem[],
): void {
  runAtOnce(resizeCanvasInSteps(oldSize, newSize, moved))
}

/** The same layer by layer, for an edit that pauses. */
export function* resizeCanvasInSteps(
  oldSize: Size,
  newSize: Size,
  moved?: readonly TimelineItem[],
): Generator<void, void> {
  // Without a change of size there is no step in the history.
  if (isSameSize(oldSize, newSize)) return
  // Items and keys are read once here and the results written at the end, so a caller that pauses
  // between steps must keep other edits out until the generator is done.
  const { items, itemById, _updateItemsTransformMap } = ItemsStore.getState()
  const { keyframes, setKeyframes } = KeyframesStore.getState()
  const { activeCompositionId } = CompositionNavigationStore.getState()
  // Layers that have come from elsewhere are fitted alone; no composition changes its size for
  // them.
  const along = moved ? new Set<string | null>() : timelinesAlong(activeCompositionId, oldSize)
  const { fps } = useTimelineStore.getState()
  const open = yield* layOutAgain({ items: moved ?? items, keyframes, fps }, oldSize, newSize, along, (id) =>
    itemById.get(id),
  )
  const resized: Composition[] = []
  // The open timeline is passed over, as its layers were laid out above from ItemsStore.
  for (const id of along) {
    const composition =
      id === activeCompositionId ? undefined : CompositionsStore.getState().getComposition(id ?? '')
    if (composition) resized.push(yield* resizeComposition(composition, oldSize, newSize, along))
  }
  runHistoryCommand('RESIZE_CANVAS_WITH_CONSTRAINTS', () => {
    _updateItemsTransformMap(new Map(), open.patches)
    setKeyframes(open.keyframes)
    for (const { id, ...fields } of resized) CompositionsStore.getState().updateComposition(id, fields)
  })
}

function* resizeComposition(
  composition: Composition,
  from: Size,
  to: Size,
  along: ReadonlySet<string | null>,
): Generator<void, Composition> {
  const { items, keyframes = [], fps } = composition
  // Parents are looked up among the composition's own layers, not in the open timeline.
  const itemById = new Map(items.map((item) => [item.id, item]))
  const laid = yield* layOutAgain({ items, keyframes, fps }, from, to, along, (itemId) =>
    itemById.get(itemId),
  )
  return {
    ...composition,
    width: to.width,
    height: to.height,
    items: items.map((item) => patchItem(item, laid.patches.get(item.id) ?? {})),
    keyframes: laid.keyframes,
  }
}

/**
 * The open timeline, the sequences that share the film's canvas, and what only ever plays on all of these. A composition
 * whose layers are held in place, as those of a traced picture are, keeps its own.
 */
function timelinesAlong(openId: string | null, size: Size): Set<string | null> {
  const compositions = allCompositions()
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const sequences = compositions.filter(
    ({ id, editorKind }) => editorKind === 'sequence' && topLevelSequenceIds.includes(id),
  )
  // The sequences join only when the film itself is open; a resize inside a composition starts
  // from that one alone.
  const along = new Set([openId, ...(openId === null ? sequences.map(({ id }) => id) : [])])
  const timelines = [{ id: null, items: currentTimeline(null)?.items ?? [] }, ...compositions]
  const uses = timelines.flatMap(({ id, items }) =>
    items.flatMap((clip) => (clip.type === 'composition' ? [{ in: id, clip }] : [])),
  )
  const usesOf = groupBy(uses, ({ clip }) => clip.compositionId)
  // One use in a timeline that keeps its size, or one that does not fill the canvas, is enough to
  // leave a composition out. So is having no use at all.
  const isAlong = ({ id, items, ...canvas }: Composition) =>
    isSameSize(canvas, size) &&
    items.some(({ constraints }) => !constraints) &&
    usesOf.get(id)?.every((use) => along.has(use.in) && isShownWhole(use.clip, size))
  // Repeats until a pass adds nothing, since a composition can join only after all that play it.
  // If A plays in B and B in the film, and A is tested first, B joins in the first pass and A in
  // the second. The set can only grow, so the loop ends.
  for (let known = 0; known < along.size; ) {
    known = along.size
    for (const composition of compositions) if (isAlong(composition)) along.add(composition.id)
  }
  return along
}

function isSameSize(a: Size, b: Size): boolean {
  return a.width === b.width && a.height === b.height
}

function isShownWhole(clip: TimelineItem, canvas: Size): boolean {
  const { x, y, width, height, rotation } = fittedTransform(clip, canvas)
  const isFilling = fillsAxis(x, width, canvas.width) && fillsAxis(y, height, canvas.height)
  // The second test swaps clip and canvas: a clip 2400 wide in the middle of a canvas 1920 wide
  // covers it but sticks out at the sides, so it is not shown whole.
  return isFilling && fillsAxis(-x, canvas.width, width) && !rotation && !clip.transformParent
}

function* layOutAgain(
  { items, keyframes, fps }: { items: readonly TimelineItem[]; keyframes: ItemKeyframes[]; fps: number },
  oldSize: Size,
  newSize: Size,
  along: Resize['along'],
  getItem: GetItem,
): Generator<void, { patches: Map<string, ItemPatch>; keyframes: ItemKeyframes[] }> {
  const resize: Resize = {
    from: { width: oldSize.width, height: oldSize.height, fps, textParentScale: 'scale' },
    to: { width: newSize.width, height: newSize.height },
    getItem,
    carriers: new Set(items.map((item) => item.transformParent?.parentItemId)),
    along,
  }
  const keysOf = new Map(keyframes.map((container) => [container.itemId, container]))
  const patches = new Map<string, ItemPatch>()
  for (const item of items) {
    // Children of a layer get no patch, as they follow their parent. A detached layer still has a
    // transformParent, but without a parent's id, and is laid out like the others.
    if (!item.transform || item.type === 'audio' || item.transformParent?.parentItemId) continue
    const home = homeOf(item, keysOf.get(item.id), resize)
    // Starts from the home canvas and not from the last size, so that going through several
    // formats does not add up their changes.
    const { patch, mapping, growth } = layOutItem(home.item, { ...resize, from: home.canvas })
    // Back on the canvas of its home the layer needs no record of it, and the undefined clears the
    // field.
    const canvasHome = isSameSize(home.canvas, resize.to) ? undefined : canvasHomeOf(home)
    patches.set(item.id, { ...patch, canvasHome })
    if (home.keyframes) keysOf.set(item.id, mapKeyframes(home.keyframes, mapping, growth))
    yield
  }
  // Containers keep their order, and those of skipped layers are passed on as they are.
  return { patches, keyframes: keyframes.map((container) => keysOf.get(container.itemId) ?? container) }
}

/**
 * The three belong together: place and keys count on this canvas. It can be one that never
 * existed, with the width of the first canvas and the height of the present one.
 */
interface Home {
  item: TimelineItem
  canvas: Canvas
  keyframes?: ItemKeyframes
}

/**
 * The layer as it was last placed by hand, so that a format and back is the first layout again. An axis on which it has
 * been moved since starts from here.
 */
function homeOf(item: TimelineItem, keyframes: ItemKeyframes | undefined, resize: Resize): Home {
  const { from: canvas } = resize
  const { canvasHome } = item
  const here = { item, canvas, keyframes }
  if (!canvasHome) return here
  const { canvas: firstCanvas, transformParent, ...place } = canvasHome
  const first = patchItem(item, { transform: { ...item.transform!, ...place }, transformParent })
  // Plays the way from the home to the present canvas once more. Where the result is where the
  // layer lies now, nobody has moved it since.
  const way = layOutItem(first, { ...resize, from: { ...canvas, ...firstCanvas }, to: canvas })
  const stands = (...fields: ('x' | 'y' | 'width' | 'height')[]) =>
    fields.every((field) => Math.abs(way.patch.transform![field] - item.transform![field]) < SAME_PLACE)
  // Place and size of an axis are judged together: a new width alone makes x start from here as
  // well.
  const axes = { x: stands('x', 'width'), y: stands('y', 'height') }
  const isMoved = !axes.x || !axes.y
  // Axes can be treated apart only for a free layer without a binding. Proportions tie width to
  // height, and a binding covers both axes, so one moved axis makes the whole layer start from the
  // present.
  if (isMoved && (transformParent || way.proportions !== 'free')) return here
  const { x, width, anchorX, y, height, anchorY } = place
  const transform = withoutGaps({
    ...item.transform!,
    ...(axes.x && { x, width, anchorX }),
    ...(axes.y && { y, height, anchorY }),
  })
  // Keys are stored for the present canvas only. On the axes that stand they are taken back to the
  // home canvas here, and layOutAgain maps them on to the new size.
  return {
    item: patchItem(first, { transform }),
    canvas: {
      ...canvas,
      ...(axes.x && { width: firstCanvas.width }),
      ...(axes.y && { height: firstCanvas.height }),
    },
    keyframes: keyframes && mapKeyframes(keyframes, ...reversed(way.mapping, way.growth, axes)),
  }
}

/**
 * Records the fitted box, the same that layOutItem measures from, with the canvas on which it
 * counts. The binding goes along, as the place of a detached layer cannot be found again without
 * it.
 */
function canvasHomeOf({ item, canvas }: Home): CanvasHome {
  const { x, y, width, height } = fittedTransform(item, canvas)
  const { anchorX, anchorY } = item.transform ?? {}
  const { width: across, height: down } = canvas
  return withoutGaps({
    canvas: { width: across, height: down },
    ...{ x, y, width, height, anchorX, anchorY },
    transformParent: item.transformParent,
  })
}

function layOutItem(item: TimelineItem, { from: canvas, to, getItem, carriers, along }: Resize): Laid {
  const { id, type, constraints, transformParent, compositionId } = item
  // Where the layer is seen on the canvas at its first frame, with its binding applied; `own` is
  // the same box in the layer's own space.
  const drawn = resolveItemTransform(item, { canvas, frame: item.from, getItem })
  const own = fittedTransform(item, canvas)
  const box = transformParent ? drawn : own
  // A rectangle 400 wide at x -700 on a canvas 1920 wide lies at the left, 60 px from the edge. At
  // a width of 1080 it is shifted by 420 to -280, which is 60 px from the edge again.
  const mapping = canvasMappingOf(constraints, drawn, canvas, to)
  const isReshaped = compositionId !== undefined && along.has(compositionId)
  const carriesOthers = type === 'controller' || carriers.has(id)
  // The order matters: a layer that carries others stays a carrier even when its composition is
  // reshaped. Otherwise a clip whose composition takes the new size may be stretched freely, since
  // its picture gets the new proportions too.
  const proportions = carriesOthers ? 'carrier' : isReshaped ? 'free' : proportionsOf(item)
  const growth = growthOf(proportions, box, mapping, canvas, to)
  const placed = mapBox(box, mapping, growth)
  const size = isReshaped && { compositionWidth: to.width, compositionHeight: to.height }
  if (!transformParent) {
    const { x, y, width, height, anchorX, anchorY } = placed
    // An anchor is written only where the layer had one of its own.
    const transform: ItemTransform = {
      ...item.transform!,
      x,
      y,
      width,
      height,
      ...(item.transform?.anchorX !== undefined && { anchorX }),
      ...(item.transform?.anchorY !== undefined && { anchorY }),
    }
    return { patch: { transform, ...size }, mapping, growth, proportions }
  }
  // Detached layers keep their place by a binding: their keys count in a space of their own.
  const transform = stretchBox(item.transform!, growth)
  // The layer's own x and y stay as they are and only its size grows; the new binding leads from
  // there to the place on the canvas. For that reason its keys are mapped without moving, or the
  // shift would count twice.
  const binding = bindTransformParent({ childLocal: stretchBox(own, growth), childWorld: placed })
  const patch = { transform, transformParent: binding, ...size }
  return { patch, mapping: withoutMoving(mapping), growth, proportions }
}
