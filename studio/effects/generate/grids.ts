/*
 * Draws two repeating patterns, squares and lines, laid out from an anchor point and worked out
 * per pixel in WGSL fragment shaders. The pack callbacks turn the parameters into a flat list of
 * floats that the shader reads as a uniform struct, so list and struct must keep the same order
 * and alignment. Both shaders turn a pixel's offset from the anchor into a cover value, multiply
 * it by the opacity and hand it to overlayWith together with the input pixel.
 */
import { packedEffect } from '../packed-effect'
import { booleanParam, colorParam, pixelParam } from '../param-specs'
import { GENERATE_WGSL, onOriginalParam, opacityParam, positionParam } from './generator'

/**
 * Both effects spread these in, and their pack callbacks ask for them by key, so a renamed key has
 * to change there too.
 */
const ANCHOR = { anchorX: positionParam('Anchor X', 0.5), anchorY: positionParam('Anchor Y', 0.5) }

/** One corner of its squares lies on the anchor. */
export const checkerboard = packedEffect({
  id: 'gpu-checkerboard',
  name: 'Checkerboard',
  category: 'generate',
  params: {
    ...ANCHOR,
    size: pixelParam('Size', 48, 1, 2000),
    color: colorParam('Color', '#ffffff'),
    opacity: opacityParam,
    feather: pixelParam('Feather', 0, 0, 200),
    compositeOnOriginal: onOriginalParam,
  },
  entryPoint: 'checkerboardFragment',
  // A vec3f starts at a multiple of 16 bytes: the first four floats put the colour at byte 16, and
  // the opacity fills the slot behind it. The shader multiplies a wave in x by one in y. With a
  // size of 48, a pixel 10 px right of and 10 px below the anchor gets 1 · 1 and full cover; one
  // 58 px right and 10 px below gets −1 · 1 and none.
  pack: ({ limited, share, point, flag, rgb }) => [
    ...[...point('anchorX', 'anchorY'), limited('size'), limited('feather')],
    ...[...rgb('color'), share('opacity')],
    flag('compositeOnOriginal'),
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Board { anchor: vec2f, size: f32, feather: f32, color: vec3f, opacity: f32, onOriginal: f32 }
@group(0) @binding(2) var<uniform> board: Board;

/** 1 in even squares, −1 in odd ones, with soft edges. */
fn squareWave(place: f32) -> f32 {
  let cell = floor(place);
  let inside = place - cell;
  let fromEdge = min(inside, 1.0 - inside) * board.size;
  let isOdd = fract(cell / 2.0) > 0.25;
  return select(1.0, -1.0, isOdd) * clamp(2.0 * fromEdge / max(board.feather, 1.0), 0.0, 1.0);
}

@fragment fn checkerboardFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = (input.position.xy - board.anchor) / board.size;
  let cover = (1.0 + squareWave(place.x) * squareWave(place.y)) / 2.0;
  return overlayWith(original(input), vec4f(board.color, cover * board.opacity), board.onOriginal);
}
`,
})

/** Two of its lines cross at the anchor. */
export const grid = packedEffect({
  id: 'gpu-grid',
  name: 'Grid',
  category: 'generate',
  params: {
    ...ANCHOR,
    size: pixelParam('Size', 64, 2, 2000),
    border: pixelParam('Border', 2, 0, 200, 0.5),
    feather: pixelParam('Feather', 0, 0, 200),
    color: colorParam('Color', '#ffffff'),
    opacity: opacityParam,
    invert: booleanParam('Invert Grid', false),
    compositeOnOriginal: onOriginalParam,
  },
  entryPoint: 'gridFragment',
  // The border takes the fourth slot here, so the feather moves behind the opacity. Half the
  // border lies on either side of a line: at 2 px, edgeCover is given 1 on the line, 0 at 1 px
  // from it and negative values beyond. Inverting happens before the opacity is applied.
  pack: ({ limited, share, point, flag, rgb }) => [
    ...[...point('anchorX', 'anchorY'), limited('size'), limited('border')],
    ...[...rgb('color'), share('opacity')],
    ...[limited('feather'), flag('invert'), flag('compositeOnOriginal')],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Grid {
  anchor: vec2f, size: f32, border: f32,
  color: vec3f, opacity: f32,
  feather: f32, invert: f32, onOriginal: f32,
}
@group(0) @binding(2) var<uniform> grid: Grid;

@fragment fn gridFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = fract((input.position.xy - grid.anchor) / grid.size);
  let fromLine = min(place, 1.0 - place) * grid.size;
  let lines = edgeCover(grid.border / 2.0 - min(fromLine.x, fromLine.y), grid.feather);
  let cover = select(lines, 1.0 - lines, grid.invert > 0.5);
  return overlayWith(original(input), vec4f(grid.color, cover * grid.opacity), grid.onOriginal);
}
`,
})
