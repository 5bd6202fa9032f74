/*
 * Covers the change of clips with light: stars that open holes into the next picture, a burning
 * leak that sweeps across, and a film strip that slips and flickers. All three scale their light
 * with a sine of the progress or with parts that depend on it, and blend the clips by a mask of
 * their own. `sparkles` is the only one that needs more than uniforms: `starGrids` prepares its
 * stars, and the shader looks up those near a pixel through `partsNear`. Tints pass through
 * `lookColor` before they are added to the picture.
 */
import { defineLook } from '../look-record'
import { starGrids } from '../stars'
import { transitionParamResolvers } from '../transition-values'

/**
 * A star takes three consecutive entries of `parts`: centre with afterglow and dust, then power,
 * size, brightness and seed, then its rotation and the offset of its trail, hence the step of 3.
 * `sparkleLayer` joins stars by maximum, so overlaps don't pile up. The seed must be chosen before
 * `layer.glow` is raised, or the comparison would never succeed. Grid 0 holds the coarse stars and
 * grid 1 the micro ones; the factors on `place` set the units in which a star's afterglow ends at
 * distance 1. Stars lower `threshold` and raise `dissolved`, so the next clip shows first beneath
 * them. `edgeGlow` peaks where `gone` is 0.5.
 */
export const sparkles = defineLook({
  id: 'sparkles',
  name: 'Sparkles',
  category: 'custom',
  settings: transitionParamResolvers.sparkles,
  partGrids: starGrids,
  shader: /* wgsl */ `
struct Sparkle { main: f32, reveal: f32, glow: f32, seed: f32 }

fn turned(v: vec2f, direction: vec2f) -> vec2f {
  return vec2f(v.x * direction.x - v.y * direction.y, v.x * direction.y + v.y * direction.x);
}

fn starShape(point: vec2f, size: f32) -> f32 {
  let distance = length(point);
  let arm = abs(point);
  let core = softStep(0.34 * size, 0.0, distance);
  let across = softStep(0.14 * size, 0.0, arm.y) * softStep(size, 0.0, arm.x);
  let down = softStep(0.14 * size, 0.0, arm.x) * softStep(size, 0.0, arm.y);
  let diagonal = softStep(0.22 * size, 0.0, min(abs(point.x - point.y), abs(point.x + point.y)));
  return max(max(core, diagonal * softStep(0.9 * size, 0.0, distance) * 0.7), max(across, down));
}

/** All stars that reach a point of their grid. */
fn sparkleLayer(point: vec2f, grid: u32) -> Sparkle {
  let stars = partsNear(grid, point);
  var layer = Sparkle(0.0, 0.0, 0.0, 0.0);
  for (var at = stars.x; at < stars.y; at += 3u) {
    let centre = parts[at];
    let body = parts[at + 1u];
    let away = point - centre.xy;
    let distance = length(away);
    let afterglow = centre.z * softStep(1.0, 0.1, distance);
    let dust = centre.w * afterglow;
    let size = body.y;
    var main = 0.0;
    var trail = 0.0;
    var shine = 0.0;
    // A processor that draws works out both ways of an \`if\`, but ends a loop.
    for (var power = body.x; power > 0.0; power = 0.0) {
      let way = parts[at + 2u];
      main = starShape(turned(away, way.xy), size) * power;
      let behind = turned(turned(away + way.zw, way.xy), vec2f(cos(0.4), -sin(0.4)));
      trail = starShape(behind * vec2f(1.7, 0.58), 0.72 * size) * power * (0.42 + 0.28 * body.z);
      let halo = softStep(2.6 * size, 0.0, distance);
      shine = max(max(main, 0.88 * trail), 0.4 * halo * halo * power);
    }
    let glow = shine * (0.65 + 0.75 * body.z) + 0.3 * dust;
    layer.seed = select(layer.seed, body.w, glow > layer.glow);
    layer.main = max(layer.main, main);
    layer.reveal = max(layer.reveal, clamp(0.72 * main + 0.34 * trail + 0.24 * afterglow + 0.12 * dust, 0.0, 1.0));
    layer.glow = max(layer.glow, glow);
  }
  return layer;
}

@fragment fn sparklesFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = look.progress;
  let envelope = sin(p * PI);
  let place = in.uv * vec2f(look.width / max(look.height, 1.0), 1.0);
  let outgoing = outgoingHere(in.position);
  let incoming = incomingHere(in.position);
  let size = look.sparkleScale;
  let coarse = sparkleLayer(place * (5.5 + 5.0 * look.density), 0u);
  let micro = sparkleLayer(place * (10.0 + 9.0 * look.density), 1u);
  let hero = select(micro.seed, coarse.seed, coarse.glow >= micro.glow);
  let core = max(coarse.main, 0.78 * micro.main);
  let field = max(coarse.reveal, 0.86 * micro.reveal);
  let glow = max(coarse.glow, 0.74 * micro.glow);

  let macroNoise = fbm(place * (2.6 + 0.9 * look.density) + vec2f(0.0, 0.7 * p));
  let dustNoise = noise2d(place * (13.0 + 7.0 * look.density) + vec2f(5.2 * p, 0.0));
  let dust = softStep(0.58, 1.0, dustNoise) * (0.12 + 0.88 * field) * envelope;
  let threshold = clamp(
    0.58 * macroNoise + 0.14 * dustNoise + 0.18 * (1.0 - field) + 0.08 * (1.0 - glow), 0.0, 1.0,
  );
  let window = softStep(0.02, 0.28, p) * (1.0 - softStep(0.8, 1.0, p));
  let dissolved = clamp(
    1.08 * softStep(0.03, 0.97, p) - 0.04 + field * (0.28 + 0.12 * look.intensity) * window
      + glow * (0.1 + 0.08 * look.glow) + 0.12 * dust,
    0.0, 1.0,
  );
  let edge = 0.075 + 0.018 * size;
  let gone = softStep(threshold - edge, threshold + edge, dissolved);
  let base = mix(outgoing, incoming, gone);

  let edgeGlow = clamp(4.0 * gone * (1.0 - gone), 0.0, 1.0) * glow * look.intensity * look.glow
    * (0.5 + 0.4 * envelope);
  let flash = core * (0.38 + 0.52 * look.intensity) * (0.62 + 0.38 * envelope);
  let warm = lookColor(mix(vec3f(1.0, 0.97, 0.88), vec3f(1.0, 0.82, 0.56), hero));
  let lifted = base.rgb
    + warm * (glow * look.glow * (0.06 + 0.12 * gone) + edgeGlow * 0.95 + flash * 0.72)
    + incoming.rgb * glow * gone * 0.05 * look.glow;
  let compressed = 1.0 - exp(-lifted * (1.0 + 0.45 * edgeGlow));
  return vec4f(clamp(mix(lifted, compressed, 0.46), vec3f(0), vec3f(TRANSITION_MAX_LIGHT)), base.a);
}
`,
})

