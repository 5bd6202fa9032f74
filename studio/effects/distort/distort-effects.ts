/*
 * Gathers the distortion effects from their modules into one list of definitions.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { bezierWarp } from './bezier-warp'
import { displacementMap } from './displacement-map'
import { flutedGlass } from './fluted-glass'
import { liquify } from './liquify-effect'
import { meshWarp } from './mesh-warp'
import { glassMosaic, rippleGlass } from './moulded-glass'
import { bulge, lensDistortion, ripple, triggerWave } from './radial-distortions'
import { pixelate, rgbSplit, twirl, wave } from './shifted-samples'
import { droste, offset, polarCoordinates, spherize } from './simple-warps'
import { blocks, kaleidoscope, mirror, motionTile } from './tilings'
import { transform } from './transform'
import { turbulentDisplace } from './turbulent-displace'

/**
 * Importing an effect above is not enough; it has to be entered here to be in the list. The
 * entries are the definitions themselves and not copies, and the `readonly` type keeps callers
 * from adding or removing any at compile time.
 */
export const DISTORT_EFFECTS: readonly GpuEffectDefinition[] = [
  transform,
  offset,
  bulge,
  spherize,
  lensDistortion,
  twirl,
  wave,
  ripple,
  triggerWave,
  turbulentDisplace,
  displacementMap,
  polarCoordinates,
  droste,
  motionTile,
  kaleidoscope,
  mirror,
  blocks,
  pixelate,
  rgbSplit,
  flutedGlass,
  rippleGlass,
  glassMosaic,
  bezierWarp,
  meshWarp,
  liquify,
]
