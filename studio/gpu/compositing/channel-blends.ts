/*
 * Gives the blend formulas that work on one channel at a time as plain functions, for use on the
 * CPU. They match the shader's `blendColors` for light from 0 to 1, so a change to a formula
 * belongs in both places.
 */
import type { BlendMode } from '@/document/records'

/** What the light of a layer comes to over other light, each from 0 to 1. */
export type ChannelBlend = (base: number, source: number) => number

/**
 * Keeps divisors above zero: burning with a source of 0 turns a base of 0.8 black, yet leaves a
 * base of 1 white.
 */
const LEAST = 0.00001

const screen: ChannelBlend = (base, source) => base + source - base * source
/**
 * A base of 0.8 under a source of 0.5 gives 1 - 0.2 / 0.5 = 0.6.
 */
const burn: ChannelBlend = (base, source) => 1 - Math.min(1, (1 - base) / Math.max(source, LEAST))
const dodge: ChannelBlend = (base, source) => Math.min(1, base / Math.max(1 - source, LEAST))
const hardLight: ChannelBlend = (base, source) =>
  source <= 0.5 ? base * 2 * source : screen(base, 2 * source - 1)

/** The blend modes of the shaders that take each channel by itself, for light up to white over opaque pixels. */
export const CHANNEL_BLENDS: Partial<Record<BlendMode, ChannelBlend>> = {
  darken: Math.min,
  multiply: (base, source) => base * source,
  'color-burn': burn,
  'linear-burn': (base, source) => Math.max(base + source - 1, 0),
  lighten: Math.max,
  screen,
  'color-dodge': dodge,
  'linear-dodge': (base, source) => base + source,
  // Hard light with the two swapped, so the base picks the branch.
  overlay: (base, source) => hardLight(source, base),
  'soft-light'(base, source) {
    if (source <= 0.5) return base + (2 * source - 1) * base * (1 - base)
    // Both curves give 0.5 at a base of 0.25, so they meet without a step.
    const curve = base <= 0.25 ? ((16 * base - 12) * base + 4) * base : Math.sqrt(base)
    return base + (2 * source - 1) * (curve - base)
  },
  'hard-light': hardLight,
  'vivid-light': (base, source) => (source <= 0.5 ? burn(base, 2 * source) : dodge(base, 2 * source - 1)),
  'linear-light': (base, source) => Math.min(1, Math.max(0, base + 2 * source - 1)),
  'pin-light': (base, source) =>
    source <= 0.5 ? Math.min(base, 2 * source) : Math.max(base, 2 * source - 1),
  'hard-mix': (base, source) => (base + source >= 1 ? 1 : 0),
  difference: (base, source) => Math.abs(base - source),
  exclusion: (base, source) => base + source - 2 * base * source,
  subtract: (base, source) => Math.max(base - source, 0),
  divide: (base, source) => Math.min(base / Math.max(source, LEAST), 1),
}
