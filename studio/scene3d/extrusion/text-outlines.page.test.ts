/*
 * Compares text drawn from its glyph outlines with the same text drawn by the flat renderer, pixel
 * by pixel, so that solids stand where the flat letters would. Both drawings go through one helper
 * that keeps only the opacity of a canvas of the layer's size. The remaining cases follow the
 * outlines further, into extruded parts and their meshes.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { TextItem } from '@/document/records'
import { drawStaticTextLayout } from '@/text/drawing/static-text'
import { layoutText, sharedTextMeasurer } from '@/text/layout/text-layout'
import { loadTestFont } from '@/text/test-fonts/load-test-font'
import { checkLayerSolids } from './solid-checks'
import { textSolidParts } from './solid-parts'
import { outlineTextGlyphs } from './text-outlines'

const size = { width: 360, height: 240 }
const START = { relativeFrame: 0, fps: 30, durationInFrames: 100 }

const textLayer = (fields: object) =>
  makeLayer('text', size, {
    ...{ type: 'text', threeD: true, color: '#ffffff', fontSize: 60, extrusion: { depth: 20 } },
    ...fields,
  }) as TextItem

/** Opacity of every pixel. */
function inkOf(draw: (context: OffscreenCanvasRenderingContext2D) => void): Uint8ClampedArray {
  const context = new OffscreenCanvas(size.width, size.height).getContext('2d')!
  context.fillStyle = '#ffffff'
  draw(context)
  const { data } = context.getImageData(0, 0, size.width, size.height)
  // Pixels are stored as four bytes, red, green, blue and alpha; index 3, 7, 11 and so on is the
  // alpha.
  return data.filter((_, at) => at % 4 === 3)
}

async function outlinedInk(item: TextItem): Promise<Uint8ClampedArray> {
  const { glyphs, bars } = await outlineTextGlyphs(item, size, 2000)
  return inkOf((context) => {
    // Bars go first, while the canvas still has its identity transform, because their paths are
    // already in px of the layer.
    for (const { path } of bars) context.fill(new Path2D(path))
    for (const { glyph, matrix, scale } of glyphs) {
      const { a, b, c, d, e, f } = matrix
      // This replaces the transform of the letter before; multiplying instead would pile the
      // placements up.
      context.setTransform(a, b, c, d, e, f)
      // Glyph commands have y growing upwards and the canvas has it growing downwards, so the
      // scale is negative in y.
      context.scale(scale, -scale)
      const path = new Path2D()
      for (const command of glyph.commands) {
        if (command.type === 'M') path.moveTo(command.x, command.y)
        if (command.type === 'L') path.lineTo(command.x, command.y)
        if (command.type === 'Q') path.quadraticCurveTo(command.x1, command.y1, command.x, command.y)
        if (command.type === 'C') {
          path.bezierCurveTo(command.x1, command.y1, command.x2, command.y2, command.x, command.y)
        }
        if (command.type === 'Z') path.closePath()
      }
      // One fill for all contours of a glyph keeps holes open, as in the 'A'; filling each contour
      // alone would close them.
      context.fill(path)
    }
  })
}

// The cases vary what moves or swaps glyphs: kerning, a second line, an underline, letter spacing
// with right alignment, turned and upright columns, and joined Arabic letters. The last two load a
// font that has their script.
it.each<[string, object, Parameters<typeof loadTestFont>[0]?]>([
  ['lines of a bold text', { text: 'AVA & fox\nTable 12', fontWeight: 'bold', underline: true }],
  ['spaced letters', { text: 'Wide', letterSpacing: 12, textAlign: 'right' }],
  ['turned letters in a column', { text: 'Up 12', writingMode: 'vertical-rl' }],
  ['upright letters in a column', { text: '日本語', writingMode: 'vertical-rl' }, 'japanese'],
  ['letters that join', { text: 'مرحبا' }, 'arabic'],
])('outlines %s where they are drawn flat', async (_, fields, font) => {
  // Without a named font the layer keeps the family that the fixture gives it.
  const item = textLayer({ ...fields, ...(font && { fontFamily: await loadTestFont(font) }) })
  const outlined = await outlinedInk(item)
  const measurer = sharedTextMeasurer()!
  const flat = inkOf((context) => {
    const layout = layoutText(item, size.width, size.height, measurer)
    drawStaticTextLayout(context, item, layout, measurer, { x: 0, y: 0 })
  })
  const total = flat.reduce((sum, alpha) => sum + alpha, 0)
  // Summed difference in opacity, to be set against the ink of the flat drawing. Identical
  // pictures give 0, an empty outline drawing gives 1, and equal ink in an entirely different
  // place gives 2.
  const apart = flat.reduce((sum, alpha, at) => sum + Math.abs(alpha - outlined[at]!), 0)
  // A blank flat drawing would leave nothing to compare and make the ratio below 0 / 0.
  expect(total).toBeGreaterThan(0)
  // The allowance leaves room for edge pixels that the two ways of drawing smooth differently.
  expect(apart / total).toBeLessThan(0.2)
})

it('makes closed solids of letters', async () => {
  const checks = await checkLayerSolids(textLayer({ text: 'B&g8' }), undefined, 30, () => [])
  expect(checks).toHaveLength(4)
  for (const check of checks as object[]) {
    expect(check).toMatchObject({ openEdges: 0, nonManifoldEdges: 0, misorientedEdges: 0 })
  }
  const { notices } = await textSolidParts(
    ...([textLayer({ text: 'a漢' }), size, { depth: 20 }, outlineTextGlyphs, START] as const),
  )
  expect(notices).toEqual([{ code: 'missing_glyphs', flat: true, characters: '漢' }])
})

it('lets the letters enter one by one', async () => {
  // With ten frames between starts the four letters begin at frames 0, 10, 20 and 30, each taking
  // one frame.
  const entrance = { presetId: 'typewriter', durationFrames: 1, staggerFrames: 10, intensity: 1, seed: 0 }
  const item = textLayer({
    text: 'four',
    textMotion: { in: { ...entrance, order: 'forward', easing: 'linear', unit: 'character' } },
  })
  const lettersAt = async (relativeFrame: number) => {
    const frame = { ...START, relativeFrame }
    return (await textSolidParts(item, size, { depth: 20 }, outlineTextGlyphs, frame)).parts.length
  }
  expect([await lettersAt(15), await lettersAt(60)]).toEqual([2, 4])
})
