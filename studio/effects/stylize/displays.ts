/*
 * Imitates three kinds of screen picture, each in a single fragment function that bends or shifts
 * the place it samples, darkens lines and keeps the sampled alpha. Scanlines and the tube share
 * lineAt, which flattens to an even 0.5 in previews as the phase per pixel nears PI, two pixels to
 * a line. The tube pushes its corners outside the picture, where edgeFade turns them black, and
 * parts red from blue by a distance that grows from nothing at the centre. The tape multiplies
 * time by speed before packing and wraps the products that feed its hashes.
 */
import { fragmentEffect } from '../fragment-effect'
import type { ParamReader } from '../packed-effect'
import { numberParam } from '../param-specs'

/**
 * Speed multiplies the whole elapsed time, so a value that changed during playback would make the
 * pattern jump: ten seconds in, going from 1 to 2 would move the scanlines by a full frame height
 * at once.
 */
const speedParam = (label: string, defaultValue: number, max: number) => ({
  ...numberParam(label, defaultValue, 0, max, 0.1),
  animatable: false,
})

/** Small previews have too few pixels for the lines of the film: they fade there instead of making patterns. */
const LINES_WGSL = /* wgsl */ `
fn lineAt(phase: f32) -> f32 {
  let faded = softStep(PI, PI / 2.0, fwidth(phase));
  return 0.5 + 0.5 * sin(phase) * select(1.0, faded, params.lengthScale < 1.0);
}
`

/**
 * Needed in the uniforms of any effect that includes LINES_WGSL, because lineAt reads
 * params.lengthScale.
 */
const LENGTH_SCALE = ['lengthScale', (read: ParamReader<string>) => read.lengthScale] as const

/**
 * Lines are counted over the frame's height, not in pixels, so their number stays the same at any
 * size: density 5 gives a phase of 500, about 80 lines. A speed of 1 scrolls them by a tenth of
 * the height per second. Opacity is the depth of the dark part; at 0.3 the colour is multiplied by
 * 0.7 between lines and by 1 on their crests.
 */
export const scanlines = fragmentEffect({
  id: 'gpu-scanlines',
  name: 'Scanlines',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    density: numberParam('Density', 5, 1, 20, 0.5),
    opacity: numberParam('Opacity', 0.3, 0, 1, 0.01),
    speed: speedParam('Scroll Speed', 0, 5),
  },
  entryPoint: 'scanlinesFragment',
  uniforms: ['density', 'opacity', 'speed', 'time', LENGTH_SCALE],
  shader: /* wgsl */ `${LINES_WGSL}
@fragment fn scanlinesFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let place = input.uv.y + params.time * params.speed * 0.1;
  let line = lineAt(place * params.density * 100.0);
  return vec4f(color.rgb * (1.0 - params.opacity * (1.0 - line)), color.a);
}
`,
})

/** A curved tube whose colours part toward the corners. */
export const crt = fragmentEffect({
  id: 'gpu-crt',
  name: 'CRT',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    curvature: numberParam('Curvature', 0.3, 0, 1, 0.01),
    scanlines: numberParam('Scanlines', 0.3, 0, 1, 0.01),
    vignette: numberParam('Vignette', 0.3, 0, 1, 0.01),
    chroma: numberParam('Chroma', 0.4, 0, 2, 0.01),
  },
  entryPoint: 'crtFragment',
  uniforms: ['curvature', 'scanlines', 'vignette', 'chroma', 'width', 'height', LENGTH_SCALE],
  shader: /* wgsl */ `${LINES_WGSL}
fn edgeFade(distance: vec2f, border: f32) -> f32 {
  return softStep(0.0, border, distance.x) * softStep(0.0, border, distance.y);
}

@fragment fn crtFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = input.uv * 2.0 - 1.0;
  let outward = dot(place, place);
  let curve = clamp(params.curvature, 0.0, 1.0) * 0.35;
  let warped = place * (1.0 + outward * curve) * 0.5 + 0.5;
  let border = 0.004 + 0.02 * curve;
  let tube = edgeFade(warped, border) * edgeFade(1.0 - warped, border);

  let fringe = normalize(place + 0.00001) * params.chroma * 0.012 * outward;
  let middle = inputAt(warped);
  var color = vec3f(inputAt(warped + fringe).r, middle.g, inputAt(warped - fringe).b);
  let line = lineAt(warped.y * 320.0 * PI);
  color *= 1.0 - clamp(params.scanlines, 0.0, 1.0) * (1.0 - line);
  color *= 1.0 - clamp(params.vignette, 0.0, 1.0) * softStep(0.35, 1.5, outward);
  return vec4f(color * tube, middle.a);
}
`,
})

/** A worn tape: wavering lines, bands that jump, colour beside its place and noise. */
export const vhs = fragmentEffect({
  id: 'gpu-vhs',
  name: 'VHS',
  category: 'stylize',
  keepsCover: true,
  params: {
    bleed: numberParam('Chroma Bleed', 0.4, 0, 2, 0.01),
    waviness: numberParam('Tracking', 0.3, 0, 2, 0.01),
    noise: numberParam('Tape Noise', 0.25, 0, 1, 0.01),
    scanline: numberParam('Scanlines', 0.35, 0, 1, 0.01),
    speed: speedParam('Speed', 1, 4),
  },
  entryPoint: 'vhsFragment',
  uniforms: [
    'bleed',
    'waviness',
    'noise',
    'scanline',
    ['tapeTime', (read, { time }) => time * read.number('speed')],
    'width',
    'height',
  ],
  shader: /* wgsl */ `
/** Large numbers would cost the patterns their detail after long playback. */
fn wrapped(value: f32, period: f32) -> f32 {
  return value - period * floor(value / period);
}

@fragment fn vhsFragment(input: VertexOutput) -> @location(0) vec4f {
  let time = params.tapeTime;
  let row = input.uv.y;
  var place = input.uv;
  place.x += (sin(row * 120.0 + time * 5.0) + sin(row * 17.0 - time * 2.3)) / 2.0 * params.waviness * 0.015;
  let band = floor(row * 6.0 + wrapped(time * 0.7, 64.0));
  if (hash(vec2f(band, wrapped(floor(time * 3.0), 64.0))) >= 0.92) {
    place.x += (hash(vec2f(band, 7)) - 0.5) * 0.06;
  }

  let bleed = vec2f(params.bleed * 0.012, 0);
  let middle = inputAt(place);
  var color = vec3f(inputAt(place + bleed).r, middle.g, inputAt(place - bleed).b);
  let line = 0.82 + 0.18 * sin(input.position.y * PI);
  color *= mix(1.0, line, clamp(params.scanline, 0.0, 1.0));
  let drift = vec2f(wrapped(time * 120.0, 512.0), wrapped(time * 60.0, 512.0));
  let noise = hash(place * vec2f(params.width, params.height) * 0.5 + drift) - 0.5;
  color += noise * params.noise * 0.5;
  return vec4f(clamp(color, vec3f(0), vec3f(1)), middle.a);
}
`,
})
