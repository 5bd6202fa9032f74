/*
 * Shifts the place where each pixel is sampled by two channels of a map layer, one for each axis.
 * The pack step turns channel names into their positions in `CHANNELS`, and the shader reads those
 * numbers back in `channelOf`. A channel value of 0.75 with a maximum of 5 samples (0.75 - 0.5) ×
 * 2 × 5 = 2.5 pixels further along, so the picture appears to move the opposite way.
 */
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { lengthParam } from '../packing'
import { booleanParam, layerParam, pixelParam, selectParam } from '../param-specs'
import { SAMPLE_WGSL } from './warp-sampling'

/**
 * The order is part of the shader's contract: 0 to 2 index the map's colour directly, 3 is alpha
 * and 4 is luminance. New channels belong at the end, with a case in `channelOf`.
 */
const CHANNELS = [
  ['red', 'Red'],
  ['green', 'Green'],
  ['blue', 'Blue'],
  ['alpha', 'Alpha'],
  ['luminance', 'Luminance'],
] as const

const LONGEST_SHIFT_PX = 4000
const DEFAULT_SHIFT_PX = 5

/** Moves each pixel as far as a channel of another layer says; gray leaves it in place. */
export const displacementMap: GpuEffectDefinition = {
  id: 'gpu-displacement-map',
  name: 'Displacement Map',
  category: 'distort',
  params: {
    mapLayer: layerParam('Displacement Map Layer'),
    horizontalSource: channelSelectParam('Use For Horizontal Displacement', 'red'),
    maxHorizontal: shiftParam('Max Horizontal Displacement'),
    verticalSource: channelSelectParam('Use For Vertical Displacement', 'green'),
    maxVertical: shiftParam('Max Vertical Displacement'),
    wrap: booleanParam('Wrap Pixels Around', false),
  },
  layerInput: 'mapLayer',
  entryPoint: 'displacementMapFragment',
  uniformSize: 32,
  // Five values and three zeros make the 32 bytes of `uniformSize`. The order follows the fields
  // of `Displacement`.
  packUniforms: (values) =>
    new Float32Array([
      shiftOf(values, 'maxHorizontal'),
      shiftOf(values, 'maxVertical'),
      channelIndex(values, 'horizontalSource', 'red'),
      channelIndex(values, 'verticalSource', 'green'),
      values.wrap === true ? 1 : 0,
      ...[0, 0, 0],
    ]),
  shader: /* wgsl */ `${SAMPLE_WGSL}${LAYER_INPUT_WGSL}
struct Displacement { horizontal: f32, vertical: f32, horizontalChannel: f32, verticalChannel: f32, wrap: f32 }
@group(0) @binding(2) var<uniform> displacement: Displacement;

/** Where the map is transparent, its colours say nothing and read as gray. */
fn channelOf(map: vec4f, channel: f32) -> f32 {
  if (channel == 3.0) { return map.a; }
  if (channel == 4.0) { return mix(0.5, luminance(map.rgb), map.a); }
  return mix(0.5, map[u32(channel)], map.a);
}

@fragment fn displacementMapFragment(input: VertexOutput) -> @location(0) vec4f {
  let map = layerAt(input.uv);
  let amount = vec2f(
    channelOf(map, displacement.horizontalChannel),
    channelOf(map, displacement.verticalChannel),
  );
  let shift = (amount - 0.5) * 2.0 * vec2f(displacement.horizontal, displacement.vertical);
  return sampleSource(input.position.xy + shift, vec2<bool>(displacement.wrap > 0.5));
}
`,
}

function shiftParam(label: string): EffectParamSpec {
  return pixelParam(label, DEFAULT_SHIFT_PX, -LONGEST_SHIFT_PX, LONGEST_SHIFT_PX)
}

/**
 * Uses the same default and limits as the control from `shiftParam`; negative lengths reverse the
 * direction.
 */
function shiftOf(values: EffectValues, key: string): number {
  return lengthParam(values, key, DEFAULT_SHIFT_PX, -LONGEST_SHIFT_PX, LONGEST_SHIFT_PX)
}

type Channel = (typeof CHANNELS)[number][0]

function channelSelectParam(label: string, channel: Channel): EffectParamSpec {
  return selectParam(label, CHANNELS, channel)
}

/**
 * A missing or unknown name gives -1 from `indexOf`, which is no channel, so the fallback's
 * position is used. The fallbacks passed in repeat the defaults of the two select controls.
 */
function channelIndex(values: EffectValues, key: string, fallback: Channel): number {
  const names = CHANNELS.map(([name]) => name as string)
  const index = names.indexOf(String(values[key]))
  return index < 0 ? names.indexOf(fallback) : index
}
