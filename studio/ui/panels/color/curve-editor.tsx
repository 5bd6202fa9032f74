/*
 * Edits a curve given as points from 0 to 1 in the order of x. A press takes hold of a near point
 * or adds one on the trace, and the drag moves it; arrow keys move the point whose button has the
 * focus. Both report through show, which keeps the unfinished points in a ref for the handlers and
 * in state for drawing, and both end in finish with one commit or one cancel. Removing a point
 * commits at once.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { clampUnit } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { toThousandths } from '@/base/rounding'
import { useElement } from '@/base/use-element'
import { cleanColorCurvePoints, evaluateColorCurve } from '@/document/values/color-curves'
import { useTranslate } from '@/ui/kit/use-translate'
import './curve-editor.css'

interface CurveEditorProps {
  label: string
  /** Of the trace. */
  color: string
  points: readonly Point[]
  /** While a point is moved; a commit or a cancel follows. */
  onLiveChange(points: Point[]): void
  onCommit(points: Point[]): void
  onCancel(): void
}

const TRACE_STEPS = 64
const KEY_STEP = 0.01
/** In x; nearer ones would be one point. */
const SMALLEST_GAP = 0.01
const NEAR_POINT_PX = 10

/** Input from left to right, output from bottom to top. A press on the curve adds a point, a double click takes it away. */
export function CurveEditor({ label, color, points, ...handlers }: CurveEditorProps) {
  const { onLiveChange, onCommit, onCancel } = handlers
  const translate = useTranslate()
  const plot = useElement<HTMLDivElement>()
  const [moved, setMoved] = useState<Point[] | null>(null)
  const latest = useRef<Point[] | null>(null)
  const shown = moved ?? cleanColorCurvePoints(points)

  const show = (next: Point[]) => {
    latest.current = next
    setMoved(next)
    onLiveChange(next)
  }
  const finish = (isKept: boolean) => {
    const last = latest.current
    latest.current = null
    setMoved(null)
    if (last && isKept) onCommit(last)
    else if (last) onCancel()
  }
  const remove = (at: number) => {
    // The first and the last point hold the ends of the curve and cannot be removed.
    if (at > 0 && at < shown.length - 1) onCommit(shown.toSpliced(at, 1))
  }

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    // Measured once; the whole drag is placed by this rectangle, even when the pointer leaves the
    // plot.
    const { left, top, width, height } = plot.current.getBoundingClientRect()
    const placeOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => ({
      x: (clientX - left) / width,
      y: 1 - (clientY - top) / height,
    })
    const pressed = placeOf(event)
    // Distance is taken in pixels, as the plot need not be square: 0.05 in x on a plot 200 px wide
    // is 10 px, just near enough.
    const near = shown.findIndex(
      ({ x, y }) => Math.hypot((x - pressed.x) * width, (y - pressed.y) * height) <= NEAR_POINT_PX,
    )
    let at = near
    let start = shown
    if (near < 0) {
      // Away from the points, a press more than 20 px above or below the trace does nothing.
      if (Math.abs(evaluateColorCurve(shown, pressed.x) - pressed.y) * height > 2 * NEAR_POINT_PX) return
      at = shown.findIndex(({ x }) => x > pressed.x)
      // -1 means right of the last point, 0 left of the first; no point is added outside the ends.
      if (at <= 0) return
      // Put in before the first point with a larger x, which keeps the list in order.
      start = shown.toSpliced(at, 0, pressed)
      show(start)
    }
    startPointerDrag(event, {
      holder: event.currentTarget,
      // Each move starts from the points as they were at the press, so the result depends on where
      // the pointer is and not on its way there.
      move: (now) => show(movePoint(start, at, placeOf(now))),
      end: () => finish(true),
      cancel: () => finish(false),
    })
  }
  const pressKey = (event: KeyboardEvent, at: number) => {
    const step = KEY_STEP * (event.shiftKey ? 10 : 1)
    const { x, y } = shown[at]!
    const next: Partial<Record<string, Point>> = {
      ArrowLeft: { x: x - step, y },
      ArrowRight: { x: x + step, y },
      ArrowUp: { x, y: y + step },
      ArrowDown: { x, y: y - step },
    }
    const place = next[event.key]
    if (place) show(movePoint(shown, at, place))
    else if (event.key === 'Delete' || event.key === 'Backspace') remove(at)
    else if (event.key === 'Escape' && latest.current) finish(false)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <section className="quobrix-curve" aria-label={label}>
      <div ref={plot} onPointerDown={press}>
        <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
          <path className="quobrix-curve-grid" d="M25 0V100M50 0V100M75 0V100M0 25H100M0 50H100M0 75H100" />
          <path className="quobrix-curve-grid" d="M0 100 100 0" />
          <path className="quobrix-curve-trace" d={traceOf(shown)} style={{ stroke: color }} />
        </svg>
        {shown.map(({ x, y }, at) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place in the curve.
            key={at}
            type="button"
            aria-label={translate('editor.colorPanel.curvePoint', {
              input: Math.round(100 * x),
              output: Math.round(100 * y),
            })}
            style={{ left: `${100 * x}%`, top: `${100 * (1 - y)}%` }}
            onDoubleClick={() => remove(at)}
            onKeyDown={(event) => pressKey(event, at)}
            onKeyUp={(event) => event.key.startsWith('Arrow') && finish(true)}
          />
        ))}
      </div>
    </section>
  )
}

/** The ends stay at the edges, the others between their neighbours. */
function movePoint(points: readonly Point[], at: number, { x, y }: Point): Point[] {
  const before = points[at - 1]
  const after = points[at + 1]
  // An end lacks a neighbour on one side and keeps its x. Between neighbours at 0.2 and 0.5 a
  // point is held from 0.21 to 0.49, so points never swap and their indexes stay valid.
  const place =
    before && after ? Math.min(after.x - SMALLEST_GAP, Math.max(before.x + SMALLEST_GAP, x)) : points[at]!.x
  return points.with(at, { x: toThousandths(place), y: toThousandths(clampUnit(y)) })
}

function traceOf(points: readonly Point[]): string {
  // 64 steps make 65 places, both edges included.
  const places = Array.from({ length: TRACE_STEPS + 1 }, (_, step) => {
    const x = step / TRACE_STEPS
    // The y of an SVG grows downward, so the output is turned over: input 0.25 with output 0.75
    // lands at 25, 25 in the box of 100.
    return `${(100 * x).toFixed(2)} ${(100 * (1 - evaluateColorCurve(points, x))).toFixed(2)}`
  })
  return `M${places.join('L')}`
}
