/*
 * Adds, changes and frames cameras and gives them an orbit null. Checks resolve the named layers
 * and throw a refusal at the field at fault; apply resolves them again, calls the camera command
 * and notes the outcome in the scene record. Adding and changing a camera both end in tieCamera,
 * which needs the camera to be in the store already. There the parent is bound first and the focus
 * measured second.
 */
import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import { lookUp } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import type { Canvas, TimelineItem } from '@/document/records'
import { setTransformParentForItems } from '@/editing/structure/parents'
import {
  addCamera,
  addOrbitNull,
  focusDepthOfLayer,
  frameCamera,
  setCamera,
} from '@/scene3d/commands/cameras'
import { is3DByType } from '@/scene3d/placement/layer-lookups'
import { drawsNothing } from '../layers/layer-kinds'
import { countLayers } from '../layers/layer-operations'
import type { FamiliesOf } from '../operation-family'
import {
  noteKeyed,
  refuseScene,
  type SceneEditRecord,
  sceneLayer,
  seenLayer,
  unlessRefused,
} from './scene-3d-refusals'

type Operation<Type extends Scene3DOperation['type']> = Extract<Scene3DOperation, { type: Type }>
/**
 * The two fields that relate a camera to other layers. They are kept apart from the options of the
 * camera commands and handled by checkTies and tieCamera.
 */
type Ties = Pick<Operation<'add_camera'>, 'parentItemId' | 'focusOn'>

export const CAMERA_OPERATIONS: FamiliesOf<Scene3DOperation> = {
  add_camera: {
    // No camera exists yet, so none is passed and the test for a camera following itself cannot
    // apply.
    check: (operation) => checkTies(operation),
    describe: ({ name }) => `Add camera${name ? ` ${name}` : ''}`,
    apply(operation, canvas, { scene: record }) {
      const { type: _, name, at, durationFrames, parentItemId, focusOn, ...options } = operation
      const { id } = addCamera({ options, canvas, at, durationInFrames: durationFrames, name })
      record.cameraItemIds.push(id)
      tieCamera(id, { parentItemId, focusOn }, canvas, record)
    },
  },
  set_camera: {
    check(operation) {
      // The camera is passed along so that naming it as its own parent is refused.
      checkTies(operation, cameraAt(operation.itemId, '/itemId'))
    },
    describe: ({ itemId }) => `Change camera ${itemId}`,
    apply({ type: _, itemId, parentItemId, focusOn, ...options }, canvas, { scene: record }) {
      const { id } = cameraAt(itemId, '/itemId')
      const { keyed } = unlessRefused(setCamera(id, options, canvas), '/itemId')
      record.cameraItemIds.push(id)
      noteKeyed(record, id, keyed)
      // Comes after setCamera, so the focus depth is measured from the camera as the new options
      // left it.
      tieCamera(id, { parentItemId, focusOn }, canvas, record)
    },
  },
  frame_camera: {
    check({ cameraItemId, itemIds }) {
      cameraAt(cameraItemId, '/cameraItemId')
      for (const [index, itemId] of itemIds.entries()) layerIn3D(itemId, `/itemIds/${index}`)
    },
    describe: ({ cameraItemId, itemIds, frame }) =>
      `Frame ${countLayers(itemIds)} with camera ${cameraItemId} at frame ${frame}`,
    apply({ type: _, cameraItemId, itemIds, ...view }, canvas, { scene: record }) {
      const { id } = cameraAt(cameraItemId, '/cameraItemId')
      // The framed layers are only looked at, so they are resolved with seenLayer, while the
      // camera, which changes, goes through sceneLayer.
      const layerIds = itemIds.map((itemId) => seenLayer(itemId, '/itemIds').id)
      const framed = frameCamera({ ...view, cameraItemId: id, itemIds: layerIds, canvas })
      if ('refusal' in framed) {
        // The refusal may concern a layer or the camera. With layers a and b, a refusal for b
        // gives index 1 and /itemIds/1; an id not in the list gives -1 and points to the camera.
        const index = layerIds.indexOf(framed.itemId)
        return refuseScene(framed.refusal, index < 0 ? '/cameraItemId' : `/itemIds/${index}`)
      }
      record.framed++
      // An entry is made only when framing reset some rotation, so a camera missing from this map
      // had none to report.
      if (framed.rotationsReset.length > 0) record.rotationsReset[id] = framed.rotationsReset
    },
  },
  add_orbit_null: {
    check: ({ cameraItemId }) => void cameraAt(cameraItemId, '/cameraItemId'),
    describe: ({ cameraItemId }) => `Add an orbit null to camera ${cameraItemId}`,
    apply({ cameraItemId }, canvas, { scene }) {
      // The orbit null is made for the camera's own first frame, as the operation names none.
      const { id, from } = cameraAt(cameraItemId, '/cameraItemId')
      const orbit = unlessRefused(addOrbitNull({ cameraItemId: id, frame: from, canvas }), '/cameraItemId')
      scene.orbitNullItemIds.push(orbit.id)
    },
  },
}

