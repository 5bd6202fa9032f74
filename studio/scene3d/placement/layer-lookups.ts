import { evaluateLane } from '@/animation/values/interpolation'
import { itemSourceMomentAt } from '@/animation/values/source-time'
import type { Vector3 } from '@/base/matrix4'
import type { CameraItem, ItemKeyframes, LightItem, ModelItem, TimelineItem } from '@/document/records'
import { lightAims } from '../math/layer-model'
import type { ModelPose } from '../pass/records'

export type AimMode = 'off' | 'path' | 'point-of-interest'

export { is3DByType } from '@/document/core/item-rules'

/** What a camera aims at. */
export function cameraKindOf({ camera }: Pick<CameraItem, 'camera'>): AimMode {
  return camera.autoOrient ?? (camera.kind === 'two-node' ? 'point-of-interest' : 'off')
}

/** What a light aims at; some types have no direction. */
export function lightAimOf({ light }: Pick<LightItem, 'light'>): AimMode {
  return lightAims(light.lightType) ? (light.autoOrient ?? 'point-of-interest') : 'off'
}

/** As stored, from the canvas centre. */
export function cameraPlaceAndAim({ transform }: Pick<TimelineItem, 'transform'>): {
  position: Vector3
  pointOfInterest: Vector3
} {
  const { x = 0, y = 0, z = 0 } = transform ?? {}
  const { pointOfInterestX = 0, pointOfInterestY = 0, pointOfInterestZ = 0 } = transform ?? {}
  return { position: [x, y, z], pointOfInterest: [pointOfInterestX, pointOfInterestY, pointOfInterestZ] }
}

export function modelMediaIdOf(item: TimelineItem): string | undefined {
  return item.type === 'model' && item.source.kind === 'gltf' ? item.source.mediaId : undefined
}

const MORPH_KEY = /^morph:([^:]+):([^:]+)$/

/** The moment of the model's animation and the weights of its morph targets at a frame of the timeline. */
export function modelPoseAt(
  item: ModelItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): ModelPose {
  const { clip, loop = 'loop' } = item.model ?? {}
  // Only animated models have a length of their own.
  const isAnimated = clip !== undefined || item.sourceEnd !== undefined
  const seconds = isAnimated ? itemSourceMomentAt(item, frame, fps, undefined, keyframes) : 0
  const morphs = (keyframes?.properties ?? []).flatMap(({ property, keyframes: keys }) => {
    const [, mesh, target] = MORPH_KEY.exec(property) ?? []
    return mesh && target ? [{ mesh, target, weight: evaluateLane(keys, frame - item.from, 0, fps) }] : []
  })
  return { animation: isAnimated ? { name: clip, seconds, loop } : null, morphs }
}
