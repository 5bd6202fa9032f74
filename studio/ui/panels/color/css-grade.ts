/*
 * Approximates a stack of colour effects with a CSS filter and translucent washes. The effects
 * that count run their rule from RULES in turn on one shared state, which becomes text only at the
 * end. Brightness, contrast and saturation multiply, hue turns add up, and tints gather as
 * overlays. As the filter is written in a fixed order, the order of the effects does not show in
 * it.
 */
import type { CSSProperties } from 'react'
import { clamp } from '@/base/clamp'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, EffectValues } from '@/document/records'
import { CURVE_CHANNELS, curveShadowHighlightPoints } from '@/document/values/color-curves'
import { completeEffectParams } from '@/document/values/effect-params'

interface GradeThumbnail {
  hasGrade: boolean
  imageStyle?: CSSProperties
  /** Of a wash over the picture. */
  overlayStyle?: CSSProperties
}

interface FilterState {
  brightness: number
  contrast: number
  saturate: number
  /** Degrees. */
  hueRotate: number
  sepia: number
  grayscale: number
  invert: number
  /**
   * The colour is an hsl text left open; overlayStyle appends the opacity and the closing bracket.
   */
  overlays: { color: string; opacity: number }[]
}

type CurveChannel = (typeof CURVE_CHANNELS)[number]
type Numbers = (param: string) => number

/**
 * A colour curve that strays less than this from the diagonal leaves no tint.
 */
const WEAKEST_CURVE = 0.025
const WEAKEST_WASH = 0.005
const STRONGEST_WASH = 0.6

/** The hue that a curve pulls to when it is lifted, and when it is lowered. */
const CURVE_HUES: Partial<Record<CurveChannel, readonly [number, number]>> = {
  red: [0, 180],
  green: [120, 300],
  blue: [230, 45],
}

/** What a grade looks like, roughly, where the GPU has not drawn it. */
export function gradeToCssFilter(effects: readonly EffectEntry[]): GradeThumbnail {
  // An entry without the flag counts as on. A type the registry does not know is passed over.
  const graded = effects.filter(
    ({ enabled, effect }) => enabled !== false && getGpuEffect(effect.gpuEffectType)?.category === 'color',
  )
  if (graded.length === 0) return { hasGrade: false }
  const state: FilterState = {
    brightness: 1,
    contrast: 1,
    saturate: 1,
    hueRotate: 0,
    sepia: 0,
    grayscale: 0,
    invert: 0,
    overlays: [],
  }
  for (const { effect } of graded) {
    // Rules turn parameters into numbers by name, and a missing one would make the whole filter
    // NaN.
    const params = completeEffectParams(effect.gpuEffectType, effect.params)
    // A colour effect without a rule changes nothing here, but the result still says there is a
    // grade.
    RULES[effect.gpuEffectType]?.(state, (param) => Number(params[param]), params)
  }
  return { hasGrade: true, imageStyle: { filter: filterText(state) }, overlayStyle: overlayStyle(state) }
}

const RULES: Partial<Record<string, (state: FilterState, of: Numbers, params: EffectValues) => void>> = {
  'gpu-color-wheels': applyWheels,
  'gpu-curves': (state, _, params) => applyCurves(state, params),
  'gpu-brightness'(state, of) {
    state.brightness *= clamp(1 + of('amount'), 0, 3)
  },
  'gpu-contrast'(state, of) {
    state.contrast *= clamp(of('amount'), 0, 3)
  },
  'gpu-exposure'(state, of) {
    // One stop doubles the brightness: 2 ** 1 with offset 0 is 2.
    state.brightness *= clamp(2 ** of('exposure') + of('offset'), 0, 4)
    state.brightness *= clamp(1 + (of('gamma') - 1) * 0.1, 0.5, 1.6)
  },
  'gpu-hue-shift'(state, of) {
    state.hueRotate += of('shift') * 360
  },
  'gpu-saturation'(state, of) {
    state.saturate *= clamp(of('amount'), 0, 4)
  },
  'gpu-temperature': (state, of) => addTemperature(state, of, 0.24),
  'gpu-grayscale'(state, of) {
    state.grayscale = clamp(state.grayscale + of('amount'), 0, 1)
  },
  'gpu-sepia'(state, of) {
    state.sepia = clamp(state.sepia + of('amount'), 0, 1)
  },
  'gpu-invert'(state) {
    state.invert = 1
  },
  'gpu-levels'(state, of) {
    // An input range from 0.2 to 0.7 is 0.5 wide and doubles the contrast. The floor of 0.08 keeps
    // the divisor positive when black meets or passes white.
    state.contrast *= clamp(1 / Math.max(0.08, of('inputWhite') - of('inputBlack')), 0.25, 3)
    state.brightness *= clamp(of('outputWhite') - of('outputBlack'), 0.1, 2)
  },
}

