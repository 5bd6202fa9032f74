/*
 * Adds moving noise to a picture, or darkens it away from the centre. Grain turns time into a
 * pattern number, rounded so that a frame time just short of a step does not repeat the last
 * pattern, and hashes it with the pixel's cell. Grains above one pixel are blended from four cells
 * and divided by the length of the weights, since blending alone would weaken them: midway between
 * four cells the average has half the spread, and dividing by 0.5 restores it. White gets half the
 * grain of black.
 */
import { fragmentEffect } from '../fragment-effect'
import { numberParam } from '../param-specs'

/** It changes up to 60 times a second; slower speeds hold each pattern for longer. */
export const grain = fragmentEffect({
  id: 'gpu-grain',
  name: 'Film Grain',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    amount: numberParam('Amount', 0.1, 0, 0.5, 0.01),
    size: numberParam('Size', 1, 0.5, 5, 0.1),
    speed: { ...numberParam('Speed', 1, 0, 5, 0.1), animatable: false },
  },
  entryPoint: 'grainFragment',
  uniforms: ['amount', ['size', (read) => read.number('size') * read.lengthScale], 'speed', 'time'],
  shader: /* wgsl */ `
const PATTERNS_PER_SECOND = 60.0;
/** Patterns begin again after ten minutes. */
const PATTERNS = 36000.0;

fn grainAt(cell: vec2f, pattern: u32) -> f32 {
  let place = vec2u(cell);
  return unitHash(pcgHash(place.x ^ pcgHash(place.y ^ pattern))) * 2.0 - 1.0;
}

/** Grains of one pixel are sharp; larger ones run into each other. */
fn grainNoise(position: vec2f, size: f32, pattern: u32) -> f32 {
  if (size <= 1.0) { return grainAt(position, pattern); }
  let place = (position - 0.5) / size;
  let cell = floor(place);
  let share = place - cell;
  let top = mix(grainAt(cell, pattern), grainAt(cell + vec2f(1, 0), pattern), share.x);
  let bottom = mix(grainAt(cell + vec2f(0, 1), pattern), grainAt(cell + vec2f(1, 1), pattern), share.x);
  let contrast = length(vec2f(1.0 - share.x, share.x)) * length(vec2f(1.0 - share.y, share.y));
  return mix(top, bottom, share.y) / contrast;
}

@fragment fn grainFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let step = floor(params.time * params.speed * PATTERNS_PER_SECOND + 0.5);
  let pattern = pcgHash(u32(step - PATTERNS * floor(step / PATTERNS)));
  let strength = params.amount * (1.0 - 0.5 * luminance(color.rgb));
  let noise = grainNoise(input.position.xy, params.size, pattern);
  return vec4f(clamp(color.rgb + noise * strength, vec3f(0), vec3f(1)), color.a);
}
`,
})

/**
 * Distance is 1 at the middle of the left and right sides, so the dark shape stretches with the
 * frame. With size and softness at 0.5, darkening starts halfway out and is complete at the sides,
 * where amount 0.5 leaves half the colour. Roundness scales only the vertical part: at 2 it is
 * complete halfway to the top.
 */
export const vignette = fragmentEffect({
  id: 'gpu-vignette',
  name: 'Vignette',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    amount: numberParam('Amount', 0.5, 0, 1, 0.01),
    size: numberParam('Size', 0.5, 0, 1.5, 0.01),
    softness: numberParam('Softness', 0.5, 0, 1, 0.01),
    roundness: numberParam('Roundness', 1, 0.5, 2, 0.01),
  },
  entryPoint: 'vignetteFragment',
  uniforms: ['amount', 'size', 'softness', 'roundness'],
  shader: /* wgsl */ `
@fragment fn vignetteFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let distance = 2.0 * length((input.uv - 0.5) * vec2f(1, params.roundness));
  let kept = 1.0 - softStep(params.size, params.size + params.softness, distance);
  return vec4f(color.rgb * mix(1.0, kept, params.amount), color.a);
}
`,
})
