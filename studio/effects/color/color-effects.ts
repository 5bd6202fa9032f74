import type { GpuEffectDefinition } from '@/document/records'
import { colorWheels } from './color-wheels'
import { curves } from './curves'
import { lut } from './lut'
import { grayscale, hueShift, invert, saturation, sepia, temperature } from './saturation'
import { brightness, contrast, exposure, levels } from './tone'

export const COLOR_EFFECTS: readonly GpuEffectDefinition[] = [
  brightness,
  contrast,
  exposure,
  saturation,
  hueShift,
  temperature,
  levels,
  curves,
  colorWheels,
  lut,
  grayscale,
  sepia,
  invert,
]
