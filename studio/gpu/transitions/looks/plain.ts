/*
 * Holds the plain transitions, in which clips fade, slide, flip or are uncovered by a simple
 * shape. The clock and iris looks compute only a mask from 0 to 1 and pass it to the shared
 * `reveal` snippet, which is pasted in front of their shaders. Where moved coordinates can leave
 * the picture, `insideFrame` cancels the sample. Most shaders read the progress directly, but
 * `pixelateCut` gets its block size and crossfade worked out beforehand.
 */
import { defineLook } from '../look-record'
import { pixelBlockAt, transitionParamResolvers } from '../transition-values'

/**
 * The weights are a squared cosine and its remainder, so they add up to 1 at every pixel. At 0.5
 * both are 0.5, with the outgoing clip at scale 0.98 and the incoming one at 1.02 on its way to 1.
 */
export const fade = defineLook({
  id: 'fade',
  name: 'Fade',
  category: 'basic',
  shader: /* wgsl */ `
@fragment fn fadeFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let c = cos(p * PI / 2.0);
  let outgoingUv = scaleUv(in.uv, 1.0 - 0.04 * p);
  // Beside the receding clip the next one stands alone, or a dark frame shows.
  let kept = c * c * insideFrame(outgoingUv);
  let color = outgoingAt(outgoingUv) * kept + incomingAt(scaleUv(in.uv, 1.04 - 0.04 * p)) * (1.0 - kept);
  return vec4f(color.rgb, clamp(color.a, 0.0, 1.0));
}
`,
})

/**
 * A hard edge with no blending: at progress 0.4, every pixel whose sweep position is 0.4 or less
 * shows the incoming clip.
 */
export const wipe = defineLook({
  id: 'wipe',
  name: 'Wipe',
  category: 'wipe',
  hasDirection: true,
  shader: /* wgsl */ `
@fragment fn wipeFragment(in: VertexOutput) -> @location(0) vec4f {
  if (look.progress >= sweepPosition(in.uv, look.direction)) { return incomingHere(in.position); }
  return outgoingHere(in.position);
}
`,
})

/**
 * Progress isn't clamped, which lets an overshooting curve work. For direction 0 at 0.25, the
 * incoming clip is read 0.75 further right and the outgoing one 0.25 further left, so they meet at
 * the seam. At 1.1 the incoming clip has passed its place, and the strip it leaves is transparent.
 */
export const slide = defineLook({
  id: 'slide',
  name: 'Slide',
  category: 'slide',
  hasDirection: true,
  shader: /* wgsl */ `
/** A curve that overshoots carries the clips past their places. */
@fragment fn slideFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let along = select(vec2f(1, 0), vec2f(0, 1), look.direction >= 2.0);
  let forward = select(1.0, -1.0, look.direction == 1.0 || look.direction == 3.0);
  if (sweepPosition(in.uv, look.direction) <= p) {
    let uv = in.uv - along * forward * (p - 1.0);
    return incomingAt(uv) * insideFrame(uv);
  }
  let uv = in.uv - along * forward * p;
  return outgoingAt(uv) * insideFrame(uv);
}
`,
})

/**
 * The clip narrows by the cosine, to 0.71 at progress 0.25, and the other takes over at 0.5, when
 * the picture is thinnest. The floor of 0.001 keeps the scale from reaching 0. Directions of 2 and
 * up squeeze the height instead of the width.
 */
export const flip = defineLook({
  id: 'flip',
  name: 'Flip',
  category: 'custom',
  hasDirection: true,
  shader: /* wgsl */ `
@fragment fn flipFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let scale = max(abs(cos(p * PI)), 0.001);
  let stretched = scaleUv(in.uv, scale);
  let uv = select(vec2f(stretched.x, in.uv.y), vec2f(in.uv.x, stretched.y), look.direction >= 2.0);
  if (p < 0.5) { return outgoingAt(uv) * insideFrame(uv); }
  return incomingAt(uv) * insideFrame(uv);
}
`,
})

