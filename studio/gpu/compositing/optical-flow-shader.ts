/*
 * Estimates how a picture moves into the next and uses that to draw a moment between them or a
 * blur. Grey pyramids of both pictures share one buffer; a search finds whole-texel moves, upMain
 * doubles a coarser flow for the finer level, lkMain refines it and smoothMain evens it out.
 * Projection then clears keys, splats both flows, resolves winners and fills holes. A key holds
 * the difference above bit 20 and the texel number below, so twice the texel count must not exceed
 * 1048576; atomicMin thus prefers the smaller difference, then the lower number.
 */
import { FRAME_HEAD_WGSL } from './frame-shaders'

/** Measures motion between two grey pyramids; a flow is the way of a texel in texels of its level. */
export const FLOW_WGSL = /* wgsl */ `
struct Step {
  size: vec2u,
  other: vec2u, // the finer or the coarser level
  offsets: vec4u,
  flatness: f32, // keeps plain areas from running away
  maxMove: f32,
  searchRadius: i32,
}

@group(0) @binding(0) var<uniform> step: Step;
@group(0) @binding(1) var<storage, read_write> gray: array<f32>;
@group(0) @binding(2) var<storage, read> flowIn: array<vec2f>;
@group(0) @binding(3) var<storage, read_write> flowOut: array<vec2f>;
@group(0) @binding(4) var picture: texture_2d<f32>;
@group(0) @binding(5) var linearSampler: sampler;

fn indexOf(place: vec2i, size: vec2u) -> u32 {
  let inside = vec2u(clamp(place, vec2i(0), vec2i(size) - 1));
  return inside.y * size.x + inside.x;
}

fn grayAt(offset: u32, place: vec2i) -> f32 { return gray[offset + indexOf(place, step.size)]; }

fn graySmooth(offset: u32, place: vec2f) -> f32 {
  let corner = floor(place);
  let share = place - corner;
  let at = vec2i(corner);
  let top = mix(grayAt(offset, at), grayAt(offset, at + vec2i(1, 0)), share.x);
  let bottom = mix(grayAt(offset, at + vec2i(0, 1)), grayAt(offset, at + vec2i(1, 1)), share.x);
  return mix(top, bottom, share.y);
}

@compute @workgroup_size(8, 8) fn grayMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  var sum = 0.0;
  for (var tap = 0u; tap < 16u; tap++) {
    let place = vec2f(id.xy) + (vec2f(f32(tap % 4u), f32(tap / 4u)) + 0.5) / 4.0;
    let color = textureSampleLevel(picture, linearSampler, place / vec2f(step.size), 0);
    sum += dot(min(color.rgb, vec3f(1)), vec3f(0.299, 0.587, 0.114)) * color.a;
  }
  gray[step.offsets.x + indexOf(vec2i(id.xy), step.size)] = sum / 16.0;
}

@compute @workgroup_size(8, 8) fn downMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  let place = indexOf(vec2i(id.xy), step.size);
  for (var pyramid = 0u; pyramid < 2u; pyramid++) {
    var sum = 0.0;
    for (var tap = 0u; tap < 4u; tap++) {
      let finer = vec2i(id.xy) * 2 + vec2i(i32(tap % 2u), i32(tap / 2u));
      sum += gray[step.offsets[pyramid + 2u] + indexOf(finer, step.other)];
    }
    gray[step.offsets[pyramid] + place] = sum / 4.0;
  }
}

@compute @workgroup_size(8, 8) fn upMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  var flow = vec2f(0);
  if (step.other.x > 0u) {
    let place = (vec2f(id.xy) + 0.5) * 0.5 - 0.5;
    let corner = floor(place);
    let share = place - corner;
    let at = vec2i(corner);
    let top = mix(flowIn[indexOf(at, step.other)], flowIn[indexOf(at + vec2i(1, 0), step.other)], share.x);
    let bottom = mix(
      flowIn[indexOf(at + vec2i(0, 1), step.other)], flowIn[indexOf(at + vec2i(1, 1), step.other)], share.x,
    );
    flow = 2.0 * mix(top, bottom, share.y);
  }
  flowOut[indexOf(vec2i(id.xy), step.size)] = flow;
}

@compute @workgroup_size(8, 8) fn searchMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  let place = vec2i(id.xy);
  var best = 1e9;
  var found = vec2i(0);
  for (var y = -step.searchRadius; y <= step.searchRadius; y++) {
    for (var x = -step.searchRadius; x <= step.searchRadius; x++) {
      let way = vec2i(x, y);
      var difference = 0.002 * length(vec2f(way));
      for (var tap = 0; tap < 25; tap++) {
        let near = place + vec2i(tap % 5, tap / 5) - 2;
        difference += abs(grayAt(step.offsets.x, near) - grayAt(step.offsets.y, near + way)) / 25.0;
      }
      if (difference < best) { best = difference; found = way; }
    }
  }
  flowOut[indexOf(place, step.size)] = vec2f(found);
}

/** One step of Lucas and Kanade's method over a window of 5 x 5 texels. */
@compute @workgroup_size(8, 8) fn lkMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  let place = vec2i(id.xy);
  let own = indexOf(place, step.size);
  let flow = flowIn[own];
  var xx = step.flatness;
  var xy = 0.0;
  var yy = step.flatness;
  var slope = vec2f(0);
  for (var tap = 0; tap < 25; tap++) {
    let near = place + vec2i(tap % 5, tap / 5) - 2;
    let source = step.offsets.x;
    let gradient = 0.5 * vec2f(
      grayAt(source, near + vec2i(1, 0)) - grayAt(source, near - vec2i(1, 0)),
      grayAt(source, near + vec2i(0, 1)) - grayAt(source, near - vec2i(0, 1)),
    );
    let change = graySmooth(step.offsets.y, vec2f(near) + flow) - grayAt(source, near);
    xx += gradient.x * gradient.x;
    xy += gradient.x * gradient.y;
    yy += gradient.y * gradient.y;
    slope += gradient * change;
  }
  let scale = xx * yy - xy * xy;
  var way = vec2f(xy * slope.y - yy * slope.x, xy * slope.x - xx * slope.y) / max(scale, 1e-12);
  way *= min(1.0, step.maxMove / max(length(way), 1e-6));
  flowOut[own] = flow + way;
}

/** Neighbours of a like grey belong to the same thing and move alike. */
@compute @workgroup_size(8, 8) fn smoothMain(@builtin(global_invocation_id) id: vec3u) {
  if (any(id.xy >= step.size)) { return; }
  let place = vec2i(id.xy);
  let own = grayAt(step.offsets.x, place);
  var sum = vec2f(0);
  var total = 0.0;
  for (var tap = 0; tap < 25; tap++) {
    let near = place + vec2i(tap % 5, tap / 5) - 2;
    let weight = exp(-20.0 * abs(grayAt(step.offsets.x, near) - own));
    sum += flowIn[indexOf(near, step.size)] * weight;
    total += weight;
  }
  flowOut[indexOf(place, step.size)] = sum / total;
}
`

