/*
 * Gathers the blur effects of the neighbouring modules, with the median, denoise and dust filters,
 * into one read-only list; it holds no logic, so a new effect joins by an import and an entry.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { bilateralBlur } from './bilateral-blur'
import { radialBlur, zoomBlur } from './center-blurs'
import { channelBlur } from './channel-blur'
import { compoundBlur } from './compound-blur'
import { lensBlur } from './lens-blur'
import { boxBlur, gaussianBlur } from './square-blurs'
import { directionalBlur, motionBlur } from './streak-blurs'
import { denoise, dustAndScratches, median } from './window-filters'

export const BLUR_EFFECTS: readonly GpuEffectDefinition[] = [
  gaussianBlur,
  boxBlur,
  lensBlur,
  directionalBlur,
  motionBlur,
  radialBlur,
  zoomBlur,
  bilateralBlur,
  channelBlur,
  compoundBlur,
  median,
  denoise,
  dustAndScratches,
]
