import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { memo, type PointerEvent, useLayoutEffect } from 'react'
import { onCanvasesLost } from '@/base/canvas-loss'
import { firstOf } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeEditorStore, KeyPreviewStore } from './editor-store'
import { KeyframeViewStore } from './editor-view'
import { startEaseHandleDrag, startGraphKeyDrag } from './graph-drag'
import './graph-editor.css'
import { graphPointsOf, paintGraph } from './graph-painting'
import { fitGraphValueRange, propertyValueRange, temporalEaseHandlePosition } from './graph-rules'
import { GraphValueStore } from './graph-view'
import { clusterByFrames, clusterTitle, type ShownFrames, useShownKeyFrames } from './key-clusters'
import { standFor, startKeyMarquee } from './key-marquee'
import { axisProxyOf, type KeyRow } from './key-rows'
import type { KeySheet } from './key-sheet'
import { keyframePropertyLabel } from './property-labels'
import { onThemeChange } from './theme-changes'
import { keyValueText, valueText } from './value-text'

/** The values of the active row as a curve over time, with those of its other axis. */
export const GraphEditor = memo(function GraphEditor({ sheet }: { sheet: KeySheet }) {
  const translate = useTranslate()
  const graph = useElement<HTMLDivElement>()
  const canvas = useElement<HTMLCanvasElement>()
  const marquee = useElement<HTMLDivElement>()
  const activeProperty = useStore(KeyframeEditorStore, (state) => state.activeProperty)
  const rows = graphRowsOf(sheet, activeProperty)
  const leading = rows[0]?.property
  const shown = useShownKeyFrames(Math.max(0, ...rows.map(({ keys }) => keys.length)))

  useLayoutEffect(() => {
    const sizes = new ResizeObserver(([entry]) => {
      if (entry) GraphValueStore.setState({ height: entry.contentRect.height })
    })
    sizes.observe(graph.current)
    GraphValueStore.setState({ height: graph.current.clientHeight })
    return () => sizes.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is another range; edits leave it alone
  useLayoutEffect(() => fitValues(rows), [sheet.item.id, leading])
  // Nobody has moved the view: a key that was set beyond it brings it along.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows are those of the sheet
  useLayoutEffect(() => {
    const { min, max, fitted } = GraphValueStore.getState()
    const isOutside = endValuesOf(rows).some((value) => value < min || value > max)
    if (isOutside && min === fitted.min && max === fitted.max) fitValues(rows)
  }, [sheet])
  useLayoutEffect(() => {
    const paint = () => {
      paintGraph(canvas.current, sheet, rows)
      placeGraphElements(graph.current, sheet, rows)
    }
    paint()
    const releases = [
      KeyframeViewStore.subscribe(paint),
      GraphValueStore.subscribe(paint),
      KeyPreviewStore.subscribe(paint),
      onThemeChange(paint),
      onCanvasesLost(paint),
    ]
    return () => {
      for (const release of releases) release()
    }
  })

  const pressEmptyPlace = (event: PointerEvent<HTMLElement>) => startKeyMarquee(event, marquee.current)
  return (
    <div className="quobrix-graph" data-keyframe-lanes="" ref={graph} onPointerDown={pressEmptyPlace}>
      <canvas ref={canvas} />
      {rows.every((row) => row.keys.length === 0) && (
        <p className="quobrix-keyframe-hint">{translate('timeline.keyframeEditor.emptyGraph')}</p>
      )}
      {rows.map((row) => (
        <GraphRowKeys key={row.property} sheet={sheet} row={row} shown={shown} />
      ))}
      <div className="quobrix-marquee" ref={marquee} />
    </div>
  )
})

interface GraphRowKeysProps {
  sheet: KeySheet
  row: KeyRow
  shown: ShownFrames | null
}

function GraphRowKeys({ sheet, row, shown }: GraphRowKeysProps) {
  const selectedIds = useStore(KeyframeEditorStore, (state) => state.selectedIds)
  const isLocked = useStore(KeyframeEditorStore, (state) => state.lockedProperties.has(row.property))
  const { property, keys } = row
  const clusters = clusterByFrames(keys, shown)
  let next = clusters[0] ? keys.indexOf(firstOf(clusters[0])) : 0
  return clusters.map((cluster) => {
    const keyframe = firstOf(cluster)
    const at = next
    next += cluster.length
    const { id, frame, temporalEase, roving } = keyframe
    const ids = cluster.map((key) => key.id)
    const isCluster = ids.length > 1
    const isSelected = ids.every((key) => selectedIds.has(key))
    const sides = (['in', 'out'] as const).filter(
      (side) =>
        !isCluster && !axisProxyOf(property) && temporalEase?.[side] && keys[side === 'in' ? at - 1 : at + 1],
    )
    const drag = (side: 'in' | 'out') => (event: PointerEvent<HTMLElement>) => {
      const pointAt = graphPointsOf(sheet, row)
      startEaseHandleDrag(event, sheet, side, pointAt(at)!, pointAt(side === 'in' ? at - 1 : at + 1)!)
    }
    return [
      ...sides.map((side) => (
        <button
          key={`${id} ${side}`}
          type="button"
          tabIndex={-1}
          className="quobrix-ease-handle"
          aria-label={`${keyframePropertyLabel(property)}, ${side}`}
          data-ease-handle={side}
          data-key-property={property}
          data-key-place={at}
          disabled={isLocked}
          onPointerDown={drag(side)}
        />
      )),
      <button
        key={id}
        type="button"
        tabIndex={-1}
        className="quobrix-key"
        data-testid={`graph-keyframe-${property}-${id}`}
        data-motion-keyframe-id={id}
        data-key-property={property}
        data-key-place={at}
        ref={standFor(ids)}
        data-shape={isCluster ? 'group' : roving ? 'roving' : 'key'}
        data-selected={isSelected || undefined}
        aria-label={
          isCluster
            ? clusterTitle(keyframePropertyLabel(property), cluster)
            : `${keyframePropertyLabel(property)}, ${Math.round(frame)}, ${keyValueText(property, keyframe)}`
        }
        aria-pressed={isSelected}
        disabled={isLocked}
        onPointerDown={(event) => startGraphKeyDrag(event, sheet, ids)}
      >
        <output data-testid={`graph-keyframe-tooltip-${id}`} />
      </button>,
    ]
  })
}

/** The row that was pressed last, else the first with keys of numbers. */
function graphRowsOf({ rows }: KeySheet, activeProperty: string | null): KeyRow[] {
  const leading =
    rows.find(({ property, kind }) => property === activeProperty && kind === 'number') ??
    rows.find(({ keys, kind }) => keys.length > 0 && kind === 'number')
  const partner = leading && rows.find(({ property }) => property === axisProxyOf(leading.property)?.partner)
  return [leading, partner].filter((row) => row !== undefined)
}

function fitValues(rows: readonly KeyRow[]): void {
  const [leading] = rows
  if (!leading) return
  const values = endValuesOf(rows)
  const range = propertyValueRange(propertyDefinition(leading.property), values, { min: 0, max: 1 })
  const everything = { min: Number.NEGATIVE_INFINITY, max: Number.POSITIVE_INFINITY }
  GraphValueStore.getState().fitValues(
    values.length > 0 ? fitGraphValueRange(range, values, everything) : range,
  )
}

/** The lowest and the highest, if there are any. */
function endValuesOf(rows: readonly KeyRow[]): number[] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { keys } of rows) {
    for (const { value } of keys) {
      low = Math.min(low, Number(value))
      high = Math.max(high, Number(value))
    }
  }
  return low <= high ? [low, high] : []
}

