/*
 * Builds the lines drawn over the 3D scene, as lists of points in scene space that the caller
 * projects. `sceneOverlaySegments` goes through the items and picks a glyph for cameras, lights
 * and 3D layers, with a grid and the picture's frame before them in an editor view. The camera
 * looked through is needed here only to size icons and to lay out the orthographic grid. Closed
 * outlines repeat their first point, since a line isn't closed for them later.
 */
import { radians } from '@/animation/values/box-matrix'
import type { Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import { multiply4, type Vector3 } from '@/base/matrix4'
import { isIn3D } from '@/document/core/item-rules'
import type { CameraItem, TimelineItem } from '@/document/records'
import { translation4 } from '@/scene3d/math/layer-model'
import { add3, dot3, length3, placedCorners, scale3, subtract3 } from '@/scene3d/math/vectors'
import type { SceneLight } from '@/scene3d/pass/records'
import { cameraKindOf, lightAimOf } from '@/scene3d/placement/layer-lookups'
import type { CameraRecord } from '@/scene3d/records'
import type { GizmoScene } from './gizmo-scene'
import { cameraAxes, scenePixelAt } from './view-rays'

/** A line through the scene. */
interface SceneLine {
  kind: 'grid' | 'grid-major' | 'frame' | 'camera' | 'frustum' | 'light' | 'reach' | 'aim' | 'layer'
  points: readonly Vector3[]
  /**
   * Missing on the grid and the frame, which belong to no item.
   */
  itemId?: string
  isStrong?: boolean
}

/** px of the canvas. */
const CAMERA_SIZE = 26
const LIGHT_SIZE = 16
const GRID_STEP_PX = 24
const MOST_GRID_LINES = 200
const MAJOR_GRID_LINE = 10
/**
 * Must be a multiple of 4, because `lightGlyph` takes the points at each quarter of a circle by
 * index.
 */
const CIRCLE_STEPS = 48
/** Lines each way on the floor of the custom view. */
const FLOOR_LINES = 10

/** All that is drawn over the scene: the grid of an editor view, cameras, lights and the selected layers. */
export function sceneOverlaySegments(
  { scene, camera, viewport }: GizmoScene,
  items: readonly TimelineItem[],
  canvas: Size,
  selectedIds: ReadonlySet<string>,
): SceneLine[] {
  const isEditorView = viewport.view !== 'camera'
  const { orthographic } = camera
  // Only an orthographic camera has one scale for the whole view, which the even grid needs; any
  // other gets the floor.
  const grid = orthographic ? orthoGridSegments(camera, orthographic.scale, canvas) : floorLines(canvas)
  const view = isEditorView ? [...grid, frameLine(canvas)] : []
  const glyphs = items.flatMap((item): SceneLine[] => {
    const isSelected = selectedIds.has(item.id)
    if (item.type === 'camera') {
      const isActive = item.id === scene.activeCameraId
      // From inside the active camera, its own body and frustum would only be in the way.
      if (isActive && !isEditorView) return []
      // The active camera stands out even when it isn't selected, but its aim line is kept for the
      // selection.
      const shown = { isStrong: isSelected || isActive, hasFrustum: isSelected || isActive }
      return cameraItemGlyph(item, scene.cameraOf(item), camera, canvas, isSelected, shown)
    }
    if (item.type === 'light') {
      const light = scene.lights().find(({ id }) => id === item.id)
      const aim = lightAimOf(item) === 'point-of-interest' ? scene.pointOfInterestOf(item) : null
      // A light item that the scene doesn't list at this frame draws nothing.
      return light ? withItem(lightGlyph(light, aim, camera), item.id, isSelected) : []
    }
    // Seen from the side, a layer shows nothing of itself.
    if (!isIn3D(item) || !(isSelected || isEditorView)) return []
    const corners = scene.corners(item)
    return withItem([{ kind: 'layer', points: [...corners, firstOf(corners)] }], item.id, isSelected)
  })
  return [...view, ...glyphs]
}

/** A grid that stays readable at every scale. */
function orthoGridSegments(camera: CameraRecord, scale: number, canvas: Size): SceneLine[] {
  const step = gridStep(scale)
  const [right, down, forward] = cameraAxes(camera)
  // The point in the middle of the view, in front of the eye.
  const focus = add3(camera.eye, scale3(forward, camera.zoom / scale))
  const origin: Vector3 = [canvas.width / 2, canvas.height / 2, 0]
  const linesAlong = (axis: Vector3, span: number, other: Vector3, otherSpan: number): SceneLine[] => {
    const middle = dot3(subtract3(focus, origin), axis)
    const [first, last] = [Math.ceil((middle - span) / step), Math.floor((middle + span) / step)]
    // Too many lines drop this direction altogether instead of showing part of it. As lines are at
    // least 24 px apart, that takes a canvas of about 4800 px.
    if (last - first + 1 > MOST_GRID_LINES) return []
    return Array.from({ length: Math.max(0, last - first + 1) }, (_, at) => {
      const line = first + at
      const place = add3(focus, scale3(axis, line * step - middle))
      return {
        kind: line % MAJOR_GRID_LINE === 0 ? 'grid-major' : 'grid',
        points: [add3(place, scale3(other, -otherSpan)), add3(place, scale3(other, otherSpan))],
      }
    })
  }
  // Half of what the view shows, in scene units: 1920 px at scale 0.5 reach 1920 to each side.
  const [halfWidth, halfHeight] = [canvas.width / 2 / scale, canvas.height / 2 / scale]
  return [
    ...linesAlong(right, halfWidth, down, halfHeight),
    ...linesAlong(down, halfHeight, right, halfWidth),
  ]
}

/** 1, 2 or 5 times a power of ten, at least so many px apart. */
function gridStep(scale: number): number {
  // The scale must be above 0. At scale 1 the least step is 24 and the power 10, so 10 and 20 are
  // too small and 50 is taken. At scale 4 the least is 6 and the power 1; even 5 is too small, and
  // the fallback gives 10.
  const least = GRID_STEP_PX / scale
  const power = 10 ** Math.floor(Math.log10(least))
  return [1, 2, 5].map((factor) => factor * power).find((step) => step >= least) ?? 10 * power
}

/** Where the lower edge of the picture stands. */
function floorLines({ width, height }: Size): SceneLine[] {
  const step = width / FLOOR_LINES
  // 21 places from -width to width, with 0 in the middle. A width of 1920 puts them 192 apart.
  const places = Array.from({ length: 2 * FLOOR_LINES + 1 }, (_, at) => (at - FLOOR_LINES) * step)
  const at = (x: number, z: number): Vector3 => [width / 2 + x, height, z]
  return places.flatMap((place): SceneLine[] => {
    const kind = place === 0 ? 'grid-major' : 'grid'
    return [
      { kind, points: [at(place, -width), at(place, width)] },
      { kind, points: [at(-width, place), at(width, place)] },
    ]
  })
}

function frameLine({ width, height }: Size): SceneLine {
  const corners: Vector3[] = [
    [0, 0, 0],
    [width, 0, 0],
    [width, height, 0],
    [0, height, 0],
  ]
  return { kind: 'frame', points: [...corners, firstOf(corners)] }
}

function cameraItemGlyph(
  item: CameraItem,
  shown: CameraRecord,
  camera: CameraRecord,
  canvas: Size,
  isSelected: boolean,
  { isStrong, hasFrustum }: { isStrong: boolean; hasFrustum: boolean },
): SceneLine[] {
  // The aim line needs both a selected camera of the right kind and a known point; otherwise this
  // is falsy.
  const aim = isSelected && cameraKindOf(item) === 'point-of-interest' && shown.pointOfInterest
  const lines = cameraGlyph(shown, CAMERA_SIZE * scenePixelAt(camera, shown.eye), hasFrustum ? canvas : null)
  if (aim) lines.push({ kind: 'aim', points: [shown.eye, aim] })
  return withItem(lines, item.id, isStrong)
}

/** A body with its lens, as large on the screen at any distance, and what it sees. */
function cameraGlyph(
  { eye, rotation, zoom }: CameraRecord,
  length: number,
  canvas: Size | null,
): SceneLine[] {
  // The body is laid out in the camera's own space, where it looks along positive z: the back lies
  // behind the eye, the lens before it. Rotation comes first and the move to the eye second.
  const place = multiply4(translation4(...eye), rotation)
  const rectangle = (width: number, height: number, z: number) =>
    placedCorners(place, [-width / 2, -height / 2, width / 2, height / 2], [z])
  const back = rectangle(length, 0.7 * length, -length)
  const front = rectangle(length, 0.7 * length, 0)
  const lens = rectangle(0.6 * length, 0.5 * length, 0.45 * length)
  const closed = (kind: SceneLine['kind'], points: Vector3[]): SceneLine => ({
    kind,
    points: [...points, firstOf(points)],
  })
  // Joins corners by index, so both lists need the same length and corner order. Those from
  // `rectangle` have that, and the frustum repeats the eye four times to match.
  const edges = (kind: SceneLine['kind'], from: Vector3[], to: Vector3[]) =>
    from.map((point, at): SceneLine => ({ kind, points: [point, to[at]!] }))
  const body = [
    ...[closed('camera', back), closed('camera', front), closed('camera', lens)],
    ...[...edges('camera', back, front), ...edges('camera', front, lens)],
  ]
  if (!canvas) return body
  // At the distance `zoom` the visible area is as large as the canvas, which fixes the slope of
  // the four edges.
  const seen = rectangle(canvas.width, canvas.height, zoom)
  return [...body, closed('frustum', seen), ...edges('frustum', [eye, eye, eye, eye], seen)]
}

/** What a light reaches and where it shines; ambient and environment lights are everywhere. */
function lightGlyph(light: SceneLight, aim: Vector3 | null, camera: CameraRecord): SceneLine[] {
  const { lightType, position, direction, rotation, falloff = 'none', coneAngle = 90 } = light
  const { radius = 0, falloffDistance = 0 } = light
  if (lightType === 'ambient' || lightType === 'environment') return []
  const size = LIGHT_SIZE * scenePixelAt(camera, position)
  // A smooth falloff ends beyond the radius: 300 with a distance of 200 reaches 500. The other
  // kinds end at the radius, and null means no limit to draw.
  const reach = falloff === 'none' ? null : radius + (falloff === 'smooth' ? falloffDistance : 0)
  if (lightType === 'point') {
    const icon = circleAround(position, cameraAxes(camera), size / 2)
    const axes: Vector3[] = [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ]
    // Three circles, in the xy, yz and zx planes, stand for the sphere.
    const spheres =
      reach === null
        ? []
        : axes.map((_, at) => circleAround(position, [axes[at]!, axes[(at + 1) % 3]!], reach))
    return [
      { kind: 'light', points: icon },
      ...spheres.map((points): SceneLine => ({ kind: 'reach', points })),
    ]
  }
  // The point aimed at wins, then the reach. With neither, the length is six icon sizes, which
  // keeps it steady on the screen.
  const length = aim ? length3(subtract3(aim, position)) : (reach ?? 6 * size)
  const end = add3(position, scale3(direction, length))
  // The light's rotation in place of the camera's gives the two directions across the beam.
  const [right, down] = cameraAxes({ ...camera, rotation })
  const aimLine: SceneLine = { kind: 'aim', points: [position, end] }
  if (lightType === 'directional') {
    return [aimLine, { kind: 'light', points: circleAround(position, [right, down], size / 2) }]
  }
  // At 180 degrees the tangent would have no bound, so the angle stops at 178. A cone of 90
  // degrees has a radius equal to its length, as the tangent of 45 degrees is 1.
  const cone = circleAround(end, [right, down], length * Math.tan(radians(Math.min(178, coneAngle) / 2)))
  const quarters = [0, 1, 2, 3].map((quarter) => cone[(quarter * CIRCLE_STEPS) / 4]!)
  return [
    aimLine,
    { kind: 'light', points: cone },
    ...quarters.map((point): SceneLine => ({ kind: 'light', points: [position, point] })),
  ]
}

/**
 * Takes a plain pair as well as the three directions of `cameraAxes`.
 */
type Axes = readonly [Vector3, Vector3, ...unknown[]]

function circleAround(centre: Vector3, [a, b]: Axes, radius: number): Vector3[] {
  // One point more than there are steps, so the last falls on the first and closes the circle.
  return Array.from({ length: CIRCLE_STEPS + 1 }, (_, step) => {
    const angle = radians((360 * step) / CIRCLE_STEPS)
    return add3(centre, add3(scale3(a, Math.cos(angle) * radius), scale3(b, Math.sin(angle) * radius)))
  })
}

/**
 * Makes copies, and replaces any `isStrong` that a line had.
 */
function withItem(lines: readonly SceneLine[], itemId: string, isStrong: boolean): SceneLine[] {
  return lines.map((line) => ({ ...line, itemId, isStrong }))
}
