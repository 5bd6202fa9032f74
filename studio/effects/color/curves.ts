/*
 * Bakes the curves into a row of 256 texels that the shader uses as a lookup table, so no curve is
 * evaluated per pixel. The key and the baking both draw on the values of all channels: the key
 * tells one table from another, and `build` makes the table. Each texel holds the red, green and
 * blue results for one input level, with the master curve already applied.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { Point } from '@/base/geometry'
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import {
  CURVE_CHANNELS,
  curveShadowHighlightPoints,
  drawnColorCurve,
  evaluateColorCurve,
} from '@/document/values/color-curves'
import { numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

type CurveChannel = (typeof CURVE_CHANNELS)[number]

/**
 * The shader repeats this size as 255 and 256 to hit texel centres: level 0 samples at 0.5/256 and
 * level 1 at 255.5/256.
 */
const RAMP_ENTRIES = 256

/** Each colour channel runs through its own curve and then through the master curve. */
export const curves: GpuEffectDefinition = {
  id: 'gpu-curves',
  name: 'Curves',
  category: 'color',
  pointwise: true,
  params: Object.assign({}, ...CURVE_CHANNELS.map(curveParams)),
  entryPoint: 'curvesFragment',
  uniformSize: 0,
  // There are no uniforms; everything reaches the shader through the data texture.
  packUniforms: () => null,
  dataTexture: {
    dimension: '2d',
    // Every value that shapes the ramp has to be part of this key, or a change to it would go
    // unnoticed.
    key: (values) => CURVE_CHANNELS.map((channel) => channelKey(values, channel)).join(';'),
    build: (values) => ({ width: RAMP_ENTRIES, height: 1, depth: 1, data: bakeCurves(values) }),
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
@group(0) @binding(3) var curveRamp: texture_2d<f32>;

fn onCurve(level: f32) -> vec4f {
  let place = (clamp(level, 0.0, 1.0) * 255.0 + 0.5) / 256.0;
  return textureSampleLevel(curveRamp, inputSampler, vec2f(place, 0.5), 0.0);
}

@fragment fn curvesFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  return vec4f(onCurve(color.r).r, onCurve(color.g).g, onCurve(color.b).b, color.a);
}
`,
}

function curveParams(channel: CurveChannel): Record<string, EffectParamSpec> {
  const name = capitalized(channel)
  const level = (label: string, value: number) => numberParam(`${name} ${label}`, value, 0, 1, 0.001)
  // The four default levels put both points on the diagonal, where output equals input.
  return {
    [`${channel}ShadowX`]: level('Shadow X', 0.25),
    [`${channel}ShadowY`]: level('Shadow Y', 0.25),
    [`${channel}HighlightX`]: level('Highlight X', 0.75),
    [`${channel}HighlightY`]: level('Highlight Y', 0.75),
    [`${channel}Points`]: { type: 'json', label: `${name} Curve`, default: '', animatable: false },
  }
}

function channelKey(values: EffectValues, channel: CurveChannel): string {
  const fields = ['ShadowX', 'ShadowY', 'HighlightX', 'HighlightY', 'Points']
  return fields.map((field) => values[`${channel}${field}`] ?? '').join(',')
}

function bakeCurves(values: EffectValues): Uint8Array<ArrayBuffer> {
  const master = curvePoints(values, 'master')
  const channels = (['red', 'green', 'blue'] as const).map((channel) => curvePoints(values, channel))
  const ramp = new Uint8Array(RAMP_ENTRIES * 4).fill(255)
  for (let entry = 0; entry < RAMP_ENTRIES; entry++) {
    channels.forEach((channel, index) => {
      // The channel's result is the input of the master curve; swapping the two would give other
      // colours.
      const level = evaluateColorCurve(channel, entry / (RAMP_ENTRIES - 1))
      // Curves have to stay within 0 to 1 here, because a Uint8Array wraps instead of clamping:
      // 256 would be stored as 0.
      ramp[entry * 4 + index] = Math.round(evaluateColorCurve(master, level) * 255)
    })
  }
  return ramp
}

/** The drawn points, or the two that the simple controls move. */
function curvePoints(values: EffectValues, channel: CurveChannel): Point[] {
  const drawn = drawnColorCurve(values, channel)
  if (drawn) return drawn
  const { shadow, highlight } = curveShadowHighlightPoints(values, channel)
  // The fixed end points hold black and white in place while the controls move the two points
  // between them.
  return [{ x: 0, y: 0 }, shadow, highlight, { x: 1, y: 1 }]
}
