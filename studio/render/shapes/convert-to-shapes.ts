/*
 * Replaces a layer with shapes built from drafts, or turns a shape's stroke into its fill. Both
 * entry points check the item and work out the new layers or fields first, and only then write to
 * the stores inside one history command, so a refusal leaves no undo step and a success is undone
 * at once. The replacement keeps the item's id, which lets its keyframes go on applying. Whatever
 * cannot be carried over is gathered by name along the way and returned as `dropped`.
 */
import { boxMatrixOf, IDENTITY, invert, multiply } from '@/animation/values/box-matrix'
import { localAndWorldTransform } from '@/animation/values/parents'
import { movePath } from '@/animation/values/shape-paths'
import type { Matrix2D, Rect, Size } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type {
  Canvas,
  ControllerItem,
  ItemTransform,
  ShapeDraft,
  ShapeItem,
  TimelineItem,
} from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { openTransformResolver } from '@/editing/structure/parents'
import { fitTextItemBox } from '@/text/layout/item-text'
import { carriedKeyframes, carriedSettings } from './carried-settings'
import { buildConvertedLayers, type ConversionPlace, shapeFieldsOf } from './converted-layers'
import { outlineStrokeDrafts } from './stroke-to-fill'

export interface ConversionResult {
  /**
   * The converted layer's own id comes first, followed by any new layers from the bottom up.
   */
  itemIds: string[]
  /** Names of the settings that could not be kept. */
  dropped: string[]
}

interface ConversionRequest {
  itemId: string
  drafts: readonly ShapeDraft[]
  /** The space that the drafts were drawn in, which the layer's box shows. */
  box: Size
  /** Of the timeline, at which the layers are placed. */
  frame: number
  canvas: Canvas
}

/** One draft takes the layer's place; several go into a group that does. Null when the layer is gone or locked. */
export function convertToShapes(request: ConversionRequest): ConversionResult | null {
  const { itemId, box, frame, canvas } = request
  const item = editableItem(itemId)
  // This has to happen before the drafts are counted: one real draft beside an empty one should
  // give a plain shape, not a group with a single child.
  const drafts = request.drafts.filter(({ paths }) => paths.length > 0)
  const [first] = drafts
  if (!item || !first) return null
  const { local, world } = localAndWorldTransform(item, openTransformResolver(frame, canvas))
  const transform = storedTransformOf(item, local, frame, canvas)
  // Tells where a replacement would stand before it is stored, by resolving parents as if it
  // already held the item's id.
  const standsAt = (layer: TimelineItem) => {
    const { getItem } = lookUpWith(layer)
    return localAndWorldTransform(layer, openTransformResolver(frame, canvas, getItem)).world
  }

  if (drafts.length === 1) {
    const { shape, dropped } = buildShape(item, first, { box, world, transform, standsAt })
    return runHistoryCommand(
      'CONVERT_TO_SHAPES',
      () => ({ itemIds: [itemId], dropped: [...dropped, ...replaceItem(item, shape, [])] }),
      { itemId, layers: 1 },
    )
  }
  const { fields, dropped } = carriedSettings(item, 'controller')
  // The flips are taken off the group because each child gets them from `world` when it is placed.
  // A corner radius has no place on a group, so it is removed here and reported below.
  const { flipHorizontal: _x, flipVertical: _y, cornerRadius = 0, ...upright } = transform
  const root = {
    ...fields,
    type: 'controller',
    controllerKind: 'group',
    groupStyle: { compositeAsOne: true },
    transform: { ...upright, aspectRatioLocked: false },
  } as ControllerItem
  // `world` says where the drawing is seen and `root` where the group will stand; the children are
  // placed by the first and bound to the second.
  const place: ConversionPlace = { item, box, world, root: standsAt(root) }
  const { layers, tracks } = buildConvertedLayers(drafts, place, ItemsStore.getState().tracks)
  if (layers.length === 0) return null
  return runHistoryCommand(
    'CONVERT_TO_SHAPES',
    () => {
      // The new layers refer to these tracks by id, so the tracks go in before the layers do.
      ItemsStore.getState().setTracks(tracks)
      const lost = replaceItem(item, root, layers)
      const corners = cornerRadius > 0 ? ['cornerRadius'] : []
      return { itemIds: [itemId, ...layers.map(({ id }) => id)], dropped: [...dropped, ...corners, ...lost] }
    },
    { itemId, layers: layers.length },
  )
}

