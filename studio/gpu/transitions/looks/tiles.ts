import { defineLook } from '../look-record'
import { TRANSITION_WGSL } from '../tile-grid'
import { transitionParamResolvers } from '../transition-values'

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
  return premultipliedClamp(mix(clipAt(true, px), clipAt(false, px), opened));
}
`,
})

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
  return premultipliedClamp(mix(clipAt(true, px), clipAt(false, px), faded));
}
`,
})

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
  shader: /* wgsl */ `${TRANSITION_WGSL}
struct Tile { color: vec4f, cover: f32 }

/** Lower rows go first, and every tile is out of the frame by the end. */
fn fallingTile(px: vec2f, index: vec2f, cell: vec2f, rows: f32, reach: f32) -> Tile {
  let release = 0.6 * (rows - 1.0 - index.y + 0.8 * hash(index)) / (rows - 0.2);
  let time = max(look.progress - release, 0.0);
  let gravity = 12.5 * (frameSize().y + reach);
  let bounds = cellBounds(index, cell);
  let home = (bounds.low + bounds.high) / 2.0;
  let away = px - home - vec2f(0, 0.5 * gravity * time * time);
  if (abs(away.y) > reach + 0.5) { return Tile(); }
  let turn = (hash(index + vec2f(0.5, 0.25)) - 0.5) * 1.2 * time;
  var d = vec2f(cos(turn) * away.x + sin(turn) * away.y, cos(turn) * away.y - sin(turn) * away.x);
  let extent = (bounds.high - bounds.low) / 2.0;
  let covered = boxCover(extent, d);
  if (covered <= 0.0) { return Tile(); }
  if (time > 0.0) { d = clamp(d, 0.5 - extent, extent - 0.5); }
  return Tile(clipAt(true, home + d) * covered, covered);
}

@fragment fn gravityDropFragment(in: VertexOutput) -> @location(0) vec4f {
  let px = in.position.xy;
  let grid = gridOf(frameSize(), look.columns);
  let cell = frameSize() / grid;
  let reach = length(cell / 2.0 + 0.5);
  let column = floor(px.x / cell.x);
  var front = Tile();
  for (var row = grid.y - 1.0; row >= 0.0; row -= 1.0) {
    for (var i = max(column - 1.0, 0.0); i <= min(column + 1.0, grid.x - 1.0); i += 1.0) {
      let tile = fallingTile(px, vec2f(i, row), cell, grid.y, reach);
      front.color += tile.color * (1.0 - front.color.a);
      front.cover += tile.cover * (1.0 - front.cover);
    }
    if (front.color.a >= 0.999) { break; }
  }
  return premultipliedClamp(front.color + clipAt(false, px) * (1.0 - front.cover));
}
`,
})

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
  let paper = clipAt(true, px);
  if (d <= 0.0) { return vec4f(paper.rgb * (1.0 - 0.9 * softStep(-BAND, 0.0, d)), paper.a); }
  let s = d / BAND;
  let glow = mix(vec4f(paper.rgb * 0.1, paper.a), vec4f(lookColor(vec3f(1.0, 0.55, 0.15)), 1.0), softStep(0.0, 0.3, s));
  return mix(glow, clipAt(false, px), softStep(0.3, 1.0, s));
}
`,
})
