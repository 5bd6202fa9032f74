/*
 * Adds, changes and frames camera layers, finds the distance for focus and hangs a camera on an
 * orbit null. New and changed cameras both pass through `applyCameraOptions`, which merges a
 * request into the camera's lens and transform. Framing and focusing read the scene as it stands
 * at one frame and turn the result back into layer values. The scene measures x and y from the
 * canvas corner, layers from its centre, so places are converted on the way. Refusals are returned
 * as codes before anything is written.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { bindTransformParent, localAndWorldTransform } from '@/animation/values/parents'
import { invert4, type Matrix4, placePoint4, type Vector3 } from '@/base/matrix4'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createNullObjectItem, type NewItemBase } from '@/document/core/new-items'
import { uniqueLayerLabel } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { type DepthOfFieldChange, depthOfFieldSettings } from '@/document/load/feature-fields'
import type {
  CameraItem,
  CameraOptions,
  Canvas,
  ItemTransform,
  Placed,
  TimelineItem,
} from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openTransformResolver } from '@/editing/structure/parents'
import { isExtrudedSolid } from '../extrusion/solid-notices'
import { anglesOf } from '../math/angles'
import { fitCamera } from '../math/camera-fit'
import { defaultZoom, lookAt } from '../math/layer-model'
import { presetLensZoom } from '../math/lens'
import { cameraKindOf, is3DByType } from '../placement/layer-lookups'
import type { RefusalCode } from '../records'
import { writeLayerTransformValues } from './layer-keys'
import { addSceneLayer, type NewLayerSpan, spanAtPlayhead } from './new-layer'
import { keyedAmong, sceneNow } from './scene-now'

/** Lengths in px from the canvas centre; an explicit zoom wins over a preset. */
export interface CameraRequest
  extends DepthOfFieldChange,
    Pick<Partial<CameraOptions>, 'kind' | 'zoom' | 'filmSize' | 'measureFilmSize' | 'autoOrient'> {
  /** Focal length, mm. */
  preset?: number
  /**
   * Relative to the parent if the camera has one. Replaces x, y and z together; left out, a
   * changed camera stays put and a new one is set back by its zoom.
   */
  position?: Vector3
  pointOfInterest?: Vector3
}

/**
 * A vector counts as a direction only: [1, -1, -1] looks from the right, above and in front, and
 * needs no unit length.
 */
export type CameraSide = 'front' | 'above' | 'side' | Vector3

const DEFAULT_FILM_SIZE = 36
const DEFAULT_MARGIN = 0.05
/**
 * Even at this margin on both edges, 1 - 2 · 0.45 = 0.1 of the picture is left for the layers.
 */
const WIDEST_MARGIN = 0.45
/**
 * The camera's own turn, which comes on top of its orientation or aim.
 */
const ROTATIONS = ['rotation', 'rotationX', 'rotationY'] as const
const ORIENTATIONS = ['orientationX', 'orientationY', 'orientationZ'] as const
/**
 * If one of these has keys, framing writes keys for the whole place, not a resting value that the
 * keys would hide.
 */
const PLACE = ['x', 'y', 'z', 'pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ', ...ORIENTATIONS]

/** Where the camera stands, as a direction from what it sees. */
const SIDES: Record<Extract<CameraSide, string>, Vector3> = {
  front: [0, 0, -1],
  above: [0, -1, 0],
  side: [1, 0, 0],
}

/**
 * The label is set after the span is spread, so it holds for every camera added this way.
 */
export function addCamera(request: NewLayerSpan & { options: CameraRequest; canvas: Canvas }): TimelineItem {
  const { options, canvas, ...span } = request
  return addSceneLayer('ADD_CAMERA', { ...span, label: 'Camera' }, (base) =>
    makeCameraItem(base, options, canvas),
  )
}

/** At the playhead, and selected. */
export function addCameraLayer(): void {
  const canvas = openTimelineCanvas()
  const { id } = addCamera({ ...spanAtPlayhead(canvas.fps), options: {}, canvas })
  SelectionStore.getState().selectItems([id])
}

/**
 * Writes the resting values, even of fields that have keys. `keyed` names the changed fields for
 * which that is so, since their keys still decide what shows.
 */
