/*
 * Finds outlines from the brightness of the eight neighbours of a place, and shows them alone or
 * as a drawing in two colours. Both effects step by project pixels, so a preview samples closer
 * than its own pixels. The drawing takes tone and outline once per pixel but averages the hatching
 * over a grid of places: scale 0.25 gives 4 by 4, offset from -1.5 to 1.5. Sets of lines join by
 * maximum, so crossings get no darker; at tone 0.5 the two diagonal sets are full and the other
 * two absent. Its colours are packed as single floats, which need no vec3 padding.
 */
import { clamp } from '@/base/clamp'
import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { booleanParam, colorParam, numberParam, pixelParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** How strongly brightness changes at a place, by Sobel's weights. */
const EDGE_WGSL = /* wgsl */ `
fn edgeAt(uv: vec2f, pixel: vec2f) -> f32 {
  let topLeft = levelAt(uv - pixel);
  let top = levelAt(uv - vec2f(0, pixel.y));
  let topRight = levelAt(uv + vec2f(pixel.x, -pixel.y));
  let left = levelAt(uv - vec2f(pixel.x, 0));
  let right = levelAt(uv + vec2f(pixel.x, 0));
  let bottomLeft = levelAt(uv + vec2f(-pixel.x, pixel.y));
  let bottom = levelAt(uv + vec2f(0, pixel.y));
  let bottomRight = levelAt(uv + pixel);
  return length(vec2f(
    topRight + 2.0 * right + bottomRight - topLeft - 2.0 * left - bottomLeft,
    bottomLeft + 2.0 * bottom + bottomRight - topLeft - 2.0 * top - topRight,
  ));
}

fn levelAt(uv: vec2f) -> f32 {
  return luminance(inputAt(uv).rgb);
}
`

/**
 * Dividing by lengthScale restores the project's size: a preview 480 wide at scale 0.25 packs
 * 1920, and the neighbours are then a quarter of a preview pixel away. The weights on one side add
 * up to 4, so at strength 1 a straight upright edge with a brightness difference of 0.25 already
 * reaches full white. Inverting comes after the clamp, which keeps the result between 0 and 1, and
 * alpha is taken from the pixel in the middle, so the lines do not spread beyond the picture's own
 * coverage.
 */
export const edgeDetect = fragmentEffect({
  id: 'gpu-edge-detect',
  name: 'Edge Detect',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: { strength: numberParam('Strength', 1, 0, 5, 0.1), invert: booleanParam('Invert', false) },
  entryPoint: 'edgeDetectFragment',
  // Of the project's pixels: lines are as thick in a small preview as in the export.
  uniforms: [
    'strength',
    ['width', (read, { width }) => width / read.lengthScale],
    ['height', (read, { height }) => height / read.lengthScale],
    'invert',
  ],
  shader: /* wgsl */ `${EDGE_WGSL}
@fragment fn edgeDetectFragment(input: VertexOutput) -> @location(0) vec4f {
  let edge = edgeAt(input.uv, 1.0 / vec2f(params.width, params.height));
  let value = clamp(edge * params.strength, 0.0, 1.0);
  return vec4f(vec3f(select(value, 1.0 - value, params.invert > 0.5)), inputAt(input.uv).a);
}
`,
})

/** Along each side of a preview's pixel. */
const MOST_PLACES = 8

/** Outlines and up to four sets of hatching, the more the darker the picture is. */
export const ink = packedEffect({
  id: 'gpu-ink',
  name: 'Ink',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    strength: numberParam('Ink Amount', 1, 0, 1, 0.01),
    spacing: pixelParam('Line Spacing', 6, 2, 24, 0.5),
    thickness: pixelParam('Line Width', 1.2, 0.5, 4, 0.1),
    edgeStrength: numberParam('Outline', 1.5, 0, 5, 0.1),
    tone: numberParam('Shading', 1, 0.2, 2.5, 0.05),
    inkColor: colorParam('Ink', '#141414'),
    paperColor: colorParam('Paper', '#f4f1e8'),
  },
  entryPoint: 'inkFragment',
  // Lengths are of the project's pixels, of which one in a small preview holds several.
  pack: (read, width, height) => [
    read.number('strength'),
    read.number('spacing') / read.lengthScale,
    read.number('thickness') / read.lengthScale,
    read.number('edgeStrength'),
    read.number('tone'),
    width / read.lengthScale,
    height / read.lengthScale,
    clamp(Math.round(1 / read.lengthScale), 1, MOST_PLACES),
    ...read.rgba('inkColor').slice(0, 3),
    ...read.rgba('paperColor').slice(0, 3),
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${EDGE_WGSL}
struct Drawing {
  strength: f32, spacing: f32, thickness: f32, outline: f32,
  tone: f32, width: f32, height: f32, places: f32,
  inkRed: f32, inkGreen: f32, inkBlue: f32,
  paperRed: f32, paperGreen: f32, paperBlue: f32,
}
@group(0) @binding(2) var<uniform> drawing: Drawing;

fn hatch(position: vec2f, angle: f32) -> f32 {
  let spacing = max(drawing.spacing, 1.0);
  let across = position.x * cos(angle) - position.y * sin(angle);
  let place = across - spacing * floor(across / spacing);
  let distance = min(place, spacing - place);
  return 1.0 - smoothstep(drawing.thickness / 2.0, drawing.thickness / 2.0 + 1.0, distance);
}

/** Lines that come in where the tone falls below a limit. */
fn hatchBelow(limit: f32, tone: f32, position: vec2f, angle: f32) -> f32 {
  return hatch(position, angle) * (1.0 - smoothstep(limit - 0.15, limit, tone));
}

fn hatchingAt(position: vec2f, tone: f32) -> f32 {
  return max(
    max(hatchBelow(0.85, tone, position, PI / 4.0), hatchBelow(0.65, tone, position, -PI / 4.0)),
    max(hatchBelow(0.45, tone, position, 0.0), hatchBelow(0.25, tone, position, PI / 2.0)),
  );
}

@fragment fn inkFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let size = vec2f(drawing.width, drawing.height);
  let outline = clamp(edgeAt(input.uv, 1.0 / size) * drawing.outline, 0.0, 1.0);
  let tone = clamp(luminance(source.rgb) * drawing.tone, 0.0, 1.0);
  let position = input.uv * size;
  let middle = (drawing.places - 1.0) / 2.0;
  var drawn = 0.0;
  for (var y = 0.0; y < drawing.places; y += 1.0) {
    for (var x = 0.0; x < drawing.places; x += 1.0) {
      drawn += max(hatchingAt(position + vec2f(x, y) - middle, tone), outline);
    }
  }
  let amount = clamp(drawn / (drawing.places * drawing.places) * drawing.strength, 0.0, 1.0);
  let ink = vec3f(drawing.inkRed, drawing.inkGreen, drawing.inkBlue);
  let paper = vec3f(drawing.paperRed, drawing.paperGreen, drawing.paperBlue);
  return vec4f(mix(paper, ink, amount), source.a);
}
`,
})
