/*
 * Registers six looks that blend the outgoing clip into the incoming one with little or no
 * movement, from a plain mix to a warped soft cut. Each is a `defineLook` record whose WGSL
 * fragment reads its numbers from `look`, clamps the progress to 0 to 1 and returns one blended
 * colour. Those numbers come with the look by default, through a `settings` resolver, or from a
 * `uniforms` function that builds the whole set. The looks share no state, so one can be changed
 * without touching the others.
 */
import { defineLook } from '../look-record'
import { transitionColor, transitionParamResolvers } from '../transition-values'

export const dissolve = defineLook({
  id: 'dissolve',
  name: 'Dissolve',
  category: 'dissolve',
  shader: /* wgsl */ `
@fragment fn dissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  return mix(outgoingHere(in.position), incomingHere(in.position), clamp(look.progress, 0.0, 1.0));
}
`,
})

/**
 * The outgoing clip keeps full strength until 0.3 and the incoming one reaches it at 0.7, so the
 * two weights overlap and can add up to more than 1. That gives the bright middle, and it is why
 * the sum goes through `premultipliedClamp`.
 */
export const additiveDissolve = defineLook({
  id: 'additiveDissolve',
  name: 'Additive Dissolve',
  category: 'dissolve',
  shader: /* wgsl */ `
@fragment fn additiveDissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let outgoing = outgoingHere(in.position) * (1.0 - softStep(0.3, 1.0, p));
  let incoming = incomingHere(in.position) * softStep(0.0, 0.7, p);
  return premultipliedClamp(outgoing + incoming);
}
`,
})

/**
 * The radius follows a sine, so both ends are sharp, and the crossfade from 0.25 to 0.75 runs
 * while the blur is at least 0.71 of its peak. Scaling x by height / width keeps the disc round in
 * pixels. The square root spreads the 40 taps evenly over the area: the first lies at 0.11 of the
 * radius, the last at 0.99. Both clips are read at every tap.
 */
export const blurDissolve = defineLook({
  id: 'blurDissolve',
  name: 'Blur Dissolve',
  category: 'dissolve',
  settings: transitionParamResolvers.blurDissolve,
  shader: /* wgsl */ `
/** A round lens blur: points on a sunflower spiral, turned a little from pixel to pixel against banding. */
@fragment fn blurDissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  const TAPS = 40;
  let p = clamp(look.progress, 0.0, 1.0);
  let blend = softStep(0.25, 0.75, p);
  let radius = sin(p * PI) * look.blur * 0.035 * vec2f(look.height / look.width, 1.0);
  let turn = hash(in.position.xy) * TAU;
  var sum = vec4f(0);
  for (var i = 0; i < TAPS; i++) {
    let distance = sqrt((f32(i) + 0.5) / f32(TAPS));
    let angle = f32(i) * 2.39996323 + turn;
    let uv = in.uv + vec2f(cos(angle), sin(angle)) * distance * radius;
    sum += mix(outgoingAt(uv), incomingAt(uv), blend);
  }
  return sum / f32(TAPS);
}
`,
})

/**
 * The first half fades the outgoing clip to the colour and the second fades the colour to the
 * incoming clip; both branches give the pure colour at 0.5, so the switch doesn't show. The colour
 * has alpha 1, so the middle is opaque even over transparent clips.
 */
export const dipToColorDissolve = defineLook({
  id: 'dipToColorDissolve',
  name: 'Dip to Color',
  category: 'dissolve',
  uniforms({ progress, width, height, values }) {
    const [red, green, blue] = transitionColor(values.color)
    // The shader reads `look.red`, `look.green` and `look.blue` by these names, so rename them in
    // both places.
    return { progress, width, height, red, green, blue }
  },
  shader: /* wgsl */ `
@fragment fn dipToColorDissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let color = vec4f(look.red, look.green, look.blue, 1.0);
  if (p < 0.5) { return mix(outgoingHere(in.position), color, softStep(0.0, 0.5, p)); }
  return mix(color, incomingHere(in.position), softStep(0.5, 1.0, p));
}
`,
})

/**
 * The larger value wins in each channel, so equal pictures keep their brightness instead of
 * doubling. At 0.25 the outgoing clip counts fully and the incoming one half; at 0.5 both count
 * fully, and then the outgoing one falls to 0. Alpha takes the maximum too, which keeps colour
 * within alpha for premultiplied input.
 */
export const nonAdditiveDissolve = defineLook({
  id: 'nonAdditiveDissolve',
  name: 'Non-Additive Dissolve',
  category: 'dissolve',
  shader: /* wgsl */ `
@fragment fn nonAdditiveDissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  return max(outgoingHere(in.position) * min(1.0, 2.0 - 2.0 * p), incomingHere(in.position) * min(1.0, 2.0 * p));
}
`,
})

/**
 * The clips are warped in opposite directions by the same noise while they crossfade. `envelope`
 * is 0 at both ends, so the cut starts and ends on unwarped pictures, and `stillBorder` holds the
 * outer 3 percent of the frame free of the warp. The nine weights in `sampleSoft` are 4, 2 and 1
 * sixteenths for middle, sides and corners and add up to 1, so softening doesn't change
 * brightness. The crossfade widens with strength: 0.32 to 0.68 at 0, 0.14 to 0.86 at 1.
 */
export const smoothCut = defineLook({
  id: 'smoothCut',
  name: 'Smooth Cut',
  category: 'dissolve',
  settings: transitionParamResolvers.smoothCut,
  shader: /* wgsl */ `
fn sampleSoft(outgoing: bool, uv: vec2f, radius: vec2f) -> vec4f {
  var sum = vec4f(0);
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) {
      let point = uv + vec2f(f32(x), f32(y)) * radius;
      let weight = f32((2 - abs(x)) * (2 - abs(y))) / 16.0;
      sum += sideAt(outgoing, point) * weight;
    }
  }
  return sum;
}

fn stillBorder(at: f32) -> f32 {
  return softStep(0.03, 0.18, at) * softStep(0.97, 0.82, at);
}

@fragment fn smoothCutFragment(in: VertexOutput) -> @location(0) vec4f {
  let uv = in.uv;
  let p = clamp(look.progress, 0.0, 1.0);
  let strength = clamp(look.strength, 0.0, 2.0);
  let envelope = sin(p * PI);
  let low = fbm(uv * vec2f(2.4, 1.8) + vec2f(1.15, -0.8) * p);
  let mid = fbm(uv * vec2f(6.2, 4.8) + vec2f(-1.65, 1.25) * p);
  let across = 0.62 * sin(TAU * (4.6 * uv.x + 1.8 * low + 1.25 * p))
    + 0.28 * sin(TAU * (8.2 * uv.x + 0.22 * uv.y + 1.1 * mid - 0.9 * p))
    + 0.48 * (low - 0.5) + 0.22 * (mid - 0.5);
  let wobble = vec2f(across, 0.14 * (mid - 0.5));
  let warp = wobble * envelope * strength * 0.052 * stillBorder(uv.x) * stillBorder(uv.y);
  let drift = vec2f((p - 0.5) * 0.018 * envelope * strength, 0.0);
  let radius = envelope * strength * 2.4 / vec2f(look.width, look.height);
  let warped = softStep(0.12, 0.85, envelope);
  let outgoing = mix(outgoingAt(uv), sampleSoft(true, uv + warp - drift, radius), warped);
  let incoming = mix(incomingAt(uv), sampleSoft(false, uv - warp + drift, radius), warped);
  let half = mix(0.18, 0.36, strength);
  return mix(outgoing, incoming, softStep(0.5 - half, 0.5 + half, p));
}
`,
})
