import type { Vector3 } from '@/base/matrix4'
import type { CameraItem, LightItem, TimelineItem } from '@/document/records'
import { lightAims } from '../math/layer-model'

export type AimMode = 'off' | 'path' | 'point-of-interest'

/** Cameras, lights and models stand in the scene without the 3D switch. */
export function is3DByType({ type }: Pick<TimelineItem, 'type'>): boolean {
  return type === 'camera' || type === 'light' || type === 'model'
}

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
