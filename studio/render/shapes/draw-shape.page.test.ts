/*
 * Draws single shapes on a real canvas and checks the pixels. Each test goes through `draw`, which
 * sets up a fresh canvas, moves the box away from its edges and returns a reader in the box's
 * coordinates. The expected values follow from the box of 160 x 120, whose outline is 560 px long.
 */
import { describe, expect, it } from 'vitest'
import { CanvasPool } from '@/base/canvas-pool'
import type { ShapeItem } from '@/document/records'
import { readPixels } from '@/gpu/pixels-fixture'
import { drawShape } from './draw-shape'

const BOX = { width: 160, height: 120 }
const pool = new CanvasPool(320, 180, { initial: 0 })

/** The box lies 80 px from the left and 30 px from the top. */
function draw(fields: Partial<ShapeItem>, settings?: object) {
  const canvas = new OffscreenCanvas(320, 180)
  const context = canvas.getContext('2d', settings as CanvasRenderingContext2DSettings)!
  context.translate(80, 30)
  drawShape(context, { type: 'shape', id: 's', shapeType: 'rectangle', ...fields } as ShapeItem, BOX, {
    pool,
    seconds: 0,
  })
  // Every canvas borrowed while drawing must be back in the pool by now, so each test also guards
  // against leaks.
  expect(pool.getStats().inUse).toBe(0)
  const read = readPixels(canvas)
  // Negative coordinates are allowed and read the ink just outside the box.
  return { canvas, at: (x: number, y: number) => read(80 + x, 30 + y) }
}

const grays = [
  { position: 0, color: '#000000' },
  { position: 100, color: '#ffffff' },
]

describe('gradients', () => {
  it('runs without steps from edge to edge', () => {
    const { at } = draw({ fillType: 'linear', gradientStops: grays })
    const row = Array.from({ length: BOX.width }, (_, x) => at(x, 60)[0])
    const steps = row.slice(1).map((value, x) => value - row[x]!)
    // 255 grays over 160 px make about 1.6 per pixel, so neighbours may differ by 1 or 2; a 0 or a
    // 3 would show as a band.
    expect(Math.min(...steps)).toBeGreaterThanOrEqual(1)
    expect(Math.max(...steps)).toBeLessThanOrEqual(2)
    expect([row[0], row.at(-1)]).toEqual([expect.closeTo(1, -0.5), expect.closeTo(254, -0.5)])
  })

  it('keeps half floats finer than 8 bits', () => {
    const dark = [grays[0]!, { position: 100, color: '#080808' }]
    const { canvas } = draw({ fillType: 'linear', gradientStops: dark }, { colorType: 'float16' })
    const row = canvas.getContext('2d')!.getImageData(80, 90, 160, 1, { pixelFormat: 'rgba-float16' }).data
    // Every fourth value is red. With 8 bits, the run from 0 to 8 could have no more than 9
    // different values.
    expect(new Set(row.filter((_, index) => index % 4 === 0)).size).toBeGreaterThan(100)
  })

  it.each([
    [
      'radial',
      [
        [80, 60, 0],
        [120, 60, 128],
        [80, 90, 128],
        [158, 60, 250],
      ],
    ],
    [
      'conic',
      [
        [120, 61, 2],
        [80, 90, 64],
        [40, 60, 128],
        [80, 30, 191],
      ],
    ],
    [
      'diamond',
      [
        [80, 60, 0],
        [120, 60, 128],
        [80, 90, 128],
        [120, 90, 255],
      ],
    ],
  ] as const)('draws a %s one', (fillType, points) => {
    const { at } = draw({ fillType, gradientStops: grays })
    // The radial one reaches white at half the width and half the height, so 40 of 80 px and 30 of
    // 60 px both give 128. The diamond adds the two shares, which makes (120, 90) white. The conic
    // one starts on the right and turns clockwise.
    for (const [x, y, gray] of points) expect(Math.abs(at(x, y)[0] - gray), `${x}, ${y}`).toBeLessThan(6)
  })
})

