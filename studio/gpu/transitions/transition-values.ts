import type { CanvasSettings } from '@/animation/records'
import { evaluateEasing } from '@/animation/values/easing'
import { clamp } from '@/base/clamp'
import { hexToRgbUnit, lightToDisplayP3, linearToSrgb, type RgbUnit, srgbToLinear } from '@/base/color'
import { entryWhere } from '@/base/list-entries'
import { mapTuple } from '@/base/map-tuple'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import type { Transition, TransitionParameter } from '@/document/records'
import type { CompiledShader } from '../records'
import type { TransitionValues } from './look-record'
import { softStep } from './noise'
import { shaderTransitionKey, shaderTransitions } from './shader-transitions'

/** Only presentations that may overshoot pass 0 and 1. */
export function transitionProgressAt(
  transition: Transition,
  frameInWindow: number,
  durationInFrames: number,
): number {
  const progress = evaluateEasing(
    frameInWindow / Math.max(1, durationInFrames),
    transition.easing ?? transition.timing,
  )
  return transitionDefinition(transition.presentation)?.overshoot ? progress : clamp(progress, 0, 1)
}

/** The settings as they are drawn: lengths in pixels of this canvas, colours as three numbers. */
export function transitionValuesAt(
  state: { transition: Transition; transitionStart?: number },
  frame: number,
  canvas: CanvasSettings,
): Record<string, unknown> {
  const { transition, transitionStart = frame } = state
  const scale = canvas.width / canvas.logicalWidth
  if (transition.presentation === 'shader') {
    const shader = shaderTransitions.get(shaderTransitionKey(transition.shaderId ?? ''))
    const values = transition.shaderValues ?? {}
    return shader
      ? shaderTransitionValues(shader.definition, values, { frame, fps: canvas.fps, transitionStart, scale })
      : values
  }
  const values: Record<string, unknown> = { ...transition.properties }
  for (const parameter of transitionDefinition(transition.presentation)?.parameters ?? []) {
    const { key, type, unit, defaultValue } = parameter
    if (type === 'color') values[key] = transitionColor(values[key] ?? defaultValue)
    else if (unit === 'px') values[key] = numberWithin(parameter, values[key]) * scale
  }
  return values
}

export function shaderTransitionValues(
  shader: CompiledShader,
  values: TransitionValues,
  at: { frame: number; fps: number; transitionStart: number; scale: number },
): Record<string, unknown> {
  const scale = at.scale > 0 ? at.scale : 1
  const fps = at.fps > 0 ? at.fps : 30
  const scaled: Record<string, unknown> = { ...values }
  for (const [key, param] of Object.entries(shader.params)) {
    const value = values[key] ?? param.default
    if (scale !== 1 && param.unit === 'px' && typeof value === 'number') scaled[key] = value * scale
  }
  return {
    ...scaled,
    lengthScale: scale,
    fxFps: fps,
    fxTime: at.frame / fps,
    fxLayerTime: (at.frame - at.transitionStart) / fps,
  }
}

/** Starts and lands softly; `cover`, `cardFlip` and `zoomThrough` move by it. */
export function transitionProgressEasing(progress: number): number {
  const p = clamp(progress, 0, 1)
  return p < 0.5 ? 4 * p ** 3 : 1 - 4 * (1 - p) ** 3
}

