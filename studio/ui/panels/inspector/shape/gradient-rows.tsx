/*
 * Joins the gradient bar to the rows of its chosen stop, in two forms. One reads and patches whole
 * lists of stops through the caller's functions; the other names each stop by a property such as
 * `gradientStop:0:position`, so that it can be keyed. Both draw the bar from the first item and
 * take preview, commit and cancel from `stopEdits`. That runs the editor's change on each item's
 * own list, so layers with different gradients stay different.
 */
import { firstOf } from '@/base/known-entries'
import type { StepName } from '@/document/core/history-labels'
import type { ItemPatch } from '@/document/core/item-patch'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { GradientStop, ShapeItem, TimelineItem } from '@/document/records'
import { gradientStopsOf } from '@/executor/edits/finishing/shape-style-patch'
import { useTranslate } from '@/ui/kit/use-translate'
import { idsOf } from '../clip-ids'
import type { FieldFormat } from '../field-format'
import { liveValueOf, useLiveProperties } from '../live-values'
import { PlainColorRow } from '../plain-color-row'
import { PlainNumberRow } from '../plain-number-row'
import { cancelPreview, commitPatch, commitProperties, previewPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { GradientEditor } from './gradient-editor'
import { changeGradientStop, type GradientChange } from './gradient-stops'
import { refusesNewOrder } from './shape-lists'

const POSITION: FieldFormat = { scale: 1, step: 1, unit: '%', min: 0, max: 100 }
/**
 * Opacity is stored from 0 to 1 and shown in percent, hence the scale of 100: 0.5 reads as 50.
 * Positions are stored in percent already.
 */
const OPACITY: FieldFormat = { scale: 100, step: 1, unit: '%', min: 0, max: 100 }

interface GradientRowsProps<Item extends TimelineItem> {
  items: readonly Item[]
  stopsOf(item: Item): readonly GradientStop[]
  command: StepName
  patchOf(item: Item, stops: GradientStop[]): ItemPatch
}

/** A gradient whose stops have no keys. */
export function GradientRows<Item extends TimelineItem>(props: GradientRowsProps<Item>) {
  const { items, stopsOf, command, patchOf } = props
  const labels = useStopLabels()
  const stops = stopsOf(firstOf(items))
  // The change is not clamped, so a position typed beyond a neighbour sorts the list anew. An item
  // with fewer stops than `index` keeps its list as it is.
  const change = (item: Item, index: number, patch: Partial<GradientStop>) =>
    patchOf(item, changeGradientStop(stopsOf(item), index, patch).stops)
  const stopRows = (index: number) => (
    <>
      <PlainColorRow
        items={items}
        label={labels.color}
        color={stops[index]!.color}
        command={command}
        patchOf={(item, color) => change(item, index, { color })}
      />
      <PlainNumberRow
        items={items}
        label={labels.position}
        unit="%"
        min={0}
        max={100}
        command={command}
        read={(item) => stopsOf(item)[index]?.position}
        patchOf={(item, position) => change(item, index, { position })}
      />
      <PlainNumberRow
        items={items}
        label={labels.opacity}
        unit="%"
        min={0}
        max={100}
        command={command}
        read={(item) => Math.round((stopsOf(item)[index]?.opacity ?? 1) * 100)}
        patchOf={(item, percent) => change(item, index, { opacity: percent / 100 })}
      />
    </>
  )
  // Neither `keyPosition` nor `refusesNewOrder` is passed, so the editor commits every new order
  // directly.
  return <GradientEditor stops={stops} {...stopEdits(props)} stopRows={stopRows} />
}

/** The gradient of the shapes' own fill: each stop can be keyed. */
export function OwnGradientRows({ shapes }: { shapes: readonly ShapeItem[] }) {
  const labels = useStopLabels()
  const itemIds = idsOf(shapes)
  const first = firstOf(shapes)
  // These are the keys that `liveStopsOf` reads for the first shape, whose gradient the bar draws.
  useLiveProperties(first.id, stopKeysOf(first).flat())
  // One keyed shape is enough for the position to be set as a property on all selected shapes. The
  // answer true makes the editor stop there, so the whole list is not written as well. A lane
  // without keyframes does not count as keyed.
  const keyPosition = (index: number, position: number) => {
    const property = `gradientStop:${index}:position`
    const { keyframesByItemId } = KeyframesStore.getState()
    const isKeyed = itemIds.some((id) =>
      keyframesByItemId
        .get(id)
        ?.properties.some((lane) => lane.property === property && lane.keyframes.length > 0),
    )
    if (isKeyed) commitProperties(itemIds, () => ({ [property]: position }))
    return isKeyed
  }
  // Edits start from the stops as shown at the playhead, and the resulting list is stored whole in
  // `gradientStops`.
  const edits = stopEdits({
    items: shapes,
    stopsOf: liveStopsOf,
    command: 'SET_SHAPE_PROPERTY',
    patchOf: (_, gradientStops) => ({ gradientStops }),
  })
  const stopRows = (index: number) => {
    const field = (name: string) => ({ itemIds, property: `gradientStop:${index}:${name}` })
    return (
      <>
        <ColorRow {...field('color')} label={labels.color} />
        <NumberRow {...field('position')} label={labels.position} format={POSITION} />
        <NumberRow {...field('opacity')} label={labels.opacity} format={OPACITY} />
      </>
    )
  }
  // A moved stop that keeps its index in every shape is let through without asking about keys.
  // Moving stop 0 past a neighbour gives index 1, so the keys are then asked. Adding and removing
  // pass no index, which equals no number, so for them the keys alone decide.
  return (
    <GradientEditor
      stops={liveStopsOf(first)}
      {...edits}
      keyPosition={keyPosition}
      refusesNewOrder={(change, index) =>
        shapes.some((shape) => change(liveStopsOf(shape)).index !== index) &&
        refusesNewOrder(shapes, 'gradientStop')
      }
      stopRows={stopRows}
    />
  )
}

/** Each layer's own gradient is changed. */
function stopEdits<Item extends TimelineItem>(props: GradientRowsProps<Item>) {
  const { items, stopsOf, command, patchOf } = props
  const itemIds = idsOf(items)
  // The change is a function of a list, so preview and commit each run it on the item they are
  // handed.
  const changed = (item: Item, change: GradientChange) => patchOf(item, change(stopsOf(item)).stops)
  return {
    onPreview: (change: GradientChange) => previewPatch(items, (item) => changed(item, change)),
    onCommit: (change: GradientChange) =>
      commitPatch(itemIds, (item) => changed(item as Item, change), command),
    onCancel: () => cancelPreview(itemIds),
  }
}

/** As they are at the playhead. */
function liveStopsOf(shape: ShapeItem): GradientStop[] {
  const keys = stopKeysOf(shape)
  return gradientStopsOf(shape).map((stop, at) => {
    // Names and keys are paired by order: position first, then opacity, as `stopKeysOf` lists
    // them. A key without a live value falls back to the stored one. A stop stored at 50 with a
    // live position of 62 gives 62, with its stored colour; full opacity is left out.
    const [position = stop.position, opacity = stop.opacity ?? 1] = keys[at]!.map(
      (key) => liveValueOf(shape.id, key) as number | undefined,
    )
    return { position, color: stop.color, ...(opacity < 1 && { opacity }) }
  })
}

function stopKeysOf(shape: ShapeItem): string[][] {
  return gradientStopsOf(shape).map((_, at) =>
    ['position', 'opacity'].map((field) => `gradientStop:${at}:${field}`),
  )
}

function useStopLabels() {
  const translate = useTranslate()
  return {
    color: translate('editor.layerStyles.color'),
    position: translate('editor.layerStyles.position'),
    opacity: translate('editor.layerStyles.opacity'),
  }
}
