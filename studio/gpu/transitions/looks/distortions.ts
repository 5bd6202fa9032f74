/*
 * Bends, tears or splits the colours of both clips while one replaces the other. The three looks
 * follow one pattern: an envelope built from the progress scales the distortion and is 0 at both
 * ends, shifted coordinates are sampled, often through `splitAt` to part the colour channels, and
 * a moving threshold chooses between the clips. They use `look.progress` unclamped. Added light or
 * noise comes last and goes through `premultipliedClamp`, because it can lift colour above alpha.
 */
import { defineLook } from '../look-record'
import { transitionParamResolvers } from '../transition-values'

/**
 * Rows are grouped into tall blocks and thin slices, and `rowHash` decides for each whether it is
 * torn and how far it shifts: at most 0.09 plus 0.05 of the width at strength 1. Where only one
 * clip has a picture, it stands in for the other, so tearing opens no holes. Each band changes
 * clips at its own threshold between 0.15 and 0.85, give or take 0.12, so all have changed between
 * 0.03 and 0.97. Noise and colour steps are applied between `seenColor` and `lookColor`, and the
 * steps drop from 256 to about 163 in a fully torn block.
 */
export const glitchCut = defineLook({
  id: 'glitch',
  name: 'Glitch',
  category: 'custom',
  settings: transitionParamResolvers.glitch,
  shader: /* wgsl */ `
/** Rows hold their pattern for a step of the progress, some longer than others. */
fn rowHash(row: f32, scale: f32, steps: f32) -> f32 {
  return hash(vec2f(row * scale, floor(steps * look.progress)));
}

@fragment fn glitchFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let strength = softStep(0.0, 0.2, p) * (1.0 - softStep(0.8, 1.0, p)) * look.intensity;
  let y = in.uv.y * look.height;
  let block = floor(y / (2.0 * look.blockSize));
  let slice = floor(y / max(2.0, 0.3 * look.blockSize));
  let torn = select(0.0, 1.0, rowHash(block, 17.3, 8.0) >= 0.55 - 0.35 * strength);
  let sliced = select(0.0, 1.0, rowHash(slice, 53.1, 12.0) >= 0.65 - 0.25 * strength);
  let shift = torn * (rowHash(block, 31.7, 10.0) - 0.5) * strength * 0.18
    + sliced * (rowHash(slice, 71.3, 14.0) - 0.5) * strength * 0.1;
  let uv = vec2f(clamp(in.uv.x + shift, 0.0, 1.0), in.uv.y);
  let split = vec2f(look.rgbSplit * strength * 0.015 + 0.2 * abs(shift), 0.0);
  var outgoing = splitAt(true, uv, split);
  var incoming = splitAt(false, uv, split);
  if (outgoing.a < 0.01 && incoming.a >= 0.01) { outgoing = incoming; }
  if (incoming.a < 0.01 && outgoing.a >= 0.01) { incoming = outgoing; }
  let threshold = 0.7 * rowHash(floor(y / (1.4 * look.blockSize)), 7.3, 6.0) + 0.15;
  let mixed = mix(outgoing, incoming, softStep(threshold - 0.12, threshold + 0.12, p));
  let noise = hash(vec2f(in.uv.x * look.width * 0.5, y * 0.5 + 1000.0 * p));
  let noisy = mix(seenColor(mixed.rgb), vec3f(noise), strength * 0.1 * max(torn, sliced));
  let levels = mix(256.0, 24.0, strength * torn * 0.4);
  return premultipliedClamp(vec4f(lookColor(floor(noisy * levels + 0.5) / levels), mixed.a));
}
`,
})

/**
 * The channel split has two parts: one along the direction, where 2 and up means vertical and 1
 * and 3 reverse it, and a smaller one that grows from the frame's centre. Both vanish at the ends
 * with `envelope`. `light` is a narrow bell around the place where `axis` equals the progress and
 * adds at most 0.08.
 */
