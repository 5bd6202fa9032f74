/*
 * Draws the picture through a bent grid of control points by asking, for each pixel, which place
 * of the flat picture lands on it. The shader walks the cells, guesses a start from the cell's
 * straight-edged quad and refines it on the spline surface. The first sweep takes cells whose quad
 * holds the pixel, the second those it misses by less than half a cell; after four tries without a
 * hit the pixel stays transparent. Parameters, uniform values and shader sizes all derive from one
 * list of vertices, so their order agrees.
 */
import type { EffectParamSpec } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { numberParam } from '../param-specs'
import { CATMULL_ROM_WGSL } from './catmull-rom'
import { newtonWgsl, QUAD_WGSL } from './warp-inversion'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/**
 * Six cells need seven points a side, 49 in all. Vertex names join row and column without a
 * separator, so they stay unique only while both are single digits.
 */
const MESH_CELLS = 6
export const MESH_SIDE = MESH_CELLS + 1

/** The control points row by row; each rests at an even place in the frame. */
export const MESH_VERTICES = Array.from({ length: MESH_SIDE ** 2 }, (_, index) => {
  // Index 23 is row 3, column 2: it is named mesh32 and rests at (2/6, 3/6), a third across and
  // half way down. The shader goes back the same way with row * (CELLS + 1) + column.
  const row = Math.floor(index / MESH_SIDE)
  const column = index % MESH_SIDE
  return { name: `mesh${row}${column}`, row, column, rest: [column / MESH_CELLS, row / MESH_CELLS] as const }
})

/** Bends the picture with a grid of points joined by splines. */
export const meshWarp = packedEffect({
  id: 'gpu-mesh-warp',
  name: 'Mesh Warp',
  category: 'distort',
  params: Object.fromEntries(MESH_VERTICES.flatMap(vertexParams)),
  entryPoint: 'meshWarpFragment',
  // The shader holds two points in each vec4f, and 49 points fill 24 and a half of its 25. The two
  // zeros fill the other half so that the size starts where the struct expects it; an even number
  // of points would need none. The points are compared with pixel positions, while the size turns
  // the uv found back into pixels.
  pack: ({ point }, width, height) => [
    ...MESH_VERTICES.flatMap(({ name }) => point(`${name}X`, `${name}Y`)),
    ...[0, 0, width, height],
  ],
  shader: /* wgsl */ `${SAMPLE_WGSL}${QUAD_WGSL}${CATMULL_ROM_WGSL}${newtonWgsl('meshAt')}
const CELLS = ${MESH_CELLS};
struct Mesh { points: array<vec4f, ${Math.ceil(MESH_VERTICES.length / 2)}>, size: vec2f }
@group(0) @binding(2) var<uniform> mesh: Mesh;

fn pointAt(column: i32, row: i32) -> vec2f {
  let index = row * (CELLS + 1) + column;
  let pair = mesh.points[index / 2];
  return select(pair.xy, pair.zw, index % 2 == 1);
}

/** The four points of a row around a cell; beyond its edges the grid runs straight on. */
fn rowAround(cell: vec2i, offset: i32) -> mat4x2f {
  let row = clamp(cell.y + offset, 0, CELLS);
  let second = pointAt(cell.x, row);
  let third = pointAt(cell.x + 1, row);
  let first = select(pointAt(max(cell.x - 1, 0), row), 2.0 * second - third, cell.x == 0);
  let last = select(pointAt(min(cell.x + 2, CELLS), row), 2.0 * third - second, cell.x == CELLS - 1);
  return mat4x2f(first, second, third, last);
}

fn meshAt(uv: vec2f) -> Warped {
  let place = uv * f32(CELLS);
  let cell = clamp(vec2i(floor(place)), vec2i(0), vec2i(CELLS - 1));
  let share = place - vec2f(cell);
  let second = rowAround(cell, 0);
  let third = rowAround(cell, 1);
  var first = rowAround(cell, -1);
  var last = rowAround(cell, 2);
  if (cell.y == 0) { first = 2.0 * second - third; }
  if (cell.y == CELLS - 1) { last = 2.0 * third - second; }

  let across = catmullRom(share.x);
  let acrossSlope = catmullRomSlope(share.x) * f32(CELLS);
  let lines = mat4x2f(first * across, second * across, third * across, last * across);
  let slopes = mat4x2f(first * acrossSlope, second * acrossSlope, third * acrossSlope, last * acrossSlope);
  let down = catmullRom(share.y);
  return Warped(lines * down, slopes * down, lines * catmullRomSlope(share.y) * f32(CELLS));
}

/** Cells that hold the pixel come first, then those whose curved edge may bulge over it by up to half their size. */
@fragment fn meshWarpFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  var tries = 0;
  for (var sweep = 0; sweep < 2; sweep++) {
    for (var row = 0; row < CELLS; row++) {
      var b = pointAt(0, row);
      var c = pointAt(0, row + 1);
      for (var column = 0; column < CELLS && tries < 4; column++) {
        let a = b;
        let d = c;
        b = pointAt(column + 1, row);
        c = pointAt(column + 1, row + 1);
        let low = min(min(a, b), min(c, d));
        let high = max(max(a, b), max(c, d));
        // What lies half a cell outside of a skewed one can be this far from its box.
        let reach = (high - low) * 1.5 * f32(sweep);
        if (any(position < low - reach) || any(position > high + reach)) { continue; }
        let place = quadUv(position, a, b, c, d);
        let inside = clamp(place, vec2f(0), vec2f(1));
        let miss = distance(place, inside);
        if (select(miss > 0.0 && miss < 0.5, miss == 0.0, sweep == 0)) {
          tries++;
          let found = invertMap(position, (vec2f(f32(column), f32(row)) + inside) / f32(CELLS));
          if (found.isFound && inUnitSquare(found.uv)) {
            return sampleSource(found.uv * mesh.size, ${NO_WRAP});
          }
        }
      }
    }
  }
  return vec4f(0);
}
`,
})

/** They are dragged on the picture, not set in the inspector. */
function vertexParams({ name, row, column, rest }: (typeof MESH_VERTICES)[number]) {
  // Each vertex gives two entries, such as mesh32X and mesh32Y, under the names that the packing
  // reads. Labels count from 1 while names count from 0, so mesh32X is shown as row 4, column 3.
  // The range lets a point go one whole frame beyond each edge.
  return (['X', 'Y'] as const).map((axis, index): [string, EffectParamSpec] => [
    `${name}${axis}`,
    {
      ...numberParam(`Mesh Row ${row + 1} Column ${column + 1} ${axis}`, rest[index]!, -1, 2, 0.001),
      visibleWhen: () => false,
    },
  ])
}