export function setCamera(
  itemId: string,
  { name, ...options }: CameraRequest & { name?: string },
  canvas: Canvas,
): { keyed: string[] } | RefusalCode {
  const item = editableItem(itemId)
  if (!item) return 'not_found'
  if (item.type !== 'camera') return 'not_a_camera'
  const next = applyCameraOptions(item, options, canvas)
  // A name equal to the present label is left alone; otherwise the camera would clash with itself
  // and be renumbered.
  const label = name && name !== item.label ? uniqueLayerLabel(name) : item.label
  runHistoryCommand(
    'SET_CAMERA',
    () =>
      ItemsStore.getState()._updateItem(itemId, { camera: next.camera, transform: next.transform, label }),
    { itemId },
  )
  // Both objects are new after the merge, so they are compared field by field; only fields that
  // really differ are looked up among the keys.
  const lens = Object.keys(next.camera).filter((field) => isChanged(item.camera, next.camera, field))
  const place = Object.keys(next.transform ?? {}).filter((field) =>
    isChanged(item.transform ?? {}, next.transform ?? {}, field),
  )
  return { keyed: keyedAmong(itemId, [...lens, ...place]) }
}

/** Without a position the canvas shows at full size. */
export function makeCameraItem(
  base: NewItemBase,
  options: CameraRequest,
  canvas: Canvas,
): Placed<CameraItem> {
  const { width, height } = canvas
  const zoom = defaultZoom(width)
  // A two-node camera aimed at the canvas centre. The options are laid over it below, so each
  // value here is what a request without that field gets.
  const camera: Placed<CameraItem> = {
    ...base,
    type: 'camera',
    camera: { kind: 'two-node', zoom, filmSize: DEFAULT_FILM_SIZE, measureFilmSize: 'horizontal' },
    transform: {
      x: 0,
      y: 0,
      z: -zoom,
      width,
      height,
      rotation: 0,
      opacity: 1,
      pointOfInterestX: 0,
      pointOfInterestY: 0,
      pointOfInterestZ: 0,
    },
  }
  const made = applyCameraOptions(camera, options, canvas)
  if (options.position) return made
  // The lens may have changed the zoom, so the distance follows the final one: 24 mm on 36 mm film
  // with a 1920 px canvas gives 1920 · 24 / 36 = 1280, hence z = -1280. At that distance a px in
  // the canvas plane shows as one px.
  return { ...made, transform: { ...made.transform, z: -(made.camera.zoom ?? zoom) } }
}

/**
 * Returns a new item and writes nothing; callers store it. What the request leaves out keeps the
 * item's value, so new and existing cameras can share it.
 */
export function applyCameraOptions(
  item: CameraItem,
  options: CameraRequest,
  canvas: Canvas,
): Placed<CameraItem> {
  const { kind, autoOrient, position, pointOfInterest, preset } = options
  // Settled before the zoom, since a preset focal length gives a different zoom on a different
  // film size.
  const filmSize = clampFilm(options.filmSize) ?? item.camera.filmSize ?? DEFAULT_FILM_SIZE
  const measureFilmSize = options.measureFilmSize ?? item.camera.measureFilmSize ?? 'horizontal'
  // In this order: the explicit zoom, the preset, the zoom the camera has. A new film size alone
  // therefore leaves the zoom as it is, and a preset of 0 counts as none.
  const zoom =
    options.zoom ??
    (preset ? presetLensZoom(preset, filmSize, measureFilmSize, canvas) : undefined) ??
    item.camera.zoom
  // Depth of field comes last because it needs the final zoom: f-stop 4 at a zoom of 1280 makes an
  // aperture of 320.
  const camera: CameraOptions = {
    ...item.camera,
    ...(kind && { kind }),
    ...(autoOrient && { autoOrient }),
    filmSize,
    measureFilmSize,
    ...(zoom !== undefined && { zoom }),
    ...depthOfFieldSettings(options, zoom ?? defaultZoom(canvas.width)),
  }
  // Without a position these are undefined, and the guarded spreads below keep them from wiping
  // the values the transform has.
  const [x, y, z] = position ?? []
  const [pointOfInterestX, pointOfInterestY, pointOfInterestZ] = pointOfInterest ?? []
  const transform = {
    ...item.transform,
    ...(position && { x, y, z }),
    ...(pointOfInterest && { pointOfInterestX, pointOfInterestY, pointOfInterestZ }),
  } as ItemTransform
  return { ...item, camera, transform }
}

