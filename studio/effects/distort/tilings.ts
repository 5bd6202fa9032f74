/*
 * Repeats or folds the frame by remapping uv before a single read of the picture. Motion tile
 * counts tiles with `floor`, and `parity` stays 0 or 1 for negative tiles too, which decides both
 * the slide and the mirroring; the slide must come before `placeInTile` folds the place back into
 * 0 to 1. Mirror takes the smaller of a coordinate and its counterpart from the far side. Blocks
 * colours each brick from its centre, then shades it by the position inside the brick, with bevel,
 * stud and gap all measured in shares of a brick.
 */
import { fragmentEffect } from '../fragment-effect'
import { angleParam, booleanParam, numberParam, pixelParam } from '../param-specs'

/**
 * Upper limit of the kaleidoscope's rotation in radians; the motion tile's phase is in degrees
 * instead and is divided by 360 in its shader.
 */
const FULL_TURN = 6.28318

/** Repeats the frame; every other row or column can slide. */
export const motionTile = fragmentEffect({
  id: 'gpu-motion-tile',
  name: 'Motion Tile',
  category: 'distort',
  params: {
    tileCenterX: numberParam('Tile Center X', 0.5, -1, 2, 0.01),
    tileCenterY: numberParam('Tile Center Y', 0.5, -1, 2, 0.01),
    tileWidth: numberParam('Tile Width', 100, 1, 1000),
    tileHeight: numberParam('Tile Height', 100, 1, 1000),
    outputWidth: numberParam('Output Width', 100, 1, 1000),
    outputHeight: numberParam('Output Height', 100, 1, 1000),
    mirrorEdges: booleanParam('Mirror Edges', true),
    phase: angleParam('Phase', 0, -3600, 3600),
    horizontalPhaseShift: booleanParam('Horizontal Phase Shift', false),
  },
  entryPoint: 'motionTileFragment',
  uniforms: [
    ...['tileCenterX', 'tileCenterY', 'tileWidth', 'tileHeight', 'outputWidth', 'outputHeight'],
    ...['phase', 'horizontalPhaseShift', 'mirrorEdges'],
  ],
  shader: /* wgsl */ `
fn parity(place: f32) -> f32 {
  let tile = floor(place);
  return tile - 2.0 * floor(tile / 2.0);
}

fn placeInTile(place: f32) -> f32 {
  let inside = place - floor(place);
  return select(inside, 1.0 - inside, params.mirrorEdges > 0.5 && parity(place) > 0.5);
}

@fragment fn motionTileFragment(input: VertexOutput) -> @location(0) vec4f {
  let shown = max(vec2f(params.outputWidth, params.outputHeight), vec2f(1)) / 200.0;
  if (any(abs(input.uv - 0.5) > shown)) { return vec4f(0); }
  let tile = max(vec2f(params.tileWidth, params.tileHeight), vec2f(1)) / 100.0;
  var place = (input.uv - vec2f(params.tileCenterX, params.tileCenterY)) / tile + 0.5;
  let shift = params.phase / 360.0;
  if (params.horizontalPhaseShift > 0.5) {
    place.x += shift * parity(place.y);
  } else {
    place.y += shift * parity(place.x);
  }
  return inputAt(vec2f(placeInTile(place.x), placeInTile(place.y)));
}
`,
})

/**
 * Folds the angle around the frame's middle into half a segment, keeping the distance. Six
 * segments are 60 degrees each, so an angle of 50 is read at 10, and 10 itself stays. As each
 * segment mirrors at its own middle and starts and ends at angle 0, neighbours meet without a
 * seam. WGSL's `fract` rounds down, so the negative angles from `atan2` also land between 0 and
 * one segment. Distances are taken in uv, so in a frame that isn't square the wedges are stretched
 * along with it.
 */
export const kaleidoscope = fragmentEffect({
  id: 'gpu-kaleidoscope',
  name: 'Kaleidoscope',
  category: 'distort',
  keepsCover: true,
  params: {
    segments: numberParam('Segments', 6, 2, 16),
    rotation: angleParam('Rotation', 0, 0, FULL_TURN, 0.01),
  },
  entryPoint: 'kaleidoscopeFragment',
  uniforms: ['segments', 'rotation'],
  shader: /* wgsl */ `
@fragment fn kaleidoscopeFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = input.uv - 0.5;
  let segment = TAU / params.segments;
  let turned = fract((atan2(place.y, place.x) + params.rotation) / segment) * segment;
  let angle = min(turned, segment - turned);
  return inputAt(0.5 + length(place) * vec2f(cos(angle), sin(angle)));
}
`,
})

/** The right half shows the left one, the lower half the upper one. */
export const mirror = fragmentEffect({
  id: 'gpu-mirror',
  name: 'Mirror',
  category: 'distort',
  keepsCover: true,
  params: {
    horizontal: booleanParam('Horizontal', true),
    vertical: booleanParam('Vertical', false),
  },
  entryPoint: 'mirrorFragment',
  uniforms: ['horizontal', 'vertical'],
  shader: /* wgsl */ `
@fragment fn mirrorFragment(input: VertexOutput) -> @location(0) vec4f {
  let folds = vec2f(params.horizontal, params.vertical) > vec2f(0.5);
  return inputAt(select(input.uv, min(input.uv, 1.0 - input.uv), folds));
}
`,
})

/** Building bricks seen from above, lit from the top left. */
export const blocks = fragmentEffect({
  id: 'gpu-blocks',
  name: 'Blocks',
  category: 'distort',
  keepsCover: true,
  params: {
    size: pixelParam('Block Size', 24, 4, 120),
    depth: numberParam('Depth', 0.5, 0, 1.5, 0.01),
    studSize: numberParam('Stud Size', 0.55, 0, 1, 0.01),
    gap: numberParam('Gap', 0.06, 0, 0.4, 0.01),
  },
  entryPoint: 'blocksFragment',
  uniforms: ['size', 'depth', 'studSize', 'gap', 'width', 'height'],
  shader: /* wgsl */ `
@fragment fn blocksFragment(input: VertexOutput) -> @location(0) vec4f {
  let block = max(params.size, 1.0) / vec2f(params.width, params.height);
  let color = inputAt((floor(input.uv / block) + 0.5) * block);
  let place = fract(input.uv / block) - 0.5;
  let bevel = -(place.x + place.y) * params.depth;
  let stud = softStep(0.0, 0.03, clamp(params.studSize, 0.0, 1.0) * 0.4 - length(place));
  let light = 1.0 + bevel + stud * (bevel * 2.0 + params.depth * 0.18);
  let halfGap = clamp(params.gap, 0.0, 0.4);
  let intoGap = max(abs(place.x), abs(place.y)) - 0.5 + halfGap;
  // A gap narrower than a pixel darkens it by its share.
  let gap = min(clamp(intoGap * params.size + 0.5, 0.0, 1.0), 2.0 * halfGap * params.size);
  return vec4f(clamp(color.rgb * light * mix(1.0, 0.55, gap), vec3f(0), vec3f(1)), color.a);
}
`,
})
