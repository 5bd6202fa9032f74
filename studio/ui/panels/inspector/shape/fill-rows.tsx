/*
 * Shows the rows for editing one paint of the selected shapes: its type, then a colour or a
 * gradient with its geometry, then opacity where a key is given. Values are read through `paintOf`
 * and most changes are written through `patchOf`, so the same rows serve a shape's own fill and a
 * paint kept elsewhere. For an own paint the rows are given property names; for another they read
 * and patch plain values. The fill type the shapes have in common decides which rows appear, and
 * with mixed types just the type choice and the opacity remain.
 */
import type { ItemPatch } from '@/document/core/item-patch'
import type { ExtraFill, GradientType, ShapeItem } from '@/document/records'
import { defaultGradientStops } from '@/document/values/paint'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { mixedPropertyValue } from '../mixed-value'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { GradientRows, OwnGradientRows } from './gradient-rows'

/** Everything that tells how an area is filled. */
type FillPaint = Omit<ExtraFill, 'enabled'>
type FillType = NonNullable<FillPaint['fillType']>

const FILL_TYPES: readonly FillType[] = ['solid', 'linear', 'radial', 'conic', 'diamond']

/** Field of the paint, label, unit, lowest, highest and unset value. */
const GEOMETRY = {
  gradientAngle: ['editor.layerStyles.angle', '°', -180, 180, 0],
  gradientCenterX: ['editor.shapeOperators.centerX', '%', 0, 100, 50],
  gradientCenterY: ['editor.shapeOperators.centerY', '%', 0, 100, 50],
  gradientRadius: ['editor.layerStyles.size', '%', 0, 200, 100],
} as const

/**
 * The rows follow this order. As a `Record` over `GradientType`, it makes the compiler ask for an
 * entry when a gradient type is added.
 */
const GEOMETRY_OF_TYPE: Record<GradientType, readonly (keyof typeof GEOMETRY)[]> = {
  linear: ['gradientAngle'],
  radial: ['gradientCenterX', 'gradientCenterY', 'gradientRadius'],
  conic: ['gradientAngle', 'gradientCenterX', 'gradientCenterY'],
  diamond: ['gradientAngle', 'gradientCenterX', 'gradientCenterY', 'gradientRadius'],
}

const FOCAL_POINT = ['gradientFocalX', 'gradientFocalY']

interface FillRowsProps {
  shapes: readonly ShapeItem[]
  paintOf(shape: ShapeItem): FillPaint
  colorKey: string
  opacityKey?: string
  /** The paint is the shape's own: its gradient can be keyed. */
  isOwn?: boolean
  patchOf(shape: ShapeItem, change: Partial<FillPaint>): ItemPatch
}

export function FillRows({ shapes, paintOf, colorKey, opacityKey, isOwn, patchOf }: FillRowsProps) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  // The result is one fill type or 'mixed', which is why the gradient rows below test against both
  // 'solid' and 'mixed' before `GEOMETRY_OF_TYPE` is indexed.
  const fillType = mixedPropertyValue<FillType, ShapeItem>(
    shapes,
    (shape) => paintOf(shape).fillType,
    'solid',
  )
  // A paint without stops shows defaults made from its own colour. Nothing is stored until the
  // type is chosen or a stop is edited.
  const stopsOf = (shape: ShapeItem) => {
    const { gradientStops, color } = paintOf(shape)
    return gradientStops ?? defaultGradientStops(color)
  }
  const chooseType = (type: FillType) =>
    commitPatch(
      itemIds,
      (item) => {
        const shape = item as ShapeItem
        // Stops are written only when a gradient type is chosen and the paint has none yet. Going
        // from linear to solid and on to radial therefore keeps the edited stops, since neither
        // step patches `gradientStops`. Each shape starts from its own colour.
        return patchOf(shape, {
          fillType: type,
          ...(type !== 'solid' && !paintOf(shape).gradientStops && { gradientStops: stopsOf(shape) }),
        })
      },
      'SET_SHAPE_PROPERTY',
    )
  return (
    <>
      <ChoiceRow
        label={translate('editor.shapePaints.type')}
        value={fillType}
        options={FILL_TYPES.map((type) => [type, translate(`editor.shapePaints.${type}`)])}
        onChange={chooseType}
      />
      {fillType === 'solid' && (
        <ColorRow itemIds={itemIds} property={colorKey} label={translate('editor.layerStyles.color')} />
      )}
      {fillType !== 'solid' && fillType !== 'mixed' && (
        <>
          {isOwn && hasStopsAlike(shapes) ? (
            <OwnGradientRows shapes={shapes} />
          ) : (
            <GradientRows
              items={shapes}
              stopsOf={stopsOf}
              command="SET_SHAPE_PROPERTY"
              patchOf={(shape, gradientStops) => patchOf(shape, { gradientStops })}
            />
          )}
          {GEOMETRY_OF_TYPE[fillType].map((field) => {
            // Unit, limits and unset value serve the plain row alone. A paint without
            // `gradientRadius` reads as 100 there, but the number is not stored until it is
            // edited.
            const [label, unit, min, max, unset] = GEOMETRY[field]
            return isOwn ? (
              <NumberRow key={field} itemIds={itemIds} property={field} label={translate(label)} />
            ) : (
              <PlainNumberRow
                key={field}
                items={shapes}
                label={translate(label)}
                unit={unit}
                min={min}
                max={max}
                command="SET_SHAPE_PROPERTY"
                read={(shape) => paintOf(shape)[field] ?? unset}
                patchOf={(shape, value) => patchOf(shape, { [field]: value })}
              />
            )
          })}
          {isOwn && fillType === 'radial' && <CatalogueRows itemIds={itemIds} properties={FOCAL_POINT} />}
        </>
      )}
      {opacityKey && (
        <NumberRow
          itemIds={itemIds}
          property={opacityKey}
          label={translate('editor.shapePaints.opacity')}
          format={{ scale: 100, step: 1, unit: '%', min: 0, max: 100 }}
        />
      )}
    </>
  )
}

/** Keys name the stops by their place, so each shape must have them. */
function hasStopsAlike(shapes: readonly ShapeItem[]): boolean {
  // If the first shape has no stops the test fails for it too, so the answer is false. Lengths 2
  // and 2 pass; with 2 and 3, `gradientStop:2:position` would name a stop that one shape lacks,
  // and the rows that patch whole lists are used instead.
  const [first] = shapes
  return shapes.every(
    ({ gradientStops }) => gradientStops && gradientStops.length === first?.gradientStops?.length,
  )
}
