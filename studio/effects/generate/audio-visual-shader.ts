import { GENERATE_WGSL } from './generator'

/** Draws values as bars or as a line along a segment of the frame. */
export const AUDIO_VISUAL_WGSL = /* wgsl */ `${GENERATE_WGSL}
struct Visual {
  start: vec2f, end: vec2f,
  maxHeight: f32, thickness: f32, softness: f32,
  color: vec3f, opacity: f32,
  display: f32, side: f32, onOriginal: f32, signed: f32,
}
@group(0) @binding(2) var<uniform> visual: Visual;
@group(0) @binding(3) var valuesTex: texture_2d<f32>;

const DRAWS_LINE = 1.0;
const SIDE_B = 1.0;
const BOTH_SIDES = 2.0;

fn valueCount() -> i32 {
  return i32(textureDimensions(valuesTex).x);
}

fn heightOf(index: i32) -> f32 {
  let bytes = round(textureLoad(valuesTex, vec2i(clamp(index, 0, valueCount() - 1), 0), 0) * 255.0);
  return ((bytes.x * 256.0 + bytes.y) / 65535.0 * 2.0 - 1.0) * visual.maxHeight;
}

/** From where to where a bar stands, measured up from the segment. */
fn reachOf(height: f32) -> vec2f {
  if (visual.signed > 0.5) { return vec2f(min(height, 0.0), max(height, 0.0)); }
  if (visual.side == BOTH_SIDES) { return vec2f(-height, height); }
  return select(vec2f(0, height), vec2f(-height, 0), visual.side == SIDE_B);
}

/** Bars may be wider than their step, so the neighbours count too. */
fn barCover(along: f32, across: f32, step: f32) -> f32 {
  let middle = i32(floor(along / step));
  var cover = 0.0;
  for (var index = max(middle - 1, 0); index <= min(middle + 1, valueCount() - 1); index++) {
    let reach = reachOf(heightOf(index));
    if (reach.x < reach.y) {
      let fromCenter = abs(along - (f32(index) + 0.5) * step);
      let side = edgeCover(visual.thickness / 2.0 - fromCenter, visual.softness);
      cover = max(cover, side * edgeCover(min(across - reach.x, reach.y - across), visual.softness));
    }
  }
  return cover;
}

fn linePoint(index: i32, step: f32) -> vec2f {
  let isBelow = visual.signed < 0.5 && visual.side == SIDE_B;
  return vec2f((f32(index) + 0.5) * step, heightOf(index) * select(1.0, -1.0, isBelow));
}

fn lineCover(along: f32, across: f32, step: f32) -> f32 {
  let reach = visual.thickness / 2.0 + visual.softness + step;
  let first = max(i32(floor((along - reach) / step - 0.5)), 0);
  let last = min(i32(ceil((along + reach) / step - 0.5)), valueCount() - 1);
  let isDoubled = visual.signed < 0.5 && visual.side == BOTH_SIDES;
  let mirrored = vec2f(1, -1);
  var nearest = 1e9;
  for (var index = first; index < last; index++) {
    let start = linePoint(index, step);
    let end = linePoint(index + 1, step);
    nearest = min(nearest, segmentDistance(vec2f(along, across), start, end));
    if (isDoubled) {
      nearest = min(nearest, segmentDistance(vec2f(along, across), start * mirrored, end * mirrored));
    }
  }
  return edgeCover(visual.thickness / 2.0 - nearest, visual.softness);
}

@fragment fn audioVisualFragment(input: VertexOutput) -> @location(0) vec4f {
  let span = max(distance(visual.start, visual.end), 0.000001);
  let direction = (visual.end - visual.start) / span;
  let offset = input.position.xy - visual.start;
  let along = dot(offset, direction);
  let across = dot(offset, vec2f(direction.y, -direction.x));
  let step = span / f32(valueCount());
  var cover = 0.0;
  if (along >= -visual.thickness && along <= span + visual.thickness) {
    if (visual.display == DRAWS_LINE) {
      cover = lineCover(along, across, step);
    } else {
      cover = barCover(along, across, step);
    }
  }
  return overlayWith(original(input), vec4f(visual.color, cover * visual.opacity), visual.onOriginal);
}
`
