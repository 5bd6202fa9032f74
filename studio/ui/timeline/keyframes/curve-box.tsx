/*
 * Draws an easing curve with a button on each handle that can be dragged. The config is turned
 * into grips, each of which knows its place and how to build a new config from another place. A
 * drag turns pointer positions back into time and value, reports each new config live, and commits
 * the last one at the end. The box holds no config of its own, so the curve follows a drag only if
 * the caller passes the live config back in.
 */
import type { PointerEvent } from 'react'
import { clampUnit } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import type { EasingConfig } from '@/document/records'
import { easingPreviewPath } from './easing-config'

type Bezier = NonNullable<EasingConfig['bezier']>
type CurvePoint = NonNullable<EasingConfig['points']>[number]

const WIDTH = 248
const HEIGHT = 132
const SIDE_ROOM = 12
/** Handles may leave the range of the values. */
const END_ROOM = 32

const toX = (time: number) => SIDE_ROOM + time * (WIDTH - 2 * SIDE_ROOM)
/**
 * Screen y grows downwards, so value 0 lies at 100 px and value 1 at 32 px.
 */
const toY = (value: number) => HEIGHT - END_ROOM - value * (HEIGHT - 2 * END_ROOM)

interface CurveBoxProps {
  config: EasingConfig
  /** Only curves with handles can be drawn by hand. */
  onLiveChange(config: EasingConfig): void
  onCommit(config: EasingConfig): void
}

interface Grip {
  name: string
  at: Point
  stem: Point
  /**
   * Takes a place on the curve's own scale, not in pixels, and answers with a new config; the old
   * one is not changed.
   */
  moveTo(place: Point): EasingConfig
}

/** The curve of an easing, large enough to take its handles. */
export function CurveBox({ config, onLiveChange, onCommit }: CurveBoxProps) {
  const drawing = useElement<SVGSVGElement>()
  const grips = gripsOf(config)
  const startDrag = (press: PointerEvent<HTMLElement>, { moveTo }: Grip) => {
    if (press.button !== 0) return
    const { left, top } = drawing.current.getBoundingClientRect()
    // Until the pointer moves this is the config of the press, so an end without a move commits it
    // unchanged.
    let next = config
    startPointerDrag(press, {
      holder: press.currentTarget,
      move({ clientX, clientY }) {
        // The reverse of toX and toY: 124 px from the left and 66 px from the top give time 0.5
        // and value 0.5.
        const time = (clientX - left - SIDE_ROOM) / (WIDTH - 2 * SIDE_ROOM)
        const value = (HEIGHT - END_ROOM - (clientY - top)) / (HEIGHT - 2 * END_ROOM)
        // Time must stay between 0 and 1, while the value may overshoot both ends by 0.6.
        next = moveTo({ x: clampUnit(time), y: Math.min(1.6, Math.max(-0.6, value)) })
        onLiveChange(next)
      },
      end: () => onCommit(next),
      // Puts back the config of the press, which this closure still holds after live changes;
      // nothing is committed.
      cancel: () => onLiveChange(config),
    })
  }
  return (
    <div className="quobrix-curve-box">
      <svg ref={drawing} width={WIDTH} height={HEIGHT} aria-hidden="true">
        <path className="quobrix-curve-ends" d={`M0 ${toY(0)}H${WIDTH}M0 ${toY(1)}H${WIDTH}`} />
        {grips.map(({ name, at, stem }) => (
          <path
            key={name}
            className="quobrix-curve-stem"
            d={`M${toX(stem.x)} ${toY(stem.y)}L${toX(at.x)} ${toY(at.y)}`}
          />
        ))}
        <path className="quobrix-curve-line" d={easingPreviewPath(config, toX, toY)} />
      </svg>
      {grips.map((grip) => (
        <button
          key={grip.name}
          type="button"
          tabIndex={-1}
          className="quobrix-curve-grip"
          aria-label={grip.name}
          style={{ translate: `${toX(grip.at.x)}px ${toY(grip.at.y)}px` }}
          onPointerDown={(event) => startDrag(event, grip)}
        />
      ))}
    </div>
  )
}

function gripsOf(config: EasingConfig): Grip[] {
  const { type, bezier, points } = config
  if (type === 'cubic-bezier' && bezier) return bezierGrips(config, bezier)
  return type === 'custom' && points
    ? points.flatMap((point, at) => pointGrips(config, points, point, at))
    : []
}

function bezierGrips(config: EasingConfig, bezier: Bezier): Grip[] {
  return [
    {
      name: 'out',
      at: { x: bezier.x1, y: bezier.y1 },
      stem: { x: 0, y: 0 },
      moveTo: ({ x, y }) => ({ ...config, bezier: { ...bezier, x1: x, y1: y } }),
    },
    {
      name: 'in',
      at: { x: bezier.x2, y: bezier.y2 },
      stem: { x: 1, y: 1 },
      moveTo: ({ x, y }) => ({ ...config, bezier: { ...bezier, x2: x, y2: y } }),
    },
  ]
}

function pointGrips(
  config: EasingConfig,
  points: readonly CurvePoint[],
  point: CurvePoint,
  index: number,
): Grip[] {
  return (['in', 'out'] as const).flatMap((side): Grip[] => {
    // A point may lack a handle on either side, as the first and last points of a new custom curve
    // do.
    const handle = point[side]
    if (!handle) return []
    return [
      {
        name: `${side} ${index + 1}`,
        at: { x: point.x + handle.x, y: point.y + handle.y },
        stem: point,
        // Handles are stored as offsets from their point: for a point at 0.5, 0.5 a grip moved to
        // 0.7, 0.5 stores 0.2, 0. The point is found by identity, so it must come from this same
        // array.
        moveTo: ({ x, y }) => ({
          ...config,
          points: points.map((other) =>
            other === point ? { ...point, [side]: { x: x - point.x, y: y - point.y } } : other,
          ),
        }),
      },
    ]
  })
}
