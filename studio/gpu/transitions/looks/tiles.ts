/*
 * Breaks the change of clips into tiles or a burning edge: blocks that open in turn, cells that
 * fade at random, tiles that fall away, and a page that burns up. The first two derive the tile
 * from the pixel's position alone. Falling tiles turn and overlap, so `fallenTileGrid` places them
 * on the CPU and sorts them into coarse cells, and the shader tests only the tiles listed near its
 * pixel. Positions in these shaders are in pixels, and the tile looks take their column count from
 * the resolved settings.
 */
import { defineLook, type LookFrame } from '../look-record'
import type { PartGrid } from '../part-grid'
import { fallenTiles, TRANSITION_WGSL } from '../tile-grid'
import { transitionParamResolvers } from '../transition-values'

/**
 * Each block opens from its middle to its edges, and `t * (2 - t)` makes it start fast: at half
 * its time it is 0.75 open. `place` runs from 0 to 1 across the grid, so the third of five columns
 * gets 0.5, and directions 1 and 3 count from the other side. The `max` avoids a division by zero
 * when there is a single row or column.
 */
export const staggeredBlocks = defineLook({
  id: 'staggeredBlocks',
  name: 'Staggered Blocks',
  category: 'wipe',
  hasDirection: true,
  settings: transitionParamResolvers.staggeredBlocks,
  shader: /* wgsl */ `${TRANSITION_WGSL}
@fragment fn staggeredBlocksFragment(in: VertexOutput) -> @location(0) vec4f {
  let px = in.position.xy;
  let grid = gridOf(frameSize(), look.columns);
  let cell = frameSize() / grid;
  let index = floor(px / cell);
  let steps = index / max(grid - 1.0, vec2f(1));
  let along = select(steps.x, steps.y, look.direction >= 2.0);
  let place = select(along, 1.0 - along, look.direction == 1.0 || look.direction == 3.0);
  let t = staggered(look.progress, place, look.stagger);
  let bounds = cellBounds(index, cell);
  let extent = (bounds.high - bounds.low) / 2.0 * t * (2.0 - t);
  let opened = boxCover(extent, px - (bounds.low + bounds.high) / 2.0);
  return premultipliedClamp(mix(outgoingHere(in.position), incomingHere(in.position), opened));
}
`,
})

/**
 * The hash of its index gives every cell its own start, squeezed so the last one still finishes at
 * 1. With softness 0.2, a cell with hash 0.5 fades from 0.4 to 0.6. The floor of 0.001 avoids a
 * division by zero and makes softness 0 an almost instant switch.
 */
export const gridDissolve = defineLook({
  id: 'gridDissolve',
  name: 'Grid Dissolve',
  category: 'dissolve',
  uniforms: ({ progress, width, height, direction, values }) => ({
    progress,
    width,
    height,
    direction,
    ...transitionParamResolvers.gridDissolve(values),
  }),
  shader: /* wgsl */ `${TRANSITION_WGSL}
@fragment fn gridDissolveFragment(in: VertexOutput) -> @location(0) vec4f {
  let px = in.position.xy;
  let index = floor(px * gridOf(frameSize(), look.columns) / frameSize());
  let span = max(look.softness, 0.001);
  let faded = clamp((look.progress - hash(index) * (1.0 - span)) / span, 0.0, 1.0);
  return premultipliedClamp(mix(outgoingHere(in.position), incomingHere(in.position), faded));
}
`,
})

/**
 * Tiles are laid from front to back, each adding only what those before it leave open, so the
 * order of the list decides which is on top. The pixel is turned back into the tile's own axes and
 * then read from the tile's original cell, kept half a pixel inside so neighbours don't bleed in.
 * `cover` is counted apart from alpha: a transparent spot in a tile still hides the incoming clip.
 */
