/*
 * Recolours a picture by using the brightness of each pixel as a position in a strip of 256
 * colours. The strip is built on the CPU from a named palette or from the user's own list of
 * stops, and goes to the shader as a data texture. Its key names everything the build depends on,
 * so the key and the stop parsing must change together. Only the blend amount travels as a
 * uniform.
 */
import { hexToRgbUnit, type RgbUnit, srgbToDisplayP3 } from '@/base/color'
import type { DataTextureImage, EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

const RAMP_ENTRIES = 256
/**
 * Serves three ends: a palette, the fallback for an unknown preset and the default text of the
 * custom stops.
 */
const INFERNO = ['#000004', '#420a68', '#932667', '#dd513a', '#fca50a', '#f0f921']
/** From the darkest to the lightest luma, evenly spaced. */
const PALETTES: Readonly<Record<string, readonly string[]>> = {
  inferno: INFERNO,
  magma: ['#000004', '#3b0f70', '#8c2981', '#de4968', '#fe9f6d', '#fcfdbf'],
  plasma: ['#0d0887', '#6a00a8', '#b12a90', '#e16462', '#fca636', '#f0f921'],
  viridis: ['#440154', '#3b528b', '#21918c', '#5ec962', '#fde725'],
  turbo: ['#30123b', '#4675ed', '#1bcfd4', '#a4fc3b', '#fe9b2d', '#cb2a04', '#7a0403'],
  fire: ['#000000', '#7a0000', '#ff4800', '#ffd000', '#ffffff'],
  ice: ['#000010', '#003b6f', '#1b78c2', '#7ec8ff', '#ffffff'],
  sunset: ['#241634', '#c2456b', '#ffd9a0'],
  grayscale: ['#000000', '#ffffff'],
}

/** Looks the luma of each pixel up in a colour ramp. */
export const gradientMap: GpuEffectDefinition = {
  id: 'gpu-gradient-map',
  name: 'Gradient Map',
  category: 'color',
  pointwise: true,
  params: {
    preset: selectParam('Palette', [
      ['inferno', 'Inferno'],
      ['magma', 'Magma'],
      ['plasma', 'Plasma'],
      ['viridis', 'Viridis'],
      ['turbo', 'Turbo'],
      ['fire', 'Fire'],
      ['ice', 'Ice'],
      ['sunset', 'Sunset'],
      ['grayscale', 'Grayscale'],
      ['custom', 'Custom'],
    ]),
    customStops: {
      type: 'text',
      label: 'Custom Stops',
      default: INFERNO.join(', '),
      visibleWhen: (values) => values.preset === 'custom',
    },
    mix: numberParam('Mix', 1, 0, 1, 0.01),
  },
  entryPoint: 'gradientMapFragment',
  uniformSize: 16,
  // The three zeros fill the 16 bytes of the uniform block; the shader clamps the mix itself.
  packUniforms: (values) => new Float32Array([finiteOr(values.mix, 1), 0, 0, 0]),
  dataTexture: {
    dimension: '2d',
    // The colour space belongs in the key because the build converts the stops for Display P3.
    // Custom text goes in as typed, so a change in spacing alone gives another key for the same
    // ramp.
    key(values, colorSpace) {
      const stops =
        values.preset === 'custom' ? `custom:${customStops(values)}` : `preset:${values.preset ?? 'inferno'}`
      return `${colorSpace === 'display-p3' ? 'p3' : 'srgb'}:${stops}`
    },
    build: (values, colorSpace) => buildColorRamp(stopsOf(values, colorSpace)),
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params { mix: f32 }
@group(0) @binding(2) var<uniform> params: Params;
@group(0) @binding(3) var ramp: texture_2d<f32>;

@fragment fn gradientMapFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let luma = clamp(luminance601(color.rgb), 0.0, 1.0);
  let mapped = textureSampleLevel(ramp, inputSampler, vec2f(luma, 0.5), 0.0).rgb;
  return vec4f(mix(color.rgb, mapped, clamp(params.mix, 0.0, 1.0)), color.a);
}
`,
}

function stopsOf(values: EffectValues, colorSpace: PredefinedColorSpace): RgbUnit[] {
  // Empty pieces between commas are dropped: "#f00, , #00f" gives two stops, not three.
  const texts =
    values.preset === 'custom'
      ? customStops(values)
          .split(',')
          .map((text) => text.trim())
          .filter((text) => text !== '')
      : (PALETTES[String(values.preset)] ?? INFERNO)
  const stops = texts.map((text) => hexToRgbUnit(text, [0, 0, 0]))
  // The ramp needs two stops to have a segment. An empty list becomes black to white, and a single
  // colour is doubled into a flat ramp.
  if (stops.length === 0) stops.push([0, 0, 0], [1, 1, 1])
  if (stops.length === 1) stops.push(stops[0]!)
  return colorSpace === 'display-p3' ? stops.map(srgbToDisplayP3) : stops
}

function customStops(values: EffectValues): string {
  // The default stands in only for a missing value; a text the user has emptied stays empty and
  // ends as black to white.
  return String(values.customStops ?? INFERNO.join(', '))
}

/** Blends evenly spaced stops, at least two, into a row of opaque texels. */
function buildColorRamp(stops: readonly RgbUnit[]): DataTextureImage {
  // Filling with 255 sets the alpha bytes, which the loop below leaves alone.
  const data = new Uint8Array(RAMP_ENTRIES * 4).fill(255)
  const segments = stops.length - 1
  for (let entry = 0; entry < RAMP_ENTRIES; entry++) {
    const place = (entry / (RAMP_ENTRIES - 1)) * segments
    // The last entry falls exactly on the last stop: with six stops its place is 5, but the last
    // segment starts at 4. The limit keeps index + 1 inside the list, and the fraction of 1 then
    // gives the last stop itself.
    const index = Math.min(Math.floor(place), segments - 1)
    const [lower, upper] = [stops[index]!, stops[index + 1]!]
    for (let channel = 0; channel < 3; channel++) {
      const value = lower[channel]! + (upper[channel]! - lower[channel]!) * (place - index)
      // With black and white stops, entry 128 has place 128 / 255 and is stored as 128.
      data[entry * 4 + channel] = Math.round(value * 255)
    }
  }
  return { width: RAMP_ENTRIES, height: 1, depth: 1, data }
}
