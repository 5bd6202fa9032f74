/*
 * Adds the glow, rings, discs and streak of a bright light to a picture. The chosen lens picks a
 * table of elements, pack flattens it into a uniform array, and the shader sums the light of the
 * elements at each pixel. An element's place runs along the line from the light to the middle:
 * with the light at x 576 and the middle at 960, place 1.5 lands at 1152. The sum is screened over
 * the input, mixed back towards it by the blend, and the input's alpha is kept.
 */
import { packedEffect } from '../packed-effect'
import { numberParam, selectParam } from '../param-specs'
import { blendParam, GENERATE_WGSL, positionParam } from './generator'

/**
 * These numbers go into the shader text as the cases of levelOf. STREAK has no case of its own and
 * is what the default draws, so a further kind without a case would come out as a streak.
 */
const [GLOW, RING, DISC, STREAK] = [0, 1, 2, 3]

/**
 * What each lens adds: the kind, its place between the light (0) and the centre of the frame (1) or beyond, its size as
 * a share of the frame's diagonal, its strength and its colour.
 */
const LENS_FLARE_ELEMENTS = {
  zoom: [
    [GLOW, 0, 0.06, 1, 1, 0.92, 0.78],
    [RING, 0, 0.16, 0.18, 0.9, 0.85, 1],
    [DISC, 0.45, 0.025, 0.25, 0.6, 1, 0.65],
    [DISC, 0.7, 0.04, 0.2, 0.85, 0.55, 1],
    [DISC, 1.15, 0.018, 0.3, 1, 0.75, 0.4],
    [DISC, 1.45, 0.06, 0.12, 0.45, 0.7, 1],
    [RING, 1.8, 0.05, 0.15, 1, 0.6, 0.5],
  ],
  prime35: [
    [GLOW, 0, 0.08, 1, 1, 0.95, 0.85],
    [RING, 0, 0.24, 0.15, 1, 0.9, 0.8],
    [DISC, 0.8, 0.05, 0.18, 0.7, 0.85, 1],
    [DISC, 1.5, 0.03, 0.22, 1, 0.8, 0.55],
  ],
  prime105: [
    [GLOW, 0, 0.05, 1, 1, 0.9, 0.75],
    [STREAK, 0, 0.45, 0.6, 0.75, 0.85, 1],
    [DISC, 0.6, 0.03, 0.2, 1, 0.7, 0.5],
    [DISC, 1.3, 0.05, 0.14, 0.6, 0.75, 1],
  ],
}
/**
 * Sets both the length of the shader's array and the padding in pack. The longest table, zoom,
 * uses 7 of the 8 slots; with more than 8 elements the padding length would turn negative and new
 * Array would throw.
 */
const MOST_ELEMENTS = 8

/** The glare of a light, with reflections on the line from it through the centre of the frame. */
export const lensFlare = packedEffect({
  id: 'gpu-lens-flare',
  name: 'Lens Flare',
  category: 'generate',
  keepsCover: true,
  staysInside: true,
  params: {
    centerX: positionParam('Flare Center X', 0.3),
    centerY: positionParam('Flare Center Y', 0.3),
    brightness: numberParam('Flare Brightness', 100, 0, 300),
    lensType: selectParam('Lens Type', [
      ['zoom', '50–300mm Zoom'],
      ['prime35', '35mm Prime'],
      ['prime105', '105mm Prime'],
    ]),
    blend: blendParam,
  },
  entryPoint: 'lensFlareFragment',
  // The two rows before the elements are 8 floats, so the array starts at byte 32, a multiple of
  // the 16 its structs need. The frame's diagonal goes along because element sizes are shares of
  // it.
  pack({ share, point, index }, width, height) {
    // The lens is found by position, so the keys of the table must stand in the same order as the
    // options of lensType.
    const elements = Object.values(LENS_FLARE_ELEMENTS)[index('lensType')]!
    // A seven-number element gets a zero because its struct takes 32 bytes in the shader's array.
    // Four elements of prime35 make 32 floats, and 32 more zeros fill the array; the loop stops at
    // the count and doesn't read those.
    const slots = elements.flatMap((element) => [...element, 0])
    return [
      ...[...point('centerX', 'centerY'), width / 2, height / 2],
      ...[Math.hypot(width, height), elements.length, share('brightness'), share('blend')],
      ...[...slots, ...new Array<number>(MOST_ELEMENTS * 8 - slots.length).fill(0)],
    ]
  },
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Element { kind: f32, place: f32, size: f32, strength: f32, color: vec3f }
struct Flare {
  light: vec2f, middle: vec2f,
  diagonal: f32, count: f32, brightness: f32, blend: f32,
  elements: array<Element, ${MOST_ELEMENTS}>,
}
@group(0) @binding(2) var<uniform> flare: Flare;

fn bell(value: f32) -> f32 {
  return exp(-value * value);
}

fn levelOf(kind: f32, offset: vec2f, size: f32) -> f32 {
  let distance = length(offset);
  switch u32(kind) {
    case ${GLOW} { return bell(distance / size); }
    case ${RING} { return bell((distance - size) / (0.15 * size)); }
    case ${DISC} { return 1.0 - softStep(0.8 * size, size, distance); }
    default { return bell(offset.y / (0.004 * flare.diagonal)) * bell(offset.x / size); }
  }
}

@fragment fn lensFlareFragment(input: VertexOutput) -> @location(0) vec4f {
  var light = vec3f(0);
  for (var index = 0; index < i32(flare.count); index++) {
    let element = flare.elements[index];
    let offset = input.position.xy - mix(flare.light, flare.middle, element.place);
    let size = max(element.size * flare.diagonal, 0.0001);
    light += element.color * element.strength * levelOf(element.kind, offset, size);
  }
  let layer = original(input);
  let lit = 1.0 - (1.0 - layer.rgb) * (1.0 - clamp(light * flare.brightness, vec3f(0), vec3f(1)));
  return vec4f(mix(lit, layer.rgb, flare.blend), layer.a);
}
`,
})