export const gravityDrop = defineLook({
  id: 'gravityDrop',
  name: 'Gravity Drop',
  category: 'custom',
  uniforms: ({ progress, width, height, direction, values }) => ({
    progress,
    width,
    height,
    direction,
    ...transitionParamResolvers.gravityDrop(values),
  }),
  // This is the only grid, so the shader asks `partsNear` for index 0. It is built from the frame,
  // because the tiles' places change with the progress.
  partGrids: (frame) => [fallenTileGrid(frame, transitionParamResolvers.gravityDrop(frame.values).columns)],
  shader: /* wgsl */ `${TRANSITION_WGSL}
@fragment fn gravityDropFragment(in: VertexOutput) -> @location(0) vec4f {
  let px = in.position.xy;
  let tiles = partsNear(0u, px);
  var front = vec4f(0);
  var cover = 0.0;
  for (var at = tiles.x; at < tiles.y && front.a < 0.999; at += 2u) {
    let middles = parts[at];
    let shape = parts[at + 1u];
    let away = px - middles.xy;
    let d = vec2f(shape.x * away.x + shape.y * away.y, shape.x * away.y - shape.y * away.x);
    let covered = boxCover(shape.zw, d);
    let place = middles.zw + clamp(d, 0.5 - shape.zw, shape.zw - 0.5);
    front += clipAt(true, place) * covered * (1.0 - front.a);
    cover += covered * (1.0 - cover);
  }
  return premultipliedClamp(front + incomingHere(in.position) * (1.0 - cover));
}
`,
})

/**
 * A pixel's burn time is 65 percent sweep position and 35 percent noise, which frays the edge.
 * Progress is stretched by a band at each end, so for burn times from 0 to 1 nothing is charred at
 * 0 and everything is replaced at 1. The paper darkens to a tenth just before it burns, and the
 * glow starts from that same value, so the two branches join without a step.
 */
export const pageBurn = defineLook({
  id: 'pageBurn',
  name: 'Page Burn',
  category: 'custom',
  hasDirection: true,
  shader: /* wgsl */ `${TRANSITION_WGSL}
@fragment fn pageBurnFragment(in: VertexOutput) -> @location(0) vec4f {
  const BAND = 0.06;
  let px = in.position.xy;
  let place = sweepPosition(px / frameSize(), look.direction);
  let burnTime = mix(place, fbm(px / frameSize().y * 5.0), 0.35);
  let d = look.progress * (1.0 + 2.0 * BAND) - BAND - burnTime;
  let paper = outgoingHere(in.position);
  if (d <= 0.0) { return vec4f(paper.rgb * (1.0 - 0.9 * softStep(-BAND, 0.0, d)), paper.a); }
  let s = d / BAND;
  let glow = mix(vec4f(paper.rgb * 0.1, paper.a), vec4f(lookColor(vec3f(1.0, 0.55, 0.15)), 1.0), softStep(0.0, 0.3, s));
  return mix(glow, incomingHere(in.position), softStep(0.3, 1.0, s));
}
`,
})

/** Px; a power of two. */
const NEAR = 32

/**
 * Describes the fallen tiles for `partsNear`: for each one, the range of coarse cells its turned
 * box may touch, and the eight numbers the shader draws it from. The tiles keep the order of
 * `fallenTiles`, which the shader takes as front to back.
 */
function fallenTileGrid(frame: LookFrame, columns: number): PartGrid {
  const tiles = fallenTiles(frame, columns)
  // First and last cell that a span touches: a middle of 200 with a reach of 59 covers 141 to 259
  // pixels, so cells 4 to 8. The result isn't limited to the frame, and a tile beyond the left or
  // top edge gives negative cells.
  const cellsBetween = (middle: number, reach: number) =>
    [Math.floor((middle - reach) / NEAR), Math.floor((middle + reach) / NEAR)] as const
  return {
    cells: 1 / NEAR,
    columns: Math.ceil(frame.width / NEAR),
    rows: Math.ceil(frame.height / NEAR),
    parts: tiles.map(({ cell, x, y, turn }) => {
      const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
      const [halfWidth, halfHeight] = [cell.width / 2, cell.height / 2]
      // Half a pixel more, as the edges are soft.
      const across = (halfWidth + 0.5) * cos + (halfHeight + 0.5) * Math.abs(sin)
      // The height of the upright box around the turned tile; 100 by 60 turned by 30 degrees
      // reaches about 51.7 down and 59 across. Only the sine is made positive, so the turn must
      // stay within 90 degrees either way, or the reach comes out too small and parts of the tile
      // vanish.
      const down = (halfHeight + 0.5) * cos + (halfWidth + 0.5) * Math.abs(sin)
      // The shader reads `numbers` as two groups of four: present middle and original middle, then
      // cosine, sine and half sizes. A change in order or count must be made there as well,
      // including its step of 2. The half sizes go in without the extra half pixel, which only
      // widens the search.
      return {
        columns: cellsBetween(x, across),
        rows: cellsBetween(y, down),
        numbers: [x, y, cell.x + halfWidth, cell.y + halfHeight, cos, sin, halfWidth, halfHeight],
      }
    }),
  }
}
