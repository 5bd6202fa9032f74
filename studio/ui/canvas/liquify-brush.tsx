/*
 * Paints a liquify stroke by hand and stores it in the parameters of the effect when the pointer
 * is released. A press reads the strokes already there and opens a new one; points are added to it
 * as the pointer moves, or by a timer for tools other than warp. With each new point all strokes
 * are written out as JSON into the preview override of the item. Both ways of ending stop the
 * timer and put back the override found at the press. The circle that shows the brush is separate
 * state and never reaches the document.
 */
import { useState } from 'react'
import type { Point, Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { updateEffect } from '@/document/core/item-commands'
import type { EffectEntry } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { LIQUIFY_LIMITS, parseLiquifyStrokes } from '@/effects/distort/liquify'
import type { LiquifyPainting, LiquifyStroke } from '@/effects/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { startFrameThrottledDrag } from './drag-sessions'
import { withEffectParams } from './effect-param-edits'
import type { HandShapedEffectProps } from './hand-shaped-effect'
import { clientToCanvasPoint, overlayViewScale } from './overlay-mapping'

/** A brush that turns or swells goes on while the pointer rests. */
const REST_INTERVAL_MS = 40

/** Paints the strokes of a liquify, with the tool that its settings name. */
export function LiquifyBrush({ item, entry, effects, view, openView }: HandShapedEffectProps) {
  const [brush, setBrush] = useState<Point | null>(null)
  const { brushSize } = brushOf(entry)
  const scale = overlayViewScale(view)

  const paint = (press: PointerEvent) => {
    const { painting, count } = paintingOf(entry, view.projectSize)
    // Checked before anything is set up, so a full painting gets a notice and no drag.
    if (painting.strokes.length >= LIQUIFY_LIMITS.strokes || count >= LIQUIFY_LIMITS.points) {
      notices.info(translate('preview.liquify.full'))
      return
    }
    const stageView = openView()
    const { setItemPreview, preview } = PreviewOverrideStore.getState()
    // Kept to be restored at the end, and spread into each preview so that other overridden values
    // of the item still show.
    const earlier = preview[item.id] ?? null
    const stroke = openStroke(entry, view.projectSize)
    // A function, because the stroke grows in place and has to be written out as it is at each
    // call.
    const strokes = () => JSON.stringify({ ...painting, strokes: [...painting.strokes, stroke] })
    const reach = (point: Point) => {
      // Counts the earlier points with the new ones. At the limit the drag goes on, but the stroke
      // stops growing.
      if (count + stroke.points.length >= LIQUIFY_LIMITS.points) return
      const place = onFrame(point, view.projectSize)
      const previous = stroke.points.at(-1)
      // A warp needs movement, so a repeated place is dropped. Other tools take it again, which is
      // how they build up at rest.
      if (stroke.tool === 'warp' && previous?.every((part, axis) => part === place[axis])) return
      stroke.points.push(place)
      const properties = {
        ...earlier?.properties,
        effects: withEffectParams(effects, entry.id, { strokes: strokes() }),
      }
      setItemPreview(item.id, { ...earlier, properties })
    }
    let last = clientToCanvasPoint(press.clientX, press.clientY, stageView)
    // The press itself is the first point, so a plain click already paints with a tool other than
    // warp.
    reach(last)
    // Repeats the latest place, about 25 times a second, whether or not the pointer moves.
    const resting = stroke.tool === 'warp' ? undefined : setInterval(() => reach(last), REST_INTERVAL_MS)
    const leave = () => {
      // Does nothing for a warp, which has no timer.
      clearInterval(resting)
      setItemPreview(item.id, earlier)
    }
    startFrameThrottledDrag(press, stageView, {
      move(point) {
        last = point
        setBrush(point)
        reach(point)
      },
      commit() {
        // A push that goes nowhere changes nothing.
        const own = item.effects?.find(({ id }) => id === entry.id)
        // A warp with a single point has no way to push along. An effect that the item doesn't
        // hold is passed over too.
        if (own && (stroke.tool !== 'warp' || stroke.points.length > 1)) {
          const params = { ...own.effect.params, strokes: strokes() }
          updateEffect(item.id, own.id, { effect: { ...own.effect, params } })
        }
        leave()
      },
      cancel: leave,
    })
  }

  return (
    <>
      <button
        type="button"
        className="quobrix-part-ground quobrix-brush-ground"
        data-gizmo="liquify"
        aria-label={translate('preview.liquify.brush')}
        onPointerDown={(event) => {
          event.stopPropagation()
          if (event.button === 0) paint(event.nativeEvent)
        }}
        onPointerMove={({ clientX, clientY, buttons }) => {
          // Only for hovering; with a button down the drag moves the circle.
          if (buttons === 0) setBrush(clientToCanvasPoint(clientX, clientY, openView()))
        }}
        onPointerLeave={() => setBrush(null)}
      />
      {brush && (
        <svg className="quobrix-canvas-lines" aria-hidden="true">
          <circle cx={brush.x * scale} cy={brush.y * scale} r={(brushSize / 2) * scale} />
        </svg>
      )}
    </>
  )
}

function brushOf({ effect }: EffectEntry) {
  const { tool, brushSize, brushPressure } = completeEffectParams(effect.gpuEffectType, effect.params)
  return {
    tool: tool as LiquifyStroke['tool'],
    /** px of the canvas, across. */
    brushSize: Number(brushSize),
    brushPressure: Number(brushPressure),
  }
}

function openStroke(entry: EffectEntry, { height }: Size): LiquifyStroke {
  const { tool, brushSize, brushPressure } = brushOf(entry)
  // Half the brush as a fraction of the frame's height: 108 px across on a height of 1080 gives
  // 0.05. Bounds keep it between 0.0001 and 2.
  const size = Math.min(2, Math.max(0.0001, rounded(brushSize / 2 / height)))
  return { tool, size, pressure: brushPressure, points: [] }
}

/** What is painted already; what can't be read shows nothing and gives way. */
function paintingOf(
  { effect }: EffectEntry,
  { width, height }: Size,
): { painting: LiquifyPainting; count: number } {
  const parsed = parseLiquifyStrokes(effect.params.strokes)
  const strokes = 'painting' in parsed ? parsed.painting.strokes : []
  // A painting with strokes keeps the aspect it was made with. Only an empty one takes that of the
  // frame, held between 0.1 and 10.
  const aspect =
    'painting' in parsed && strokes.length > 0
      ? parsed.painting.aspect
      : Math.min(10, Math.max(0.1, width / height))
  return { painting: { aspect, strokes }, count: strokes.reduce((sum, { points }) => sum + points.length, 0) }
}

function onFrame({ x, y }: Point, { width, height }: Size): [number, number] {
  // Places may lie up to one frame outside on each side: -2400 on a width of 1920 is -1.25 and
  // becomes -1.
  return mapTuple([x / width, y / height], (value) => rounded(Math.min(2, Math.max(-1, value))))
}

function rounded(value: number): number {
  // Five decimals keep the JSON short, and let nearly equal places count as the same for a warp.
  return Math.round(value * 1e5) / 1e5
}