/** Carries both flows to a moment between the pictures, where they give the motion through each texel. */
export const FLOW_PROJECTION_WGSL = /* wgsl */ `
struct Projection {
  size: vec2u,
  secondPyramid: u32,
  texels: u32,
  time: f32,
  isLast: f32,
}

const NOTHING = 0xffffffffu;
const HOLE = 1e9;

@group(0) @binding(0) var<uniform> projection: Projection;
@group(0) @binding(1) var<storage, read> gray: array<f32>;
@group(0) @binding(2) var<storage, read> forward: array<vec2f>;
@group(0) @binding(3) var<storage, read> backward: array<vec2f>;
@group(0) @binding(4) var<storage, read_write> keys: array<atomic<u32>>;
@group(0) @binding(5) var<storage, read> flowIn: array<vec2f>;
@group(0) @binding(6) var<storage, read_write> flowOut: array<vec2f>;

fn placeOf(index: u32) -> vec2i { return vec2i(vec2u(index % projection.size.x, index / projection.size.x)); }

fn isInside(place: vec2i) -> bool { return all(place >= vec2i(0)) && all(place < vec2i(projection.size)); }

fn indexOf(place: vec2i) -> u32 {
  let inside = vec2u(clamp(place, vec2i(0), vec2i(projection.size) - 1));
  return inside.y * projection.size.x + inside.x;
}

@compute @workgroup_size(64) fn clearMain(@builtin(global_invocation_id) id: vec3u) {
  if (id.x < projection.texels) { atomicStore(&keys[id.x], NOTHING); }
}

/** Where several texels arrive, the one that looks most alike in both pictures wins. */
@compute @workgroup_size(64) fn splatMain(@builtin(global_invocation_id) id: vec3u) {
  if (id.x >= projection.texels * 2u) { return; }
  let isBackward = id.x >= projection.texels;
  let texel = id.x % projection.texels;
  let flow = select(forward[texel], backward[texel], isBackward);
  let start = vec2f(placeOf(texel));
  let other = indexOf(vec2i(round(start + flow)));
  let source = select(0u, projection.secondPyramid, isBackward);
  let opposite = projection.secondPyramid - source;
  let difference = min(abs(gray[source + texel] - gray[opposite + other]), 1.0);
  let key = (u32(difference * 2047.0) << 20u) | id.x;
  let arrival = vec2i(floor(start + flow * select(projection.time, 1.0 - projection.time, isBackward)));
  for (var corner = 0; corner < 4; corner++) {
    let place = arrival + vec2i(corner % 2, corner / 2);
    if (isInside(place)) { atomicMin(&keys[indexOf(place)], key); }
  }
}

@compute @workgroup_size(64) fn resolveMain(@builtin(global_invocation_id) id: vec3u) {
  if (id.x >= projection.texels) { return; }
  let key = atomicLoad(&keys[id.x]);
  let item = key & 0xfffffu;
  var flow = vec2f(HOLE);
  if (key != NOTHING) {
    let isBackward = item >= projection.texels;
    if (isBackward) { flow = -backward[item - projection.texels]; } else { flow = forward[item]; }
  }
  flowOut[id.x] = flow;
}

@compute @workgroup_size(64) fn fillMain(@builtin(global_invocation_id) id: vec3u) {
  if (id.x >= projection.texels) { return; }
  var flow = flowIn[id.x];
  if (flow.x == HOLE) {
    var sum = vec2f(0);
    var total = 0.0;
    for (var tap = 0; tap < 9; tap++) {
      let near = flowIn[indexOf(placeOf(id.x) + vec2i(tap % 3, tap / 3) - 1)];
      if (near.x != HOLE) { sum += near; total += 1.0; }
    }
    if (total > 0.0) { flow = sum / total; } else if (projection.isLast == 1.0) { flow = forward[id.x]; }
  }
  flowOut[id.x] = flow;
}
`

