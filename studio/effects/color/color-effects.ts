/*
 * Gathers the colour effects defined in the neighbouring modules into one typed list.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { blackWhite } from './black-white'
import { channelMixer, colorBalance } from './color-mixers'
import { colorWheels } from './color-wheels'
import { curves } from './curves'
import { gradientMap } from './gradient-map'
import { lut } from './lut'
import { photoFilter } from './photo-filter'
import { grayscale, hueShift, invert, saturation, sepia, temperature } from './saturation'
import { powerWindow, secondaryQualifier } from './secondary-grades'
import { selectiveColor } from './selective-color'
import { shadowsHighlights } from './shadows-highlights'
import { brightness, contrast, exposure, levels } from './tone'
import { vibrance } from './vibrance'

/**
 * Importing a definition isn't enough for it to be found through this list; it has to be entered
 * here as well. The entries are the definition objects themselves, not copies, so a change to one
 * would show wherever it is used.
 */
export const COLOR_EFFECTS: readonly GpuEffectDefinition[] = [
  brightness,
  contrast,
  exposure,
  saturation,
  vibrance,
  hueShift,
  temperature,
  levels,
  curves,
  shadowsHighlights,
  colorWheels,
  secondaryQualifier,
  powerWindow,
  lut,
  colorBalance,
  selectiveColor,
  channelMixer,
  photoFilter,
  blackWhite,
  gradientMap,
  grayscale,
  sepia,
  invert,
]
