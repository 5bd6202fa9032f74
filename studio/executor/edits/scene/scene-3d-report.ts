/*
 * Turns the cameras, lights and 3D layers of a timeline at one frame into plain data to be read as
 * JSON. The scene is evaluated once for a report, and the descriptions share that evaluation, so
 * depth, blur and the active camera agree with each other. Each asked item goes by its type to one
 * describer, while a separate summary covers the scene as a whole. Both results pass through the
 * rounding last, so the describers work with exact numbers.
 */
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { boundsOfPoints } from '@/base/geometry'
import { toThousandths } from '@/base/rounding'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { CameraItem, LightItem, ModelItem, TimelineItem } from '@/document/records'
import { fStopOf, lensOptics } from '@/scene3d/math/lens'
import { cameraKindOf, cameraPlaceAndAim, is3DByType } from '@/scene3d/placement/layer-lookups'
import { modelSummaryOf } from '@/scene3d/placement/model-summaries'
import { evaluateScene3d } from '@/scene3d/placement/scene-at-frame'
import { chooseSceneRoute } from '@/scene3d/placement/scene-route'
import { materialAt, materialDefaults } from '@/scene3d/run/materials'
import { placeIn3D } from '../../perception/layers-3d'
import type { ReviewTimeline } from '../../records'

type Scene = ReturnType<typeof evaluateScene3d>

/**
 * In millimetres, as it is reported under filmSizeMm. It applies to a camera that stores no film
 * size of its own.
 */
const DEFAULT_FILM_SIZE = 36

/** The facts of cameras, lights and 3D layers of the open timeline at a frame, by layer id. */
export function reportLayers3D(
  view: ReviewTimeline,
  itemIds: readonly string[],
  frame: number,
): { blocks: Record<string, object>; summary: object } {
  const scene = evaluateScene3d(view, frame)
  const blocks: Record<string, object> = {}
  for (const id of itemIds) {
    // An id that the scene does not know and a layer that is not 3D get no block, so the result
    // can have fewer keys than there are ids.
    const item = scene.item(id)
    const block = item && describeItem(item, scene, view, frame)
    if (block) blocks[id] = rounded(block)
  }
  return { blocks, summary: rounded(describeScene(scene, view, frame)) }
}

function describeItem(item: TimelineItem, scene: Scene, view: ReviewTimeline, frame: number): object | null {
  if (item.type === 'camera') return { camera: describeCamera(item, scene, view) }
  if (item.type === 'light') return { light: describeLight(item, scene, view, frame) }
  // Either the layer's own switch or its type is enough. Cameras and lights have returned before
  // this, so they get no in3D block.
  return item.threeD || is3DByType(item) ? { in3D: describeLayer(item, scene, view, frame) } : null
}

function describeCamera(item: CameraItem, scene: Scene, view: ReviewTimeline): object {
  const { kind, filmSize = DEFAULT_FILM_SIZE, measureFilmSize = 'horizontal' } = item.camera
  // Both are read from the evaluated scene and not from the stored camera, so they belong to the
  // frame of the report.
  const { zoom, pointOfInterest } = scene.lensOf(item)
  return {
    kind,
    zoom,
    ...lensOptics(zoom, { filmSize, measureFilmSize }, view),
    filmSizeMm: filmSize,
    measureFilmSize,
    autoOrient: cameraKindOf(item),
    pointOfInterest,
    active: scene.activeCameraId === item.id,
    depthOfField: describeFocus(item, zoom, scene),
  }
}

function describeFocus(item: CameraItem, zoom: number, scene: Scene): object | false {
  const settings = scene.depthOfFieldOf(item, zoom)
  // False instead of undefined, because the JSON round trip in rounded would drop an undefined
  // key.
  if (!settings?.enabled) return false
  const { focusDistance, lockFocusToZoom, aperture, blurLevel } = settings
  return {
    focusDistance,
    lockFocusToZoom,
    aperture,
    fStop: fStopOf(zoom, aperture),
    blurLevel,
    iris: {
      shape: settings.irisShape,
      rotation: settings.irisRotation,
      roundness: settings.irisRoundness,
      aspectRatio: settings.irisAspectRatio,
      diffractionFringe: settings.irisDiffractionFringe,
    },
    highlights: {
      gain: settings.highlightGain,
      threshold: settings.highlightThreshold,
      saturation: settings.highlightSaturation,
    },
  }
}

