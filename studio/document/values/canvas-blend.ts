/*
 * Maps the document's blend modes to the composite operations a 2D canvas knows. One fixed table
 * holds the pairs, and the lookup answers with plain painting for a mode that has no entry.
 */
import type { BlendMode } from '../records'

/**
 * Modes without a canvas operation of their own borrow a related one, so several keys share a
 * value: linear-burn draws as color-burn, and subtract as difference.
 */
const CANVAS_OPERATIONS: Partial<Record<BlendMode, GlobalCompositeOperation>> = {
  darken: 'darken',
  multiply: 'multiply',
  'color-burn': 'color-burn',
  'classic-color-burn': 'color-burn',
  'linear-burn': 'color-burn',
  'darker-color': 'darken',
  lighten: 'lighten',
  screen: 'screen',
  'color-dodge': 'color-dodge',
  'classic-color-dodge': 'color-dodge',
  'linear-dodge': 'lighter',
  'lighter-color': 'lighten',
  overlay: 'overlay',
  'soft-light': 'soft-light',
  'hard-light': 'hard-light',
  'vivid-light': 'hard-light',
  'linear-light': 'hard-light',
  'pin-light': 'hard-light',
  'hard-mix': 'hard-light',
  difference: 'difference',
  'classic-difference': 'difference',
  exclusion: 'exclusion',
  subtract: 'difference',
  divide: 'color-dodge',
  hue: 'hue',
  saturation: 'saturation',
  color: 'color',
  luminosity: 'luminosity',
  'stencil-alpha': 'destination-in',
  'stencil-luma': 'destination-in',
  'silhouette-alpha': 'destination-out',
  'silhouette-luma': 'destination-out',
  'luminescent-premul': 'lighter',
}

/** The nearest operation of a 2D canvas, for every drawing without a GPU. */
export function canvasBlendOperation(mode: BlendMode): GlobalCompositeOperation {
  // A mode missing from the partial table paints over what is there.
  return CANVAS_OPERATIONS[mode] ?? 'source-over'
}
