/*
 * Builds the rows for lines drawn around shapes: the shape's own stroke and the entries of its
 * extraStrokes list. Both kinds share the number formats and DashChoice, which commits the change
 * between solid and dashed but leaves the fields to write to its caller. A line counts as dashed
 * when its dash field is set, and its dash numbers appear only if that holds for all selected
 * shapes. Extra strokes are addressed by their index, in property names as well as in patches.
 */
import type { ItemPatch } from '@/document/core/item-patch'
import type { ExtraStroke, ShapeItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import type { FieldFormat } from '../field-format'
import { useLiveValues } from '../live-values'
import { mixedPropertyValue } from '../mixed-value'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { SteppedChoiceRow } from '../stepped-rows'

const px = (min: number, max: number): FieldFormat => ({ scale: 1, step: 1, unit: 'px', min, max })
/**
 * Also limits the dash and gap lengths, not only the width.
 */
const WIDTH = px(0, 200)
/**
 * Negative values are allowed, so the dashes can be shifted either way along the line.
 */
const OFFSET = px(-200, 200)
/**
 * Stored as a share and limited in shown units: 0.5 is displayed as 50 %.
 */
const OPACITY: FieldFormat = { scale: 100, step: 1, unit: '%', min: 0, max: 100 }

/** Dash and gap of a line that becomes dashed, in stroke widths. */
const DASH_WIDTHS = 3
const GAP_WIDTHS = 2

/** The line of the shapes themselves. */
export function OwnStrokeRows({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  // Can also be 'mixed', which is why the rows below compare with true: a plain truth test would
  // show them for mixed shapes too.
  const isDashed = mixedPropertyValue(shapes, ({ strokeDash }) => strokeDash !== undefined, false)
  // Read live because the join is a stepped property. The miter limit shows if at least one shape
  // has a miter join, and an unset join counts as one.
  const joins = useLiveValues(itemIds, 'strokeLineJoin')
  // The dash patch clears the second and third pair and the offset in both directions. Becoming
  // dashed thus starts from a single fresh pair, and becoming solid leaves no pair behind that
  // would return later.
  return (
    <>
      <ColorRow itemIds={itemIds} property="strokeColor" label={translate('editor.layerStyles.color')} />
      <PlainNumberRow
        items={shapes}
        label={translate('editor.shapePaints.width')}
        unit="px"
        min={0}
        max={200}
        command="SET_SHAPE_PROPERTY"
        read={(shape) => shape.strokeWidth}
        patchOf={(_, strokeWidth) => ({ strokeWidth })}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="strokeLineCap"
        label={translate('editor.shapePaints.cap')}
        fallback="butt"
        options={(['butt', 'round', 'square'] as const).map((cap) => [
          cap,
          translate(`editor.shapePaints.caps.${cap}`),
        ])}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="strokeLineJoin"
        label={translate('editor.shapeOperators.join')}
        fallback="miter"
        options={(['miter', 'round', 'bevel'] as const).map((join) => [
          join,
          translate(`editor.shapeOperators.${join}`),
        ])}
      />
      {joins.some((join) => (join ?? 'miter') === 'miter') && (
        <NumberRow
          itemIds={itemIds}
          property="strokeMiterLimit"
          label={translate('editor.shapeOperators.miterLimit')}
        />
      )}
      <DashChoice
        shapes={shapes}
        isDashed={isDashed}
        patchOf={({ strokeWidth = 0 }, isOn) => ({
          strokeDash2: undefined,
          strokeGap2: undefined,
          strokeDash3: undefined,
          strokeGap3: undefined,
          strokeDash: isOn ? DASH_WIDTHS * strokeWidth : undefined,
          strokeGap: isOn ? GAP_WIDTHS * strokeWidth : undefined,
          strokeDashOffset: undefined,
        })}
      />
      {isDashed === true && (
        <>
          <NumberRow
            itemIds={itemIds}
            property="strokeDash"
            label={translate('editor.shapePaints.dash')}
            format={WIDTH}
          />
          <NumberRow
            itemIds={itemIds}
            property="strokeGap"
            label={translate('editor.shapePaints.gap')}
            format={WIDTH}
          />
          <CatalogueRows itemIds={itemIds} properties={furtherDashes(shapes)} />
          <NumberRow
            itemIds={itemIds}
            property="strokeDashOffset"
            label={translate('editor.shapePaints.dashOffset')}
            format={OFFSET}
          />
        </>
      )}
    </>
  )
}

/** A line has up to three pairs; each comes once the one before is there. */
function furtherDashes(shapes: readonly ShapeItem[]): string[] {
  // One shape with the field is enough, so a mixed selection offers the rows of the shape with the
  // most pairs.
  const has = (field: 'strokeDash2' | 'strokeDash3') => shapes.some((shape) => shape[field] !== undefined)
  const third = ['strokeDash3', ...(has('strokeDash3') ? ['strokeGap3'] : [])]
  // Without a second dash the result is strokeDash2 alone, as the row to start the pair with. Once
  // that is set, strokeGap2 and strokeDash3 follow, and strokeGap3 joins when strokeDash3 is set.
  // A third dash without a second one is not listed.
  return ['strokeDash2', ...(has('strokeDash2') ? ['strokeGap2', ...third] : [])]
}

interface ExtraStrokeRowsProps {
  shapes: readonly ShapeItem[]
  /**
   * The place in extraStrokes, the same for all the shapes.
   */
  index: number
  /**
   * Gets a change to the one stroke and returns the patch for the item that holds the list.
   */
  patchOf(shape: ShapeItem, change: Partial<ExtraStroke>): ItemPatch
}

export function ExtraStrokeRows({ shapes, index, patchOf }: ExtraStrokeRowsProps) {
  const translate = useTranslate()
  // Every shape passed in must have a stroke at this index; the assertions check nothing at run
  // time, and reading a field of a missing entry throws.
  const strokeOf = ({ extraStrokes }: ShapeItem) => extraStrokes![index]!
  const isDashed = mixedPropertyValue(shapes, (shape) => strokeOf(shape).dash !== undefined, false)
  const itemIds = idsOf(shapes)
  // Builds names such as extraStroke:0:width. Keyframes under this prefix are what refusesNewOrder
  // looks for, since a moved entry would no longer match the index in its name.
  const number = (field: 'width' | 'opacity' | 'dash' | 'gap' | 'dashOffset', format: FieldFormat) => (
    <NumberRow
      itemIds={itemIds}
      property={`extraStroke:${index}:${field}`}
      label={translate(`editor.shapePaints.${field}`)}
      format={format}
    />
  )
  // Switching behindFill off stores undefined instead of false, so the field is present only when
  // it is on.
  return (
    <>
      <ColorRow
        itemIds={itemIds}
        property={`extraStroke:${index}:color`}
        label={translate('editor.layerStyles.color')}
      />
      {number('width', WIDTH)}
      {number('opacity', OPACITY)}
      <SwitchRow
        label={translate('editor.shapePaints.behindFill')}
        checked={mixedPropertyValue(shapes, (shape) => strokeOf(shape).behindFill, false)}
        onChange={(isBehind) =>
          commitPatch(
            itemIds,
            (shape) => patchOf(shape as ShapeItem, { behindFill: isBehind || undefined }),
            'SET_SHAPE_PROPERTY',
          )
        }
      />
      <DashChoice
        shapes={shapes}
        isDashed={isDashed}
        patchOf={(shape, isOn) => {
          // Taken from the shape being patched, so strokes of different widths keep their
          // proportions: a width of 4 gives 12 and 8, a width of 10 gives 30 and 20.
          const { width } = strokeOf(shape)
          return patchOf(shape, {
            dash: isOn ? DASH_WIDTHS * width : undefined,
            gap: isOn ? GAP_WIDTHS * width : undefined,
            dashOffset: undefined,
          })
        }}
      />
      {isDashed === true && (
        <>
          {number('dash', WIDTH)}
          {number('gap', WIDTH)}
          {number('dashOffset', OFFSET)}
        </>
      )}
    </>
  )
}

interface DashChoiceProps {
  shapes: readonly ShapeItem[]
  /**
   * The value 'mixed' goes to the choice row as it is and matches neither of the two options.
   */
  isDashed: boolean | 'mixed'
  patchOf(shape: ShapeItem, isDashed: boolean): ItemPatch
}

/**
 * Each shape is patched on its own, so the caller can derive the dash from that shape's width.
 * Choosing a value for a mixed selection makes all its lines alike in kind, solid or dashed.
 */
function DashChoice({ shapes, isDashed, patchOf }: DashChoiceProps) {
  const translate = useTranslate()
  return (
    <ChoiceRow
      label={translate('editor.shapePaints.dashes')}
      value={isDashed === 'mixed' ? isDashed : isDashed ? 'dashed' : 'solid'}
      options={(['solid', 'dashed'] as const).map((value) => [
        value,
        translate(`editor.shapePaints.${value === 'solid' ? 'solidLine' : 'dashed'}`),
      ])}
      onChange={(value) =>
        commitPatch(
          idsOf(shapes),
          (shape) => patchOf(shape as ShapeItem, value === 'dashed'),
          'SET_SHAPE_PROPERTY',
        )
      }
    />
  )
}
