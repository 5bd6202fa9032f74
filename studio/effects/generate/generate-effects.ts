/*
 * Gathers the generator effects into one read-only list.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { audioSpectrum, audioWaveform } from './audio-visuals'
import { beam } from './beam'
import { cellPattern } from './cell-pattern'
import { fractalNoise } from './fractal-noise'
import { fourColorGradient, gradientRampEffect } from './gradients'
import { checkerboard, grid } from './grids'
import { lensFlare } from './lens-flare'
import { lightning } from './lightning'
import { radioWaves } from './radio-waves'
import { writeOn } from './write-on'

/**
 * The page tests run over this list too, so an effect added here is also checked for drawing
 * nothing outside its layer.
 */
export const GENERATE_EFFECTS: readonly GpuEffectDefinition[] = [
  gradientRampEffect,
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
