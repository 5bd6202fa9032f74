import type { GpuEffectDefinition } from '@/document/records'
import { bilateralBlur } from './bilateral-blur'
import { radialBlur, zoomBlur } from './center-blurs'
import { boxBlur, gaussianBlur } from './square-blurs'
import { directionalBlur, motionBlur } from './streak-blurs'

export const BLUR_EFFECTS: readonly GpuEffectDefinition[] = [
  gaussianBlur,
  boxBlur,
  directionalBlur,
  motionBlur,
  radialBlur,
  zoomBlur,
  bilateralBlur,
]
