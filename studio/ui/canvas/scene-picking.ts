/*
 * Finds the item under a pointer in the 3D scene. `buildPickStack` gathers what is shown at the
 * frame, from the top down, and `pickInStack` then tests one point against it, icons first. Layers
 * and models are hit by bringing the view ray into their own space, where the tests are simple.
 * Masks of pictures load in the background and are shared by all stacks, so an answer can change
 * once one arrives.
 */
import { context2D } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { IDENTITY4, invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import { isIn3D } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { visibleTracks } from '@/document/core/tracks'
import type { ShapeItem, TimelineItem } from '@/document/records'
import { modelBoxMatrix } from '@/document/values/model-box'
import { isShownAt } from '@/render/frame/render-plan'
import { buildShapeOutline, hasStroke } from '@/render/shapes/draw-shape'
import { projectPoint } from '@/scene3d/math/projection'
import { add3, cross3, dot3, placedCorners, subtract3 } from '@/scene3d/math/vectors'
import { posedShapeOf } from '@/scene3d/pass/drawn-models'
import type { GizmoScene } from './gizmo-scene'
import { type Ray, viewRay } from './view-rays'

/** The triangles of a model lie in a space of their own. */
type PickTarget = { id: string } & (
  | { kind: 'model'; placement: Matrix4; triangles: ArrayLike<number> }
  | { kind: 'plane'; placement: Matrix4; size: Size; alphaAt?(place: Point): number }
)

/** From the top: 3D layers next to each other are one run, in which the nearest wins. */
interface PickStack {
  icons: { id: string; point: Vector3 }[]
  entries: ({ kind: 'run'; targets: PickTarget[] } | { kind: 'flat'; id: string })[]
}

/** How opaque a picture is, a byte a px. */
interface AlphaMask {
  width: number
  height: number
  alpha: Uint8Array
}

/** px of the longer side. */
const LARGEST_SIDE = 256

const log = createLogger('Canvas')

/** Null while it loads and when it can't be had. */
const masks = new Map<string, AlphaMask | null>()

/** px of the canvas, at a view of full size. */
const ICON_REACH = 14
/** 0 to 255. What is clearer lets the pointer through. */
const LEAST_ALPHA = 16
/**
 * Below this a ray counts as running along the layer, and dividing by its z would give a useless
 * distance.
 */
const PARALLEL = 1e-12

/** What a pointer may find at the scene's frame. */
export function buildPickStack({ scene, frame, viewport }: GizmoScene): PickStack {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  const stack: PickStack = { icons: [], entries: [] }
  // `toSorted` copies, so the store's own track list keeps its order. The track with the lowest
  // `order` comes first and is the topmost.
  const items = visibleTracks(tracks)
    .toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
    .flatMap(({ id }) => itemsByTrackId.get(id) ?? [])
    .filter((item) => isShownAt(item, frame))
  for (const item of items) {
    if (item.type === 'camera' || item.type === 'light') {
      // The camera looked through has no icon in its own view, just as it has no glyph there.
      const isLookedThrough = item.id === scene.activeCameraId && viewport.view === 'camera'
      if (!isLookedThrough) stack.icons.push({ id: item.id, point: scene.positionInWorld(item.id) })
    } else if (!isIn3D(item)) {
      stack.entries.push({ kind: 'flat', id: item.id })
    } else {
      // A flat layer ends the run. With 3D layers A and B, flat C and 3D D from the top, the
      // entries are A with B, then C, then D. So D can't win over C, however near it is.
      const last = stack.entries.at(-1)
      if (last?.kind === 'run') last.targets.push(pickTargetOf(item, scene))
      else stack.entries.push({ kind: 'run', targets: [pickTargetOf(item, scene)] })
    }
  }
  return stack
}

/** The layer under a point of the canvas; null above nothing. */
export function pickInStack(
  { icons, entries }: PickStack,
  { camera }: GizmoScene,
  point: Point,
  pickScale: number,
  isOnFlat: (itemId: string) => boolean,
): string | null {
  // Icons win over all layers, and the first in reach is taken, not the nearest. The reach is in
  // canvas px: at a pick scale of 0.5 it is 28.
  const icon = icons.find(({ point: place }) => {
    const shown = projectPoint(camera, place)
    return shown && Math.hypot(shown[0] - point.x, shown[1] - point.y) < ICON_REACH / pickScale
  })
  if (icon) return icon.id
  const ray = viewRay(camera, point)
  for (const entry of entries) {
    if (entry.kind === 'flat') {
      if (isOnFlat(entry.id)) return entry.id
      continue
    }
    const hits = entry.targets.flatMap((target) => {
      const distance = target.kind === 'model' ? hitModel(ray, target) : hitPlane(ray, target)
      return distance === null ? [] : [{ id: target.id, distance }]
    })
    // At equal distances the earlier target stays, which is the upper one.
    if (hits.length > 0) return hits.reduce((a, b) => (b.distance < a.distance ? b : a)).id
  }
  return null
}

/** How far along the ray it meets a layer; null where that is clear. */
export function hitPlane(
  ray: Ray,
  { placement, size, alphaAt }: Extract<PickTarget, { kind: 'plane' }>,
): number | null {
  // In the layer's space it lies at z = 0, with its corner at the origin.
  const inside = rayInside(ray, placement)
  if (!inside) return null
  const { origin: start, direction: way } = inside
  if (Math.abs(way[2]) < PARALLEL) return null
  // Where z becomes 0: a start at z = -500 with a direction of z = 0.5 gives 1000.
  const distance = -start[2] / way[2]
  const place = { x: start[0] + way[0] * distance, y: start[1] + way[1] * distance }
  const isInside = place.x >= 0 && place.y >= 0 && place.x <= size.width && place.y <= size.height
  // Zero or less lies behind the start of the ray. The mask is asked last, so it only sees places
  // within the box.
  if (distance <= 0 || !isInside || (alphaAt && alphaAt(place) < LEAST_ALPHA)) return null
  return distance
}

function hitModel(ray: Ray, { placement, triangles }: Extract<PickTarget, { kind: 'model' }>): number | null {
  const inside = rayInside(ray, placement)
  return inside && hitTriangles(inside, triangles)
}

/** The ray in a placed space, with distances along it unchanged; null for a space that is flat. */
function rayInside({ origin, direction }: Ray, placement: Matrix4): Ray | null {
  const back = invert4(placement)
  if (!back) return null
  const start = placePoint4(back, origin)
  const end = add3(origin, direction)
  // The direction must not be brought to length 1. In a space scaled by 2 both the start and the
  // direction are halved, so the same factor still reaches the hit. That is why distances from
  // different targets can be compared in `pickInStack`.
  return { origin: start, direction: subtract3(placePoint4(back, end), start) }
}

/** The nearest of many triangles, nine numbers each, after Möller and Trumbore. */
export function hitTriangles({ origin, direction }: Ray, triangles: ArrayLike<number>): number | null {
  let nearest: number | null = null
  const corner = (at: number): Vector3 => [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
  // Numbers left over at the end that don't make a full triangle are ignored.
  for (let at = 0; at + 8 < triangles.length; at += 9) {
    const a = corner(at)
    const [ab, ac] = [subtract3(corner(at + 3), a), subtract3(corner(at + 6), a)]
    const across = cross3(direction, ac)
    const determinant = dot3(ab, across)
    // Near zero the ray runs along the triangle, or the triangle has no area. The sign isn't
    // looked at, so both faces can be hit.
    if (Math.abs(determinant) < 1e-18) continue
    const from = subtract3(origin, a)
    const u = dot3(from, across) / determinant
    const up = cross3(from, ab)
    const v = dot3(direction, up) / determinant
    const distance = dot3(ac, up) / determinant
    // `u` and `v` are the weights of the second and third corner. 0.7 and 0.5 are each in range,
    // but their sum of 1.2 lies outside the triangle.
    if (u < 0 || u > 1 || v < 0 || u + v > 1 || distance <= 0) continue
    if (nearest === null || distance < nearest) nearest = distance
  }
  return nearest
}

function pickTargetOf(item: TimelineItem, scene: GizmoScene['scene']): PickTarget {
  const { id } = item
  const placement = scene.placementOf(item)
  const size = scene.boxSize(id)
  if (item.type !== 'model') return { kind: 'plane', id, placement, size, ...alphaTestOf(item, size) }
  const depth = item.transform?.depth ?? size.height
  const shape = posedShapeOf(id)
  // Until there is a posed shape, the whole box of the model can be picked.
  if (!shape) return { kind: 'model', id, placement, triangles: boxTriangles(size, depth) }
  // The box matrix takes the triangles from the model's space into the layer's box, and the
  // placement then takes that into the scene. The depth is kept at 1 or more.
  const box = modelBoxMatrix(shape.bounds, { ...size, depth: Math.max(1, depth) }, item.model?.pivot)
  return { kind: 'model', id, placement: multiply4(placement, box), triangles: shape.triangles }
}

function alphaTestOf(item: TimelineItem, size: Size): { alphaAt?(place: Point): number } {
  if (item.type === 'shape') return { alphaAt: shapeAlphaTester(item, size) }
  const mask = item.type === 'image' && item.src && !item.crop ? loadAlphaMask(item.src) : null
  // Without a test the whole box takes the pointer. That goes for cropped pictures, and for others
  // until their mask is there.
  if (!mask) return {}
  const { width, height, alpha } = mask
  return {
    alphaAt({ x, y }) {
      // The right edge itself belongs to the box, so it needs the limit: on a layer 800 wide with
      // a mask of 256, x = 400 gives column 128, while x = 800 would give 256 and becomes 255.
      const column = Math.min(width - 1, Math.floor((x / size.width) * width))
      const row = Math.min(height - 1, Math.floor((y / size.height) * height))
      return alpha[row * width + column]!
    },
  }
}

/** All or nothing: on the shape's fill or its stroke. */
function shapeAlphaTester(shape: ShapeItem, size: Size): (place: Point) => number {
  const { path, area } = buildShapeOutline(shape, size, 0)
  // One px is enough, as nothing is drawn: the context only answers whether a point is in a path.
  const context = context2D(new OffscreenCanvas(1, 1))
  const hasFill = shape.fillColor !== 'none' && shape.fillColor !== 'transparent'
  return ({ x, y }) => {
    // A shape without a fill lets the pointer through in its middle and can be picked only on its
    // stroke.
    if (hasFill && area && context.isPointInPath(area, x, y, shape.fillRule)) return 255
    // Has to be set before the stroke is tested, as the context measures with its current line
    // width.
    context.lineWidth = shape.strokeWidth ?? 0
    return hasStroke(shape) && context.isPointInStroke(path, x, y) ? 255 : 0
  }
}

/** The sides of the box that a model stands in, around the plane of its layer. */
function boxTriangles({ width, height }: Size, depth: number): number[] {
  const corners = placedCorners(IDENTITY4, [0, 0, width, height], [-depth / 2, depth / 2])
  // Four corners for each of the six sides, in order around the side. This counts on
  // `placedCorners` giving the four at the first depth and then the four at the second.
  const sides = [0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 5, 4, 3, 2, 6, 7, 0, 3, 7, 4, 1, 2, 6, 5]
  const triangles: number[] = []
  for (let side = 0; side < sides.length; side += 4) {
    // Cuts a side along its diagonal into two triangles. Six sides make 12 triangles, or 108
    // numbers.
    for (const at of [0, 1, 2, 0, 2, 3]) triangles.push(...corners[sides[side + at]!]!)
  }
  return triangles
}

/** Starts loading on the first call and answers null until the mask is there. */
function loadAlphaMask(url: string): AlphaMask | null {
  if (!masks.has(url)) {
    // Set before the load starts, so that further calls don't start it again. After a failure null
    // stays, and the picture isn't tried a second time.
    masks.set(url, null)
    readAlpha(url).then(
      (mask) => masks.set(url, mask),
      (error: unknown) => log.warn('The clear parts of a picture are unknown', error),
    )
  }
  return masks.get(url) ?? null
}

async function readAlpha(url: string): Promise<AlphaMask> {
  const image = new Image()
  image.src = url
  // The natural size and the pixels are needed below, so the picture has to be decoded first. A
  // failure here ends in the log of `loadAlphaMask`.
  await image.decode()
  const { naturalWidth, naturalHeight } = image
  // Only ever shrinks: 4000 by 3000 becomes 256 by 192. A very thin picture would round to 0, so
  // each side keeps at least 1 px.
  const scale = Math.min(1, LARGEST_SIDE / Math.max(naturalWidth, naturalHeight))
  const width = Math.max(1, Math.round(naturalWidth * scale))
  const height = Math.max(1, Math.round(naturalHeight * scale))
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  context.drawImage(image, 0, 0, width, height)
  const { data } = context.getImageData(0, 0, width, height)
  // The data has four bytes a px with the opacity last; keeping only that takes a quarter of the
  // memory.
  return { width, height, alpha: Uint8Array.from({ length: width * height }, (_, at) => data[at * 4 + 3]!) }
}