describe('paints', () => {
  it('shows an extra stroke behind the fill only outside', () => {
    const { at } = draw({
      fillColor: '#0000ff',
      extraStrokes: [{ color: '#ff0000', width: 20, behindFill: true }],
    })
    // A stroke of 20 px reaches 10 px to either side of the edge: red at -5, covered by the fill
    // at 5, and gone at -12.
    expect([at(-5, 60), at(5, 60), at(-12, 60)]).toEqual([
      [255, 0, 0, 255],
      [0, 0, 255, 255],
      [0, 0, 0, 0],
    ])
  })

  it('fades a copy as a whole', () => {
    // Both copies lie on the same spot and the last is invisible. Were fill and stroke faded
    // separately, blue would shine through the red.
    const shapeRepeater = { copies: 2, positionX: 0, startOpacity: 0.5, endOpacity: 0 }
    const { at } = draw({ fillColor: '#0000ff', strokeColor: '#ff0000', strokeWidth: 20, shapeRepeater })
    expect(at(5, 60)).toEqual([255, 0, 0, expect.closeTo(128, -0.5)])
  })

  it('fills no open path', () => {
    const corner = (x: number, y: number) =>
      ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] }) as never
    const pathVertices = [corner(0, 0), corner(1, 0), corner(1, 1)]
    const path = { shapeType: 'path', pathVertices, fillColor: '#0000ff' } as const
    // The triangle's long side passes x 120 at y 90, so y 40 lies well inside. A path counts as
    // closed unless told otherwise.
    expect(draw({ ...path }).at(120, 40)[3]).toBe(255)
    expect(draw({ ...path, pathClosed: false }).at(120, 40)[3]).toBe(0)
  })
})

describe('strokes', () => {
  const stroke = { fillEnabled: false, strokeColor: '#ffffff', strokeWidth: 16 } as const

  it('narrows towards the end, without holes', () => {
    const { at } = draw({ ...stroke, taperEndLength: 100, taperEndWidth: 0, strokeLineJoin: 'round' })
    // Adding up the alpha down one column measures the stroke's width, with half-covered edge
    // pixels counted in part.
    const across = (x: number) =>
      Array.from({ length: 30 }, (_, y) => at(x, y - 15)[3] / 255).reduce((sum, alpha) => sum + alpha, 0)
    // The first side takes 160 of 560 px.
    expect(across(20)).toBeCloseTo(16 * (1 - 20 / 560), 0)
    expect(across(140)).toBeCloseTo(16 * (1 - 140 / 560), 0)
    expect(Array.from({ length: 120 }, (_, x) => at(20 + x, 0)[3])).toEqual(Array(120).fill(255))
  })

  it('draws every dash of a tapered star with rounded corners by itself', () => {
    const star = { shapeType: 'star', points: 5, cornerRadius: 12, strokeDash: 20, strokeGap: 10 } as const
    const { at } = draw({ ...stroke, ...star, strokeWidth: 8, taperStartLength: 50, taperStartWidth: 20 })
    const sizes = inkAreas(at)
    // The outline is some 340 px long.
    expect(sizes.length).toBeGreaterThanOrEqual(10)
    expect(sizes.length).toBeLessThanOrEqual(12)
    expect(sizes.at(-1)! / sizes[0]!).toBeGreaterThan(2)
  })

  it('shows the trimmed stretch alone', () => {
    // The end is 80 px of the 560, given in percent, so the stroke stops halfway along the top
    // side.
    const { at } = draw({ ...stroke, trimPathStart: 0, trimPathEnd: (80 / 560) * 100 })
    expect([at(40, 0)[3], at(76, 0)[3], at(84, 0)[3], at(0, 60)[3]]).toEqual([255, 255, 0, 0])
  })
})

/** Pixels of each connected area of the box, the smallest first. */
function inkAreas(at: (x: number, y: number) => readonly number[]): number[] {
  const { width, height } = BOX
  const open = new Set<number>()
  for (let pixel = 0; pixel < width * height; pixel++) {
    // The threshold leaves out faint edge pixels, which could otherwise join neighbouring dashes.
    if (at(pixel % width, Math.floor(pixel / width))[3]! > 100) open.add(pixel)
  }
  const sizes: number[] = []
  for (const start of open) {
    const area = [start]
    open.delete(start)
    // The loop also visits pixels that are added while it runs, so the area grows until no
    // neighbour is left. `delete` answers true once per pixel, which keeps any from being counted
    // twice.
    for (const pixel of area) {
      for (const step of [1, -1, width, -width]) if (open.delete(pixel + step)) area.push(pixel + step)
    }
    sizes.push(area.length)
  }
  return sizes.sort((a, b) => a - b)
}
