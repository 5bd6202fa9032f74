/*
 * Tests the conversion of text to shapes in two ways. The first draws an item once from its
 * converted paths and once as ordinary static text, then compares the alpha of the two pictures.
 * The second looks at the drafts themselves: their order, strokes and labels, and what is reported
 * as skipped. Both need a real canvas, since layout and drawing run unmocked.
 */
import { describe, expect, it, onTestFinished } from 'vitest'
import type { PathVertex, ShapePath, TextItem } from '@/document/records'
import { webFontService } from '../fonts/web-fonts'
import { layoutText, sharedTextMeasurer } from '../layout/text-layout'
import { loadTestFont } from '../test-fonts/font-fixture'
import { textItem } from '../test-fonts/text-fixture'
import { drawStaticTextLayout } from './static-text'
import { convertTextToShapes } from './text-shapes'

/**
 * Shared by the conversion, the layout and the canvas, so that both pictures lie on the same
 * pixels.
 */
const size = { width: 360, height: 240 }

/** Opacity of every pixel. */
function inkOf(draw: (context: OffscreenCanvasRenderingContext2D) => void): Uint8ClampedArray {
  const context = new OffscreenCanvas(size.width, size.height).getContext('2d')!
  context.fillStyle = '#ffffff'
  draw(context)
  const { data } = context.getImageData(0, 0, size.width, size.height)
  // Pixels come as four bytes with alpha last, so indices 3, 7, 11 and so on are kept.
  return data.filter((_, at) => at % 4 === 3)
}

/**
 * Puts all contours into one path, because a single fill must see an inner contour together with
 * its outer one to leave the hole open.
 */
function canvasPath(paths: readonly ShapePath[]): Path2D {
  const drawn = new Path2D()
  for (const { vertices } of paths) {
    const [first] = vertices
    drawn.moveTo(...first!.position)
    // Handles are relative to their vertex: one at (10, 5) with an outHandle of (3, 0) has its
    // control point at (13, 5).
    const sum = (pair: PathVertex['position'], by: PathVertex['position']) =>
      [pair[0] + by[0], pair[1] + by[1]] as const
    for (const [at, from] of vertices.entries()) {
      // The last vertex curves back to the first; closePath alone would join them with a straight
      // line.
      const to = vertices[at + 1] ?? first!
      const leaving = sum(from.position, from.outHandle)
      drawn.bezierCurveTo(...leaving, ...sum(to.position, to.inHandle), ...to.position)
    }
    drawn.closePath()
  }
  return drawn
}

const shapesOf = (fields: Partial<TextItem>) => convertTextToShapes(textItem(fields), size)

// The third entry names a test font for the cases that need particular glyphs or widths; the
// others keep the family of the fixture.
it.each<[string, Partial<TextItem>, Parameters<typeof loadTestFont>[0]?]>([
  ['lines of a bold text', { text: 'AVA & fox\nTable 12', fontWeight: 'bold', underline: true }],
  ['slanted letters', { text: 'Tilt', fontStyle: 'italic' }],
  ['bold letters of a regular face that has several widths', { text: 'Bold', fontWeight: 'bold' }, 'widths'],
  ['spaced letters', { text: 'Wide', letterSpacing: 12, textAlign: 'right' }],
  ['letters along a path', { text: 'Around', textPath: { shape: 'arc', bend: 40 } }],
  ['turned letters in a column', { text: 'Up 12', writingMode: 'vertical-rl' }],
  ['upright letters in a column', { text: '日本', writingMode: 'vertical-rl' }, 'japanese'],
  ['letters that join', { text: 'مرحبا' }, 'arabic'],
])('outlines %s where they are drawn', async (_, fields, font) => {
  const item = textItem({
    color: '#ffffff',
    fontSize: 60,
    ...fields,
    ...(font && { fontFamily: await loadTestFont(font) }),
  })
  const { drafts, skipped } = await convertTextToShapes(item, size)
  const outlined = inkOf((context) => {
    for (const { paths } of drafts) context.fill(canvasPath(paths))
  })
  const measurer = sharedTextMeasurer()!
  const flat = inkOf((context) => {
    const layout = layoutText(item, size.width, size.height, measurer)
    drawStaticTextLayout(context, item, layout, measurer, { x: 0, y: 0 })
  })
  const total = flat.reduce((sum, alpha) => sum + alpha, 0)
  // The summed difference is set against the ink of the flat text, so large and small texts are
  // held to the same measure. With a total of 100000, a difference of 14000 passes and one of
  // 15000 fails.
  const apart = flat.reduce((sum, alpha, at) => sum + Math.abs(alpha - outlined[at]!), 0)
  // A blank picture would leave nothing to compare with and a division by zero below.
  expect(total).toBeGreaterThan(0)
  expect(apart / total).toBeLessThan(0.15)
  expect(skipped).toEqual([])
})

