/*
 * Holds, for each transition id, its definition and the means to draw it, and fills the shared
 * registry while the module loads. Every definition of the catalogue is joined with the canvas
 * renderer listed under its id and, where a shader of that id exists, with the id for the GPU. A
 * definition with neither is registered all the same, with an empty renderer, so callers must
 * check what a renderer offers before they use it. Ids and definitions are listed in the order in
 * which they were first registered.
 */
import { createLogger } from '@/base/logger'
import { transitionDefinitions } from '@/document/core/transition-catalogue'
import type { TransitionDefinition } from '@/document/records'
import type { TransitionRenderer } from '../records'
import {
  additiveDissolveCanvas,
  blurDissolveCanvas,
  dipToColorDissolveCanvas,
  dissolveCanvas,
  fadeCanvas,
  nonAdditiveDissolveCanvas,
  smoothCutCanvas,
} from './canvas/dissolves'
import { maskedWipeCanvas, strokedWipeCanvas } from './canvas/masked-wipes'
import {
  clockWipeCanvas,
  coverCanvas,
  flipCanvas,
  irisCanvas,
  slideCanvas,
  wipeCanvas,
  zoomThroughCanvas,
} from './canvas/moves'
import { pageBurnCanvas } from './canvas/page-burn'
import { cornerTriangleCanvas, heartCanvas, irisShapeCanvas } from './canvas/shape-reveals'
import { sparklesCanvas } from './canvas/sparkles'
import {
  chromaticCanvas,
  filmGateSlipCanvas,
  glitchCanvas,
  lensWarpZoomCanvas,
  lightLeakBurnCanvas,
  liquidDistortCanvas,
  pixelateCanvas,
  radialBlurCanvas,
} from './canvas/stylised'
import {
  blindsCanvas,
  cardFlipCanvas,
  gravityDropCanvas,
  gridDissolveCanvas,
  staggeredBlocksCanvas,
} from './canvas/tile-looks'
import { transitionShaders } from './shader-catalogue'

const logger = createLogger('TransitionRegistry')

/**
 * Definition and renderer are stored as one entry, so neither can be there without the other.
 */
export class TransitionRegistry {
  private readonly entries = new Map<
    string,
    { definition: TransitionDefinition; renderer: TransitionRenderer }
  >()

  get size(): number {
    return this.entries.size
  }

  /**
   * An id that is taken is replaced with a warning, not refused. The map keeps its old place in
   * the order; only removing it first moves it to the end.
   */
  register(id: string, definition: TransitionDefinition, renderer: TransitionRenderer): void {
    if (this.entries.has(id)) logger.warn(`Transition "${id}" is being overwritten`)
    this.entries.set(id, { definition, renderer })
  }

  /**
   * True when there was an entry to remove, false for an unknown id.
   */
  unregister(id: string): boolean {
    return this.entries.delete(id)
  }

  has(id: string): boolean {
    return this.entries.has(id)
  }

  getRenderer(id: string): TransitionRenderer | undefined {
    return this.entries.get(id)?.renderer
  }

  getDefinition(id: string): TransitionDefinition | undefined {
    return this.entries.get(id)?.definition
  }

  /**
   * A new array at each call, but the definitions in it are the registered objects themselves.
   */
  getDefinitions(): TransitionDefinition[] {
    return [...this.entries.values()].map(({ definition }) => definition)
  }

  /**
   * A copy of the keys, so entries may be added or removed while a caller goes through it.
   */
  getIds(): string[] {
    return [...this.entries.keys()]
  }
}

/**
 * Looked up by the ids of the catalogue: an entry under an id that the catalogue lacks is never
 * registered. `morph` shares the drawing of `dissolve`. The calls that take a shape's name run
 * once, on load.
 */
const canvasRenderers: Readonly<Record<string, TransitionRenderer>> = {
  dissolve: dissolveCanvas,
  additiveDissolve: additiveDissolveCanvas,
  blurDissolve: blurDissolveCanvas,
  dipToColorDissolve: dipToColorDissolveCanvas,
  nonAdditiveDissolve: nonAdditiveDissolveCanvas,
  smoothCut: smoothCutCanvas,
  morph: dissolveCanvas,
  sparkles: sparklesCanvas,
  glitch: glitchCanvas,
  pixelate: pixelateCanvas,
  chromatic: chromaticCanvas,
  radialBlur: radialBlurCanvas,
  fade: fadeCanvas,
  wipe: wipeCanvas,
  slide: slideCanvas,
  flip: flipCanvas,
  clockWipe: clockWipeCanvas,
  iris: irisCanvas,
  liquidDistort: liquidDistortCanvas,
  lensWarpZoom: lensWarpZoomCanvas,
  lightLeakBurn: lightLeakBurnCanvas,
  filmGateSlip: filmGateSlipCanvas,
  cover: coverCanvas,
  cardFlip: cardFlipCanvas,
  blinds: blindsCanvas,
  staggeredBlocks: staggeredBlocksCanvas,
  gridDissolve: gridDissolveCanvas,
  gravityDrop: gravityDropCanvas,
  pageBurn: pageBurnCanvas,
  zoomThrough: zoomThroughCanvas,
  bandWipe: maskedWipeCanvas('band'),
  venetianBlindWipe: maskedWipeCanvas('venetianBlind'),
  centerWipe: maskedWipeCanvas('center'),
  edgeWipe: maskedWipeCanvas('edge'),
  radialWipe: maskedWipeCanvas('radial'),
  spiralWipe: strokedWipeCanvas('spiral'),
  xWipe: strokedWipeCanvas('x'),
  irisArrow: irisShapeCanvas('arrow'),
  irisCross: irisShapeCanvas('cross'),
  irisDiamond: irisShapeCanvas('diamond'),
  irisHexagon: irisShapeCanvas('hexagon'),
  irisPentagon: irisShapeCanvas('pentagon'),
  irisSquare: irisShapeCanvas('square'),
  irisTriangle: irisShapeCanvas('triangle'),
  irisOval: irisShapeCanvas('oval'),
  irisEye: irisShapeCanvas('eye'),
  shapeTriangleLeft: cornerTriangleCanvas('left'),
  shapeTriangleRight: cornerTriangleCanvas('right'),
  shapeHeart: heartCanvas,
}

/** Every presentation that a transition can name, with the built-in ones from the start. */
export const transitionRegistry = new TransitionRegistry()

for (const definition of transitionDefinitions) {
  const { id } = definition
  // Spreading `undefined` or `false` adds nothing, so a missing canvas renderer or shader leaves
  // its field out instead of failing.
  transitionRegistry.register(id, definition, {
    ...canvasRenderers[id],
    ...(transitionShaders.has(id) && { gpuTransitionId: id }),
  })
}
