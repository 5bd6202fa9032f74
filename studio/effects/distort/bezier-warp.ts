/*
 * Warps the frame by running the patch backwards: for each output pixel the shader looks for the
 * `uv` that `patchAt` maps onto it and samples the source there. Newton's method starts from the
 * inverse of the plain quad through the corners, then tries nine fixed starts until one lands
 * inside the unit square; if none does, the pixel is transparent. `BEZIER_WARP_POINTS` ties it all
 * together, since the controls, the uniform, `CORNERS` and the indices in the shader depend on its
 * order.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { EffectParamSpec } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { numberParam } from '../param-specs'
import { newtonWgsl, QUAD_WGSL } from './warp-inversion'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/**
 * Handles at thirds make an untouched edge run evenly: a cubic through 0, 1/3, 2/3 and 1 equals
 * `t` itself, so the default patch leaves the picture in place.
 */
const THIRD = 1 / 3

/** The corners and their handles clockwise from the top left, in fractions of the frame. */
const BEZIER_WARP_POINTS = [
  ['topLeft', 0, 0],
  ['topLeftTangent', THIRD, 0],
  ['topRightTangent', 2 * THIRD, 0],
  ['topRight', 1, 0],
  ['rightTopTangent', 1, THIRD],
  ['rightBottomTangent', 1, 2 * THIRD],
  ['bottomRight', 1, 1],
  ['bottomRightTangent', 2 * THIRD, 1],
  ['bottomLeftTangent', THIRD, 1],
  ['bottomLeft', 0, 1],
  ['leftBottomTangent', 0, 2 * THIRD],
  ['leftTopTangent', 0, THIRD],
] as const

/**
 * Each corner, its two handles, the corners at the far ends of its edges, the handles that lead away from those, and the
 * opposite corner.
 */
const CORNERS: readonly (readonly number[])[] = [
  [0, 1, 11, 3, 9, 4, 8, 6],
  [3, 2, 4, 0, 6, 11, 7, 9],
  [6, 5, 7, 3, 9, 2, 10, 0],
  [9, 10, 8, 6, 0, 5, 1, 3],
]
/**
 * Weights for the entries of a `CORNERS` row, place by place. They add up to 9, the divisor in
 * `warpBounds`, so moving all points together moves the inner point just as far. For the top left
 * at the defaults, x is (2 - 2 + 3 + 1 - 1) / 9 = 1/3.
 */
const CORNER_WEIGHTS = [-4, 6, 6, -2, -2, 3, 3, -1]

type PointXY = readonly [x: number, y: number]

