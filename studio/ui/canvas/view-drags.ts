/*
 * Pans, orbits and zooms the editor's own views of a 3D scene. Each move is worked out from the
 * scene as given at the press and the whole way since then, so steps don't add up. The result goes
 * straight to View3DStore, which leaves nothing to do on commit, and cancelling shows the view for
 * the press point again.
 */
import { degrees } from '@/animation/values/box-matrix'
import type { Point, Size } from '@/base/geometry'
import { customViewOf } from '@/render/frame/editor-view'
import { type CameraTool, View3DStore } from '@/render/frame/view-3d-store'
import { add3, length3, scale3, subtract3 } from '@/scene3d/math/vectors'
import { type AxisView, customViewCamera, moveViewCamera, type PerspectiveView } from '@/scene3d/math/views'
import { startFrameThrottledDrag } from './drag-sessions'
import type { GizmoScene } from './gizmo-scene'
import { cameraDragWay, clientToCanvasPoint, type OverlayView } from './overlay-mapping'
import { cameraAxes } from './view-rays'

/** A px of the drag scales the view by so much. */
const ZOOM_RATE = 0.005

/** Moves a view of the editor, which no undo step keeps. */
export function beginViewDrag(
  press: PointerEvent,
  tool: CameraTool,
  gizmoScene: GizmoScene,
  view: OverlayView,
): void {
  const { compositionKey, viewport } = gizmoScene
  const { setCustomView, setOrthoView } = View3DStore.getState()
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  const shownAs = viewport.view
  const show = (to: Point) => {
    if (shownAs === 'custom') {
      const start = customViewOf(viewport, view.projectSize)
      const way = cameraDragWay(tool, from, to, view)
      setCustomView(compositionKey, movedPerspective(start, tool, way, view.projectSize))
    } else if (shownAs !== 'camera') {
      // A flat view can't be orbited.
      moveOrtho(shownAs, cameraDragWay(tool === 'dolly' ? tool : 'pan', from, to, view))
    }
  }
  const moveOrtho = (axisView: AxisView, way: Point) => {
    const { camera } = gizmoScene
    // A flat view must come with an orthographic camera; its scale turns px into units of the
    // scene.
    const { scale } = camera.orthographic!
    const [right, down, forward] = cameraAxes(camera)
    // The eye stands far before what it looks at.
    const target = viewport.ortho[axisView]?.target ?? add3(camera.eye, scale3(forward, camera.zoom * 10))
    // The target goes against the drag, so the picture follows the pointer: 50 px across at scale
    // 2 move it 25 units the other way.
    const aside = add3(scale3(right, -way.x / scale), scale3(down, -way.y / scale))
    // Zooming keeps the target and changes only the scale, panning the reverse.
    const framing =
      tool === 'dolly'
        ? { target, scale: scale * Math.exp(-way.y * ZOOM_RATE) }
        : { target: add3(target, aside), scale }
    setOrthoView(compositionKey, axisView, framing)
  }
  startFrameThrottledDrag(press, view, { move: show, commit() {}, cancel: () => show(from) })
}

function movedPerspective(
  start: PerspectiveView,
  tool: CameraTool,
  way: Point,
  canvas: Size,
): PerspectiveView {
  // The exponent keeps the distance above zero and makes equal ways there and back cancel out. A
  // way of 100 gives a factor of about 1.65.
  if (tool === 'dolly') return { ...start, distance: start.distance * Math.exp(way.y * ZOOM_RATE) }
  const { eye, pointOfInterest: target } = moveViewCamera(tool, customViewCamera(start, canvas), way.x, way.y)
  // Distance and angles stay as they were, so only the new target is taken.
  if (tool === 'pan') return { ...start, target }
  // An orbit is stored as angles, read back from where the eye lies around the target. An offset
  // of (0, -5, -5) gives distance 7.07, yaw 0 and pitch 45.
  const [x, y, z] = subtract3(eye, target)
  const distance = length3([x, y, z])
  return { target, distance, yaw: degrees(Math.atan2(x, -z)), pitch: degrees(Math.asin(-y / distance)) }
}