export const chromatic = defineLook({
  id: 'chromatic',
  name: 'Chromatic',
  category: 'custom',
  hasDirection: true,
  settings: transitionParamResolvers.chromatic,
  shader: /* wgsl */ `
@fragment fn chromaticFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let envelope = sin(p * PI);
  let strength = envelope * look.intensity;
  let along = select(vec2f(1, 0), vec2f(0, 1), look.direction >= 2.0);
  let forward = select(1.0, -1.0, look.direction == 1.0 || look.direction == 3.0);
  let split = along * forward * look.spread * strength * 0.02 + (in.uv - 0.5) * strength * 0.01;
  let axis = sweepPosition(in.uv, look.direction);
  let ahead = softStep(1.3 * p - 0.15, 1.3 * p + 0.15, axis);
  let color = mix(splitAt(false, in.uv, split), splitAt(true, in.uv, split), ahead);
  let light = exp(-(axis - p) * (axis - p) * 40.0) * 0.08 * envelope;
  return premultipliedClamp(vec4f(min(color.rgb + light, vec3f(1)), color.a));
}
`,
})

/**
 * Two drifting noise fields make `flow`, and `swirl` is the offset of a small turn around the
 * centre. The outgoing clip is pushed along both, while the incoming one gets the flow reversed at
 * 0.82 and the swirl at 0.55, so they seem to slide past each other. `aspect` keeps the noise
 * cells square, and the `max` calls keep sizes and divisors above 0. `near` is 1 on the front and
 * reaches 0 at 2.5 times the softness, 0.25 away for a softness of 0.1; squaring it narrows the
 * shine.
 */
export const liquidDistort = defineLook({
  id: 'liquidDistort',
  name: 'Liquid Distort',
  category: 'custom',
  hasDirection: true,
  settings: transitionParamResolvers.liquidDistort,
  shader: /* wgsl */ `
@fragment fn liquidDistortFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let uv = in.uv;
  let envelope = sin(p * PI);
  let aspect = max(look.width / max(look.height, 1.0), 0.001);
  let place = uv * vec2f(aspect, 1.0) * max(look.scale, 0.001);
  let slow = fbm(place + vec2f(1.8, -1.15) * p);
  let fast = fbm(1.9 * place + vec2f(-2.7, 1.55) * p);
  let curl = vec2f(
    noise2d(place + vec2f(2.5 * slow, 3.0 * p)),
    noise2d(place + vec2f(-2.0 * p, 2.5 * fast)),
  ) - 0.5;
  let flow = curl * look.turbulence + (vec2f(slow, fast) - 0.5) * 0.45;
  let turn = look.swirl * envelope * 0.42;
  let d = uv - 0.5;
  let turned = vec2f(d.x * cos(turn) - d.y * sin(turn), d.x * sin(turn) + d.y * cos(turn));
  let swirl = (turned - d) * 0.32;
  let base = look.intensity * envelope * 0.052;

  let ripple = fbm(uv * max(0.72 * look.scale, 0.001) + vec2f(2.2, -1.7) * p) - 0.5;
  let front = sweepPosition(uv, look.direction) + ripple * 0.28 * look.intensity * envelope;
  let softness = max(look.edgeSoftness, 0.001);
  let ahead = softStep(p - softness, p + softness, front);
  let outgoing = outgoingAt(uv + (flow + swirl) * base);
  let split = flow * look.chroma * envelope * 0.018;
  let incoming = splitAt(false, uv + (0.55 * swirl - 0.82 * flow) * base, split);

  let near = max(0.0, 1.0 - abs(front - p) / max(2.5 * softness, 0.001));
  let caustic = near * near;
  let shimmer = fbm(uv * max(2.4 * look.scale, 0.001) + vec2f(5.0, -4.0) * p);
  let shine = lookColor(vec3f(0.72, 0.88, 1.0)) * caustic * shimmer * look.shine * envelope * 0.22;
  let color = mix(incoming, outgoing, ahead);
  let lit = color.rgb + shine * softStep(0.0, 1.0, 0.65 * caustic + 0.2 * envelope);
  return premultipliedClamp(vec4f(min(lit, vec3f(1)), color.a));
}
`,
})
