/*
 * Restyles existing shape layers and adds new ones. The checks refuse fields that a shape type
 * lacks, outlines with too many points and, on existing shapes, list lengths that would break
 * keyframes. Both operations turn the requested style into stored fields through shapeStylePatch,
 * in the check as well as in apply, so the outline is judged on the style that will be stored.
 * After writing, they add a note for settings that were stored but do not show yet.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { RequestedShapeStyle } from '@quobrix/agent-core/operations/shapes'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { addItem, updateItems } from '@/document/core/item-commands'
import { patchItem } from '@/document/core/item-patch'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createShapeItem } from '@/document/core/new-items'
import type { ShapeItem, ShapeType } from '@/document/records'
import { removeOrphanedKeys } from '@/editing/keys/orphaned-keys'
import { isOutlineTooDetailed } from '@/render/shapes/operated-outline'
import { refuseInvalid } from '../../core/errors'
import { distinctLayers, layersName } from '../edit-targets'
import { checkLayerPlacement } from '../layer-placement'
import type { FamiliesOf } from '../operation-family'
import { refuseField } from '../refusals'
import { gradientStopsOf, shapeStylePatch } from './shape-style-patch'

/** Fields that only some shapes have. */
const SHAPES_WITH: Partial<Record<keyof RequestedShapeStyle, readonly ShapeType[]>> = {
  points: ['star', 'polygon'],
  direction: ['triangle'],
  innerRadius: ['star'],
  cornerRadius: ['rectangle', 'triangle', 'star', 'polygon'],
  fillRule: ['path'],
}

/** Keyframes name the entries of these lists by their place. */
const LANE_PREFIXES = {
  gradientStops: 'gradientStop',
  extraFills: 'extraFill',
  extraStrokes: 'extraStroke',
  shapeOperators: 'shapeOperator',
  shapeBooleans: 'shapeBoolean',
} as const

export const SHAPE_OPERATIONS: FamiliesOf<FinishingOperation> = {
  style_shape: {
    check({ itemIds, style }) {
      if (Object.keys(style).length === 0) refuseInvalid('Specify a shape style setting.')
      // All shapes are checked before any is changed, so one that does not fit refuses the whole
      // operation.
      for (const shape of shapeLayers(itemIds)) {
        checkShapeFields(shape.shapeType, style)
        checkKeyedLists(shape, style)
        checkOutline(shape, style)
      }
    },
    describe: ({ itemIds, style }) => `Set ${Object.keys(style).join(', ')} of ${layersName(itemIds)}`,
    apply({ itemIds, style }, _canvas, { notes }) {
      // Patches are worked out for all shapes first and then written in one update. The shapes
      // held here keep their old values.
      const changes = shapeLayers(itemIds).map((shape) => ({ shape, patch: shapeStylePatch(shape, style) }))
      updateItems(changes.map(({ shape, patch }) => [shape.id, patch]))
      for (const { shape, patch } of changes) {
        // Must follow the update, since the keys are judged against the new style.
        removeOrphanedKeys(shape.id)
        // The patch is laid over the old shape, because the notes have to speak of the style as it
        // is now.
        notes.push(...tellUnseen({ ...shape, ...patch } as ShapeItem, style))
      }
    },
  },
  add_shape: {
    check({ trackId, atFrame, durationFrames, shape, box, style }) {
      checkLayerPlacement({ type: 'shape', trackId, from: atFrame, durationInFrames: durationFrames })
      checkShapeFields(shape, style)
      // A trial item that is only measured and not added. This check takes no canvas, so the box
      // gives the size.
      const plain = createShapeItem({
        trackId,
        from: atFrame,
        durationInFrames: durationFrames,
        shapeType: shape,
        canvasWidth: box.width,
        canvasHeight: box.height,
      })
      checkOutline(plain, style)
    },
    describe: ({ shape, atFrame, durationFrames }) =>
      `Add a ${shape} at frame ${atFrame} for ${durationFrames} frames`,
    apply({ trackId, atFrame, durationFrames, shape, box, style }, { width, height }, { notes }) {
      const plain = createShapeItem({
        trackId,
        from: atFrame,
        durationInFrames: durationFrames,
        shapeType: shape,
        canvasWidth: width,
        canvasHeight: height,
      })
      // The box from the request replaces the placement that createShapeItem chose. It goes into
      // the patch after the style, so it wins over a transform there.
      const transform = { ...box, rotation: 0, opacity: 1, aspectRatioLocked: false }
      const styled = patchItem(plain, { ...shapeStylePatch(plain, style), transform })
      addItem(styled)
      notes.push(...tellUnseen(styled, style))
    },
  },
}