/** Places the camera so that the layers fill its picture; it looks at them straight, without any turn of its own. */
export function frameCamera(request: {
  cameraItemId: string
  itemIds: readonly string[]
  frame: number
  /** Share of each edge that stays clear. */
  margin?: number
  from?: CameraSide
  /** Keys the place even where none of it is keyed. */
  keyframe?: boolean
  canvas: Canvas
}): { rotationsReset: string[] } | { refusal: RefusalCode; itemId: string } {
  const { cameraItemId, itemIds, frame, canvas, from = 'front', keyframe = false } = request
  const camera = editableItem(cameraItemId)
  if (!camera) return { refusal: 'not_found', itemId: cameraItemId }
  if (camera.type !== 'camera') return { refusal: 'not_a_camera', itemId: cameraItemId }
  // Taken at the requested frame, so keyed or parented layers are framed where they are then.
  const scene = sceneNow(frame, canvas)
  const points: Vector3[] = []
  for (const itemId of itemIds) {
    const item = scene.item(itemId)
    if (!item) return { refusal: 'not_found', itemId }
    if (!stands3D(item)) return { refusal: 'not_3d_capable', itemId }
    // Corners at the front and at the back of each layer, as a deep solid seen from the side or
    // above reaches well out of its plane.
    points.push(...scene.corners(item, sidesInDepth(item, frame, canvas.fps)))
  }
  const reset = rotationsToReset(camera)
  // Setting the resting rotation to 0 can't undo keyed rotation, so the camera would not look
  // straight. Keyed orientation is no hindrance.
  if (keyedAmong(cameraItemId, [...ROTATIONS]).length > 0) {
    return { refusal: 'camera_rotation_keyed', itemId: cameraItemId }
  }
  const [x, y, z] = typeof from === 'string' ? SIDES[from] : from
  // Only the direction is settled here; how far away the camera stands comes from `fitCamera`.
  const rotation = lookAt([x, y, z], [0, 0, 0])
  // Held between 0 and 0.45; the default of 0.05 leaves 90 % of each side to the layers.
  const margin = Math.min(WIDEST_MARGIN, Math.max(0, request.margin ?? DEFAULT_MARGIN))
  const { eye, target } = fitCamera(points, rotation, { zoom: scene.lensOf(camera).zoom, canvas, margin })

  const { parent, anchor, values } = scene.positionInParent(cameraItemId)
  // The fitted eye is a place in the scene, but the layer's values count within its parent. A
  // parent that can't be inverted leaves the eye as it is.
  const intoParent = invert4(parent)
  const local = intoParent ? placePoint4(intoParent, eye) : eye
  const aim = cameraKindOf(camera) === 'point-of-interest'
  // x and y move by the difference between the wanted and the present place: with a value of 0, an
  // anchor at 960 and the eye at 1160, x becomes 200. z is taken directly. An aimed camera gets a
  // target, the other kinds an orientation.
  const place: Partial<ItemTransform> = {
    x: values[0] + local[0] - anchor[0],
    y: values[1] + local[1] - anchor[1],
    z: local[2],
    ...(aim ? aimAt(intoParent ? placePoint4(intoParent, target) : target, canvas) : orientAs(rotation)),
  }
  const isKeyed = keyframe || keyedAmong(cameraItemId, PLACE).length > 0
  runHistoryCommand(
    'FRAME_CAMERA',
    () => {
      // Keys count from the layer's start: frame 40 in a layer that starts at 10 is key frame 30.
      // Without a frame the resting value is written.
      writeLayerTransformValues(cameraItemId, place, isKeyed ? frame - camera.from : undefined)
      // For a camera that isn't aimed, `reset` holds no orientation, so this doesn't undo the one
      // just written.
      const upright = Object.fromEntries(reset.map((field) => [field, 0]))
      writeLayerTransformValues(cameraItemId, upright)
    },
    { itemIds: [cameraItemId, ...itemIds] },
  )
  return { rotationsReset: reset }
}

/** Where the front and the back of a layer lie, px behind its plane. */
function sidesInDepth(item: TimelineItem, frame: number, fps: number): number[] {
  // Evaluated at the frame, since depth and extrusion may be keyed.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const { transform, extrusion } = evaluateItemAtFrame(item, keyframes, frame - item.from, fps)
  if (item.type === 'model') {
    // A model lies evenly about its plane: a depth of 900 gives -450 and 450. Without a depth its
    // height serves, and it is at least 1 px deep.
    const depth = Math.max(1, transform?.depth ?? transform?.height ?? 1)
    return [-depth / 2, depth / 2]
  }
  // An extruded solid reaches back from its plane, and a flat layer has the plane alone.
  return extrusion && isExtrudedSolid(item) ? [0, extrusion.depth] : [0]
}

