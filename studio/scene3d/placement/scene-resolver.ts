import { DEFAULT_LAYER_3D, type Layer3D } from '@/animation/values/evaluate-item'
import type { Size } from '@/base/geometry'
import { type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { DepthOfField } from '@/document/load/feature-fields'
import type { CameraItem, TimelineItem } from '@/document/records'
import {
  cameraFor,
  defaultCamera,
  layerTurn3D,
  lookAt,
  rotationMatrix,
  turnOfAxes,
} from '../math/layer-model'
import { orientationAlongPath } from '../math/path-aim'
import { toCameraSpace } from '../math/projection'
import { add3, normalize3, placedCorners, scale3 } from '../math/vectors'
import type { SceneLight } from '../pass/records'
import type { CameraRecord, LayerPlane } from '../records'
import { type AimMode, cameraKindOf, lightAimOf } from './layer-lookups'
import { placePlane } from './layer-plane'
import { SceneFrames } from './scene-frames'
import type { Lens, Scene3DSource } from './scene-source'

export interface LightEntry {
  id: string
  trackOrder: number
}

interface PlacedPlane {
  plane: LayerPlane
  placement: Matrix4
}

/** Where everything of one composition stands at one frame; make a new one for the next. */
export class Scene3DResolver {
  readonly camera: CameraRecord
  readonly isDefaultCamera: boolean
  /** Null with the default camera. */
  readonly activeCameraId: string | null
  private readonly cameraItem: CameraItem | null
  private readonly frames: SceneFrames
  private readonly aims = new Map<string, Matrix4 | null>()
  /** With the aims found so far. */
  private aimed: { frames: SceneFrames; count: number } | null = null
  private readonly planes = new Map<string, PlacedPlane[]>()
  private placedLights: SceneLight[] | null = null

  constructor(
    private readonly source: Scene3DSource,
    private readonly frame: number,
    activeCameraId: string | null,
    private readonly lightEntries: readonly LightEntry[],
    /** Looks through this one instead. */
    camera?: CameraRecord,
  ) {
    this.frames = new SceneFrames(source, frame)
    const active = activeCameraId === null ? undefined : source.item(activeCameraId)
    this.cameraItem = active?.type === 'camera' ? active : null
    this.activeCameraId = this.cameraItem?.id ?? null
    this.isDefaultCamera = !camera && !this.cameraItem
    this.camera = camera ?? (this.cameraItem ? this.cameraOf(this.cameraItem) : defaultCamera(source))
  }

  item(id: string): TimelineItem | undefined {
    return this.source.item(id)
  }

  /** As seen through this camera, active or not. */
  cameraOf(item: CameraItem): CameraRecord {
    const { zoom, pointOfInterest } = this.lensOf(item)
    const { eye, rotation } = this.orientedPlace(item, cameraKindOf(item), pointOfInterest)
    return {
      ...cameraFor(eye, rotation, zoom, this.source),
      pointOfInterest: this.pointOfInterestOf(item),
    }
  }

  /** Where a camera or light stands and looks; the point counts from the canvas centre. */
  orientedPlace(
    item: TimelineItem,
    aimMode: AimMode,
    pointOfInterest: Vector3,
  ): { eye: Vector3; rotation: Matrix4 } {
    const { parent, transform } = this.frames.ownSpace(item.id)
    const eye = this.frames.anchorPoint(item.id)
    const own = multiply4(layerTurn3D(this.layer3DOf(item.id)), rotationMatrix(0, 0, transform.rotation))
    const aim =
      aimMode === 'path'
        ? this.pathAim(item)
        : aimMode === 'point-of-interest'
          ? lookAt(eye, placePoint4(parent, this.fromCentre(pointOfInterest)))
          : null
    return { eye, rotation: multiply4(aim ?? rotationPart(parent), own) }
  }

  lights(): readonly SceneLight[] {
    const readLight = this.source.light
    if (!readLight) return []
    this.placedLights ??= this.lightEntries.flatMap(({ id, trackOrder }) => {
      const item = this.source.item(id)
      if (item?.type !== 'light') return []
      const { options, pointOfInterest } = readLight(item, this.frame)
      const aimMode = lightAimOf({ light: options })
      const { eye, rotation } = this.orientedPlace(item, aimMode, pointOfInterest)
      const { label } = item
      return [{ ...options, id, trackOrder, label, position: eye, ...aimedFields(rotation) }]
    })
    return this.placedLights
  }

  lensOf(item: CameraItem): Lens {
    return this.source.lens(item, this.frame)
  }

  /** In the scene. */
  pointOfInterestOf(item: TimelineItem): Vector3 {
    const point =
      item.type === 'camera'
        ? this.lensOf(item).pointOfInterest
        : item.type === 'light'
          ? this.source.light?.(item, this.frame).pointOfInterest
          : undefined
    return placePoint4(this.frames.ownSpace(item.id).parent, this.fromCentre(point ?? [0, 0, 0]))
  }

  /** Of the active camera; null when everything is sharp. */
  depthOfField(): DepthOfField | null {
    if (!this.cameraItem) return null
    const settings = this.depthOfFieldOf(this.cameraItem, this.camera.zoom)
    return settings?.enabled ? settings : null
  }

  depthOfFieldOf(camera: CameraItem, zoom: number): DepthOfField | null {
    return this.source.depthOfField?.(camera, this.frame, zoom) ?? null
  }

  /** The turn of a 3D layer that follows its path or faces the camera. */
  aimOf(item: TimelineItem): Matrix4 | null {
    if (!item.threeD || (item.autoOrient !== 'path' && item.autoOrient !== 'camera')) return null
    const known = this.aims.get(item.id)
    if (known !== undefined) return known
    const aim =
      item.autoOrient === 'path'
        ? this.pathAim(item)
        : lookAt(this.camera.eye, this.frames.anchorPoint(item.id))
    this.aims.set(item.id, aim)
    return aim
  }

  /** Such a layer looks the same drawn by the flat perspective of the canvas. */
  usesLegacyProjection(item: TimelineItem): boolean {
    return this.isDefaultCamera && !this.hasParent3D(item.id) && !this.hasAimInChain(item)
  }

  /** From px of the layer's box, counted from its top left corner, into the scene. */
  placementOf(item: TimelineItem): Matrix4 {
    if (!this.hasAimInChain(item)) return this.frames.placement(item.id)
    const count = [...this.aims.values()].filter((aim) => aim !== null).length
    if (this.aimed?.count !== count) {
      this.aimed = { frames: new SceneFrames(this.source, this.frame, this.aims), count }
    }
    return this.aimed.frames.placement(item.id)
  }

  /** The same for a layer that is drawn as this plane. */
  placementWith(item: TimelineItem, plane: LayerPlane): Matrix4 {
    if (this.hasParent3D(item.id)) {
      // The plane has grown with its parents already, as the placement would once more.
      const { width, height } = this.boxSize(item.id)
      const [x, y] = [width / plane.width, height / plane.height]
      return multiply4(this.placementOf(item), [x, 0, 0, 0, 0, y, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1])
    }
    const placed = this.planes.get(item.id) ?? []
    const known = placed.find((entry) => isSamePlane(entry.plane, plane))
    if (known) return known.placement
    const placement = placePlane(plane, this.layer3DOf(item.id), this.aimOf(item) ?? undefined)
    this.planes.set(item.id, [...placed, { plane, placement }])
    return placement
  }

  /** Of the layer's box in the scene, clockwise from the top left; at each of these depths behind its plane. */
  corners(item: TimelineItem, depths: readonly number[] = [0]): Vector3[] {
    const { width, height } = this.boxSize(item.id)
    return placedCorners(this.placementOf(item), [0, 0, width, height], depths)
  }

  /** px from the camera to the middle of the layer; 0 or less behind it. */
  depthOf(item: TimelineItem, camera = this.camera): number {
    const corners = this.corners(item)
    return toCameraSpace(camera, scale3(corners.reduce(add3), 1 / corners.length))[2]
  }

  boxSize(id: string): Size {
    const { width, height } = this.frames.ownSpace(id).transform
    return { width, height }
  }

  /** What turns a place in the scene into position values. */
  positionInParent(id: string): { anchor: Vector3; values: Vector3; parent: Matrix4; rotation: number } {
    const { parent, anchor, transform } = this.frames.ownSpace(id)
    const { z } = this.layer3DOf(id)
    return {
      anchor: [anchor.x, anchor.y, z],
      values: [transform.x, transform.y, z],
      parent,
      rotation: transform.rotation,
    }
  }

  /** The layer's anchor in the scene. */
  positionInWorld(id: string): Vector3 {
    return this.frames.anchorPoint(id)
  }

  /** The space that the layer's position values count in. */
  valueSpace(id: string): Matrix4 {
    return this.frames.valueSpace(id)
  }

  /** What a child that is bound to this layer keeps of it. */
  referenceFor(id: string): Matrix4 {
    return this.frames.referenceFor(id)
  }

  hasParent3D(id: string): boolean {
    return this.frames.parent3D(id) !== null
  }

  layer3DOf(id: string): Layer3D {
    return this.frames.pose(id)?.layer3d ?? DEFAULT_LAYER_3D
  }

  private hasAimInChain(item: TimelineItem): boolean {
    const met = new Set<string>()
    let found = false
    for (let id: string | null = item.id; id !== null && !met.has(id); id = this.frames.parent3D(id)) {
      met.add(id)
      const link = id === item.id ? item : this.source.item(id)
      // All of them are asked, as the placement needs every aim.
      if (link && this.aimOf(link)) found = true
    }
    return found
  }

  private pathAim(item: TimelineItem): Matrix4 | null {
    return orientationAlongPath(item, this.frame, (frame) =>
      frame === this.frame
        ? this.frames.anchorPoint(item.id)
        : new SceneFrames(this.source, frame).anchorPoint(item.id),
    )
  }

  private fromCentre([x, y, z]: Vector3): Vector3 {
    return [this.source.width / 2 + x, this.source.height / 2 + y, z]
  }
}

function rotationPart(matrix: Matrix4): Matrix4 {
  const axis = (column: number, fallback: Vector3) =>
    normalize3([matrix[column]!, matrix[column + 1]!, matrix[column + 2]!]) ?? fallback
  return turnOfAxes(axis(0, [1, 0, 0]), axis(4, [0, 1, 0]), axis(8, [0, 0, 1]))
}

function aimedFields(rotation: Matrix4): Pick<SceneLight, 'direction' | 'rotation'> {
  return { direction: [rotation[8]!, rotation[9]!, rotation[10]!], rotation }
}

function isSamePlane(a: LayerPlane, b: LayerPlane): boolean {
  return (Object.keys(a) as (keyof LayerPlane)[]).every((field) => a[field] === b[field])
}
