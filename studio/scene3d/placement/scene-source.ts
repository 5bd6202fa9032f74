import type { Layer3D } from '@/animation/values/evaluate-item'
import type { Vector3 } from '@/base/matrix4'
import type { DepthOfField } from '@/document/load/feature-fields'
import type {
  CameraItem,
  ItemTransform,
  LightItem,
  LightOptions,
  TimelineItem,
  TransformParent,
} from '@/document/records'

/** Where the values of a scene come from, in px of the canvas that is drawn; frames are those of the timeline. */
export interface Scene3DSource {
  width: number
  height: number
  item(id: string): TimelineItem | undefined
  pose(item: TimelineItem, frame: number): ScenePose
  lens(camera: CameraItem, frame: number): Lens
  light?(light: LightItem, frame: number): { options: LightOptions; pointOfInterest: Vector3 }
  depthOfField?(camera: CameraItem, frame: number, zoom: number): DepthOfField
}

/** A layer at a frame. */
export interface ScenePose {
  /** In the canvas, through flat parents. */
  world: ItemTransform
  /** In its parent's space. */
  local: ItemTransform
  flipX: boolean
  flipY: boolean
  layer3d?: Layer3D
  /** Stays in the picture plane. */
  planar: boolean
  binding?: TransformParent
}

export interface Lens {
  zoom: number
  /** From the canvas centre. */
  pointOfInterest: Vector3
}
