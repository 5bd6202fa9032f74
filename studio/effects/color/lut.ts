/*
 * Grades through a three-dimensional colour table that is stored as text in an effect parameter.
 * Encoding packs the size and bytes into that text, and building the texture decodes and checks it
 * again. Without a stored table a two-step identity table is bound, so the shader needs no special
 * case.
 */
import { decodeBase64, encodeBase64 } from '@/base/base64'
import type { GpuEffectDefinition } from '@/document/records'
import { packNumbers } from '../packing'
import { numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import type { CubeLut } from '../records'

/**
 * The largest edge accepted when decoding; at four bytes a texel that is already 64 MiB.
 */
const MAX_SIZE = 256

/** Black and white alone: every colour looks up itself. */
const NO_LUT: CubeLut = {
  size: 2,
  data: Uint8Array.from({ length: 32 }, (_, index) =>
    index % 4 === 3 || (index >> 2) & (1 << (index % 4)) ? 255 : 0,
  ),
}

const params = {
  lut: { type: 'text', label: 'LUT', default: '', animatable: false },
  mix: numberParam('Mix', 1, 0, 1, 0.01),
} as const

export const lut: GpuEffectDefinition = {
  id: 'gpu-lut',
  name: 'LUT',
  category: 'color',
  pointwise: true,
  params,
  entryPoint: 'lutFragment',
  uniformSize: 16,
  // The table is text and reaches the shader as a texture, so the mix alone is packed.
  packUniforms: (values) => packNumbers({ mix: params.mix }, values),
  dataTexture: {
    dimension: '3d',
    key: (values) => String(values.lut ?? ''),
    build(values) {
      const { size, data } = values.lut ? decodeCubeLut(String(values.lut)) : NO_LUT
      return { width: size, height: size, depth: size, data }
    },
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params { mix: f32 }
@group(0) @binding(2) var<uniform> params: Params;
@group(0) @binding(3) var table: texture_3d<f32>;

@fragment fn lutFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let size = f32(textureDimensions(table).x);
  let place = (clamp(color.rgb, vec3f(0), vec3f(1)) * (size - 1.0) + 0.5) / size;
  let graded = textureSampleLevel(table, inputSampler, place, 0.0).rgb;
  return vec4f(mix(color.rgb, graded, params.mix), color.a);
}
`,
}

/** The text that the `lut` parameter holds: the size and the table in base64. */
export function encodeCubeLut({ size, data }: CubeLut): string {
  // The format must match decodeCubeLut. For size 33 the text begins with "33:" and holds 33 ** 3
  // * 4 = 143748 bytes in base64.
  return `${size}:${encodeBase64(data)}`
}

function decodeCubeLut(text: string): CubeLut {
  const [digits = '', table = ''] = text.split(':', 2)
  const size = Number(digits)
  // The size is checked before the table is decoded, so a size out of range costs no decoding.
  const data =
    Number.isInteger(size) && size >= 2 && size <= MAX_SIZE ? decodeBase64(table) : new Uint8Array()
  // The check for no data is needed for size 0, whose expected length of 0 would match the empty
  // table.
  if (data.length === 0 || data.length !== size ** 3 * 4) throw new Error('The stored LUT is damaged.')
  return { size, data }
}
