/*
 * Paints small scenes as pixel arrays and compares them as a render and its reference, without a
 * renderer. Boxes are given in canvas px and painted at half that size, so 2 canvas px make one
 * pixel and this is the finest step that can be measured. A table of single layers goes through
 * matches, moves, sizes and colours. The last case follows places without a layer through to the
 * text of the report.
 */
import { expect, it } from 'vitest'
import type { Picture } from '../../perception/backdrops'
import type { LayerEdges } from '../../records'
import type { LayerComparison } from './records'
import { compareWithReference } from './reference-comparison'
import { referenceReportText } from './reference-report'

const CANVAS = { width: 400, height: 240 }
const SCALE = 0.5
const LAYER = edges(100, 60, 80, 40)

type Painted = [box: LayerEdges, colour: readonly [number, number, number]]

const RED = [220, 30, 30] as const
const BLUE = [30, 60, 220] as const

function edges(left: number, top: number, width: number, height: number): LayerEdges {
  return { left, top, width, height }
}

/** Boxes in canvas px on white, smoothed at their edges; the reference covers `covered` of it. */
function paint(boxes: Painted[], covered = edges(0, 0, CANVAS.width, CANVAS.height)): Picture {
  const [width, height] = [CANVAS.width * SCALE, CANVAS.height * SCALE]
  const data = new Uint8ClampedArray(width * height * 4)
  // The part of a pixel that a span covers, along one axis. Pixel 50 spans canvas 100 to 102, so a
  // box that starts at 101 covers half of it.
  const share = (at: number, start: number, length: number) =>
    Math.max(0, Math.min((at + 1) / SCALE, start + length) - Math.max(at / SCALE, start)) * SCALE
  for (let pixel = 0; pixel < width * height; pixel++) {
    const [x, y] = [pixel % width, Math.floor(pixel / width)]
    const cover = ({ left, top, ...size }: LayerEdges) =>
      share(x, left, size.width) * share(y, top, size.height)
    // Later boxes are blended over earlier ones by their cover, from white upwards.
    const colour = boxes.reduce<readonly number[]>(
      (below, [box, above]) => below.map((value, at) => value + (above[at]! - value) * cover(box)),
      [255, 255, 255],
    )
    // Cover becomes the alpha, so pixels cut by the edge of the covered area fall below full
    // opacity.
    data.set([...colour, 255 * cover(covered)], pixel * 4)
  }
  return { data, width, height }
}

function compare(render: Painted[], reference: Painted[], layers: LayerEdges[], covered?: LayerEdges) {
  const compared = layers.map((box, index) => ({ id: `layer-${index}`, label: '', type: 'shape', box }))
  return compareWithReference(CANVAS, paint(render), paint(reference, covered), compared)
}

// The limits sit at 2 canvas px: a move of 2 is told, a width that is 2 larger is not. The box
// moved by one px smears over 41 pixels instead of 40, which reads as a move of 1 and a size of 2,
// both left out. The large box fills 320 x 180 of 400 x 240, a share of 0.6, and is not measured.
it.each<[string, LayerEdges, Painted, Partial<LayerComparison>]>([
  ['the same', LAYER, [LAYER, RED], { status: 'match' }],
  ['one px to the right', LAYER, [edges(101, 60, 80, 40), RED], { move: undefined, resize: undefined }],
  ['as far as can be told', LAYER, [edges(100, 58, 80, 40), RED], { move: { x: 0, y: -2 } }],
  ['to the left', LAYER, [edges(90, 60, 80, 40), RED], { move: { x: -10, y: 0 }, resize: undefined }],
  ['wider by the precision', LAYER, [edges(100, 60, 82, 40), RED], { resize: undefined }],
  ['larger', LAYER, [edges(90, 50, 100, 60), RED], { move: undefined, resize: { width: 20, height: 20 } }],
  [
    'of another colour',
    LAYER,
    [LAYER, BLUE],
    { status: 'differs', move: undefined, colours: { reference: ['#1e3cdc'], render: ['#dc1e1e'] } },
  ],
  [
    'too large to be measured',
    edges(20, 20, 320, 180),
    [edges(40, 20, 320, 180), RED],
    { status: 'differs', move: undefined, resize: undefined },
  ],
])('measures what the reference has %s', (_, box, wanted, expected) => {
  const [layer] = compare([[box, RED]], [wanted], [box]).layers
  // Absent keys are written out as undefined, because toMatchObject wants an expected key to exist
  // even when its value is undefined.
  expect({ move: undefined, resize: undefined, ...layer }).toMatchObject(expected)
})

it('leaves out what the reference does not cover, and lists the largest places without a layer', () => {
  // 32 canvas px are 16 rendered px, exactly one cell of the search, and steps of 96 leave two
  // empty cells between places, so they don't join.
  const places = Array.from({ length: 7 }, (_, index) =>
    edges((index % 4) * 96, 96 * Math.floor(index / 4), 32, 32),
  )
  // Two cells wide, which makes the last place the largest and puts it first.
  const wider = { ...places[6]!, width: 64 }
  const wanted = [...places.slice(0, 6), wider].map((box): Painted => [box, BLUE])
  const outside = edges(300, 200, 40, 30)
  // Covers 160 of 240 rows, two thirds; the only layer starts at 200 and so lies outside.
  const covered = edges(0, 0, CANVAS.width, 160)
  const comparison = compare([[outside, RED]], wanted, [outside], covered)
  expect(comparison.coverage).toBeCloseTo(2 / 3)
  expect(comparison.layers).toMatchObject([{ status: 'outside', deltaE: 0 }])
  // Seven places differ and the smallest beyond six are dropped.
  expect(comparison.unexplained).toHaveLength(6)
  expect(comparison.unexplained[0]).toMatchObject({ box: wider, colours: ['#1e3cdc'] })
  const report = referenceReportText(comparison, (id) => id.toUpperCase())
  expect(report).toContain('covers 67% of the frame. Positions are canvas pixels, measured to about 2 px.')
  expect(report).toContain('\nOutside the reference: LAYER-0\nDifferences no layer covers')
})
