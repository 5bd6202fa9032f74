/*
 * Rebuilds each pixel of an enlarged clip from the sixteen nearest pixels of the source grid, then
 * sharpens it if asked. The slope of the four innermost ones tells the direction of an edge, and
 * the kernel is stretched along it and squeezed across it. Colours are multiplied by alpha before
 * they are mixed and divided by it at the end, so transparent pixels do not tint their neighbours.
 */
import { clamp } from '@/base/clamp'
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * The spread comes first so that animatable ends up false whatever pixelParam sets.
 */
const still = (label: string, defaultValue: number, min: number, max: number, step: number) => ({
  ...pixelParam(label, defaultValue, min, max, step),
  animatable: false,
})

/** Draws a clip that was enlarged anew from the pixels of its source, along the edges instead of across them. */
export const upscale = packedEffect({
  id: 'gpu-upscale',
  name: 'Upscale',
  category: 'blur',
  params: {
    scale: still('Scale', 2, 1, 8, 0.01),
    sharpen: numberParam('Sharpen', 50, 0, 100),
    offsetX: still('Grid Offset X', 0, -8, 8, 0.1),
    offsetY: still('Grid Offset Y', 0, -8, 8, 0.1),
  },
  entryPoint: 'upscaleFragment',
  // Scale and offset place the source grid on the frame: at scale 2 and offset 0, the pixel centre
  // 7.5 lies at 7.5 / 2 - 0.5 = 3.25, a quarter past source pixel 3. Width and height turn
  // positions into the 0 to 1 range that inputAt takes. The result is held between the four
  // innermost taps, which stops the negative lobes of the kernel from ringing. Full sharpening
  // weights each neighbour by at most -0.125, so the divisor 1 + 4 * amount stays at 0.5 or above.
  pack: ({ limited, number, share }, width, height) => [
    clamp(number('scale'), 1, 8),
    share('sharpen'),
    limited('offsetX'),
    limited('offsetY'),
    width,
    height,
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Upscale { scale: f32, sharpen: f32, offset: vec2f, frame: vec2f }
@group(0) @binding(2) var<uniform> upscale: Upscale;

fn premultipliedAt(position: vec2f) -> vec4f {
  let color = inputAt(position / upscale.frame);
  return vec4f(color.rgb * color.a, color.a);
}

fn lanczos2(x: f32) -> f32 {
  if (x < 0.0001) { return 1.0; }
  if (x >= 2.0) { return 0.0; }
  return 2.0 * sin(PI * x) * sin(PI * x / 2.0) / (PI * PI * x * x);
}

/** Sixteen source pixels around the position, four a row; the kernel is long along an edge and narrow across it. */
fn rebuiltAt(position: vec2f) -> vec4f {
  let place = (position - upscale.offset) / upscale.scale - 0.5;
  let base = floor(place);
  var taps: array<vec4f, 16>;
  for (var index = 0; index < 16; index++) {
    let source = base + vec2f(f32(index % 4), f32(index / 4)) - 0.5;
    taps[index] = premultipliedAt(source * upscale.scale + upscale.offset);
  }
  let top = vec2f(luminance601(taps[5].rgb), luminance601(taps[6].rgb));
  let bottom = vec2f(luminance601(taps[9].rgb), luminance601(taps[10].rgb));
  let slope = vec2f(top.y + bottom.y - top.x - bottom.x, bottom.x + bottom.y - top.x - top.y);
  let strength = clamp(4.0 * length(slope), 0.0, 1.0);
  var edge = vec2f(1, 0);
  if (strength > 0.001) { edge = normalize(vec2f(-slope.y, slope.x)); }

  var sum = vec4f(0);
  var weights = 0.0;
  for (var index = 0; index < 16; index++) {
    let offset = vec2f(f32(index % 4), f32(index / 4)) - 1.0 - (place - base);
    let along = dot(offset, edge) / (1.0 + strength);
    let across = dot(offset, vec2f(-edge.y, edge.x)) * (1.0 + 0.5 * strength);
    let weight = lanczos2(length(vec2f(along, across)));
    sum += taps[index] * weight;
    weights += weight;
  }
  let low = min(min(taps[5], taps[6]), min(taps[9], taps[10]));
  let high = max(max(taps[5], taps[6]), max(taps[9], taps[10]));
  return clamp(sum / max(weights, 0.0001), low, high);
}

/** Less where the neighbours already span all of the range. */
fn sharpened(color: vec4f, position: vec2f) -> vec4f {
  let above = premultipliedAt(position - vec2f(0, 1));
  let below = premultipliedAt(position + vec2f(0, 1));
  let left = premultipliedAt(position - vec2f(1, 0));
  let right = premultipliedAt(position + vec2f(1, 0));
  let low = min(color, min(min(above, below), min(left, right)));
  let high = max(color, max(max(above, below), max(left, right)));
  let room = clamp(min(low, 1.0 - high) / max(high, vec4f(0.0001)), vec4f(0), vec4f(1));
  let amount = sqrt(room) * -0.125 * upscale.sharpen;
  return clamp((color + (above + below + left + right) * amount) / (1.0 + 4.0 * amount), low, high);
}

@fragment fn upscaleFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  if (upscale.scale <= 1.001 && upscale.sharpen <= 0.0) {
    return textureLoad(inputTexture, vec2i(position), 0);
  }
  var color = rebuiltAt(position);
  if (upscale.sharpen > 0.0) { color = sharpened(color, position); }
  if (color.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(color.rgb / color.a, vec3f(0), vec3f(1)), color.a);
}
`,
})
