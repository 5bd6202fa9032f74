/*
 * Makes the picture look seen through shaped glass, as rings around an origin or as a mosaic of
 * tiles. Both shaders find the pixel's place within its ring or tile, shift the reading by the
 * bend of the lens there, then darken and light the result. They share the colour parameters and
 * the WGSL for fringed reading and lighting, which expects each effect to declare its own params
 * uniform. Each pack function lists its numbers in the order of the struct in its shader, so the
 * two must change together.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, colorParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

const share = (label: string, defaultValue: number) => numberParam(label, defaultValue, 0, 1, 0.01)

/**
 * The alpha of each colour sets its strength. The shadow is mixed in by half at most, so black at
 * full shade turns 0.8 into 0.4, while the highlight is added on top and the sum is cut at 1.
 */
const GLASS_COLORS = {
  colorShadow: colorParam('Shadow Color', '#000000'),
  colorHighlight: colorParam('Highlight Color', '#ffffff'),
}

/**
 * These functions read params before the effect's own shader declares it, which WGSL allows at
 * module level. A struct used with them must have aberration, shadow and highlight. Without
 * aberration the picture is read once instead of three times, and alpha comes from the unshifted
 * reading in either case.
 */
const GLASS_WGSL = /* wgsl */ `${EFFECT_INPUT_WGSL}
/** Red and blue are read as far apart as the fringe says. */
fn refractedAt(uv: vec2f, fringe: vec2f) -> vec4f {
  let color = inputAt(uv);
  if (params.aberration <= 0.0) { return color; }
  return vec4f(inputAt(uv + fringe).r, color.g, inputAt(uv - fringe).b, color.a);
}

fn litGlass(color: vec4f, shade: f32, light: f32) -> vec4f {
  let shaded = mix(color.rgb, params.shadow.rgb, 0.5 * shade * params.shadow.a);
  let lit = shaded + params.highlight.rgb * light * params.highlight.a;
  return vec4f(clamp(lit, vec3f(0), vec3f(1)), color.a);
}
`

/** Rings around an origin, each one a lens that magnifies its band. */
export const rippleGlass = packedEffect({
  id: 'gpu-ripple-glass',
  name: 'Ripple Glass',
  category: 'distort',
  keepsCover: true,
  params: {
    ...GLASS_COLORS,
    amount: share('Amount', 0.5),
    rings: numberParam('Rings', 14, 1, 64),
    shadows: share('Shadows', 0.25),
    highlights: share('Highlights', 0.1),
    originX: share('Origin X', 0.5),
    originY: share('Origin Y', 0.5),
    phase: angleParam('Phase', 0, -1, 1, 0.01),
    falloff: numberParam('Falloff', 0.35, 0.05, 2, 0.01),
    aberration: share('Aberration', 0),
  },
  entryPoint: 'rippleGlassFragment',
  // The origin must start at an even position, as a vec2f does, so the four numbers before it stay
  // a full group. With 14 rings and phase 0, a distance of 0.25 gives ring 3.5, the middle of a
  // band, where nothing shifts; at 3.75 the bend is about -0.35 and the pixel reads nearer the
  // origin. Dividing by the number of rings keeps that shift in proportion to the band, and the
  // falloff weakens it to about 0.37 at a distance of one falloff.
  pack: ({ number, limited, rgba, lengthScale }, width, height) => [
    ...[...rgba('colorShadow'), ...rgba('colorHighlight')],
    ...[number('amount'), number('rings'), limited('shadows'), limited('highlights')],
    ...[number('originX'), number('originY'), number('phase'), number('falloff')],
    ...[number('aberration'), lengthScale, width / Math.max(height, 1)],
  ],
  shader: /* wgsl */ `${GLASS_WGSL}
struct Params {
  shadow: vec4f, highlight: vec4f,
  amount: f32, rings: f32, shadows: f32, highlights: f32,
  origin: vec2f, phase: f32, falloff: f32,
  aberration: f32, lengthScale: f32, aspect: f32,
}
@group(0) @binding(2) var<uniform> params: Params;

@fragment fn rippleGlassFragment(input: VertexOutput) -> @location(0) vec4f {
  let rings = max(params.rings, 1.0);
  let aspect = vec2f(max(params.aspect, 0.0001), 1.0);
  let place = (input.uv - params.origin) * aspect;
  let distance = length(place);
  let outward = place / max(distance, 0.0001) / aspect;
  let ring = distance * rings - params.phase;
  let edge = 2.0 * max(0.001, fwidth(ring) * params.lengthScale);
  let across = fract(ring);
  let offCenter = 2.0 * abs(across - 0.5);
  let strength = exp(-distance / max(params.falloff, 0.001));

  let bend = -sign(across - 0.5) * pow(offCenter, 1.5);
  let reach = outward * strength / rings;
  let color = refractedAt(input.uv + reach * bend * params.amount * 1.5, reach * params.aberration);
  let seam = 1.0 - softStep(0.0, edge, across) * softStep(1.0, 1.0 - edge, across);
  let light = clamp(seam * params.highlights * strength, 0.0, 1.0);
  return litGlass(color, clamp(pow(offCenter, 1.3) * params.shadows * strength, 0.0, 1.0), light);
}
`,
})