function buildShape(
  item: TimelineItem,
  draft: ShapeDraft,
  place: {
    box: Size
    world: ItemTransform
    transform: ItemTransform
    standsAt(layer: TimelineItem): ItemTransform
  },
): { shape: ShapeItem; dropped: string[] } {
  const { box, world, transform, standsAt } = place
  const { fields, dropped } = carriedSettings(item, 'shape')
  const whole: Rect = { x: 0, y: 0, ...box }
  // The geometric mean of both stretches, as a stroke has one width for both directions. From 100
  // x 50 to 200 x 100 it is 2; to 200 x 50 it is the root of 2 x 1, about 1.41.
  const scale = Math.sqrt((world.width / box.width) * (world.height / box.height))
  // Masks and layer styles are held back from the spread, because the item may have its own, which
  // take precedence below.
  const { masks, layerStyles, ...drawn } = shapeFieldsOf(draft, whole, scale)
  const blendMode = item.blendMode ?? draft.blendMode
  // The drawn fields follow the carried ones and win over them. Opacities multiply, so a layer at
  // 0.5 with a draft at 0.5 ends at 0.25.
  const shape = {
    ...fields,
    type: 'shape',
    label: item.label || draft.label,
    ...drawn,
    transform: { ...transform, opacity: transform.opacity * draft.opacity, aspectRatioLocked: false },
    ...(blendMode && { blendMode }),
    ...(masks && !item.masks?.length && { masks }),
    ...(layerStyles && { layerStyles: { ...layerStyles, ...item.layerStyles } }),
  } as ShapeItem
  // The draft's masks give way to those of the item, and that loss is reported.
  const lost = masks && item.masks?.length ? [...dropped, 'masks'] : dropped
  // A text with keys for its place was drawn in a box that had grown from there.
  const shift = multiply(invert(boxMatrixOf(standsAt(shape))) ?? IDENTITY, boxMatrixOf(world))
  if (isNearIdentity(shift)) return { shape, dropped: lost }
  const moved = draft.paths.map((path) => movePath(path, inBox(shift, box)))
  return { shape: { ...shape, ...shapeFieldsOf({ ...draft, paths: moved }, whole, scale) }, dropped: lost }
}

/** What was stored, with the height to which a text had grown; an item without a place gets the one that it shows at. */
function storedTransformOf(
  item: TimelineItem,
  local: ItemTransform,
  frame: number,
  canvas: Canvas,
): ItemTransform {
  const { x, y, width, height, rotation, opacity } = local
  // The stored transform is preferred to the shown one, which may already contain the effect of
  // keys and parents.
  const transform = item.transform ?? { x, y, width, height, rotation, opacity }
  if (item.type !== 'text') return transform
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  return fitTextItemBox(item, transform, { keyframes, relativeFrame: frame - item.from, canvas })
}

/** Puts the layers in the item's place and answers what of its animation and its cuts went. */
function replaceItem(item: TimelineItem, next: TimelineItem, others: readonly TimelineItem[]): string[] {
  const { _removeItems, _addItems } = ItemsStore.getState()
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  // Must be read before the next step removes the transitions, or their loss would go unreported.
  const hasTransition = TransitionsStore.getState().transitions.some(
    ({ leftClipId, rightClipId }) => leftClipId === item.id || rightClipId === item.id,
  )
  TransitionsStore.getState()._removeTransitionsForItems([item.id])
  _removeItems([item.id])
  _addItems([next, ...others])
  // The keyframes live in a store of their own under the item's id, so they are still there after
  // the swap. They are written back only when a lane had to go.
  const keyframes = getKeyframesForItem(item.id)
  const carried = keyframes && carriedKeyframes(keyframes, next)
  if (carried?.dropped.length) setItemKeyframes(carried.container)
  return [...(hasTransition ? ['transitions'] : []), ...(carried?.dropped ?? [])]
}

