/*
 * Holds WGSL noise functions as text to be put into shaders, and parameters for the pattern's
 * evolution, offset and shading. A shader that includes the text must also have a pcgHash
 * function. gradientNoise blends the values of a cell's eight corners, and fractalSum adds up to
 * 20 turned and shifted layers of it, then divides by their total weight. A complexity of 2.5 with
 * an influence of 0.7 weighs the layers 1, 0.7 and 0.245. A layer fades out as its period shrinks
 * from 2 to 1, and the first layer without weight ends the loop; if that is the very first, the
 * sum is 0.
 */
import { angleParam, booleanParam, numberParam, pixelParam } from '../param-specs'

/** Gradient noise in three dimensions, drawn the same by every GPU, and the sum of ever finer layers of it. */
export const NOISE_WGSL = /* wgsl */ `
fn latticeHash(cell: vec3i, seed: u32) -> u32 {
  let bits = bitcast<vec3u>(cell);
  return pcgHash(bits.x ^ pcgHash(bits.y ^ pcgHash(bits.z ^ seed)));
}

/** One of the twelve directions to the edges of a cube. */
fn latticeGradient(hash: u32) -> vec3f {
  let index = hash % 12u;
  let a = select(1.0, -1.0, (index & 1u) != 0u);
  let b = select(1.0, -1.0, (index & 2u) != 0u);
  if (index < 4u) { return vec3f(a, b, 0); }
  if (index < 8u) { return vec3f(a, 0, b); }
  return vec3f(0, a, b);
}

fn cornerDot(cell: vec3i, corner: vec3i, place: vec3f, seed: u32) -> f32 {
  return dot(latticeGradient(latticeHash(cell + corner, seed)), place - vec3f(corner));
}

/** About −1 to 1, and 0 at every lattice point. */
fn gradientNoise(point: vec3f, seed: u32) -> f32 {
  let base = floor(point);
  let place = point - base;
  let cell = vec3i(base);
  let fade = place * place * place * (place * (place * 6.0 - 15.0) + 10.0);
  let near = mix(
    mix(cornerDot(cell, vec3i(0, 0, 0), place, seed), cornerDot(cell, vec3i(1, 0, 0), place, seed), fade.x),
    mix(cornerDot(cell, vec3i(0, 1, 0), place, seed), cornerDot(cell, vec3i(1, 1, 0), place, seed), fade.x),
    fade.y,
  );
  let far = mix(
    mix(cornerDot(cell, vec3i(0, 0, 1), place, seed), cornerDot(cell, vec3i(1, 0, 1), place, seed), fade.x),
    mix(cornerDot(cell, vec3i(0, 1, 1), place, seed), cornerDot(cell, vec3i(1, 1, 1), place, seed), fade.x),
    fade.y,
  );
  return mix(near, far, fade.z);
}

fn turn(vector: vec2f, angle: f32) -> vec2f {
  return mat2x2f(cos(angle), sin(angle), -sin(angle), cos(angle)) * vector;
}

/** Influence and scaling lead from one octave to the next; a broken complexity fades the last one in. */
struct Fractal { complexity: f32, influence: f32, scaling: f32, rotation: f32, turbulent: bool }

/** A mean, so that more octaves don't widen the range; those finer than the pixels fade out. */
fn fractalSum(point: vec2f, depth: f32, period: f32, fractal: Fractal, seed: u32) -> f32 {
  var sum = 0.0;
  var total = 0.0;
  var frequency = 1.0;
  var amplitude = 1.0;
  for (var octave = 0.0; octave < 20.0; octave += 1.0) {
    let weight = clamp(fractal.complexity - octave, 0.0, 1.0) * clamp(period / frequency - 1.0, 0.0, 1.0);
    if (weight <= 0.0) { break; }
    let place = vec3f(turn(point, octave * fractal.rotation) * frequency, depth);
    let noise = gradientNoise(place + octave * vec3f(5.3, 9.1, 0.37), seed);
    sum += weight * amplitude * select(noise, abs(noise), fractal.turbulent);
    total += weight * amplitude;
    frequency *= fractal.scaling;
    amplitude *= fractal.influence;
  }
  return select(0.0, sum / total, total > 0.0);
}

fn shaped(value: f32, contrast: f32, brightness: f32, invert: f32) -> f32 {
  let gray = clamp((value - 0.5) * contrast + 0.5 + brightness, 0.0, 1.0);
  return select(gray, 1.0 - gray, invert > 0.5);
}
`

/** In degrees. */
export const evolutionParam = angleParam('Evolution', 0, -36_000, 36_000)

/** From the centre of the frame to the origin of the pattern. */
export const OFFSET_PARAMS = {
  offsetX: pixelParam('Offset X', 0, -10_000, 10_000),
  offsetY: pixelParam('Offset Y', 0, -10_000, 10_000),
}

/**
 * These fit the last three arguments of shaped, which stretches a value around 0.5, adds the
 * brightness, clamps and only then inverts. There a contrast of 1 and a brightness of 0 leave
 * values from 0 to 1 as they are. A value of 0.7 with contrast 2 and brightness −0.1 becomes 0.8,
 * or 0.2 inverted. Noise below 0 would end up black at contrast 1, so signed noise needs moving
 * into 0 to 1 first.
 */
export const SHADE_PARAMS = {
  contrast: numberParam('Contrast', 100, 0, 1000),
  brightness: numberParam('Brightness', 0, -100, 100),
  invert: booleanParam('Invert', false),
}