/** Square tiles, each one a round lens with a bevel. */
export const glassMosaic = packedEffect({
  id: 'gpu-glass-mosaic',
  name: 'Glass Mosaic',
  category: 'distort',
  keepsCover: true,
  params: {
    ...GLASS_COLORS,
    amount: share('Amount', 0.55),
    cells: numberParam('Cells', 18, 2, 80),
    shadows: share('Shadows', 0.3),
    highlights: share('Highlights', 0.12),
    aberration: share('Aberration', 0),
  },
  entryPoint: 'glassMosaicFragment',
  // The cells count across the width, and the aspect makes them square: 18 cells on 1920 by 1080
  // give tiles of about 107 pixels both ways. At place (0.25, 0) an amount of 0.55 gives a lens of
  // 0.55 * sqrt(0.75), about 0.48, so the pixel reads that share of the way to the tile's middle.
  // The lens is zero from the inscribed circle outwards, so the corners stay unmagnified. The
  // bevel brightens the top left corner to 1.275 and darkens the bottom right to 0.725.
  pack: ({ number, limited, rgba, lengthScale }, width, height) => [
    ...[...rgba('colorShadow'), ...rgba('colorHighlight')],
    ...[number('amount'), number('cells'), limited('shadows'), limited('highlights')],
    ...[number('aberration'), lengthScale, width / Math.max(height, 1)],
  ],
  shader: /* wgsl */ `${GLASS_WGSL}
struct Params {
  shadow: vec4f, highlight: vec4f,
  amount: f32, cells: f32, shadows: f32, highlights: f32,
  aberration: f32, lengthScale: f32, aspect: f32,
}
@group(0) @binding(2) var<uniform> params: Params;

@fragment fn glassMosaicFragment(input: VertexOutput) -> @location(0) vec4f {
  let tile = vec2f(1.0, max(params.aspect, 0.0001)) / max(params.cells, 1.0);
  let place = fract(input.uv / tile) - 0.5;
  let offset = place * tile;
  let lens = params.amount * sqrt(clamp(1.0 - 4.0 * dot(place, place), 0.0, 1.0));
  let color = refractedAt(input.uv - offset * lens, -offset * params.aberration);

  let rim = 2.0 * max(abs(place.x), abs(place.y));
  let edge = fwidth(rim) * params.lengthScale + 0.001;
  let light = softStep(1.0 - 6.0 * edge, 1.0 - 2.0 * edge, rim) * params.highlights;
  let mortar = softStep(1.0 - 2.0 * edge, 1.0, rim);
  let shade = clamp((rim * rim * rim * 0.5 + mortar) * params.shadows, 0.0, 1.0);
  let bevel = 1.0 - (place.x + place.y) * params.amount * 0.5;
  return litGlass(vec4f(color.rgb * bevel, color.a), shade, light);
}
`,
})