/** Keys and handles stand over the canvas. */
function placeGraphElements(graph: HTMLElement, sheet: KeySheet, rows: readonly KeyRow[]): void {
  const { fps } = useTimelineStore.getState()
  const pointsOf = new Map(rows.map((row) => [row.property, graphPointsOf(sheet, row)]))
  for (const element of graph.querySelectorAll<HTMLElement>('[data-key-place]')) {
    const { keyProperty = '', keyPlace, easeHandle } = element.dataset
    const pointAt = pointsOf.get(keyProperty)
    const at = Number(keyPlace)
    const point = pointAt?.(at)
    if (!point) continue
    const { frame, value, temporalEase } = point.keyframe
    if (!easeHandle) {
      element.style.translate = `${point.x}px ${point.y}px`
      const label = element.querySelector('output')
      if (label) label.textContent = `${Math.round(frame)} · ${valueText(keyProperty, Number(value))}`
      continue
    }
    const side = easeHandle as 'in' | 'out'
    const other = pointAt?.(side === 'in' ? at - 1 : at + 1)
    const handle = temporalEase?.[side]
    if (!other || !handle) continue
    const end = temporalEaseHandlePosition(point, other, side, handle, fps)
    element.style.translate = `${end.x}px ${end.y}px`
    element.style.setProperty('--stem', `${Math.hypot(end.x - point.x, end.y - point.y)}px`)
    element.style.setProperty('--turn', `${Math.atan2(point.y - end.y, point.x - end.x)}rad`)
  }
}
