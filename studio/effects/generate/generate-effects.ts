import type { GpuEffectDefinition } from '@/document/records'
import { audioSpectrum, audioWaveform } from './audio-visuals'
import { beam } from './beam'
import { cellPattern } from './cell-pattern'
import { fractalNoise } from './fractal-noise'
import { fourColorGradient, gradientRamp } from './gradients'
import { checkerboard, grid } from './grids'
import { lensFlare } from './lens-flare'
import { lightning } from './lightning'
import { radioWaves } from './radio-waves'
import { writeOn } from './write-on'

export const GENERATE_EFFECTS: readonly GpuEffectDefinition[] = [
  gradientRamp,
  fourColorGradient,
  checkerboard,
  grid,
  fractalNoise,
  cellPattern,
  lensFlare,
  lightning,
  beam,
  radioWaves,
  writeOn,
  audioSpectrum,
  audioWaveform,
]
