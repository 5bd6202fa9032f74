import type { ItemPatch } from '@/document/core/item-patch'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { GradientStop, ShapeItem, TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import type { FieldFormat } from '../field-format'
import { useLiveProperties } from '../live-values'
import { PlainColorRow } from '../plain-color-row'
import { PlainNumberRow } from '../plain-number-row'
import { cancelPreview, commitPatch, commitProperties, previewPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { GradientEditor } from './gradient-editor'
import { changeGradientStop } from './gradient-stops'
import { refusesNewOrder } from './shape-lists'

const POSITION: FieldFormat = { scale: 1, step: 1, unit: '%', min: 0, max: 100 }
const OPACITY: FieldFormat = { scale: 100, step: 1, unit: '%', min: 0, max: 100 }

interface GradientRowsProps<Item extends TimelineItem> {
  items: readonly Item[]
  stops: readonly GradientStop[]
  command: string
  patchOf(item: Item, stops: GradientStop[]): ItemPatch
}

/** A gradient whose stops have no keys. */
export function GradientRows<Item extends TimelineItem>(props: GradientRowsProps<Item>) {
  const { items, stops, command, patchOf } = props
  const labels = useStopLabels()
  const change = (item: Item, index: number, patch: Partial<GradientStop>) =>
    patchOf(item, changeGradientStop(stops, index, patch).stops)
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
        read={() => stops[index]!.position}
        patchOf={(item, position) => change(item, index, { position })}
      />
      <PlainNumberRow
        items={items}
        label={labels.opacity}
        unit="%"
        min={0}
        max={100}
        command={command}
        read={() => Math.round((stops[index]!.opacity ?? 1) * 100)}
        patchOf={(item, percent) => change(item, index, { opacity: percent / 100 })}
      />
    </>
  )
  return <GradientEditor stops={stops} {...stopEdits(props)} stopRows={stopRows} />
}

/** The gradient of the shapes' own fill: each stop can be keyed. */
export function OwnGradientRows({
  shapes,
  stops,
}: {
  shapes: readonly ShapeItem[]
  stops: readonly GradientStop[]
}) {
  const labels = useStopLabels()
  const itemIds = shapes.map(({ id }) => id)
  const keys = stops.flatMap((_, at) => [`gradientStop:${at}:position`, `gradientStop:${at}:opacity`])
  const values = useLiveProperties(itemIds[0]!, keys) as readonly (number | undefined)[]
  const shown = stops.map(({ color, ...stop }, at): GradientStop => {
    const opacity = values[2 * at + 1] ?? stop.opacity ?? 1
    return { position: values[2 * at] ?? stop.position, color, ...(opacity < 1 && { opacity }) }
  })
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
  const edits = stopEdits({
    items: shapes,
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
  return (
    <GradientEditor
      stops={shown}
      {...edits}
      keyPosition={keyPosition}
      refusesNewOrder={() => refusesNewOrder(shapes, 'gradientStop')}
      stopRows={stopRows}
    />
  )
}

function stopEdits<Item extends TimelineItem>({
  items,
  command,
  patchOf,
}: Omit<GradientRowsProps<Item>, 'stops'>) {
  const itemIds = items.map(({ id }) => id)
  return {
    onPreview: (next: GradientStop[]) => previewPatch(items, (item) => patchOf(item, next)),
    onCommit: (next: GradientStop[]) => commitPatch(itemIds, (item) => patchOf(item as Item, next), command),
    onCancel: () => cancelPreview(itemIds),
  }
}

function useStopLabels() {
  const translate = useTranslate()
  return {
    color: translate('editor.layerStyles.color'),
    position: translate('editor.layerStyles.position'),
    opacity: translate('editor.layerStyles.opacity'),
  }
}
