/*
 * Breaks up the picture in rows or in blocks, with random choices that hold for a moment.
 * glitchStep turns time into a whole number from 0 to 63, and hashes of that number with the row
 * or block decide whether it is hit, how far it moves and whether its colours are changed; the
 * added constants give each decision its own draw. Without a hit, both the shift and the colour
 * split are multiplied by 0, so the pixel comes back as it was. At speed 1 rows change 12 times a
 * second and blocks 8 times.
 */
import { fragmentEffect } from '../fragment-effect'
import { numberParam, pixelParam } from '../param-specs'

/**
 * Both effects share it. The moment is computed from elapsed time multiplied by speed, so a speed
 * that varied during playback would skip through moments. The lower limit of 0.1 keeps the
 * glitches moving: rows then hold for 10 / 12 of a second.
 */
const speedParam = { ...numberParam('Speed', 1, 0.1, 5, 0.1), animatable: false }

/** Glitches hold still for a moment and repeat after 64 of them. */
const GLITCH_WGSL = /* wgsl */ `
fn glitchStep(perSecond: f32) -> f32 {
  let step = floor(params.time * params.speed * perSecond);
  return step - 64.0 * floor(step / 64.0);
}

fn splitAt(place: vec2f, width: f32) -> vec4f {
  let middle = inputAt(place);
  let shift = vec2f(width, 0);
  return vec4f(inputAt(place + shift).r, middle.g, inputAt(place - shift).b, middle.a);
}
`

/** Tears rows of the picture aside. */
export const colorGlitch = fragmentEffect({
  id: 'gpu-color-glitch',
  name: 'Color Glitch',
  category: 'stylize',
  keepsCover: true,
  params: { intensity: numberParam('Intensity', 0.5, 0, 1, 0.01), speed: speedParam },
  entryPoint: 'colorGlitchFragment',
  uniforms: ['intensity', 'speed', 'time'],
  shader: /* wgsl */ `${GLITCH_WGSL}
@fragment fn colorGlitchFragment(input: VertexOutput) -> @location(0) vec4f {
  let amount = clamp(params.intensity, 0.0, 1.0);
  let moment = glitchStep(12.0);
  let band = floor(input.uv.y * 28.0);
  let chance = hash(vec2f(band, moment));
  let isHit = select(0.0, 1.0, chance >= 1.0 - amount);
  let shift = (hash(vec2f(band * 1.7, moment + 3.0)) - 0.5) * 0.15 * amount * isHit;
  let color = splitAt(input.uv + vec2f(shift, 0), (0.004 + 0.02 * amount) * isHit);
  if (isHit == 0.0 || chance < 0.82) { return color; }
  var hsv = rgb2hsv(color.rgb);
  hsv.x = fract(hsv.x + hash(vec2f(band, moment + 7.0)));
  return vec4f(hsv2rgb(hsv), color.a);
}
`,
})

/** Shifts and spoils square blocks, as a damaged file does. */
export const blockGlitch = fragmentEffect({
  id: 'gpu-block-glitch',
  name: 'Block Glitch',
  category: 'stylize',
  keepsCover: true,
  params: {
    coverage: numberParam('Coverage', 0.3, 0, 1, 0.01),
    intensity: numberParam('Intensity', 0.6, 0, 1, 0.01),
    blockSize: pixelParam('Block Size', 40, 8, 200),
    speed: speedParam,
  },
  entryPoint: 'blockGlitchFragment',
  uniforms: ['coverage', 'intensity', 'blockSize', 'speed', 'time', 'width', 'height'],
  shader: /* wgsl */ `${GLITCH_WGSL}
fn spoiled(color: vec3f, mode: f32) -> vec3f {
  if (mode < 0.34) { return color.gbr; }
  if (mode < 0.67) { return 1.0 - color; }
  return floor(color * 4.0) / 4.0;
}

@fragment fn blockGlitchFragment(input: VertexOutput) -> @location(0) vec4f {
  let amount = clamp(params.intensity, 0.0, 1.0);
  let moment = glitchStep(8.0);
  let blocks = max(vec2f(params.width, params.height) / max(params.blockSize, 2.0), vec2f(1));
  let block = floor(input.uv * blocks);
  let chance = hash(vec2f(block.x + block.y * 3.0, moment));
  let isHit = select(0.0, 1.0, chance >= 1.0 - clamp(params.coverage, 0.0, 1.0));
  let jumps = select(0.0, 1.0, hash(vec2f(block.x + block.y, moment + 13.0)) >= 0.6);
  let shift = vec2f(
    (hash(vec2f(block.y, moment + 5.0)) - 0.5) * 0.25,
    (hash(vec2f(block.x, moment + 9.0)) - 0.5) * 0.06 * jumps,
  );
  let color = splitAt(input.uv + shift * amount * isHit, (0.01 + 0.03 * amount) * isHit);
  let isSpoiled = hash(vec2f(block.x * 1.3 + block.y, moment + 21.0)) >= 0.7;
  if (isHit == 0.0 || !isSpoiled) { return color; }
  return vec4f(spoiled(color.rgb, hash(vec2f(block.y * 2.1 + block.x, moment + 27.0))), color.a);
}
`,
})
