/*
 * Moves the place where each pixel reads the picture by a grid of offsets that the painted strokes
 * add up to. The strokes text is both the texture's key and what the build reads: it is parsed,
 * played into a field and encoded as bytes. The shader decodes the sixteen nodes around a pixel,
 * blends them with Catmull-Rom weights and scales the result by the distortion. Builds share the
 * last field through a module variable, so a painting that goes on plays only its new points.
 */
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { numberParam, selectParam } from '../param-specs'
import { CATMULL_ROM_WGSL } from './catmull-rom'
import { LIQUIFY_TOOLS, parseLiquifyStrokes } from './liquify'
import { buildLiquifyField, encodeLiquifyField, type PaintedField } from './liquify-field'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/** Shows the brush strokes of a painting; the brush's own settings change nothing that is painted. */
export const liquify: GpuEffectDefinition = packedEffect({
  id: 'gpu-liquify',
  name: 'Liquify',
  category: 'distort',
  params: {
    distortion: numberParam('Distortion', 100, 0, 200),
    tool: { ...selectParam('Tool', LIQUIFY_TOOLS), animatable: false },
    brushSize: { ...numberParam('Brush Size', 64, 4, 600), animatable: false },
    brushPressure: { ...numberParam('Brush Pressure', 50, 1, 100), animatable: false },
    strokes: { type: 'json', label: 'Strokes', default: '', animatable: false },
  },
  dataTexture: { dimension: '2d', key: strokesText, build: buildTexture },
  entryPoint: 'liquifyFragment',
  // The order is that of the Liquify struct. Offsets on both axes are in frame heights, so the
  // height alone turns them into pixels: 0.1 at a factor of 1 and a height of 1080 moves the
  // reading by 108 pixels.
  pack: ({ share }, _width, height) => [share('distortion'), height],
  shader: /* wgsl */ `${SAMPLE_WGSL}${CATMULL_ROM_WGSL}
struct Liquify { distortion: f32, height: f32 }
@group(0) @binding(2) var<uniform> liquify: Liquify;
@group(0) @binding(3) var field: texture_2d<f32>;

/** In frame heights. */
fn offsetOf(node: vec2i) -> vec2f {
  let bytes = round(textureLoad(field, node, 0) * 255.0);
  return (bytes.xz * 256.0 + bytes.yw - 32767.0) / 32767.0 * 2.0;
}

@fragment fn liquifyFragment(input: VertexOutput) -> @location(0) vec4f {
  let last = vec2i(textureDimensions(field)) - 1;
  let place = input.uv * vec2f(last);
  let cell = clamp(vec2i(place), vec2i(0), last - 1);
  let across = catmullRom(place.x - f32(cell.x));
  let down = catmullRom(place.y - f32(cell.y));
  var offset = vec2f(0);
  for (var row = 0; row < 4; row++) {
    for (var column = 0; column < 4; column++) {
      let node = clamp(cell + vec2i(column, row) - 1, vec2i(0), last);
      offset += across[column] * down[row] * offsetOf(node);
    }
  }
  return sampleSource(input.position.xy + offset * liquify.distortion * liquify.height, ${NO_WRAP});
}
`,
})

function strokesText({ strokes }: EffectValues): string {
  return typeof strokes === 'string' ? strokes : ''
}

/** Each new stroke comes with all earlier ones. */
let latest: PaintedField | undefined

/** A painting that can't be read shows as an empty one. */
function buildTexture(values: EffectValues) {
  const parsed = parseLiquifyStrokes(strokesText(values))
  const hasStrokes = 'painting' in parsed && parsed.painting.strokes.length > 0
  // Without strokes the field is 65 by 65 zeros, which leaves the picture in place whatever the
  // shape of the frame.
  const painting = hasStrokes ? parsed.painting : { aspect: 1, strokes: [] }
  const field = buildLiquifyField(painting, latest)
  // The next build copies these offsets before it adds to them, so the field kept here stays as it
  // was encoded.
  latest = { painting, field }
  return { width: field.columns, height: field.rows, depth: 1, data: encodeLiquifyField(field) }
}
