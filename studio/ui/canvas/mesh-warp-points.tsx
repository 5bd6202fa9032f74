/*
 * Draws the grid of a mesh warp over the canvas and lets its points be dragged or nudged. Places
 * are kept as fractions of the frame and turned into px of the screen only for drawing. A drag
 * shows the changed parameters as a preview and stores the last ones at the end; a nudge stores
 * them at once. Both go through the same calculation, so limits and rounding agree.
 */
import type { Point } from '@/base/geometry'
import { hasFour, lastOf } from '@/base/known-entries'
import { translate } from '@/base/translate'
import type { EffectEntry, EffectValues } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { MESH_SIDE, MESH_VERTICES } from '@/effects/distort/mesh-warp'
import { CanvasKnob } from './canvas-knob'
import { storeEffectParams, withEffectParams } from './effect-param-edits'
import type { HandShapedEffectProps } from './hand-shaped-effect'
import { clientToCanvasPoint, overlayViewScale } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'

/** How far a point may lie from the frame, in fractions of it. */
const LIMITS = [-1, 2] as const

/** The points of a mesh warp and the curves between them. */
export function MeshWarpPoints({ item, entry, effects, frame, view, openView }: HandShapedEffectProps) {
  const { width, height } = view.projectSize
  const scale = overlayViewScale(view)
  const places = placesOf(entry)
  const shown = places.map(({ x, y }) => ({ x: x * width * scale, y: y * height * scale }))
  const sides = Array.from({ length: MESH_SIDE }, (_, at) => at)
  const lines = sides.flatMap((line) => [
    sides.map((at) => shown[line * MESH_SIDE + at]!),
    sides.map((at) => shown[at * MESH_SIDE + line]!),
  ])
  /** The point moved by so many px of the canvas. */
  const moved = (index: number, way: Point): EffectValues => {
    // Returns just the two parameters of this point; the others aren't touched. A way of 192 px on
    // a width of 1920 adds 0.1.
    const { name } = MESH_VERTICES[index]!
    const { x, y } = places[index]!
    return { [`${name}X`]: limited(x + way.x / width), [`${name}Y`]: limited(y + way.y / height) }
  }
  const drag = (press: PointerEvent, index: number) => {
    const stageView = openView()
    const from = clientToCanvasPoint(press.clientX, press.clientY, stageView)
    let values: EffectValues = {}
    startPropertyDrag(press, stageView, item.id, {
      move(point) {
        // Counts from the press, not from the knob's middle, so the point doesn't jump when it is
        // caught off centre.
        values = moved(index, { x: point.x - from.x, y: point.y - from.y })
        return { effects: withEffectParams(effects, entry.id, values) }
      },
      commit: () => storeEffectParams(item.id, entry, values, frame),
    })
  }
  return (
    <>
      <svg className="quobrix-canvas-lines" data-gizmo="mesh-warp" aria-hidden="true">
        <path data-faint="" d={lines.map(curveThrough).join('')} />
      </svg>
      {MESH_VERTICES.map(({ name, row, column }, index) => (
        <CanvasKnob
          key={name}
          kind="handle"
          name={name}
          at={shown[index]!}
          label={translate('preview.meshWarp.point', { row: row + 1, column: column + 1 })}
          onPress={(press) => drag(press, index)}
          onNudge={(way) => storeEffectParams(item.id, entry, moved(index, way), frame)}
        />
      ))}
    </>
  )
}

function placesOf({ effect }: EffectEntry): Point[] {
  // Fills in the parameters first, so each point is read by name from a completed set.
  const params = completeEffectParams(effect.gpuEffectType, effect.params)
  return MESH_VERTICES.map(({ name }) => ({ x: Number(params[`${name}X`]), y: Number(params[`${name}Y`]) }))
}

function limited(value: number): number {
  // Limits come first, then rounding to four decimals: 2.3 ends at 2, and 0.123456 at 0.1235.
  return Math.round(Math.min(LIMITS[1], Math.max(LIMITS[0], value)) * 1e4) / 1e4
}

/** The spline of the effect, which runs on straight beyond its ends. */
function curveThrough(points: readonly Point[]): string {
  // Mirrors the inner point at the end: an end at 10 with its neighbour at 30 gives -10.
  const beyond = (end: Point, inner: Point): Point => ({ x: 2 * end.x - inner.x, y: 2 * end.y - inner.y })
  // Needs at least two points. The two added ones give the first and last pieces a neighbour on
  // both sides.
  const all = [beyond(points[0]!, points[1]!), ...points, beyond(lastOf(points), points.at(-2)!)]
  const pieces = points.slice(1).flatMap((to, at) => {
    // Because of the point added in front, the four are the one before, the start, the end and the
    // one after. The third is the same as the target, so it is skipped below.
    const near = all.slice(at, at + 4)
    if (!hasFour(near)) return []
    const [before, from, , after] = near
    // Turns a Catmull-Rom piece into a Bézier one: a sixth of the distance between the neighbours
    // sets the handle. With -10 before, 10 as the start and 30 as the end, it lies at about 16.67.
    const leaving = `${from.x + (to.x - before.x) / 6} ${from.y + (to.y - before.y) / 6}`
    return `C${leaving} ${to.x - (after.x - from.x) / 6} ${to.y - (after.y - from.y) / 6} ${to.x} ${to.y}`
  })
  return `M${points[0]!.x} ${points[0]!.y}${pieces.join('')}`
}