/** Both clips move as in `fade`; the one that leaves or has yet to come is dimmed. */
const REVEAL_WGSL = /* wgsl */ `
fn reveal(uv: vec2f, p: f32, mask: f32) -> vec4f {
  let outgoing = outgoingAt(scaleUv(uv, 1.0 - 0.04 * p)) * (1.0 - 0.1 * p);
  let incoming = incomingAt(scaleUv(uv, 1.04 - 0.04 * p)) * (0.85 + 0.15 * p);
  return mix(outgoing, incoming, mask);
}
`

/**
 * The angle starts at twelve o'clock and grows clockwise, because y points down and `atan2` gets x
 * first; at 0.25 the top right quarter is open. The feather is in degrees and may not exceed the
 * swept or the remaining angle, or it would spill over the starting line. A tiny feather switches
 * to a hard test, since the soft edge would have no width. The ends are pinned, as the ray at
 * angle 0 would otherwise already pass at progress 0.
 */
export const clockWipe = defineLook({
  id: 'clockWipe',
  name: 'Clock Wipe',
  category: 'mask',
  settings: transitionParamResolvers.clockWipe,
  shader: /* wgsl */ `${REVEAL_WGSL}
@fragment fn clockWipeFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let d = (in.uv - 0.5) * vec2f(look.width, look.height);
  let angle = (atan2(d.x, -d.y) + TAU) % TAU;
  let swept = p * TAU;
  let feather = clamp(radians(look.edgeSoftness), 0.0, min(swept, TAU - swept));
  var mask = 1.0 - softStep(swept - feather, swept + feather, angle);
  if (feather <= 0.0001) { mask = select(0.0, 1.0, angle <= swept); }
  if (p <= 0.0) { mask = 0.0; }
  if (p >= 1.0) { mask = 1.0; }
  return reveal(in.uv, p, mask);
}
`,
})

/**
 * Distances are in pixels, which keeps the opening round. `largest` is 1.2 times the half
 * diagonal, about 1322 for 1920 by 1080, so the circle passes the corners at progress 0.83 and
 * needs no pin at 1. The feather shrinks to 0 at both ends. Progress 0 is pinned because a pixel
 * exactly in the centre has distance 0 and would pass the hard test.
 */
export const iris = defineLook({
  id: 'iris',
  name: 'Iris',
  category: 'iris',
  settings: transitionParamResolvers.iris,
  shader: /* wgsl */ `${REVEAL_WGSL}
@fragment fn irisFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let size = vec2f(look.width, look.height);
  let largest = length(size / 2.0) * 1.2;
  let radius = p * largest;
  let distance = length((in.uv - 0.5) * size);
  let feather = clamp(look.edgeSoftness, 0.0, min(radius, largest - radius));
  var mask = 1.0 - softStep(radius - feather, radius + feather, distance);
  if (feather <= 0.001) { mask = select(0.0, 1.0, distance <= radius); }
  if (p <= 0.0) { mask = 0.0; }
  return reveal(in.uv, p, mask);
}
`,
})

export const pixelateCut = defineLook({
  id: 'pixelate',
  name: 'Pixelate',
  category: 'custom',
  uniforms({ progress, width, height, values }) {
    const { block, crossfade } = pixelBlockAt(progress, values)
    // The block is turned from pixels into fractions of each side, so it stays square on screen:
    // 24 pixels at 1920 by 1080 become 0.0125 and 0.0222. The shader divides by both and samples
    // the block's middle, so all its pixels share one colour; the block must be larger than 0.
    return { progress, blockU: block / width, blockV: block / height, crossfade, spare: 0 }
  },
  shader: /* wgsl */ `
@fragment fn pixelateFragment(in: VertexOutput) -> @location(0) vec4f {
  let block = vec2f(look.blockU, look.blockV);
  let uv = floor(in.uv / block) * block + block / 2.0;
  return mix(outgoingAt(uv), incomingAt(uv), look.crossfade);
}
`,
})
