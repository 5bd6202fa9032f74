/*
 * Times the arithmetic behind the handles of a 3D layer, without drawing anything. Each step sets
 * up a camera and a turned layer, builds the handles, looks for one under the pointer and works
 * out a drag and a turn. The results are summed into a checksum that is returned with the time.
 */
import { DEFAULT_LAYER_3D } from '@/animation/values/evaluate-item'
import { IDENTITY4, type Vector3 } from '@/base/matrix4'
import { cameraFor, lookAt } from '@/scene3d/math/layer-model'
import { projectPoint } from '@/scene3d/math/projection'
import {
  axisDragDistance,
  gizmoHandles,
  hitGizmoHandle,
  sweptAngle,
  turnAboutAxis,
} from '@/ui/canvas/gizmo-3d'
import { targetAxes, turnToAngles } from '@/ui/canvas/placed-target'

const FRAME = { width: 1920, height: 1080 }
const EYE: Vector3 = [300, 100, -1800]
const ORIGIN: Vector3 = [960, 540, 0]
const GIZMO_SIZE = 92
const HIT_TOLERANCE = 7

/** How long the handles of a 3D layer take to be placed, found and dragged. */
export function benchmarkGizmoMath({ steps = 1000 }: { steps?: number }): {
  msPerStep: number
  checksum: number
} {
  const start = performance.now()
  let checksum = 0
  for (let step = 0; step < steps; step++) checksum += gizmoMathStep(step)
  // With no steps the time is divided by 1, not 0.
  return { msPerStep: (performance.now() - start) / Math.max(1, steps), checksum }
}

/** A number that depends on all that was worked out, so that none of it can be skipped. */
export function gizmoMathStep(step: number): number {
  // Depends on nothing but the step. The rotation repeats every 40 steps and the pointer every 90,
  // so step 360 gives what step 0 gave.
  const camera = cameraFor(EYE, lookAt(EYE, ORIGIN), 2300, FRAME)
  const layer3d = { ...DEFAULT_LAYER_3D, rotationX: step % 40, rotationY: 20 }
  const target = { layer3d, rotation: 5, base: IDENTITY4 }
  const axes = targetAxes(target)
  const place = { camera, origin: ORIGIN, axes }
  const shapes = (['move', 'rotate'] as const).flatMap((mode) =>
    gizmoHandles({ ...place, size: GIZMO_SIZE }, mode),
  )
  const [x, y] = projectPoint(camera, ORIGIN)!
  // Slides from 0 to 89 px right of the projected origin, 3 px below it.
  const pointer = { x: x + (step % 90), y: y + 3 }
  const handle = hitGizmoHandle(shapes, pointer, HIT_TOLERANCE)
  const distance = axisDragDistance(place, axes[0], { x, y }, pointer)
  const angle = sweptAngle(place, axes[2], { x: x + 80, y }, pointer)
  const { orientationX = 0 } = turnToAngles(target, turnAboutAxis(axes[1], angle), 'orientation')
  return (handle ? 1 : 0) + distance + orientationX
}