function lookUpWith(layer: TimelineItem) {
  const { itemById } = ItemsStore.getState()
  return { getItem: (id: string) => (id === layer.id ? layer : itemById.get(id)) }
}

/** A matrix of the unit box around 0, for px from the box's corner. */
function inBox(matrix: Matrix2D, { width, height }: Size): Matrix2D {
  // For a box of 100 x 50, the corner at (100, 50) px becomes (0.5, 0.5) and `fromUnit` leads it
  // back. A shift of 0.1 in the unit box thus moves a path by 10 px across.
  const toUnit = { a: 1 / width, b: 0, c: 0, d: 1 / height, e: -0.5, f: -0.5 }
  const fromUnit = { a: width, b: 0, c: 0, d: height, e: width / 2, f: height / 2 }
  return multiply(fromUnit, multiply(matrix, toUnit))
}

function isNearIdentity(matrix: Matrix2D): boolean {
  // Rounding in the inversion seldom gives an exact identity. The offsets are fractions of the
  // box, so the tolerance is far below a pixel at usual sizes.
  return (['a', 'b', 'c', 'd', 'e', 'f'] as const).every(
    (part) => Math.abs(matrix[part] - IDENTITY[part]) < 1e-6,
  )
}

/** The stroke becomes the shape's fill; place, timing, transform animation and look stay. */
export function outlineShapeStroke({
  itemId,
  draft,
  frame,
  canvas,
}: Omit<ConversionRequest, 'drafts' | 'box'> & { draft: ShapeDraft }): ConversionResult | null {
  const item = editableItem(itemId)
  if (item?.type !== 'shape' || draft.paths.length === 0) return null
  const { width, height } = localAndWorldTransform(item, openTransformResolver(frame, canvas)).world
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
  // The outline is drawn again at the size that the shape has at this frame; the draft passed in
  // serves only when that yields none.
  const [outline = draft] = outlineStrokeDrafts(item, keyframes, { width, height })
  // The outline is already in the layer's own pixels, hence a scale of 1.
  const fields = shapeFieldsOf(outline, { x: 0, y: 0, width, height }, 1)
  // `pathSubpaths` is cleared ahead of the spread so that an outline with holes can set it again.
  // The operators, booleans and morph are cleared after it, as they would otherwise reshape the
  // finished outline.
  const patch: Partial<ShapeItem> = {
    pathSubpaths: undefined,
    ...fields,
    shapeOperators: undefined,
    shapeBooleans: undefined,
    shapeMorph: undefined,
    morphProgress: undefined,
    fillType: 'solid',
    strokeEnabled: false,
    strokeWidth: 0,
  }
  return runHistoryCommand(
    'OUTLINE_SHAPE_STROKE',
    () => {
      ItemsStore.getState()._updateItem(itemId, patch)
      return { itemIds: [itemId], dropped: moveStrokeColorKeysToFill(itemId) }
    },
    { itemId },
  )
}

/** Answers what the fill loses by it. */
function moveStrokeColorKeysToFill(itemId: string): string[] {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  const container = getKeyframesForItem(itemId)
  if (!container) return []
  const hadFill = container.properties.some(({ property }) => property === 'fillColor')
  // The old fill lane is removed before the stroke's lane takes its name; otherwise two lanes
  // would claim fillColor.
  const properties = container.properties
    .filter(({ property }) => property !== 'fillColor')
    .map((lane) => (lane.property === 'strokeColor' ? { ...lane, property: 'fillColor' } : lane))
  setItemKeyframes({ ...container, properties })
  return hadFill ? ['fillColor'] : []
}
