import type { TransitionShaderRecord } from './look-record'
import { blinds, cardFlip, cover } from './looks/cards'
import {
  additiveDissolve,
  blurDissolve,
  dipToColorDissolve,
  dissolve,
  nonAdditiveDissolve,
  smoothCut,
} from './looks/dissolves'
import { chromatic, glitchCut, liquidDistort } from './looks/distortions'
import { filmGateSlip, lightLeakBurn, sparkles } from './looks/light'
import { lensWarpZoom, radialBlurCut, zoomThrough } from './looks/motion'
import { clockWipe, fade, flip, iris, pixelateCut, slide, wipe } from './looks/plain'
import { gravityDrop, gridDissolve, pageBurn, staggeredBlocks } from './looks/tiles'

/** The built-in looks of the GPU by id, in the order in which lists show them. */
export const transitionShaders: ReadonlyMap<string, TransitionShaderRecord> = new Map(
  [
    dissolve,
    additiveDissolve,
    blurDissolve,
    dipToColorDissolve,
    nonAdditiveDissolve,
    smoothCut,
    sparkles,
    glitchCut,
    pixelateCut,
    chromatic,
    radialBlurCut,
    fade,
    wipe,
    slide,
    flip,
    clockWipe,
    iris,
    liquidDistort,
    lensWarpZoom,
    lightLeakBurn,
    filmGateSlip,
    cover,
    cardFlip,
    blinds,
    staggeredBlocks,
    gridDissolve,
    gravityDrop,
    pageBurn,
    zoomThrough,
  ].map((look) => [look.id, look]),
)