/** What was set and shows only with another setting. */
function tellUnseen(shape: ShapeItem, style: RequestedShapeStyle): string[] {
  // The defaults decide what a missing field means: no width, outline switched on, solid fill.
  const { label, strokeWidth = 0, strokeEnabled = true, fillType = 'solid' } = shape
  // Matches fields by the start of their name and ignores false and 0, so a request that turns the
  // outline off or sets strokeWidth to 0 gets no note about a missing outline.
  const isGiven = (family: string) =>
    Object.entries(style).some(([key, value]) => key.startsWith(family) && value !== false && value !== 0)
  const name = quoteOutside(label)
  // Both outline notes can appear together, as width and switch are separate conditions.
  return [
    ...(isGiven('stroke') && strokeWidth === 0 ? [`${name} has no outline yet: its strokeWidth is 0`] : []),
    ...(isGiven('stroke') && !strokeEnabled ? [`${name} shows no outline: strokeEnabled is false`] : []),
    ...(isGiven('gradient') && fillType === 'solid'
      ? [`${name} shows no gradient: its fillType is solid`]
      : []),
  ]
}

function shapeLayers(itemIds: readonly string[]): ShapeItem[] {
  const layers = distinctLayers(itemIds)
  // One mask or one layer of another type makes the counts differ and refuses the whole request,
  // rather than styling just the rest.
  const shapes = layers.filter((item) => item.type === 'shape').filter(({ isMask }) => !isMask)
  if (shapes.length === layers.length) return shapes
  return refuseInvalid('Shape styling targets ordinary shape layers, not masks.')
}

function checkShapeFields(shapeType: ShapeType, style: RequestedShapeStyle): void {
  for (const key of Object.keys(style) as (keyof RequestedShapeStyle)[]) {
    // A field without an entry gives undefined, which is not false, so it fits all shapes. For
    // points, a star gives true and passes, while a rectangle gives false and is refused.
    if (SHAPES_WITH[key]?.includes(shapeType) !== false) continue
    refuseInvalid(`The ${key} property does not apply to this shape.`)
  }
}

/** The renderer leaves out what goes past the budget of an outline, which nobody should have to find out. */
function checkOutline(shape: ShapeItem, style: RequestedShapeStyle): void {
  // The first of the three fields that the request sets becomes the pointer. A request with none
  // of them passes, even if the stored outline is already too detailed.
  const list = (['shapeOperators', 'shapeBooleans', 'shapeMorph'] as const).find((key) => style[key])
  // Building the patch here also brings out, during the check, the refusal of a path part without
  // vertices.
  const styled = { ...shape, ...shapeStylePatch(shape, style), type: 'shape' } as ShapeItem
  // A side that the transform does not give counts as 1000.
  const { width = 1000, height = 1000 } = shape.transform ?? {}
  if (!list || !isOutlineTooDetailed(styled, { width, height })) return
  refuseField({
    code: 'not_allowed',
    pointer: `/style/${list}`,
    message: 'Together these operators, parts and copies give the outline more points than can be drawn.',
    suggestion: 'Use fewer operators or copies, or lower their ridges, detail or points.',
  })
}

function checkKeyedLists(shape: ShapeItem, style: RequestedShapeStyle): void {
  const lanes = KeyframesStore.getState().getKeyframesForItem(shape.id)?.properties ?? []
  for (const [key, prefix] of Object.entries(LANE_PREFIXES)) {
    const list = key as keyof typeof LANE_PREFIXES
    // A gradient stored only as two end colours still counts as two stops, so gradientStopsOf is
    // asked instead of the field.
    const count = (list === 'gradientStops' ? gradientStopsOf(shape) : (shape[list] ?? [])).length
    // Lists of the same length pass, since each keyframed place still exists. With 3 stored stops,
    // 3 new ones are accepted and 2 are refused if a stop has keyframes.
    if (!style[list] || style[list].length === count) continue
    // The colon ends the prefix, so a property whose name merely begins alike does not match.
    // Lanes without keyframes do not block the change.
    const lane = lanes.find(
      ({ property, keyframes }) => property.startsWith(`${prefix}:`) && keyframes.length > 0,
    )
    if (!lane) continue
    refuseField({
      code: 'not_allowed',
      pointer: `/style/${key}`,
      message: `Values in ${key} have keyframes, which name each entry by its place, so the list must keep its ${count} entries.`,
      suggestion: `Keep ${count} entries, or remove the ${lane.property} keyframes first with remove_keyframes.`,
    })
  }
}
