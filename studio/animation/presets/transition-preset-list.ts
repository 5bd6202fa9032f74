/*
 * Holds the ready-made transition looks, each naming a presentation to draw it with, a length in
 * seconds, an easing and optional settings. The list runs through the energies calm, steady,
 * lively and wild, and the same word serves as the preset's category. `define` builds every entry
 * while the module loads, deriving the id and the name from one key. Nothing here looks up the
 * presentation, so its name, direction and parameters must match what the transition catalogue
 * knows. Lengths become frames only when a preset is applied, since that depends on the frame
 * rate.
 */
import { type EasingId, titleFromId } from '@quobrix/agent-core/catalogue/easings'
import type { PresetLabel, TransitionEnergy, TransitionPreset } from './records'

/** From calm to wild, as lists show them. */
export const transitionPresets: readonly TransitionPreset[] = [
  define('soft-dissolve', 'calm', 'dissolve', 1, 'ease-in-out-sine', {
    tags: ['fade', 'soft'],
    aliases: ['crossfade'],
  }),
  define('dip-to-black', 'calm', 'dipToColorDissolve', 1.2, 'ease-in-out-sine', {
    tags: ['fade', 'chapter'],
    aliases: ['fade-to-black'],
    parameters: { color: '#000000' },
  }),
  define('dip-to-white', 'calm', 'dipToColorDissolve', 0.9, 'ease-in-out-sine', {
    tags: ['fade', 'light', 'memory'],
    parameters: { color: '#ffffff' },
  }),
  define('focus-shift', 'calm', 'blurDissolve', 0.9, 'ease-in-out-sine', { tags: ['blur', 'soft'] }),
  define('invisible-cut', 'calm', 'smoothCut', 0.35, 'ease-in-out-sine', {
    tags: ['interview', 'jump-cut'],
    aliases: ['jump-cut-fix'],
  }),
  define('gentle-slide', 'steady', 'slide', 0.8, 'ease-in-out-cubic', {
    tags: ['move'],
    direction: 'from-right',
  }),
  define('clean-wipe', 'steady', 'wipe', 0.7, 'ease-in-out-cubic', {
    tags: ['wipe'],
    direction: 'from-left',
  }),
  define('cover-up', 'steady', 'cover', 0.7, 'ease-out-cubic', {
    tags: ['move', 'card'],
    direction: 'from-bottom',
  }),
  define('iris-open', 'steady', 'iris', 0.8, 'ease-in-out-cubic', { tags: ['circle', 'classic'] }),
  define('light-leak', 'steady', 'lightLeakBurn', 1, 'ease-in-out-sine', {
    tags: ['film', 'warm', 'wedding'],
    direction: 'from-left',
  }),
  define('whip-push', 'lively', 'slide', 0.4, 'ease-in-out-quint', {
    tags: ['fast', 'move'],
    aliases: ['whip-pan', 'whip'],
    direction: 'from-right',
  }),
  define('snap-slide', 'lively', 'slide', 0.5, 'ease-out-back', {
    tags: ['fast', 'spring'],
    direction: 'from-bottom',
  }),
  define('zoom-punch', 'lively', 'lensWarpZoom', 0.45, 'ease-in-out-quart', {
    tags: ['fast', 'zoom'],
    aliases: ['zoom', 'punch-in'],
  }),
  define('card-turn', 'lively', 'cardFlip', 0.8, 'ease-in-out-cubic', {
    tags: ['3d', 'turn'],
    direction: 'from-right',
  }),
  define('fly-through', 'lively', 'zoomThrough', 0.6, 'ease-in-out-quart', { tags: ['zoom', 'travel'] }),
  define('glitch-hit', 'wild', 'glitch', 0.35, 'linear', {
    tags: ['digital', 'music'],
    aliases: ['glitch'],
    parameters: { intensity: 1.3, rgbSplit: 1.8 },
    flicker: true,
  }),
  define('spin-rush', 'wild', 'radialBlur', 0.5, 'ease-in-out-quart', {
    tags: ['fast', 'turn'],
    parameters: { spin: 1.2, blurStrength: 1.6 },
  }),
  define('pixel-melt', 'wild', 'pixelate', 0.5, 'ease-in-out-cubic', { tags: ['digital', 'game'] }),
  define('film-slip', 'wild', 'filmGateSlip', 0.6, 'linear', { tags: ['film', 'retro'], flicker: true }),
  define('liquid-wash', 'wild', 'liquidDistort', 0.9, 'ease-in-out-cubic', {
    tags: ['water', 'music'],
    direction: 'from-left',
  }),
]

/**
 * Must stay a hoisted function declaration, because the list above calls it before this point is
 * reached; a `const` arrow would throw on load. The key ends up in the id, as in
 * `transition:whip-push`, by which presets are found, so renaming a key breaks ids that are
 * already stored.
 */
function define(
  key: PresetLabel,
  energy: TransitionEnergy,
  presentation: string,
  durationSeconds: number,
  easing: EasingId,
  details: Pick<TransitionPreset, 'tags' | 'aliases' | 'direction' | 'parameters' | 'flicker'>,
): TransitionPreset {
  // `details` is spread last and would win over the fields above it. Its type leaves out id,
  // length and easing, so those should come from the arguments. A look without a direction takes
  // the first one of its style when applied.
  return {
    id: `transition:${key}`,
    name: titleFromId(key),
    labelKey: key,
    category: energy,
    library: 'transition',
    presentation,
    durationSeconds,
    easing: { type: easing },
    energy,
    ...details,
  }
}