function applyWheels(state: FilterState, of: Numbers): void {
  const levels =
    2 ** of('exposure') *
    (1 + of('lift') * 0.28 + of('offset') * 0.18) *
    (1 + (of('gain') - 1) * 0.12) *
    (1 + (of('gamma') - 1) * 0.08)
  state.brightness *= clamp(levels, 0.12, 4)
  state.contrast *= clamp(of('contrast'), 0.1, 3)
  state.contrast *= clamp(1 / Math.max(0.08, of('whitePoint') - of('blackPoint')), 0.35, 3)
  state.saturate *= clamp(1 + of('saturation') / 100 + of('colorBoost') / 150, 0, 4)
  // 50 is the middle and turns nothing; 0 and 100 are half a turn either way.
  state.hueRotate += (of('hue') - 50) * 3.6
  state.brightness *= clamp(1 + (of('shadows') + of('highlights')) / 360, 0.35, 2)
  // The scale is a hundredth of the one for the temperature effect, so 50 here weighs as much as
  // 0.5 there.
  addTemperature(state, of, 0.0024)
  addHue(state, of('offsetHue'), of('offsetAmount') * 0.22)
  addHue(state, of('shadowsHue'), of('shadowsAmount') * 0.09)
  addHue(state, of('midtonesHue'), of('midtonesAmount') * 0.12)
  addHue(state, of('highlightsHue'), of('highlightsAmount') * 0.09)
}

function applyCurves(state: FilterState, params: EffectValues): void {
  // How far the two points lie above the diagonal in sum, negative when below: a highlight at 0.75
  // raised to 0.85, with the shadow in place, gives 0.1.
  const strengthOf = (channel: CurveChannel) => {
    const { shadow, highlight } = curveShadowHighlightPoints(params, channel)
    return shadow.y - shadow.x + highlight.y - highlight.x
  }
  state.brightness *= clamp(1 + strengthOf('master') * 0.45, 0.25, 2.5)
  const { highlight } = curveShadowHighlightPoints(params, 'master')
  // A highlight at 0.75 is neutral; at 0.85 the factor is 1 + 0.1 * 1.2 = 1.12.
  state.contrast *= clamp(1 + (highlight.y - 0.75) * 1.2, 0.3, 2.6)
  // Only the colour channel that strays furthest tints the picture, and on a tie the earlier one
  // stays. The master curve has no hue and cannot win.
  let strongest = { strength: 0, hues: [0, 0] as readonly [number, number] }
  for (const channel of CURVE_CHANNELS) {
    const hues = CURVE_HUES[channel]
    const strength = strengthOf(channel)
    if (hues && Math.abs(strength) > Math.abs(strongest.strength)) strongest = { strength, hues }
  }
  const { strength, hues } = strongest
  if (Math.abs(strength) >= WEAKEST_CURVE) {
    // Red at -0.25 picks the second hue, 180, with an opacity of 0.05.
    addHue(state, hues[strength > 0 ? 0 : 1], Math.abs(strength) * 0.2)
  }
}

function addTemperature(state: FilterState, of: Numbers, scale: number): void {
  const [temperature, tint] = [of('temperature'), of('tint')]
  // At 0 the choice of hue does not matter, since addHue drops a wash without strength.
  addHue(state, temperature > 0 ? 32 : 212, Math.abs(temperature) * scale)
  addHue(state, tint > 0 ? 310 : 130, Math.abs(tint) * scale)
}

function addHue({ overlays }: FilterState, hue: number, opacity: number): void {
  if (opacity < WEAKEST_WASH) return
  overlays.push({ color: `hsl(${Math.round(hue)} 90% 55%`, opacity: Math.min(STRONGEST_WASH, opacity) })
}

function filterText(state: FilterState): string {
  const { brightness, contrast, saturate, hueRotate } = state
  const shares = (['invert', 'grayscale', 'sepia'] as const)
    .filter((name) => state[name] > 0)
    .map((name) => `${name}(${Math.round(state[name] * 100)}%)`)
  const factors = Object.entries({ brightness, contrast, saturate }).map(
    ([name, value]) => `${name}(${clamp(value, 0, 4).toFixed(3)})`,
  )
  const turn = Math.abs(hueRotate) > 0.01 ? [`hue-rotate(${Math.round(hueRotate)}deg)`] : []
  return [...shares, ...factors, ...turn].join(' ')
}

function overlayStyle({ overlays }: FilterState): CSSProperties | undefined {
  if (overlays.length === 0) return undefined
  const washes = overlays.map(({ color, opacity }) => {
    const wash = `${color} / ${opacity.toFixed(3)})`
    // The same colour at both ends makes an even wash; a background image cannot be a plain
    // colour.
    return `linear-gradient(${wash}, ${wash})`
  })
  return { backgroundImage: washes.join(', ') }
}
