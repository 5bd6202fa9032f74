/*
 * Gathers the stylize effects, each defined in a module beside this one, into a single read-only
 * list.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { ascii } from './ascii'
import { cartoon } from './cartoon'
import { crt, scanlines, vhs } from './displays'
import { dither } from './dither'
import { edgeDetect, ink } from './edges'
import { emboss } from './emboss'
import { grain, vignette } from './film'
import { blockGlitch, colorGlitch } from './glitches'
import { glow } from './glow'
import { halftone } from './halftone'
import { pixelSort, pixelSortHq } from './pixel-sorts'
import { scatter, strobeLight } from './random-looks'
import { roughenEdges } from './roughen-edges'
import { sharpen } from './sharpen'
import { texturize } from './texturize'
import { posterize, threshold } from './tone-steps'

/**
 * The import alone does not put an effect on the list; it needs its own entry here. Both pixel
 * sorts are kept as separate effects with separate ids.
 */
export const STYLIZE_EFFECTS: readonly GpuEffectDefinition[] = [
  sharpen,
  glow,
  vignette,
  grain,
  posterize,
  threshold,
  cartoon,
  ink,
  edgeDetect,
  emboss,
  halftone,
  dither,
  ascii,
  vhs,
  crt,
  scanlines,
  colorGlitch,
  blockGlitch,
  pixelSortHq,
  pixelSort,
  scatter,
  strobeLight,
  roughenEdges,
  texturize,
]
