import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import type { FamiliesOf } from '../operation-family'
import { BODY_OPERATIONS } from './scene-3d-bodies'
import { CAMERA_OPERATIONS } from './scene-3d-cameras'
import { LIGHT_OPERATIONS } from './scene-3d-lights'

/** The operations of `edit_3d`. */
export const SCENE_3D_OPERATIONS: FamiliesOf<Scene3DOperation> = {
  ...CAMERA_OPERATIONS,
  ...LIGHT_OPERATIONS,
  ...BODY_OPERATIONS,
}
