/*
 * Defines two effects that work on each pixel by itself: one mixes the input channels into new
 * ones, the other shifts shadows, midtones and highlights along three colour axes. Their
 * parameters are generated by crossing lists of names, and the packing follows the same order, so
 * these lists also fix the layout of the uniform blocks.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'
import { percentParam } from '../packing'
import { booleanParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

const CHANNELS = ['red', 'green', 'blue'] as const
/**
 * The four sources of a channel fill one vec4f. The constant comes last because the shader
 * multiplies that slot by 1.
 */
const SOURCES = ['Red', 'Green', 'Blue', 'Constant'] as const
const RANGES = ['shadows', 'midtones', 'highlights'] as const
/**
 * In the order of the red, green and blue components they shift; a positive value moves towards
 * the second colour named.
 */
const AXES = ['CyanRed', 'MagentaGreen', 'YellowBlue'] as const

const mixerParams: Record<string, EffectParamSpec> = Object.fromEntries(
  CHANNELS.flatMap((channel) =>
    SOURCES.map((source) => {
      // Gives labels such as "Red From Green" and "Red Constant". The keys beside them are
      // `redGreen` and `redConstant`.
      const label = `${capitalized(channel)} ${source === 'Constant' ? '' : 'From '}${source}`
      return [`${channel}${source}`, numberParam(label, capitalized(channel) === source ? 100 : 0, -200, 200)]
    }),
  ),
)

/** Each output channel is a weighted sum of the input channels and a constant. */
export const channelMixer: GpuEffectDefinition = {
  id: 'gpu-channel-mixer',
  name: 'Channel Mixer',
  category: 'color',
  pointwise: true,
  params: { ...mixerParams, monochrome: booleanParam('Monochrome', false) },
  entryPoint: 'channelMixerFragment',
  uniformSize: 64,
  // Three rows of four weights and a row for the flag make 16 floats, or 64 bytes. Monochrome
  // copies the red row's result to all three channels, so the green and blue rows then have no
  // effect.
  packUniforms: (values) =>
    new Float32Array([
      ...Object.entries(mixerParams).map(([key, spec]) =>
        percentParam(values, key, Number(spec.default), -200, 200),
      ),
      values.monochrome === true ? 1 : 0,
      0,
      0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Mixer { red: vec4f, green: vec4f, blue: vec4f, monochrome: vec4f }
@group(0) @binding(2) var<uniform> mixer: Mixer;

@fragment fn channelMixerFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let source = vec4f(color.rgb, 1);
  let mixed = vec3f(dot(mixer.red, source), dot(mixer.green, source), dot(mixer.blue, source));
  let result = select(mixed, vec3f(mixed.r), mixer.monochrome.x > 0.5);
  return vec4f(clamp(result, vec3f(0), vec3f(1)), color.a);
}
`,
}

/** A new colour balance warms the picture. */
const BALANCE_DEFAULTS: Record<string, number> = { midtonesYellowBlue: -15, highlightsCyanRed: 10 }

const balanceParams: Record<string, EffectParamSpec> = Object.fromEntries(
  RANGES.flatMap((range) =>
    AXES.map((axis) => {
      // Puts a hyphen between the two colours, so `midtonesYellowBlue` is labelled "Midtones
      // Yellow-Blue".
      const label = `${capitalized(range)} ${axis.replace(/(?<=[a-z])(?=[A-Z])/, '-')}`
      return [`${range}${axis}`, numberParam(label, BALANCE_DEFAULTS[`${range}${axis}`] ?? 0, -100, 100)]
    }),
  ),
)

/**
 * The three weights add up to 1 at any lightness: at 0.333 shadows and midtones have half each,
 * and at 0.5 the midtones have everything. Preserving luminosity keeps the hue and saturation of
 * the shifted colour but puts back the HSL lightness of the input.
 */
export const colorBalance: GpuEffectDefinition = {
  id: 'gpu-color-balance',
  name: 'Color Balance',
  category: 'color',
  pointwise: true,
  params: { ...balanceParams, preserveLuminosity: booleanParam('Preserve Luminosity', true) },
  entryPoint: 'colorBalanceFragment',
  uniformSize: 64,
  // A zero after each three axes fills the range up to a vec4f. Only an explicit false turns
  // preservation off, so a missing value acts like the default.
  packUniforms: (values) =>
    new Float32Array([
      ...RANGES.flatMap((range) => [
        ...AXES.map((axis) => {
          const key = `${range}${axis}`
          return percentParam(values, key, Number(balanceParams[key]!.default), -100, 100)
        }),
        0,
      ]),
      values.preserveLuminosity === false ? 0 : 1,
      0,
      0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Balance { shadows: vec4f, midtones: vec4f, highlights: vec4f, flags: vec4f }
@group(0) @binding(2) var<uniform> balance: Balance;

/** 0 to 1 over a quarter of the lightness, half at the given level. */
fn above(lightness: f32, level: f32) -> f32 {
  return clamp((lightness - level) / 0.25 + 0.5, 0.0, 1.0);
}

@fragment fn colorBalanceFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let high = max(color.r, max(color.g, color.b));
  let low = min(color.r, min(color.g, color.b));
  let lightness = (high + low) / 2.0;
  let dark = 1.0 - above(lightness, 0.333);
  let light = above(lightness, 0.667);
  let shift =
    dark * balance.shadows.rgb + (1.0 - dark) * (1.0 - light) * balance.midtones.rgb +
    light * balance.highlights.rgb;
  var result = clamp(color.rgb + 0.7 * shift, vec3f(0), vec3f(1));
  if (balance.flags.x > 0.5) {
    result = hsl2rgb(vec3f(rgb2hsl(result).xy, lightness));
  }
  return vec4f(result, color.a);
}
`,
}