/**
 * Noise bends the sweep by up to 0.14 times `look.spread`, and the clips change where it passes
 * the progress. Two bells sit on that front: one softness away `core` has fallen to about 0.07
 * while `halo` is still 0.75, which gives a hot line in a wide glow. Their 0.0001 floor avoids a
 * division by zero at softness 0. `exposed` rolls bright values off towards 1, and it is mixed in
 * only by `halo`, `core` and `envelope`, so the picture far from the front and at both ends stays
 * as it was.
 */
export const lightLeakBurn = defineLook({
  id: 'lightLeakBurn',
  name: 'Light Leak Burn',
  category: 'custom',
  hasDirection: true,
  settings: transitionParamResolvers.lightLeakBurn,
  shader: /* wgsl */ `
@fragment fn lightLeakBurnFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let envelope = sin(p * PI);
  let organic = fbm(in.uv * vec2f(4, 3) + vec2f(2.7, -1.9) * p);
  let fine = noise2d(in.uv * vec2f(look.width, look.height) * 0.45 + 431.0 * p);
  let axis = sweepPosition(in.uv, look.direction) + (organic - 0.5) * look.spread * 0.28;
  let ahead = softStep(p - look.edgeSoftness, p + look.edgeSoftness, axis);
  let base = mix(incomingHere(in.position), outgoingHere(in.position), ahead);

  let d2 = (axis - p) * (axis - p);
  let softness2 = look.edgeSoftness * look.edgeSoftness;
  let core = exp(-d2 / max(0.0001, 0.38 * softness2));
  let halo = exp(-d2 / max(0.0001, 3.5 * softness2));
  let warm = lookColor(mix(vec3f(1.0, 0.88, 0.58), vec3f(1.0, 0.48, 0.16), look.warmth));
  let grain = (fine - 0.5) * look.grain * envelope * 0.08;
  let burn = warm * halo * look.intensity * envelope * 1.15
    + lookColor(vec3f(1.0, 0.96, 0.86)) * core * look.burn * envelope * 1.35;
  let exposed = 1.0 - exp(-lookColor(seenColor(base.rgb + burn) + grain) * (1.0 + core * look.burn));
  let color = mix(base.rgb, exposed, clamp((halo + core) * envelope, 0.0, 1.0));
  return premultipliedClamp(vec4f(color, base.a));
}
`,
})