/**
 * Shared by both drawings. Flows lie in buffers at the size of work, pictures at the size of
 * frame, so flowAt converts the point on the way in and the flow on the way out. With 480 texels
 * for 1920 pixels the scale is 0.25: pixel centre 100.5 falls at 24.625, which mixes texels 24 and
 * 25 by 0.625, and a flow of 2 texels returns as 8 pixels. Buffers have no sampler, hence the
 * mixing by hand. Pictures are mixed by hand too, so that readColor is applied to each texel
 * before mixing. Places outside repeat the border texel.
 */
const FLOW_DRAWING_WGSL = /* wgsl */ `${FRAME_HEAD_WGSL}
struct Uniforms {
  head: FrameHead, // its option is the number of samples
  work: vec2f,
  frame: vec2f,
  extra: vec4f, // the share of the motion that a blur covers
}

@group(0) @binding(0) var earlier: texture_2d<f32>;
@group(0) @binding(1) var later: texture_2d<f32>;
@group(0) @binding(2) var<uniform> uniforms: Uniforms;
@group(0) @binding(3) var<storage, read> flowAB: array<vec2f>;
@group(0) @binding(4) var<storage, read> flowBA: array<vec2f>;
@group(0) @binding(5) var<storage, read> flowT: array<vec2f>;

fn flowTexel(which: u32, place: vec2i) -> vec2f {
  let inside = clamp(place, vec2i(0), vec2i(uniforms.work) - 1);
  let index = inside.y * i32(uniforms.work.x) + inside.x;
  switch (which) {
    case 0u: { return flowAB[index]; }
    case 1u: { return flowBA[index]; }
    default: { return flowT[index]; }
  }
}

/** In frame pixels, at a frame pixel. */
fn flowAt(which: u32, point: vec2f) -> vec2f {
  let scale = uniforms.work / uniforms.frame;
  let place = point * scale - 0.5;
  let corner = floor(place);
  let share = place - corner;
  let at = vec2i(corner);
  let top = mix(flowTexel(which, at), flowTexel(which, at + vec2i(1, 0)), share.x);
  let bottom = mix(flowTexel(which, at + vec2i(0, 1)), flowTexel(which, at + vec2i(1, 1)), share.x);
  return mix(top, bottom, share.y) / scale;
}

fn loadP(picture: texture_2d<f32>, place: vec2i) -> vec4f {
  let inside = clamp(place, vec2i(0), vec2i(textureDimensions(picture)) - 1);
  return readColor(textureLoad(picture, inside, 0), uniforms.head);
}

fn sampleP(picture: texture_2d<f32>, point: vec2f) -> vec4f {
  let place = point - 0.5;
  let corner = floor(place);
  let share = place - corner;
  let at = vec2i(corner);
  let top = mix(loadP(picture, at), loadP(picture, at + vec2i(1, 0)), share.x);
  let bottom = mix(loadP(picture, at + vec2i(0, 1)), loadP(picture, at + vec2i(1, 1)), share.x);
  return mix(top, bottom, share.y);
}
`