/** px from the camera to the middle of the layer, for `focusDistance`. */
export function focusDepthOfLayer(
  cameraId: string,
  layerId: string,
  frame: number,
  canvas: Canvas,
): number | RefusalCode {
  const scene = sceneNow(frame, canvas)
  const camera = scene.item(cameraId)
  const layer = scene.item(layerId)
  if (!camera || !layer) return 'not_found'
  if (camera.type !== 'camera') return 'not_a_camera'
  if (!stands3D(layer)) return 'not_3d_capable'
  const depth = scene.depthOf(layer, scene.cameraOf(camera))
  // A layer level with the camera counts as behind it, as no focus distance of 0 or less is given
  // out.
  return depth > 0 ? depth : 'layer_behind_camera'
}

/** A 3D null at the camera's point of interest, which then carries the camera. */
export function addOrbitNull({
  cameraItemId,
  frame,
  canvas,
}: {
  cameraItemId: string
  frame: number
  canvas: Canvas
}): TimelineItem | RefusalCode {
  const camera = editableItem(cameraItemId)
  if (!camera) return 'not_found'
  if (camera.type !== 'camera') return 'not_a_camera'
  // A layer has one parent, so binding to the null would cut the camera loose from the one it has.
  if (camera.transformParent) return 'camera_has_parent'
  const [x, y, z] = sceneNow(frame, canvas).lensOf(camera).pointOfInterest
  const { from, durationInFrames, label } = camera
  // Adding the null and binding the camera to it form one undo step.
  return runHistoryCommand('ADD_ORBIT_NULL', () => {
    const span = { at: from, durationInFrames, label: `${label} orbit` }
    const orbit = addSceneLayer('ADD_ORBIT_NULL', span, (base) => {
      const size = { canvasWidth: canvas.width, canvasHeight: canvas.height, fps: canvas.fps }
      const made = createNullObjectItem({ ...base, ...size })
      const place = { ...made.transform, x, y, z }
      return { ...made, ...base, threeD: true, transform: place } as TimelineItem
    })
    // Opened after the null has been added, so that both layers can be resolved.
    const resolver = openTransformResolver(frame, canvas)
    const { local, world } = localAndWorldTransform(camera, resolver)
    // Takes both world transforms at this frame, so the camera stays where it is when bound;
    // turning the null afterwards carries it round the point of interest.
    const transformParent = bindTransformParent({
      childLocal: local,
      childWorld: world,
      parentItemId: orbit.id,
      parentWorld: localAndWorldTransform(orbit, resolver).world,
      parentReference3D: sceneNow(frame, canvas).referenceFor(orbit.id),
    })
    ItemsStore.getState()._updateItem(cameraItemId, { transformParent })
    return orbit
  })
}

/**
 * Cameras and lights are left out even if marked 3D, as they have no picture to frame or focus on.
 */
function stands3D(item: TimelineItem): boolean {
  return item.type !== 'camera' && item.type !== 'light' && (item.threeD === true || is3DByType(item))
}

/**
 * Undefined stays undefined, so that the caller falls back to the camera's own film size. Within
 * limits of 1 to 1000, 2000 becomes 1000.
 */
function clampFilm(filmSize: number | undefined): number | undefined {
  const [least, most] = propertyDefinition('filmSize')?.limits ?? [1, 1000]
  return filmSize && Math.min(most, Math.max(least, filmSize))
}

function isChanged(before: object, after: object, field: string): boolean {
  return (before as Record<string, unknown>)[field] !== (after as Record<string, unknown>)[field]
}

/**
 * An aimed camera gets its direction from its target, so an orientation would turn it away and
 * must go as well. Otherwise framing sets the orientation itself. Fields already at 0 are not
 * reported.
 */
function rotationsToReset(camera: CameraItem): string[] {
  const isAimed = cameraKindOf(camera) === 'point-of-interest'
  const fields = isAimed ? [...ROTATIONS, ...ORIENTATIONS] : ROTATIONS
  return fields.filter((field) => (camera.transform?.[field] ?? 0) !== 0)
}

/**
 * From corner to centre: [960, 540, 0] on a canvas of 1920 by 1080 is the point 0, 0, 0.
 */
function aimAt([x, y, z]: Vector3, { width, height }: Canvas): Partial<ItemTransform> {
  return { pointOfInterestX: x - width / 2, pointOfInterestY: y - height / 2, pointOfInterestZ: z }
}

function orientAs(rotation: Matrix4): Partial<ItemTransform> {
  const [orientationX, orientationY, orientationZ] = anglesOf(rotation)
  return { orientationX, orientationY, orientationZ }
}