describe('convertTextToShapes', () => {
  const stroke = { color: '#0000ff', width: 3 }
  const box = { x: 0, y: 0, ...size }

  it('keeps the stroke of one colour behind its fill', async () => {
    const { drafts } = await shapesOf({ text: 'One', color: '#ff0000', stroke })
    // A stroke of 3 is expected as 6, since the fill in front covers the inner half of a stroke
    // centred on the edge.
    expect(drafts.map((draft) => draft.style(box))).toEqual([
      expect.objectContaining({
        fillColor: '#ff0000',
        fillEnabled: true,
        strokeEnabled: false,
        extraStrokes: [{ color: '#0000ff', width: 6, behindFill: true }],
      }),
    ])
  })

  it('lays one stroke under the letters of all colours', async () => {
    const textSpans = [
      { text: 'Two ', color: '#ff0000' },
      { text: 'tones', color: '#00ff00' },
    ]
    const { drafts } = await shapesOf({ text: 'Two tones', textSpans, stroke, backgroundColor: '#ffffff' })
    expect(drafts.map(({ label }) => label)).toEqual(['Title background', 'Title stroke', 'Title', 'Title'])
    const [, outline, ...fills] = drafts
    // The stroke has to go round the paths of both colours, not just the first.
    expect(outline!.paths).toHaveLength(fills.flatMap(({ paths }) => paths).length)
    expect(outline!.style(box)).toMatchObject({ fillEnabled: false, strokeEnabled: true, strokeWidth: 6 })
    // A stroke on the fills as well would cover parts of neighbouring letters.
    expect(fills.map((draft) => draft.style(box).extraStrokes)).toEqual([undefined, undefined])
  })

  it('names letters that the font lacks and converts the others', async () => {
    const { drafts, skipped } = await shapesOf({ text: 'a漢漢b', textMotion: {} })
    // The letter occurs twice in the text but is named once.
    expect(skipped).toEqual(['characters without outlines (漢)'])
    expect(drafts).toHaveLength(1)
    // Blank text is no failure: it resolves with nothing to draw.
    expect((await shapesOf({ text: '  ' })).drafts).toEqual([])
  })

  it('names the font that can’t be had instead of losing its letters', async () => {
    const service = { ...webFontService }
    // Makes the stylesheet of the font impossible to fetch, so that loading fails.
    Object.assign(webFontService, { stylesheets: 'http://127.0.0.1:9/' })
    // The service object is shared, so its fields are put back even if an expectation fails.
    onTestFinished(() => void Object.assign(webFontService, service))
    const far = { text: 'far', fontFamily: 'Anton' }
    // With no other letters to convert, the failed font rejects the whole conversion; beside a
    // readable run it only adds to the skipped ones.
    await expect(shapesOf(far)).rejects.toThrow('Anton could not be loaded.')
    const { drafts, skipped } = await shapesOf({ text: 'near far', textSpans: [{ text: 'near ' }, far] })
    expect(drafts).toHaveLength(1)
    expect(skipped).toEqual(['characters without outlines (far)'])
  })
})