/** A picture counts less where its own flow disagrees: there, something covers the point in it. */
export const FLOW_INTERPOLATION_WGSL = /* wgsl */ `${FLOW_DRAWING_WGSL}
fn trust(disagreement: vec2f) -> f32 {
  let distance = length(disagreement * uniforms.work / uniforms.frame);
  return 1.0 / (1.0 + distance * distance) + 0.001;
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let point = in.position.xy;
  let time = uniforms.head.weight;
  let flow = flowAt(2u, point);
  let before = point - flow * time;
  let after = point + flow * (1.0 - time);
  let earlierShare = (1.0 - time) * trust(flowAt(0u, before) - flow);
  let laterShare = time * trust(flowAt(1u, after) + flow);
  let color = mix(sampleP(earlier, before), sampleP(later, after), laterShare / (earlierShare + laterShare));
  return writeColor(color, uniforms.head);
}
`

/**
 * Averages one picture along the motion through the pixel, with the samples centred on it so that
 * the blur doesn't shift the picture. A flow of 16 pixels with a share of 0.5 gives a path of 8;
 * four samples then lie at -3, -1, 1 and 3 pixels along it. The count is raised to at least 1,
 * which avoids a division by zero, and a single sample falls on the pixel itself. The flow is read
 * once at the pixel and not again along the path, so each blur is a straight line. Colours are
 * summed as readColor returns them and converted back once at the end.
 */
export const FLOW_BLUR_WGSL = /* wgsl */ `${FLOW_DRAWING_WGSL}
@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let path = flowAt(2u, in.position.xy) * uniforms.extra.x;
  let samples = f32(max(uniforms.head.passOption, 1u));
  var sum = vec4f(0);
  for (var index = 0.5; index < samples; index += 1.0) {
    sum += sampleP(earlier, in.position.xy + path * (index / samples - 0.5));
  }
  return writeColor(sum / samples, uniforms.head);
}
`