/** Bends the frame into a patch between four Bézier curves. */
export const bezierWarp = packedEffect({
  id: 'gpu-bezier-warp',
  name: 'Bezier Warp',
  category: 'distort',
  params: pointParams(),
  entryPoint: 'bezierWarpFragment',
  pack({ point }, width, height) {
    const points = BEZIER_WARP_POINTS.map(([name]): PointXY => point(`${name}X`, `${name}Y`))
    // Twelve points fill the six vectors of `points`, and `size` takes two more floats. The two
    // zeros are needed because `bounds`, a `vec4f`, has to start on a 16-byte boundary. The shader
    // compares points and bounds with `input.position`, so they must be in pixels.
    return [...points.flat(), width, height, 0, 0, ...warpBounds(points)]
  },
  shader: /* wgsl */ `${SAMPLE_WGSL}${QUAD_WGSL}${newtonWgsl('patchAt')}
struct Patch { points: array<vec4f, 6>, size: vec2f, bounds: vec4f }
@group(0) @binding(2) var<uniform> frame: Patch;

const STARTS = array<vec2f, 9>(
  vec2f(0.5, 0.5), vec2f(0.5, 0.05), vec2f(0.95, 0.5), vec2f(0.5, 0.95), vec2f(0.05, 0.5),
  vec2f(0.05, 0.05), vec2f(0.95, 0.05), vec2f(0.95, 0.95), vec2f(0.05, 0.95),
);

fn pointAt(index: i32) -> vec2f {
  let pair = frame.points[index / 2];
  return select(pair.xy, pair.zw, index % 2 == 1);
}

struct CurvePoint { position: vec2f, slope: vec2f }

fn curveAt(start: i32, startHandle: i32, endHandle: i32, end: i32, t: f32) -> CurvePoint {
  let a = pointAt(start);
  let b = pointAt(startHandle);
  let c = pointAt(endHandle);
  let d = pointAt(end);
  let rest = 1.0 - t;
  return CurvePoint(
    rest * rest * rest * a + 3.0 * rest * rest * t * b + 3.0 * rest * t * t * c + t * t * t * d,
    3.0 * (rest * rest * (b - a) + 2.0 * rest * t * (c - b) + t * t * (d - c)),
  );
}

fn patchAt(uv: vec2f) -> Warped {
  let top = curveAt(0, 1, 2, 3, uv.x);
  let bottom = curveAt(9, 8, 7, 6, uv.x);
  let left = curveAt(0, 11, 10, 9, uv.y);
  let right = curveAt(3, 4, 5, 6, uv.y);
  let leftLine = mix(pointAt(0), pointAt(9), uv.y);
  let rightLine = mix(pointAt(3), pointAt(6), uv.y);
  let topLine = mix(pointAt(0), pointAt(3), uv.x);
  let bottomLine = mix(pointAt(9), pointAt(6), uv.x);
  return Warped(
    mix(top.position, bottom.position, uv.y) + mix(left.position - leftLine, right.position - rightLine, uv.x),
    mix(top.slope, bottom.slope, uv.y) + right.position - left.position - (rightLine - leftLine),
    mix(left.slope, right.slope, uv.x) + bottom.position - top.position - (bottomLine - topLine),
  );
}

@fragment fn bezierWarpFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  if (any(position < frame.bounds.xy) || any(position > frame.bounds.zw)) { return vec4f(0); }
  let guess = quadUv(position, pointAt(0), pointAt(3), pointAt(6), pointAt(9));
  var found = invertMap(position, clamp(guess, vec2f(0), vec2f(1)));
  for (var start = 0; start < 9 && !(found.isFound && inUnitSquare(found.uv)); start++) {
    found = invertMap(position, STARTS[start]);
  }
  if (!found.isFound || !inUnitSquare(found.uv)) { return vec4f(0); }
  return sampleSource(found.uv * frame.size, ${NO_WRAP});
}
`,
})

type PointKey = `${(typeof BEZIER_WARP_POINTS)[number][0]}${'X' | 'Y'}`

function pointParams(): Record<PointKey, EffectParamSpec> {
  // Each point yields two controls whose keys, such as `topLeftX`, must be spelled as `pack`
  // builds them. The regular expression puts a space before each capital for the label: `topLeft`
  // becomes `top Left`.
  const entries = BEZIER_WARP_POINTS.flatMap(([name, x, y]): [string, EffectParamSpec][] => {
    const label = capitalized(name.replace(/[A-Z]/g, ' $&'))
    return [
      [`${name}X`, numberParam(`${label} X`, x, -1, 2, 0.01)],
      [`${name}Y`, numberParam(`${label} Y`, y, -1, 2, 0.01)],
    ]
  })
  // `Object.fromEntries` forgets the exact keys, so the cast restores them.
  return Object.fromEntries(entries) as Record<PointKey, EffectParamSpec>
}

/** The patch lies inside the hull of its edge points and of the four inner points of the same surface. */
function warpBounds(points: readonly PointXY[]): number[] {
  // The inner points can stick out beyond all twelve edge points, so a box around the edge points
  // alone could cut off part of the picture.
  const inner = CORNERS.map((indices): PointXY => {
    const sum = (axis: 0 | 1) =>
      indices.reduce((total, index, place) => total + points[index]![axis] * CORNER_WEIGHTS[place]!, 0) / 9
    return [sum(0), sum(1)]
  })
  const xs = [...points, ...inner].map(([x]) => x)
  const ys = [...points, ...inner].map(([, y]) => y)
  // The box is widened by 1 on each side. The shader returns transparent outside it before it
  // tries any inversion, which spares those pixels up to ten searches.
  return [Math.min(...xs) - 1, Math.min(...ys) - 1, Math.max(...xs) + 1, Math.max(...ys) + 1]
}
