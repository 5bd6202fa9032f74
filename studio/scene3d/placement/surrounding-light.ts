/*
 * Wraps environment settings as a light record whose position, direction and rotation are fixed
 * neutral values; only id and environment vary.
 */
import { IDENTITY4 } from '@/base/matrix4'
import type { LightOptions } from '@/document/records'
import type { SceneLight } from '../pass/records'

/** Light from all around that no layer brings. */
export function surroundingLight(id: string, environment: LightOptions['environment']): SceneLight {
  return {
    id,
    trackOrder: 0,
    lightType: 'environment',
    position: [0, 0, 0],
    direction: [0, 0, 1],
    rotation: IDENTITY4,
    environment,
  }
}
