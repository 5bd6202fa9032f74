/*
 * Moves the viewer through the cut by blurring and magnifying both clips around a centre. Each of
 * the three looks averages several samples along the path of motion in a helper that can read
 * either clip, then crossfades the two averages in the middle of the transition. Since the
 * averages are costly, a clip is sampled only while its weight is above 0, and its zero
 * placeholder is multiplied by 0 otherwise. `zoomThrough` differs in easing the progress before
 * the shader receives it.
 */
import { defineLook } from '../look-record'
import { TRANSITION_WGSL } from '../tile-grid'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'

/**
 * `rushing` walks `t` from -0.5 to 0.5, combining a zoom along the line from the centre with a
 * turn by `t * spin`. It divides by `samples - 1`, so `look.samples` must be at least 2; with 5
 * the steps are -0.5, -0.25, 0, 0.25 and 0.5. The outermost samples weigh 0.37 of the middle one,
 * and dividing by the summed weights keeps the brightness. The final factor darkens the corners by
 * at most 25 percent and leaves alpha alone.
 */
export const radialBlurCut = defineLook({
  id: 'radialBlur',
  name: 'Radial Blur',
  category: 'custom',
  settings: transitionParamResolvers.radialBlur,
  shader: /* wgsl */ `
fn turned(v: vec2f, angle: f32) -> vec2f {
  return vec2f(v.x * cos(angle) - v.y * sin(angle), v.x * sin(angle) + v.y * cos(angle));
}

fn rushing(outgoing: bool, uv: vec2f, strength: f32, spin: f32) -> vec4f {
  let fromCentre = uv - 0.5;
  let samples = i32(look.samples);
  var sum = vec4f(0);
  var weights = 0.0;
  for (var i = 0; i < samples; i++) {
    let t = f32(i) / f32(samples - 1) - 0.5;
    let weight = exp(-4.0 * t * t);
    sum += sideAt(outgoing, uv + (fromCentre * t + turned(fromCentre, t * spin) - fromCentre) * strength) * weight;
    weights += weight;
  }
  return sum / weights;
}

@fragment fn radialBlurFragment(in: VertexOutput) -> @location(0) vec4f {
  let envelope = sin(look.progress * PI);
  let strength = envelope * look.blurStrength * 0.15;
  let spin = envelope * look.spin * 0.3;
  let fromCentre = in.uv - 0.5;
  let crossfade = softStep(0.3, 0.7, look.progress);
  var outgoing = vec4f(0);
  var incoming = vec4f(0);
  if (crossfade < 1.0) { outgoing = rushing(true, in.uv, strength, spin); }
  if (crossfade > 0.0) { incoming = rushing(false, in.uv, strength, spin); }
  let color = mix(outgoing, incoming, crossfade);
  return vec4f(color.rgb * (1.0 - dot(fromCentre, fromCentre) * envelope * 0.5), color.a);
}
`,
})

/**
 * The outgoing clip starts at zoom 1 and the incoming one ends there, so neither end jumps; at
 * progress 0.5 and strength 1 they stand at 1.39 and 1.29. `barrel` measures in units of the frame
 * height, which keeps the warp round, and the incoming clip gets the opposite bend at 0.65. The
 * chroma step replaces red and blue with single shifted samples after the blur; its small 0.0001
 * keeps `normalize` from getting a zero vector at the centre. The ring's radius grows from 0.22 to
 * 0.4.
 */
