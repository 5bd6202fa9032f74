/*
 * Sends a pointer press on the picture of a 3D scene to the drag it stands for. An active camera
 * tool takes the press before anything is picked. Otherwise the item picked under the pointer
 * decides, and false hands the press back to the caller when there is none or it is a flat layer.
 * A move then goes through pressLayer, which gets the start of the drag as a callback.
 */
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { isIn3D } from '@/document/core/item-rules'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { type CameraTool, View3DStore } from '@/render/frame/view-3d-store'
import type { GizmoScene } from './gizmo-scene'
import { pressLayer } from './layer-press'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'
import { gizmoTargetOf, targetAxes } from './placed-target'
import { beginCameraDrag, beginGizmo3DDrag } from './scene-drags'
import { buildPickStack, pickInStack } from './scene-picking'
import { beginViewDrag } from './view-drags'

/** A press on the picture of a 3D scene. True when it was meant for the camera or a thing of the scene. */
export function pressScene(press: PointerEvent, gizmoScene: GizmoScene, view: OverlayView): boolean {
  const { cameraTool } = View3DStore.getState()
  if (cameraTool) {
    moveView(press, cameraTool, gizmoScene, view)
    return true
  }
  const point = clientToCanvasPoint(press.clientX, press.clientY, view)
  const under = document.elementsFromPoint(press.clientX, press.clientY)
  // Flat layers are found through the page: elementsFromPoint also lists elements that are
  // covered, and their boxes carry the id in data-item-id.
  const isOnFlat = (itemId: string) =>
    under.some((element) => element instanceof HTMLElement && element.dataset.itemId === itemId)
  const itemId = pickInStack(buildPickStack(gizmoScene), gizmoScene, point, overlayViewScale(view), isOnFlat)
  const item = itemId === null ? undefined : gizmoScene.scene.item(itemId)
  // Cameras, lights and models count as things of the scene even without threeD.
  if (!item || !(item.threeD || item.type === 'camera' || item.type === 'light' || item.type === 'model'))
    return false
  // On a locked track the press still reaches pressLayer, but without a way to start a move.
  pressLayer(
    item.id,
    press,
    isTrackLocked(item.trackId) ? undefined : () => moveAlongPicture(press, gizmoScene, view),
  )
  return true
}

function moveAlongPicture(
  press: PointerEvent,
  { scene, camera, frame }: GizmoScene,
  view: OverlayView,
): void {
  // Read when the move starts, so it covers all that is selected by then, not just the pressed
  // item.
  const { selectedItemIds } = SelectionStore.getState()
  const targets = selectedItemIds.flatMap((id) => {
    const item = scene.item(id)
    return item && isIn3D(item) && !isTrackLocked(item.trackId) ? [gizmoTargetOf(scene, item)] : []
  })
  // The first target that can move lends its position and axes to the drag of all the others.
  const [target] = targets
  if (!target) return
  const place = { camera, origin: target.position, axes: targetAxes(target) }
  beginGizmo3DDrag(press, targets, place, { kind: 'free' }, 'move', { view, frame })
}

function moveView(press: PointerEvent, tool: CameraTool, gizmoScene: GizmoScene, view: OverlayView): void {
  const { scene, viewport, frame } = gizmoScene
  // Only the camera view is seen through an item of the document; the other views belong to the
  // editor and change without one.
  if (viewport.view !== 'camera') {
    beginViewDrag(press, tool, gizmoScene, view)
    return
  }
  const camera = scene.activeCameraId === null ? undefined : scene.item(scene.activeCameraId)
  if (!camera) {
    notices.info(translate('scene3d.tool.needsCamera'))
  } else if (!isTrackLocked(camera.trackId)) {
    beginCameraDrag(press, tool, gizmoTargetOf(scene, camera), scene.camera, { view, frame })
  }
}
