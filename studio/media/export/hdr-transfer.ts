/*
 * Turns linear BT.2020 light, in which 1 is reference white, into signal values for PQ, HLG or a
 * plain 2.4 gamma. Each curve exists twice, as a function on numbers and as WGSL text that defines
 * `encode_rgb`, and both are picked by the same colour space names. The PQ and HLG texts take
 * their constants from the objects here, but a changed formula has to be changed in both forms.
 */
import { clamp } from '@/base/clamp'
import type { ExportColorSpace } from '../records'

type Rgb = [red: number, green: number, blue: number]

/** cd/m² of reference white, which is 1 in linear light, and of the brightest light that HLG tells. */
const REFERENCE_WHITE = 203
const HLG_PEAK = 1000
const HLG_GAMMA = 1.2
export const BT2020_LUMA: Rgb = [0.2627, 0.678, 0.0593]

/** SMPTE ST 2084. */
const PQ = {
  m1: 2610 / 16384,
  m2: 2523 / 32,
  c1: 3424 / 4096,
  c2: 2413 / 128,
  c3: 2392 / 128,
  peak: 10_000 / REFERENCE_WHITE,
}
/** ITU-R BT.2100. */
const HLG = { a: 0.17883277, b: 0.28466892, c: 0.55991073 }

/** Linear BT.2020 light as the signal of a colour space: the same sums as in the shader. */
export function hdrTransfer(colorSpace: ExportColorSpace): (light: Rgb) => Rgb {
  if (colorSpace === 'hdr-pq') return (light) => light.map(encodePq) as Rgb
  if (colorSpace === 'hdr-hlg') return encodeHlg
  return (light) => light.map((value) => clamp(value, 0, 1) ** (1 / 2.4)) as Rgb
}

/** `encode_rgb` for the GPU. */
export function hdrTransferShader(colorSpace: ExportColorSpace): string {
  if (colorSpace === 'hdr-pq') return PQ_SHADER
  if (colorSpace === 'hdr-hlg') return HLG_SHADER
  return 'fn encode_rgb(light: vec3f) -> vec3f { return pow(clamp(light, vec3f(0), vec3f(1)), vec3f(1.0 / 2.4)); }'
}

const PQ_SHADER = /* wgsl */ `
fn encode_rgb(light: vec3f) -> vec3f {
  let powered = pow(clamp(light, vec3f(0), vec3f(${PQ.peak})) / ${PQ.peak}, vec3f(${PQ.m1}));
  return pow((${PQ.c1} + ${PQ.c2} * powered) / (1.0 + ${PQ.c3} * powered), vec3f(${PQ.m2}));
}`

/**
 * `select` works out both branches, so `max` keeps the logarithm off negative numbers where the
 * scene is dark.
 */
const HLG_SHADER = /* wgsl */ `
fn encode_rgb(light: vec3f) -> vec3f {
  let shown = clamp(light * ${REFERENCE_WHITE / HLG_PEAK}, vec3f(0), vec3f(1));
  let luma = dot(shown, vec3f(${BT2020_LUMA.join(', ')}));
  if (luma <= 0.0) { return vec3f(0); }
  let scene = shown * pow(luma, ${1 / HLG_GAMMA - 1});
  let bright = ${HLG.a} * log(max(12.0 * scene - ${HLG.b}, vec3f(1e-6))) + ${HLG.c};
  return select(bright, sqrt(3.0 * scene), scene <= vec3f(${1 / 12}));
}`

function encodePq(light: number): number {
  const powered = (clamp(light, 0, PQ.peak) / PQ.peak) ** PQ.m1
  return ((PQ.c1 + PQ.c2 * powered) / (1 + PQ.c3 * powered)) ** PQ.m2
}

function encodeHlg(light: Rgb): Rgb {
  // Reference white, 1, becomes 203 / 1000 = 0.203; the gain is then about 1.304, the scene value
  // 0.265 and the signal 0.75. Light above 1000 / 203, about 4.93, is cut off.
  const shown = light.map((value) => clamp((value * REFERENCE_WHITE) / HLG_PEAK, 0, 1))
  const luma = shown.reduce((sum, value, index) => sum + value * BT2020_LUMA[index]!, 0)
  // The exponent below is negative, so black would get an infinite gain and end as NaN.
  if (luma <= 0) return [0, 0, 0]
  const gain = luma ** (1 / HLG_GAMMA - 1)
  return shown.map((value) => {
    const scene = value * gain
    return scene <= 1 / 12 ? Math.sqrt(3 * scene) : HLG.a * Math.log(12 * scene - HLG.b) + HLG.c
  }) as Rgb
}
