import type { BatchOperation, FamiliesOf } from '../operation-family'
import { SCENE_3D_OPERATIONS } from '../scene/scene-3d-operations'
import { AUDIO_OPERATIONS } from './audio-operations'
import { BAKE_OPERATIONS } from './bake-operations'
import { CAPTION_FINISHING } from './caption-finishing'
import { DRIVER_OPERATIONS } from './driver-operations'
import { EFFECT_OPERATIONS } from './effect-operations'
import { GROUP_STATE_OPERATIONS } from './group-state-operations'
import { KEYFRAME_OPERATIONS } from './keyframe-operations'
import { LAYER_LOOK_OPERATIONS } from './layer-look-operations'
import { LAYOUT_OPERATIONS } from './layout-operation'
import { PUPPET_OPERATIONS } from './puppet-operations'
import { SHAPE_OPERATIONS } from './shape-operations'
import { TEXT_MOTION_OPERATIONS } from './text-motion-operations'
import { TEXT_STYLE_OPERATIONS } from './text-style-operations'
import { TRANSITION_OPERATIONS } from './transition-operations'

/** The operations of `finish_timeline` and `edit_3d`. */
export const FINISHING_OPERATIONS: FamiliesOf<BatchOperation> = {
  ...TEXT_STYLE_OPERATIONS,
  ...SHAPE_OPERATIONS,
  ...LAYER_LOOK_OPERATIONS,
  ...LAYOUT_OPERATIONS,
  ...EFFECT_OPERATIONS,
  ...AUDIO_OPERATIONS,
  ...KEYFRAME_OPERATIONS,
  ...DRIVER_OPERATIONS,
  ...BAKE_OPERATIONS,
  ...TEXT_MOTION_OPERATIONS,
  ...TRANSITION_OPERATIONS,
  ...CAPTION_FINISHING,
  ...GROUP_STATE_OPERATIONS,
  ...PUPPET_OPERATIONS,
  ...SCENE_3D_OPERATIONS,
}