export const lensWarpZoom = defineLook({
  id: 'lensWarpZoom',
  name: 'Lens Warp Zoom',
  category: 'custom',
  settings: transitionParamResolvers.lensWarpZoom,
  shader: /* wgsl */ `
fn barrel(uv: vec2f, centre: vec2f, amount: f32) -> vec2f {
  let stretch = vec2f(max(look.width / max(look.height, 1.0), 0.001), 1.0);
  let d = (uv - centre) * stretch;
  return centre + d * (1.0 + amount * dot(d, d)) / stretch;
}

fn zoomBlur(outgoing: bool, uv: vec2f, centre: vec2f, strength: f32) -> vec4f {
  var sum = vec4f(0);
  var weights = 0.0;
  for (var i = 0; i < 7; i++) {
    let t = f32(i) / 6.0 - 0.5;
    let weight = 1.0 - 0.8 * abs(t);
    sum += sideAt(outgoing, uv + (centre - uv) * strength * t) * weight;
    weights += weight;
  }
  return sum / weights;
}

@fragment fn lensWarpZoomFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let centre = vec2f(look.centerX, look.centerY);
  let envelope = sin(p * PI);
  let punch = softStep(0.0, 0.46, p) * (1.0 - softStep(0.58, 1.0, p));
  let outgoingZoom = 1.0 + look.zoomStrength * p * 0.42 + 0.18 * punch;
  let incomingZoom = 1.0 + look.zoomStrength * (1.0 - p) * 0.58;
  let warp = look.warpStrength * envelope;
  let blur = look.blurStrength * envelope * 0.11;
  let outgoingUv = barrel(centre + (in.uv - centre) / max(outgoingZoom, 0.001), centre, warp);
  let incomingUv = barrel(centre + (in.uv - centre) / max(incomingZoom, 0.001), centre, -0.65 * warp);
  let reveal = softStep(0.36, 0.64, p);
  var outgoing = vec4f(0);
  var incoming = vec4f(0);
  if (reveal < 1.0) { outgoing = zoomBlur(true, outgoingUv, centre, blur); }
  if (reveal > 0.0) {
    incoming = zoomBlur(false, incomingUv, centre, 0.82 * blur);
    if (envelope * look.chroma > 0.0001) {
      let split = normalize(in.uv - centre + 0.0001) * look.chroma * envelope * 0.012;
      incoming.r = incomingAt(incomingUv + split).r;
      incoming.b = incomingAt(incomingUv - split).b;
    }
  }
  let distance = length(in.uv - centre);
  let offRing = (distance - 0.22 - 0.18 * p) * 8.0;
  let ring = exp(-offRing * offRing) * look.glow * envelope * 0.18 * vec3f(0.78, 0.9, 1.0);
  let vignette = 1.0 - softStep(0.36, 0.9, distance) * look.vignette * envelope * 0.45;
  let color = mix(outgoing, incoming, reveal);
  return premultipliedClamp(vec4f(min(color.rgb * vignette + ring, vec3f(1)), color.a));
}
`,
})

/**
 * Scales are worked out as logarithms so the zoom feels even: `exp(depth * 4 * p * p)` equals
 * `look.zoom` at progress 0.5, and the incoming clip has the same size there, so they match as
 * they cross. With zoom 3, both stand at 3 times. The 16 samples spread from that scale to
 * `exp(span)` times it, and `span` is 0 at both ends. The zoom must be above 0 for `log`; 1 gives
 * no movement.
 */
export const zoomThrough = defineLook({
  id: 'zoomThrough',
  name: 'Zoom Through',
  category: 'motion',
  // Easing happens here, so `look.progress` in the shader is already the eased value and must not
  // be eased again.
  uniforms: ({ progress, width, height, direction, values }) => ({
    progress: transitionProgressEasing(progress),
    width,
    height,
    direction,
    ...transitionParamResolvers.zoomThrough(values),
  }),
  shader: /* wgsl */ `${TRANSITION_WGSL}
fn magnified(outgoing: bool, px: vec2f, scale: f32, span: f32) -> vec4f {
  let centre = frameSize() / 2.0;
  var sum = vec4f(0);
  for (var i = 0; i < 16; i++) {
    sum += clipAt(outgoing, centre + (px - centre) / (scale * exp(span * f32(i) / 15.0)));
  }
  return sum / 16.0;
}

@fragment fn zoomThroughFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let depth = log(look.zoom);
  let span = look.blur * depth * min(p, 1.0 - p);
  let crossing = softStep(0.42, 0.58, p);
  var outgoing = vec4f(0);
  var incoming = vec4f(0);
  if (crossing < 1.0) { outgoing = magnified(true, in.position.xy, exp(depth * 4.0 * p * p), span); }
  if (crossing > 0.0) {
    incoming = magnified(false, in.position.xy, exp(depth * 4.0 * (1.0 - p) * (1.0 - p)), span);
  }
  return mix(outgoing, incoming, crossing);
}
`,
})
