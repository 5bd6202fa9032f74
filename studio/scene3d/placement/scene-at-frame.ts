/*
 * Builds the 3D scene of a timeline at one frame and helps flat layers and drawings relate to it.
 * The evaluation wraps the timeline in lookups by id, picks the active camera and the live lights,
 * and hands them to the resolver that it returns. For a flat layer, the host search finds the 3D
 * layer that carries it, and the mapping then puts its points on that host's plane. The scale
 * helper works on a finished placement instead.
 */
import { cameraSchedule } from '@/animation/values/camera-schedule'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import { cornersOfRect, distanceBetween, edgesOf, type Point, type Size } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { layersInOrder } from '@/document/core/tracks'
import type { ItemKeyframes, ItemTransform, TimelineItem, Track } from '@/document/records'
import { add3, scale3, subtract3 } from '../math/vectors'
import type { Layer3DPlacement } from '../records'
import { Scene3DResolver } from './scene-resolver'
import { makeSceneSource } from './scene-route'

export interface SceneTimeline extends Size {
  items: readonly TimelineItem[]
  tracks: readonly Track[]
  keyframes: readonly ItemKeyframes[]
  fps: number
  /** What is being dragged, by item id. */
  previews?: Readonly<Record<string, Partial<ItemTransform>>>
}

/** The scene as it stands at a frame, in px of the canvas. */
export function evaluateScene3d(timeline: SceneTimeline, frame: number): Scene3DResolver {
  const { items, tracks, keyframes, fps, width, height, previews } = timeline
  const itemById = new Map(items.map((item) => [item.id, item]))
  const keysById = new Map(keyframes.map((container) => [container.itemId, container]))
  // Stays undefined when nothing is dragged; otherwise one lookup serves both the flat and the 3D
  // preview values.
  const getPreview = previews && ((id: string) => previews[id])
  // Expressions and the scene share this schedule, so both see the same camera at a frame.
  const cameraAt = cameraSchedule(tracks, items)
  const source = makeSceneSource({
    canvas: {
      width,
      height,
      fps,
      logicalWidth: width,
      logicalHeight: height,
      colorSpace: 'srgb',
      colorBlending: 'linear',
      hdrPeak: 1,
      strictEffects: false,
      getExpressionItem: (id) => itemById.get(id),
      getExpressionItems: () => layersInOrder(items, tracks),
      expressionCameraAt: cameraAt,
      getExpressionKeyframes: (id) => keysById.get(id),
      getPreviewTransform: getPreview,
      getPreview3D: getPreview,
      evaluationSession: createEvaluationSession(),
    },
  })
  // A light on a track that isn't listed gets order 0 below.
  const orderOf = new Map(tracks.map((track) => [track.id, track.order]))
  const lights = items
    .filter(({ type, from, durationInFrames }) => {
      // The end is exclusive: a light from 10 that lasts 5 frames is live at 10 to 14 and gone at
      // 15.
      return type === 'light' && from <= frame && frame < from + durationInFrames
    })
    .map(({ id, trackId }) => ({ id, trackOrder: orderOf.get(trackId) ?? 0 }))
  return new Scene3DResolver(source, frame, cameraAt(frame), lights)
}

/** The nearest 3D layer that carries a flat one. */
export function hostOfFlatLayer(scene: Scene3DResolver, item: TimelineItem): TimelineItem | null {
  if (item.threeD) return null
  // Ends the climb when parents form a loop; without it, flat layers that carry each other would
  // keep the loop running.
  const met = new Set([item.id])
  let parent = scene.item(item.transformParent?.parentItemId ?? '')
  while (parent && !met.has(parent.id)) {
    if (parent.threeD) return parent
    met.add(parent.id)
    parent = scene.item(parent.transformParent?.parentItemId ?? '')
  }
  return null
}

/** Carries points of the flat canvas onto the host's plane, both boxes clockwise from the top left. */
export function mapThroughHost(
  corners: readonly Point[],
  hostBox: readonly Point[],
  hostCorners: readonly Vector3[],
): Vector3[] {
  const [origin, right, , down] = hostBox as [Point, Point, Point, Point]
  const [origin3, right3, , down3] = hostCorners as [Vector3, Vector3, Vector3, Vector3]
  const across = { x: right.x - origin.x, y: right.y - origin.y }
  const along = { x: down.x - origin.x, y: down.y - origin.y }
  // Twice the signed area of the triangle on the two edges; the 1 avoids dividing by zero when the
  // box has no area.
  const area = across.x * along.y - across.y * along.x || 1
  return corners.map(({ x, y }) => {
    const offset = { x: x - origin.x, y: y - origin.y }
    // Shares of the way along the top and the left edge. In a 100 px box at (850, 450) the point
    // (950, 500) gives u = 100 * 100 / 10000 = 1 and v = 50 * 100 / 10000 = 0.5. Points outside
    // the box go beyond 0 to 1 and land on the plane extended.
    const u = (offset.x * along.y - offset.y * along.x) / area
    const v = (offset.y * across.x - offset.x * across.y) / area
    return add3(origin3, add3(scale3(subtract3(right3, origin3), u), scale3(subtract3(down3, origin3), v)))
  })
}

/** Canvas px for a px of the layer, where it shows largest; 1 when it can't be seen. */
export function placementScale({ plane, project }: Layer3DPlacement): number {
  const { width, height } = plane
  const quad = width > 0 && height > 0 && project(cornersOfRect({ x: 0, y: 0, width, height }))
  // Also covers a plane with any corner at or behind the camera.
  if (!quad) return 1
  // Edges alternate from the top one, so even ones are measured against the width. A 200 by 100
  // plane whose top shows 300 px long and right side 200 px gives 1.5 and 2, and the larger wins.
  const scales = edgesOf(quad).map(
    ([from, to], at) => distanceBetween(from, to) / (at % 2 === 0 ? width : height),
  )
  return Math.max(...scales)
}
