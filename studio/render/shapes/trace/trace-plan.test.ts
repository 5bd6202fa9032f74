/*
 * Checks what `planTrace` makes of small pictures drawn from formulas, so that colours, sizes and
 * positions are known exactly. Flat discs must become stacked shapes, a gradient must stay a
 * picture unless shapes are requested, and letters must vanish from the plate. Every picture is
 * built anew, which matters because planning may write into its pixels.
 */
import { describe, expect, it } from 'vitest'
import { boundsOfPaths } from '@/document/values/shape-path'
import type { PicturePixels } from './palette'
import { planTrace } from './trace-plan'

const SIDE = 120

/** Drawn by a function of the pixel's middle, four samples a pixel. */
function picture(colorAt: (x: number, y: number) => readonly number[]): PicturePixels {
  const data = new Uint8ClampedArray(SIDE * SIDE * 4)
  const offsets = [0.25, 0.75]
  for (let at = 0; at < SIDE * SIDE; at++) {
    const [x, y] = [at % SIDE, Math.floor(at / SIDE)]
    // The four samples give soft edges like those of a real picture: a pixel half in red and half
    // in white becomes their mean.
    const samples = offsets.flatMap((dy) => offsets.map((dx) => colorAt(x + dx, y + dy)))
    const mean = (channel: number) =>
      samples.reduce((sum, color) => sum + color[channel]!, 0) / samples.length
    // Alpha comes from the first sample alone and isn't averaged, so transparency has hard edges;
    // colours of three channels count as opaque.
    data.set([mean(0), mean(1), mean(2), samples[0]![3] ?? 255], 4 * at)
  }
  return { data, width: SIDE, height: SIDE }
}

const [white, red, blue] = [
  [255, 255, 255],
  [220, 20, 40],
  [20, 40, 200],
] as const
const disc = (x: number, y: number, radius: number) => Math.hypot(x - 60, y - 60) < radius
/**
 * White covers the most pixels, then the red ring, then the blue disc, which fixes the order of
 * the shapes expected below.
 */
const logo = () => picture((x, y) => (disc(x, y, 20) ? blue : disc(x, y, 40) ? red : white))
/**
 * Neighbouring pixels differ by a few steps at most places, so no few colours cover much of it.
 */
const photo = () => picture((x, y) => [x * 2, y * 2, (x + y) % 255])

describe('planTrace', () => {
  it('finds the colours of flat art, each over the more common ones', () => {
    const { kind, coverage, shapes } = planTrace({ pixels: logo(), detail: 60, lines: [] })
    expect(kind).toBe('vector')
    expect(coverage).toBeGreaterThan(0.9)
    expect(shapes.map(({ color }) => color)).toEqual(['#ffffff', '#dc1428', '#1428c8'])
    const boxes = shapes.map(({ paths }) => Object.values(boundsOfPaths(paths)!))
    // A precision of -0.3 allows a difference of 10 ** 0.3 / 2, just under one pixel.
    const about = (pixels: number[]) => pixels.map((length) => expect.closeTo(length, -0.3))
    expect(boxes).toEqual(
      [
        [0, 0, 120, 120],
        [20, 20, 80, 80],
        [40, 40, 40, 40],
      ].map(about),
    )
    // Four corners mean that the white lies whole beneath the red, with no hole cut for the disc.
    expect(shapes[0]!.paths[0]!.vertices).toHaveLength(4)
    // A round outline is a curve through few points.
    expect(shapes[1]!.paths[0]!.vertices.length).toBeLessThan(30)
  })

  it('keeps a photo, unless shapes are asked for', () => {
    const request = { detail: 50, lines: [] }
    expect(planTrace({ ...request, pixels: photo() })).toMatchObject({ kind: 'picture', shapes: [] })
    const traced = planTrace({ ...request, pixels: photo(), as: 'shapes', colors: 4 })
    expect(traced.shapes).toHaveLength(4)
    expect(planTrace({ ...request, pixels: logo(), as: 'picture' }).kind).toBe('picture')
  })

  it('traces the silhouette with one colour, holes left open', () => {
    // Opaque only between the radii 20 and 40. The colour is red everywhere, so alpha alone makes
    // the outline.
    const stencil = picture((x, y) => [...red, disc(x, y, 40) && !disc(x, y, 20) ? 255 : 0])
    const { shapes } = planTrace({ pixels: stencil, detail: 50, colors: 1, as: 'shapes', lines: [] })
    // Two closed paths: the outer edge and the hole.
    expect(shapes).toMatchObject([{ color: '#dc1428', paths: [{ closed: true }, { closed: true }] }])
  })

  it('takes letters out and tells how they looked', () => {
    // Three stems, each 5 wide and 20 high, span x from 30 to 65. They fill 15 of the 35 columns,
    // hence the expected ink share.
    const isStem = (x: number, y: number) =>
      y > 40 && y < 60 && [30, 45, 60].some((stem) => x > stem && x < stem + 5)
    const pixels = picture((x, y) => (isStem(x, y) ? blue : red))
    const lines = [{ text: 'III', box: { x: 28, y: 38, width: 40, height: 24 } }]
    const { texts, plate } = planTrace({ pixels, detail: 0, lines, wantsPlate: true })
    expect(texts).toEqual([
      {
        text: 'III',
        ink: { x: 30, y: 40, width: 35, height: 20 },
        color: '#1428c8',
        inkShare: expect.closeTo(15 / 35, 1),
      },
    ])
    // Every fourth byte from the third is the blue channel, 40 in the red ground and 200 in the
    // letters. A single value left means that no trace of a letter remains in it.
    expect(new Set(plate!.data.filter((_, at) => at % 4 === 2))).toEqual(new Set([40]))
  })
})