function describeLight(item: LightItem, scene: Scene, view: ReviewTimeline, frame: number): object {
  const keyframes = view.keyframes.find(({ itemId }) => itemId === item.id)
  // Keyframes count from the start of the item: for a light that starts at 20, frame 30 of the
  // timeline is its frame 10.
  const { light } = evaluateItemAtFrame(item, keyframes, frame - item.from, view.fps) as LightItem
  const shining = scene.lights().find(({ id }) => id === item.id)
  // The zeros only keep the destructuring valid; the position below uses them for no light, as it
  // takes the other branch when nothing shines.
  const [x, y, z] = shining?.position ?? [0, 0, 0]
  // The scene's position is shifted by half the canvas: at 1920 by 1080, x 970 and y 520 are told
  // as 10 and -20. A light that is not lighting at this frame is told by its own placement,
  // without the shift and without a direction. An autoOrient on the light itself replaces the
  // default, as the light is spread after it.
  return {
    autoOrient: 'point-of-interest',
    ...light,
    position: shining ? [x - view.width / 2, y - view.height / 2, z] : cameraPlaceAndAim(item).position,
    ...(shining && { direction: shining.direction }),
    lighting: shining !== undefined,
  }
}

function describeLayer(item: TimelineItem, scene: Scene, view: ReviewTimeline, frame: number): object {
  const place = placeIn3D(item, view, frame)
  const keyframes = view.keyframes.find(({ itemId }) => itemId === item.id)
  const defaults = Object.entries(materialDefaults())
  const material = materialAt(item, keyframes, frame, view.fps)
  // Values are paired with their defaults by position, so materialAt has to list its options in
  // the same order as materialDefaults.
  const changed = Object.entries(material).filter(([, value], at) => value !== defaults[at]![1])
  // A layer behind the camera gets a flag in place of bounds, and a layer without a place gets
  // neither.
  return {
    ...(place?.projected.behindCamera
      ? { behindCamera: true }
      : place && { bounds: boundsOfPoints(place.quad) }),
    depth: scene.depthOf(item),
    ...(changed.length > 0 && { material: Object.fromEntries(changed) }),
    ...blurOf(item, scene),
    ...(item.extrusion && { extrusion: item.extrusion }),
    ...(item.type === 'model' && { model: describeModel(item) }),
  }
}

/** How wide a point of the layer is spread on the picture. */
function blurOf(item: TimelineItem, scene: Scene): { blurPx?: number } {
  const focus = scene.depthOfField()
  const depth = scene.depthOf(item)
  // A depth of zero would divide by zero below, and a negative one has no meaningful spread, so
  // neither gets a blur.
  if (!focus || depth <= 0) return {}
  const lens = focus.aperture * (focus.blurLevel / 100) * scene.camera.zoom
  // Zero at the focus distance and growing away from it. With aperture 100, blur level 100 and
  // zoom 2000 the lens factor is 200000; focused at 2000, a layer at depth 2500 gives 200000 *
  // (0.0005 - 0.0004) = 20 pixels.
  return { blurPx: Math.abs(lens * (1 / focus.focusDistance - 1 / depth)) }
}

function describeModel(item: ModelItem): object {
  // Taken apart so that the overrides are told by material name only, without their contents.
  const { materials, ...settings } = item.model ?? {}
  const asset = modelSummaryOf(item)
  return {
    ...item.source,
    ...settings,
    ...(materials && { materials: Object.keys(materials) }),
    ...(asset && {
      asset: {
        clips: asset.animations.map(({ name, seconds }) => ({ name, seconds })),
        materials: asset.materials,
        morphTargets: asset.morphTargets,
      },
    }),
  }
}

function describeScene(scene: Scene, view: ReviewTimeline, frame: number): object {
  // The settings come from the composition that is open in the editor, so the view has to be of
  // that same timeline for the two to match.
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { scene3d = {}, motionBlur } = getTimelineForComposition(activeCompositionId)
  const guides = new Set(view.tracks.flatMap(({ id, guide }) => (guide ? id : [])))
  const lights = scene.lights()
  // The defaults are told as if they were set, so a reader sees the values in force. Whatever has
  // no key of its own in the summary ends up under finishing.
  const { shadowQuality = 'medium', shadowFilter = 'pcf', defaultLighting = 'studio', ...finishing } = scene3d
  // Cameras are counted over the whole timeline, lights only as the scene gives them for this
  // frame.
  return {
    atFrame: frame,
    route: chooseSceneRoute(view.items, (id) => guides.has(id), undefined, { settings: scene3d, motionBlur }),
    activeCameraId: scene.activeCameraId,
    cameras: view.items.filter(({ type }) => type === 'camera').length,
    lights: lights.length,
    castingShadows: lights.filter(({ castsShadows }) => castsShadows).length,
    shadowQuality,
    shadowFilter,
    finishing: { ...finishing, defaultLighting },
    boundsUnit: 'canvas pixels from the top left, through the active camera',
  }
}

/** To be read: three decimals say enough of any of these. */
function rounded<Value>(value: Value): Value {
  // Reaches numbers at any depth: 1234.56789 becomes 1234.568. The result is a copy without the
  // keys that were undefined.
  const text = JSON.stringify(value, (_, part) => (typeof part === 'number' ? toThousandths(part) : part))
  return JSON.parse(text) as Value
}