/**
 * `film` is a whole number that rises every 1/18 of the progress, and hashes seeded with it hold
 * jump, flicker and grain still until the next step. The two clips slip in opposite directions,
 * the incoming one less. Outside 0.42 to 0.58 only one clip is sampled; the other stays zero,
 * which is harmless because its weight in the mix is 0. At exposure 1 the flicker ranges from
 * about 0.84 to 1.22 at its peak, since subtracting 0.42 favours brighter frames. Grain cells are
 * about 1.4 pixels wide.
 */
export const filmGateSlip = defineLook({
  id: 'filmGateSlip',
  name: 'Film Gate Slip',
  category: 'custom',
  settings: transitionParamResolvers.filmGateSlip,
  shader: /* wgsl */ `
/** The film jumps 18 times over the transition. */
@fragment fn filmGateSlipFragment(in: VertexOutput) -> @location(0) vec4f {
  let p = clamp(look.progress, 0.0, 1.0);
  let uv = in.uv;
  let envelope = sin(p * PI);
  let film = floor(18.0 * p);
  let jumpDown = hash(vec2f(film, 19.7)) - 0.5;
  let jumpAcross = hash(vec2f(film + 3.0, 41.3)) - 0.5;
  let slip = (p - 0.5) * look.slip * envelope * 0.32 + jumpDown * look.shake * envelope * 0.05;
  let jitter = jumpAcross * look.shake * envelope * 0.025;
  let sway = look.roll * envelope * 0.04 * sin(4.0 * PI * p) * (uv.y - 0.5);
  let split = vec2f(look.chroma * envelope * 0.006, 0.0);
  let shown = softStep(0.42, 0.58, p);
  var outgoing = vec4f(0);
  var incoming = vec4f(0);
  if (shown < 1.0) { outgoing = splitAt(true, uv + vec2f(jitter + sway, slip), split); }
  if (shown > 0.0) {
    incoming = splitAt(false, uv + vec2f(-0.65 * jitter - sway, -0.55 * slip), split * 0.7);
  }
  let base = mix(outgoing, incoming, shown);

  let pulse = softStep(0.08, 0.22, p) * (1.0 - softStep(0.78, 0.96, p));
  let gate = max(softStep(look.gateWidth, 0.0, uv.y), softStep(1.0 - look.gateWidth, 1.0, uv.y)) * pulse * 0.2;
  let flicker = 1.0 + (hash(vec2f(film, 8.1)) - 0.42) * look.exposure * envelope * 0.38;
  let speck = hash(floor(uv * vec2f(look.width, look.height) * 0.7) + film);
  let grain = (speck - 0.5) * look.grain * envelope * 0.12;
  let vignette = 1.0 - dot(uv - 0.5, uv - 0.5) * envelope * 0.35;
  return premultipliedClamp(vec4f(lookColor(seenColor(base.rgb * flicker * vignette + gate) + grain), base.a));
}
`,
})