function cameraAt(itemId: string, pointer: string): TimelineItem {
  const item = sceneLayer(itemId, pointer)
  return item.type === 'camera' ? item : refuseScene('not_a_camera', pointer)
}

/**
 * Passes a layer that draws something and stands in 3D, either by its own switch or by its type.
 * Used for layers to frame and to focus on, which need a place in space.
 */
function layerIn3D(itemId: string, pointer: string): TimelineItem {
  const layer = seenLayer(itemId, pointer)
  const hasPlace = !drawsNothing(layer) && (layer.threeD === true || is3DByType(layer))
  return hasPlace ? layer : refuseScene('not_3d_capable', pointer)
}

function checkTies({ parentItemId, focusOn }: Ties, camera?: TimelineItem): void {
  if (parentItemId !== undefined) {
    const parent = seenLayer(parentItemId, '/parentItemId')
    if (drawsNothing(parent) || parent === camera) refuseScene('invalid_parent', '/parentItemId')
  }
  if (focusOn !== undefined) layerIn3D(focusOn, '/focusOn')
}

/** Binds the camera to its parent where it stands, then measures how far away the layer in focus is. */
function tieCamera(
  cameraId: string,
  { parentItemId, focusOn }: Ties,
  canvas: Canvas,
  record: SceneEditRecord,
): void {
  // Read from the store by id, because addCamera hands back only what its caller took from it: the
  // id. Here from is the camera's first frame, where the parent is bound.
  const { from } = lookUp(ItemsStore.getState().itemById, cameraId)
  if (parentItemId !== undefined) {
    const parent = seenLayer(parentItemId, '/parentItemId')
    const binding = { childItemIds: [cameraId], parentItemId: parent.id, frame: from, canvas }
    // The command answers falsy when it cannot bind. This can still happen after checkTies passed,
    // since that tests less than the command may.
    if (!setTransformParentForItems(binding)) refuseScene('invalid_parent', '/parentItemId')
  }
  if (focusOn === undefined) return
  const layer = layerIn3D(focusOn, '/focusOn')
  // The later of the two starts, so that both have begun: a camera from frame 30 and a layer from
  // frame 90 are measured at 90.
  const frame = Math.max(from, layer.from)
  const depth = focusDepthOfLayer(cameraId, layer.id, frame, canvas)
  // Kept to two decimals: 812.3456 becomes 81235 after scaling and rounding, then 812.35. A
  // refusal code is thrown by unlessRefused before any arithmetic.
  const focusDistance = Math.round(unlessRefused(depth, '/focusOn') * 100) / 100
  const { keyed } = unlessRefused(setCamera(cameraId, { focusDistance }, canvas), '/focusOn')
  noteKeyed(record, cameraId, keyed)
  // The record holds the same rounded number that was set on the camera.
  record.focused[cameraId] = focusDistance
}