/** The numbers that each presentation reads of its settings, in the order in which its shader takes them. */
export const transitionParamResolvers = {
  blurDissolve: numbersOf('blurDissolve', 'blur'),
  smoothCut: numbersOf('smoothCut', 'strength'),
  sparkles: numbersOf('sparkles', 'sparkleScale', 'intensity', 'density', 'glow'),
  glitch: numbersOf('glitch', 'intensity', 'blockSize', 'rgbSplit'),
  pixelate: numbersOf('pixelate', 'maxBlockSize'),
  chromatic: numbersOf('chromatic', 'spread', 'intensity'),
  radialBlur: numbersOf('radialBlur', 'blurStrength', 'spin', 'samples'),
  clockWipe: numbersOf('clockWipe', 'edgeSoftness'),
  iris: numbersOf('iris', 'edgeSoftness'),
  liquidDistort: numbersOf(
    'liquidDistort',
    'intensity',
    'scale',
    'turbulence',
    'edgeSoftness',
    'chroma',
    'swirl',
    'shine',
  ),
  lensWarpZoom: numbersOf(
    'lensWarpZoom',
    'zoomStrength',
    'warpStrength',
    'blurStrength',
    'chroma',
    'vignette',
    'centerX',
    'centerY',
    'glow',
  ),
  lightLeakBurn: numbersOf('lightLeakBurn', 'intensity', 'spread', 'warmth', 'burn', 'edgeSoftness', 'grain'),
  filmGateSlip: numbersOf(
    'filmGateSlip',
    'slip',
    'shake',
    'exposure',
    'gateWidth',
    'grain',
    'chroma',
    'roll',
  ),
  blinds: numbersOf('blinds', 'slats', 'stagger'),
  staggeredBlocks: numbersOf('staggeredBlocks', 'columns', 'stagger'),
  gridDissolve: numbersOf('gridDissolve', 'columns', 'softness'),
  gravityDrop: numbersOf('gravityDrop', 'columns'),
  zoomThrough: numbersOf('zoomThrough', 'zoom', 'blur'),
}

/** Pixels grow to the middle and shrink again; the clips change around it. */
export function pixelBlockAt(
  progress: number,
  values: TransitionValues,
): { block: number; crossfade: number } {
  const rise = 1 - Math.abs(2 * progress - 1)
  const { maxBlockSize } = transitionParamResolvers.pixelate(values)
  return { block: Math.max(1, rise * rise * maxBlockSize), crossfade: softStep(0.45, 0.55, progress) }
}

/** From `#rrggbb` or three numbers; a number that is missing counts as 0. */
export function transitionColor(value: unknown): RgbUnit {
  if (typeof value === 'string') return hexToRgbUnit(value, [0, 0, 0])
  const parts: unknown[] = Array.isArray(value) ? value : []
  return mapTuple([0, 1, 2], (index) => {
    const part = parts[index]
    return typeof part === 'number' && Number.isFinite(part) ? clamp(part, 0, 1) : 0
  })
}

/** A `color` among the values, as its shader sees colours: in the frame's space, and linear where that is. */
export function valuesInColorSpace(
  values: TransitionValues,
  colorSpace: PredefinedColorSpace,
  linear: boolean,
): TransitionValues {
  if (values.color === undefined || (colorSpace === 'srgb' && !linear)) return values
  const color = mapTuple(transitionColor(values.color), srgbToLinear)
  const light = colorSpace === 'display-p3' ? lightToDisplayP3(color) : color
  return { ...values, color: linear ? light : light.map(linearToSrgb) }
}

/**
 * Reads numbers with the defaults and limits of the presentation's parameters. Those of lengths hold for the authored size,
 * so a length that was given for this canvas only stays above 0 where it has to.
 */
function numbersOf<Key extends string>(presentation: string, ...keys: Key[]) {
  const parameters = transitionDefinition(presentation)?.parameters ?? []
  const rules = keys
    .map((key) => entryWhere(parameters, (parameter) => parameter.key === key))
    .map((rule) =>
      rule.unit === 'px' ? { ...rule, min: Math.min(1, rule.min ?? 0), max: Number.MAX_SAFE_INTEGER } : rule,
    )
  return (values: TransitionValues = {}): Record<Key, number> =>
    Object.fromEntries(rules.map((rule) => [rule.key, numberWithin(rule, values[rule.key])])) as Record<
      Key,
      number
    >
}

/** Whole where the parameter steps by 1. */
function numberWithin(
  { defaultValue, min = 0, max = 1, step, unit }: TransitionParameter,
  value: unknown,
): number {
  const number = typeof value === 'number' && Number.isFinite(value) ? value : Number(defaultValue)
  return clamp(step === 1 && unit === undefined ? Math.round(number) : number, min, max)
}
