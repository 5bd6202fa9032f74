/*
 * Draws the picture as seen through ribbed glass. The shader turns `uv` into flute space, where
 * the whole part of `place` numbers the flute and the fraction is the position across it.
 * `profileAt` turns that fraction into a sideways shift, a fade and a shadow; the shift is turned
 * back, divided by the number of flutes and added to `uv` to find the source. Highlight and shadow
 * are then laid over the picture, the back colour fills what is still open, and grain comes last.
 * Outside the margins the glass has no effect and the source is sampled in place.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, colorParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * Control for a share from 0 to 1, off unless a default is given. The shader skips stretch and
 * both grains at 0. A blur of 0.2 means a sigma of 10 and a radius of 30 pixels; above a third,
 * the radius stays at its cap of 50 while sigma goes on growing.
 */
const share = (label: string, defaultValue = 0) => numberParam(label, defaultValue, 0, 1, 0.01)

/** A pane of reeded glass: each flute shifts the picture across itself. */
export const flutedGlass = packedEffect({
  id: 'gpu-fluted-glass',
  name: 'Fluted Glass',
  category: 'distort',
  params: {
    colorBack: colorParam('Back Color', '#00000000'),
    colorShadow: colorParam('Shadow Color', '#000000'),
    colorHighlight: colorParam('Highlight Color', '#ffffff'),
    shadows: share('Shadows', 0.25),
    highlights: share('Highlights', 0.1),
    size: share('Size', 0.5),
    shape: selectParam('Shape', [
      ['lines', 'Lines'],
      ['linesIrregular', 'Irregular Lines'],
      ['wave', 'Wave'],
      ['zigzag', 'Zigzag'],
      ['pattern', 'Pattern'],
    ]),
    angle: angleParam('Angle', 0, 0, 180),
    distortionShape: selectParam('Distortion Shape', [
      ['prism', 'Prism'],
      ['lens', 'Lens'],
      ['contour', 'Contour'],
      ['cascade', 'Cascade'],
      ['flat', 'Flat'],
    ]),
    distortion: share('Distortion', 0.5),
    shift: numberParam('Shift', 0, -1, 1, 0.01),
    stretch: share('Stretch'),
    blur: share('Blur'),
    edges: share('Edges', 0.25),
    margin: share('Margin'),
    marginLeft: share('Left Margin'),
    marginRight: share('Right Margin'),
    marginTop: share('Top Margin'),
    marginBottom: share('Bottom Margin'),
    grainMixer: share('Grain Mixer'),
    grainOverlay: share('Grain Overlay'),
  },
  entryPoint: 'flutedGlassFragment',
  // Collects the controls into a flat list of floats for the uniform. A side margin of 0 falls
  // back to the common one: with `margin` at 0.2, a left margin of 0.1 stays 0.1, while 0 becomes
  // 0.2. The selects travel as positions in their option lists, which the `switch` statements in
  // `bendAt` and `profileAt` count on; position 0, straight lines or the prism, is the `default`
  // branch in each. Reordering the options therefore changes what is drawn. `lengthScale` goes
  // along so that blur and grain keep their size in pixels of the composition.
  pack({ number, limited, radians, index, rgba, lengthScale }, width, height) {
    // Entries store all parameters, so a side at 0 is one that nobody set.
    const margin = (key: 'marginLeft' | 'marginTop' | 'marginRight' | 'marginBottom') =>
      number(key) || number('margin')
    // Each row fills 16 bytes of `Params` in the order of its fields, except the first, which
    // holds three colours of four floats each: 32 floats in all. The margins run left, top, right,
    // bottom because `withinMargins` compares them with `vec4f(uv, 1.0 - uv)`, the distances from
    // those sides in that order. `distortionShape` is read as `profile`. The size sets the number
    // of flutes inversely, from 200 at 0 down to 5 at 1, so 0.5 gives 102.5. A value added here
    // needs its field at the same place in the struct, with the vectors still starting at
    // multiples of four floats.
    return [
      ...[...rgba('colorBack'), ...rgba('colorShadow'), ...rgba('colorHighlight')],
      ...[limited('size'), limited('shadows'), radians('angle'), limited('stretch')],
      ...[index('shape'), limited('distortion'), limited('highlights'), index('distortionShape')],
      ...[number('shift'), limited('blur'), limited('edges'), limited('grainMixer')],
      ...[limited('grainOverlay'), width, height, lengthScale],
      ...[margin('marginLeft'), margin('marginTop'), margin('marginRight'), margin('marginBottom')],
    ]
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params {
  back: vec4f, shadow: vec4f, highlight: vec4f,
  size: f32, shadows: f32, angle: f32, stretch: f32,
  shape: f32, distortion: f32, highlights: f32, profile: f32,
  shift: f32, blur: f32, edges: f32, grainMixer: f32,
  grainOverlay: f32, width: f32, height: f32, lengthScale: f32,
  margins: vec4f,
}
@group(0) @binding(2) var<uniform> params: Params;

const MARGIN_EDGE = 0.005;
const LONGEST_BLUR_PX = 50.0;

fn turned(point: vec2f, angle: f32) -> vec2f {
  return mat2x2f(cos(angle), sin(angle), -sin(angle), cos(angle)) * point;
}

/** A turn that keeps shapes on a frame that is not square. */
fn turnedInFrame(point: vec2f, angle: f32, aspect: f32) -> vec2f {
  let wide = vec2f(aspect, 1.0);
  return turned(point * wide, angle) / wide;
}

/** 1 within the margins; their ramps begin and end at these distances from them. */
fn withinMargins(uv: vec2f, start: f32, end: f32) -> f32 {
  let inward = vec4f(uv, 1.0 - uv);
  var inside = 1.0;
  for (var side = 0; side < 4; side++) {
    inside *= softStep(params.margins[side] + start, params.margins[side] + end, inward[side]);
  }
  return inside;
}

/** How far the line of flutes bends away from straight. */
fn bendAt(flute: vec2f, along: f32) -> f32 {
  switch u32(params.shape) {
    case 1 { return 0.5 + 0.5 * sin(0.5 * flute.x) * sin(1.7 * flute.x); }
    case 2 { return 4.0 * sin(0.23 * along); }
    case 3 { return 10.0 * abs(fract(0.1 * along) - 0.5); }
    case 4 { return 0.5 + 0.5 * sin(0.5 * PI * flute.x) * cos(0.5 * PI * along); }
    default { return 0.0; }
  }
}

/** 1 inside a flute, falling to 0 at its seams. */
fn awayFromSeams(across: f32, width: f32) -> f32 {
  return softStep(0.0, width, across) * softStep(1.0, 1.0 - width, across);
}

struct Profile { shift: f32, fade: f32, shadow: f32 }

/** What the glass does at a place across a flute; the smoothed one bends back at the seams, where the other jumps. */
fn profileAt(across: f32, smoothed: f32, softness: f32) -> Profile {
  let thin = 1.0 - params.size;
  let shade = pow(smoothed, 1.3);
  switch u32(params.profile) {
    case 1 {
      let window = awayFromSeams(across, max(0.2, softness) + 0.2 * thin);
      let middle = (smoothed - 0.5) * (smoothed - 0.5);
      let shift = 2.0 * smoothed * smoothed - 0.5 - params.shift;
      return Profile(mix(0.5, shift, window), mix(1.0, middle * middle, 0.5 * window), shade);
    }
    case 2 {
      let offset = 2.0 * (across - 0.5);
      let square = offset * offset;
      let fade = 1.0 - 2.0 * (smoothed - 0.4) * (smoothed - 0.4);
      let window = awayFromSeams(across, 0.15 + 0.1 * thin);
      return Profile(square * square * square - 0.25 - params.shift, mix(1.0, fade, window), shade);
    }
    case 3 {
      let wave = sin(TAU * (across + 0.25));
      let shadow = 0.5 + asin(clamp(wave, -1.0, 1.0)) / PI;
      return Profile(0.5 * wave - params.shift, 0.5 + 0.5 * sin(TAU * across), shadow);
    }
    case 4 {
      let shift = 0.33 * (0.33 - 3.0 * params.shift - pow(smoothed, 1.2));
      let window = awayFromSeams(across, max(0.1, softness) + 0.1 * thin);
      return Profile(shift * window, 0.3 * softStep(0.0, 1.0, smoothed), pow(smoothed, 2.5));
    }
    default {
      let cube = 3.375 * smoothed * smoothed * smoothed;
      let window = awayFromSeams(across, max(0.2, softness) + 0.2 * thin);
      return Profile(mix(0.5, 0.5 - params.shift - cube, window), cube, shade);
    }
  }
}

fn grainAt(place: vec2f) -> f32 {
  return 0.45 * noise2d(0.83 * place + vec2f(4.1, -7.3))
    + 0.35 * noise2d(vec2f(1.27 * place.x - 0.58 * place.y, 0.71 * place.x + 1.19 * place.y) + vec2f(-10.2, 5.4))
    + 0.2 * noise2d(vec2f(-0.92 * place.x + 1.11 * place.y, -1.06 * place.x - 0.82 * place.y) + vec2f(7.8, 9.6));
}

/** 1 inside the frame, falling to 0 at its edges over this share of it. */
fn insideFrame(uv: vec2f, pixel: vec2f, softness: f32) -> f32 {
  let width = 2.0 * pixel + softness;
  return softStep(0.0, width.x, uv.x) * softStep(1.0, 1.0 - width.x, uv.x)
    * softStep(0.0, width.y, uv.y) * softStep(1.0, 1.0 - width.y, uv.y);
}

fn premultipliedAt(uv: vec2f) -> vec4f {
  let color = inputAt(uv);
  return vec4f(color.rgb * color.a, color.a);
}

/** Blurs up and down, in pixels of the composition. */
fn pictureAt(uv: vec2f, sigma: f32) -> vec4f {
  if (sigma <= 0.5) { return premultipliedAt(uv); }
  let radius = i32(min(LONGEST_BLUR_PX, ceil(3.0 * sigma)));
  let step = params.lengthScale / params.height;
  var sum = vec4f(0);
  var weights = 0.0;
  for (var index = -radius; index <= radius; index++) {
    let weight = gaussian(f32(index), sigma);
    sum += premultipliedAt(uv + vec2f(0, f32(index) * step)) * weight;
    weights += weight;
  }
  return sum / weights;
}

@fragment fn flutedGlassFragment(input: VertexOutput) -> @location(0) vec4f {
  let aspect = params.width / params.height;
  let inside = withinMargins(input.uv, -MARGIN_EDGE, 0.0);
  let outerRim = withinMargins(input.uv, -2.0 * MARGIN_EDGE, -MARGIN_EDGE) - inside;
  let innerRim = withinMargins(input.uv, -2.0 * MARGIN_EDGE, 0.0) - inside;

  let flutes = mix(200.0, 5.0, params.size);
  let straight = turnedInFrame((input.uv - 0.5) * flutes, -params.angle, aspect);
  let place = straight.x + bendAt(straight, straight.y / aspect);
  let pixel = fwidth(place);
  let across = fract(place) + 0.0001;
  let seam = softStep(-pixel, pixel, abs(fract(place) - 0.5) - 0.5);
  let smoothed = mix(fract(place), 1.0 - fract(place), seam);
  let softness = max(max(fwidth(across), fwidth(straight.x)), max(pixel, 0.0001));
  let profile = profileAt(across, smoothed, softness);

  let line = 1.0 - awayFromSeams(across, 2.0 * max(0.001, pixel) + 2.0 * innerRim);
  let highlight = clamp(line * params.highlights, 0.0, 1.0) * inside;
  let darkness = min((min(profile.shadow, 1.0) + innerRim) * inside, 1.0) * params.shadows * params.shadows;
  let shade = clamp(darkness, 0.0, 1.0) * params.shadow.a * (1.0 - highlight);

  let grainPlace = (input.position.xy - vec2f(params.width, params.height) / 2.0) * 0.8 / params.lengthScale;
  var shift = profile.shift * 3.0 * params.distortion;
  if (params.grainMixer > 0.0) {
    shift *= 1.0 - softStep(0.4, 0.7, grainAt(grainPlace)) * params.grainMixer;
  }
  let rim = outerRim * outerRim * outerRim * outerRim;
  let refracted = input.uv + turnedInFrame(vec2f(shift, 0), params.angle, aspect) / flutes + rim;
  var source = mix(input.uv, refracted, softStep(0.0, 0.7, inside));
  let sourcePixel = fwidth(source);
  let fade = profile.fade * params.distortion;
  let shown = insideFrame(source, sourcePixel, (0.04 + 0.06 * fade) * params.edges * inside);
  if (params.stretch > 0.0) {
    let seamPull = 1.0 - softStep(0.0, 0.5, across) * softStep(1.0, 0.5, across);
    let pull = seamPull * seamPull * inside * insideFrame(source, sourcePixel, 0.1 + 0.05 * inside * fade);
    source.y = mix(source.y, 0.5, params.stretch * pull);
  }
  let picture = pictureAt(source, LONGEST_BLUR_PX * params.blur * softStep(0.5, 1.0, inside));

  var color = params.highlight.rgb * params.highlight.a * highlight;
  color = mix(color, params.shadow.rgb * params.shadow.a, 0.5 * shade) + 0.5 * sqrt(shade) * params.shadow.rgb;
  color = clamp(color, vec3f(0), vec3f(1));
  var opacity = clamp(params.highlight.a * highlight + shade, 0.0, 1.0);
  color += picture.rgb * (1.0 - opacity) * shown;
  opacity += picture.a * (1.0 - opacity) * shown;
  color += params.back.rgb * params.back.a * (1.0 - opacity);
  opacity += params.back.a * (1.0 - opacity);

  if (params.grainOverlay > 0.0) {
    let first = grainAt(turned(grainPlace, 1.0) + 3.0);
    let second = grainAt(turned(grainPlace, 2.0) - 1.0);
    let grain = 2.0 * pow((first + second) / 2.0, 1.3) - 1.0;
    let strength = pow(params.grainOverlay * abs(grain), 0.8) * inside;
    color = mix(color, vec3f(select(0.0, 1.0, grain >= 0.0)), 0.35 * strength);
    opacity += 0.5 * strength;
  }
  opacity = min(opacity, 1.0);
  return vec4f(clamp(color, vec3f(0), vec3f(1)), opacity);
}
`,
})
