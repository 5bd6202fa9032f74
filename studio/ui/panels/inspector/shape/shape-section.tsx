/*
 * Builds the inspector section for the selected shapes, from path editing and outline to fill,
 * stroke, HTML paint and transition source. ShapeSection computes one set of flags from the
 * shapes, and these decide which rows are mounted. Each part gets the same shapes and writes
 * through the commit helpers under a command name. The fill and stroke switches can have
 * keyframes, so they read live values and can commit as stepped properties, while plain settings
 * are patched onto the items.
 */
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ShapeItem } from '@/document/records'
import { setHtmlPaint } from '@/editing/structure/layer-fields'
import { gradientStopsOf } from '@/executor/edits/finishing/shape-style-patch'
import { hasStroke } from '@/render/shapes/draw-shape'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { DiscreteKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { useLiveValues } from '../live-values'
import { mixedPropertyValue } from '../mixed-value'
import { commitEdit, commitPatch, commitStepped } from '../property-edits'
import { PropertySection } from '../property-rows'
import { SettingGroup } from '../setting-group'
import { useIsStepKeyed } from '../stepped-rows'
import { ExtraFills, ExtraStrokes } from './extra-paints'
import { FillRows } from './fill-rows'
import { OutlineRows } from './outline-rows'
import { OwnStrokeRows } from './stroke-rows'

interface ShapeRowFlags {
  isSingleOpenPath: boolean
  isMaskOnly: boolean
  showPathClosure: boolean
  showFill: boolean
  showStroke: boolean
  showFillRule: boolean
  showNoAppearanceNotice: boolean
}

/**
 * Given to a stroke that is switched on while its width is missing or 0.
 */
const NEW_STROKE_WIDTH = 4

export function ShapeSection({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  const flags = shapeRowFlags(shapes)
  // The first shape is read below only once the length is known to be 1. The section still needs a
  // non-empty list, because OutlineRows destructures its first entry.
  const [first] = shapes as readonly [ShapeItem]
  // Shared by the closed switch and the fill rule. The switch can appear with other shapes beside
  // the one path, so its patch is empty for anything but a path. Closed is stored as undefined and
  // open as false, in line with the reading that an unset field means closed.
  const patch = (patchOf: Parameters<typeof commitPatch>[1]) =>
    commitPatch(itemIds, patchOf, 'SET_SHAPE_PROPERTY')
  return (
    <PropertySection title={translate('editor.propertiesSidebar.kind.shape')}>
      {shapes.length === 1 && first.shapeType === 'path' && (
        <Button
          variant="secondary"
          size="xs"
          onClick={() => CanvasEditingStore.getState().startEditing({ kind: 'path', itemId: first.id })}
        >
          {translate('editor.shapeSection.editPath')}
        </Button>
      )}
      <OutlineRows shapes={shapes} />
      {flags.showPathClosure && (
        <SwitchRow
          label={translate('editor.shapeSection.closed')}
          checked={mixedPropertyValue(shapes, (item) => item.pathClosed, true)}
          onChange={(isClosed) =>
            patch(({ shapeType }) =>
              shapeType === 'path' ? { pathClosed: isClosed ? undefined : false } : {},
            )
          }
        />
      )}
      {flags.showNoAppearanceNotice && (
        <p className="quobrix-effects-empty">{translate('editor.shapeSection.noAppearance')}</p>
      )}
      {flags.showFill && <OwnFill shapes={shapes} itemIds={itemIds} />}
      {flags.showFillRule && (
        <ChoiceRow
          label={translate('editor.shapeSection.fillRule')}
          value={mixedPropertyValue(shapes, (item) => item.fillRule, 'nonzero')}
          options={(['nonzero', 'evenodd'] as const).map((rule) => [
            rule,
            translate(`editor.shapeSection.fillRules.${rule}`),
          ])}
          onChange={(fillRule) => patch(() => ({ fillRule }))}
        />
      )}
      {flags.showFill && <ExtraFills shapes={shapes} />}
      {flags.showStroke && (
        <>
          <OwnStroke shapes={shapes} itemIds={itemIds} />
          <ExtraStrokes shapes={shapes} />
        </>
      )}
      <HtmlPaintRow shapes={shapes} />
      <TransitionSourceRow shapes={shapes} />
    </PropertySection>
  )
}

interface OwnPaintProps {
  shapes: readonly ShapeItem[]
  itemIds: readonly string[]
}

/**
 * Translates between the paint that FillRows edits and the fields of the shape. Reading maps
 * fillColor to color, black if unset, and supplies stops only for a gradient. Writing renames
 * color back, and only if the change has one, so that other edits do not clear fillColor. Opacity
 * is taken out so that it does not land in the item's patch. New stops clear the start and end
 * colours, which leaves the stops as the one source of the gradient.
 */
function OwnFill({ shapes, itemIds }: OwnPaintProps) {
  const translate = useTranslate()
  // On as soon as one shape has a fill, with unset counting as on: live values of undefined and
  // false give a checked switch.
  const isOn = useLiveValues(itemIds, 'fillEnabled').some((value) => value !== false)
  return (
    <SettingGroup
      name={translate('editor.shapeSection.fill')}
      checked={isOn}
      keyToggle={<DiscreteKeyframeToggleButton itemIds={itemIds} property="fillEnabled" />}
      onToggle={(next) => commitStepped(itemIds, 'fillEnabled', next)}
    >
      <FillRows
        shapes={shapes}
        paintOf={(shape) => ({
          ...shape,
          color: shape.fillColor ?? '#000000',
          gradientStops: shape.fillType && shape.fillType !== 'solid' ? gradientStopsOf(shape) : undefined,
        })}
        colorKey="fillColor"
        isOwn
        patchOf={(_, { color, opacity: _opacity, ...change }) => ({
          ...change,
          ...(color !== undefined && { fillColor: color }),
          ...(change.gradientStops && { gradientStartColor: undefined, gradientEndColor: undefined }),
        })}
      />
    </SettingGroup>
  )
}

/** A shape without a width for its line gets one with the switch. */
function OwnStroke({ shapes, itemIds }: OwnPaintProps) {
  const translate = useTranslate()
  const values = useLiveValues(itemIds, 'strokeEnabled')
  // Decides both how the switch is read and how it is written, so the two stay in step.
  const isKeyed = useIsStepKeyed(itemIds, 'strokeEnabled')
  const toggle = (isOn: boolean) => {
    // With keyframes only the switch itself is committed, as a stepped value; width and colour
    // stay as they are. Returning here keeps the plain patch from being written as well.
    if (isKeyed) return commitStepped(itemIds, 'strokeEnabled', isOn)
    // Switching on fills in what the line needs to be seen. A width of 0 is replaced too, so 0
    // becomes 4 while 12 stays 12; the colour becomes white only if it is missing. Switching off
    // writes nothing but the switch, so width and colour are still there the next time.
    commitPatch(
      itemIds,
      ({ strokeWidth, strokeColor }) => ({
        strokeEnabled: isOn,
        ...(isOn && {
          strokeWidth: strokeWidth || NEW_STROKE_WIDTH,
          strokeColor: strokeColor ?? '#ffffff',
        }),
      }),
      'SET_SHAPE_PROPERTY',
    )
  }
  // While keyed, one live value of true is enough for a checked switch; otherwise hasStroke
  // decides from the shapes themselves.
  return (
    <SettingGroup
      name={translate('editor.shapeSection.stroke')}
      checked={isKeyed ? values.includes(true) : shapes.some(hasStroke)}
      keyToggle={<DiscreteKeyframeToggleButton itemIds={itemIds} property="strokeEnabled" />}
      onToggle={toggle}
    >
      <OwnStrokeRows shapes={shapes} />
    </SettingGroup>
  )
}

/**
 * Offers the graphics of the document as paint for the selected shapes. Choices are strings, so
 * '-' stands for no paint, both as the fallback when reading and as the first option; on a change
 * it turns back into undefined. A graphic with an empty label is listed by its id.
 */
function HtmlPaintRow({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const selected = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  // Graphics that are themselves selected are not offered.
  const graphics = items.filter(({ type, id }) => type === 'graphic' && !selected.has(id))
  if (graphics.length === 0) return null
  const itemIds = idsOf(shapes)
  return (
    <ChoiceRow
      label={translate('editor.htmlPaint.title')}
      value={mixedPropertyValue(shapes, (item) => item.htmlPaint?.itemId, '-')}
      placeholder={translate('editor.htmlPaint.mixed')}
      options={[
        ['-', translate('editor.htmlPaint.none')],
        ...graphics.map(({ id, label }) => [id, label || id] as const),
      ]}
      onChange={(itemId) =>
        commitEdit('SET_HTML_PAINT', itemIds, (items) => {
          // All items are set inside the one commitEdit callback, so a choice for several shapes
          // is a single command.
          for (const { id } of items) setHtmlPaint(id, itemId === '-' ? undefined : { itemId })
        })
      }
    />
  )
}

/** Only in a composition, which may play as a transition, there are two clips to show. */
function TransitionSourceRow({ shapes }: { shapes: readonly ShapeItem[] }) {
  // The option 'none' exists only in the row: an unset source is shown as 'none', and choosing it
  // stores undefined.
  const translate = useTranslate()
  const isInside = useStore(CompositionNavigationStore, (state) => state.activeCompositionId !== null)
  // Outside a composition the row still shows if a shape already has a source, so that it can be
  // seen and removed there.
  if (!isInside && !shapes.some(({ transitionSource }) => transitionSource)) return null
  return (
    <ChoiceRow
      label={translate('editor.shapeSection.transitionSource')}
      tooltip={translate('editor.shapeSection.transitionSourceHint')}
      value={mixedPropertyValue<string>(shapes, (item) => item.transitionSource, 'none')}
      placeholder={translate('editor.shapeSection.mixed')}
      options={(['none', 'outgoing', 'incoming'] as const).map((source) => [
        source,
        translate(`editor.shapeSection.transitionSource_${source}`),
      ])}
      onChange={(source) =>
        commitPatch(
          idsOf(shapes),
          () => ({
            transitionSource: source === 'none' ? undefined : (source as 'outgoing' | 'incoming'),
          }),
          'SET_SHAPE_PROPERTY',
        )
      }
    />
  )
}

/** Which rows the selected shapes call for. */
function shapeRowFlags(shapes: readonly ShapeItem[]): ShapeRowFlags {
  const isPath = ({ shapeType }: ShapeItem) => shapeType === 'path'
  // Has to agree with OwnFill, which also treats anything but false as filled.
  const hasFill = ({ fillEnabled }: ShapeItem) => fillEnabled !== false
  // One shape that is not a mask is enough to bring the paint rows back for the whole selection.
  const isMaskOnly = shapes.every(({ isMask }) => isMask === true)
  const only = onlyOf(shapes)
  // Applies to a selection of exactly one path; an open path among several shapes does not hide
  // the fill rows.
  const isSingleOpenPath = only !== undefined && isPath(only) && only.pathClosed === false
  // A path selected with a rectangle, neither a mask, shows the closed switch because there is
  // exactly one path, but no fill rule because not every shape is a path. The notice needs all
  // shapes to lack both fill and stroke.
  return {
    isSingleOpenPath,
    isMaskOnly,
    showPathClosure: !isMaskOnly && shapes.filter(isPath).length === 1,
    showFill: !isMaskOnly && !isSingleOpenPath,
    showStroke: !isMaskOnly,
    showFillRule: !isMaskOnly && shapes.every((shape) => isPath(shape) && hasFill(shape)),
    showNoAppearanceNotice: !isMaskOnly && !shapes.some((shape) => hasFill(shape) || hasStroke(shape)),
  }
}
