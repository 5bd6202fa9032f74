/*
 * Draws texts on offscreen canvases and judges them by their pixels, so layout, motion and
 * painting are checked together. A picture comes from `draw`, and `inkOf` reduces it to the
 * rectangle that its letters cover; comparing two such rectangles avoids stored images. Overflow,
 * rasters and the measure cache are called directly, as their results are numbers or flags. The
 * fonts have to be loaded before the first text is measured.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { beforeAll, expect, it } from 'vitest'
import type { TextAnimator, TextItem } from '@/document/records'
import { loadFonts } from '../fonts/loading'
import { registerFontFace } from '../fonts/project-faces'
import type { TextBox, TextFrameInfo } from '../records'
import { testFontRecord } from '../test-fonts/font-fixture'
import { textItem } from '../test-fonts/text-fixture'
import { drawTextItem, drawTextThroughRaster, measureTextOverflow } from './draw-text'
import { TextMeasureCache } from './measure-cache'

const WIDTH = 400
const HEIGHT = 200
/**
 * Without a raster atlas in here, a text with a frame and no shadow is tried through a raster
 * first, while one without a frame is painted straight onto the canvas.
 */
const render = {
  canvasSettings: { width: WIDTH, height: HEIGHT, fps: 30 },
  textMeasureCache: new TextMeasureCache(),
}
/**
 * A box is placed by its middle, counted from the middle of the canvas, so 0, 0 at full size puts
 * its corner at the canvas's corner.
 */
const wholeCanvas: TextBox = { x: 0, y: 0, width: WIDTH, height: HEIGHT }
const at = (relativeFrame: number): TextFrameInfo => ({ relativeFrame, fps: 30, durationInFrames: 90 })

beforeAll(() => loadFonts(['Inter'], [400, 700]))

/**
 * Leaving out `frame` gives the text at rest, which the tests use as the picture to compare a
 * moving one with.
 */
function draw(fields: Partial<TextItem>, box = wholeCanvas, frame?: TextFrameInfo): ImageData {
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!
  drawTextItem(context, textItem(fields), box, render, frame)
  return context.getImageData(0, 0, WIDTH, HEIGHT)
}

/** The smallest rectangle with all pixels that have some colour; null for an empty picture. */
function inkOf({ data }: ImageData): { left: number; right: number; top: number; bottom: number } | null {
  // The sides start beyond the opposite edges, so the first pixel found sets all four, and `right`
  // stays at -1 if there is none.
  const ink = { left: WIDTH, right: -1, top: HEIGHT, bottom: -1 }
  for (let pixel = 0; pixel < WIDTH * HEIGHT; pixel++) {
    // Every fourth byte is the alpha. Pixels below about half cover are left out, so faint
    // smoothed edges don't widen the rectangle.
    if (data[pixel * 4 + 3]! < 128) continue
    ink.left = Math.min(ink.left, pixel % WIDTH)
    ink.right = Math.max(ink.right, pixel % WIDTH)
    ink.top = Math.min(ink.top, Math.floor(pixel / WIDTH))
    ink.bottom = Math.max(ink.bottom, Math.floor(pixel / WIDTH))
  }
  return ink.right < 0 ? null : ink
}

it('draws a scaled content as large as larger letters in the same place', () => {
  // The text is laid out in 400 / 2 = 200 by 100 px and then painted at twice the size, which has
  // to match doubled letters laid out in the full box.
  const scaled = inkOf(draw({ text: 'Scale' }, { ...wholeCanvas, contentScaleX: 2, contentScaleY: 2 }))!
  const large = inkOf(draw({ text: 'Scale', fontSize: 80 }))!
  for (const side of ['left', 'right', 'top', 'bottom'] as const) {
    expect(Math.abs(scaled[side] - large[side])).toBeLessThanOrEqual(1)
  }
})

it('casts one shadow that darkens neither letters nor their outline', () => {
  const { data } = draw({
    text: 'MMM',
    fontSize: 90,
    fontWeight: 'bold',
    stroke: { width: 4, color: '#ff0000' },
    textShadow: { offsetX: 6, offsetY: 6, blur: 4, color: '#000000' },
  })
  // Counts pixels by exact colour. Smoothed edges between white and red keep red above green and
  // blue, so they never pass for grey.
  const count = (test: (r: number, g: number, b: number, a: number) => boolean) => {
    let pixels = 0
    for (let offset = 0; offset < data.length; offset += 4) {
      if (test(data[offset]!, data[offset + 1]!, data[offset + 2]!, data[offset + 3]!)) pixels++
    }
    return pixels
  }
  expect(count((r, g, b, a) => a === 255 && r === 255 && g === 255 && b === 255)).toBeGreaterThan(1000)
  expect(count((r, g, b, a) => a === 255 && r === 255 && g === 0 && b === 0)).toBeGreaterThan(1000)
  // Grey letters would have the shadow of a neighbour on them.
  expect(count((r, g, b, a) => a === 255 && r === g && g === b && r > 40 && r < 250)).toBe(0)
  // The shadow itself must still be there, or the check for grey would pass without one.
  expect(count((r, g, b, a) => a > 100 && r + g + b === 0)).toBeGreaterThan(100)
})

it('shows the letters that have entered and no others', () => {
  const textMotion: TextItem['textMotion'] = {
    in: {
      presetId: 'typewriter',
      durationFrames: 1,
      staggerFrames: 2,
      intensity: 1,
      order: 'forward',
      easing: 'linear',
      seed: 0,
      unit: 'character',
    },
  }
  const fields = { text: 'mmmmmmmm', textMotion }
  const whole = inkOf(draw(fields))!
  // Letters start at frames 0, 2, 4 and so on, so by frame 7 those of 0, 2, 4 and 6 are in: four
  // of eight, half the width as all are alike.
  const half = inkOf(draw(fields, wholeCanvas, at(7)))!
  expect(half.left).toBe(whole.left)
  expect((half.right - half.left) / (whole.right - whole.left)).toBeCloseTo(0.5, 1)
  // The last letter starts at 7 * 2 = 14 and takes one frame, so at 40 the text has long come to
  // rest; at -1 not even the first has begun.
  expect(inkOf(draw(fields, wholeCanvas, at(40)))).toEqual(whole)
  expect(inkOf(draw(fields, wholeCanvas, at(-1)))).toBeNull()
})

/** All letters alike. */
const animate = (properties: TextAnimator['properties'], amount = 100): TextAnimator => ({
  id: 'a',
  name: 'All',
  enabled: true,
  properties,
  selectors: [
    {
      id: 's',
      type: 'range',
      mode: 'add',
      basedOn: 'characters',
      units: 'percentage',
      start: 0,
      end: 100,
      offset: 0,
      amount,
      shape: 'square',
      smoothness: 100,
      easeHigh: 0,
      easeLow: 0,
    },
  ],
})

it('keeps a letter whole that an animator makes more than opaque', () => {
  // The negative amount turns the pull towards opacity 0 into a push past full opacity, which must
  // not change the ink.
  const textAnimators = [animate({ opacity: 0 }, -100)]
  expect(inkOf(draw({ text: 'Whole', textAnimators }, wholeCanvas, at(0)))).toEqual(
    inkOf(draw({ text: 'Whole' })),
  )
})

it.each([
  ['to the right', 'abc', 'left'],
  ['to the left', 'אבג', 'right'],
  ['to the left, its number as well', 'א123', 'right'],
] as const)('spreads a text %s, where it reads on', (_side, text, textAlign) => {
  const fields: Partial<TextItem> = { text, textAlign }
  const rest = inkOf(draw(fields))!
  const moved = inkOf(draw({ ...fields, textAnimators: [animate({ tracking: 40 })] }, wholeCanvas, at(0)))!
  // Tracking adds up from letter to letter and leaves the first in place: three letters spread by
  // 40 * 2 = 80 px, four by 120.
  const grown = 40 * (text.length - 1)
  // The side where reading begins has to stay still, and only the opposite one may move.
  const [still, far] = textAlign === 'left' ? (['left', 'right'] as const) : (['right', 'left'] as const)
  expect(Math.abs(moved[still] - rest[still])).toBeLessThanOrEqual(1)
  expect(Math.abs(Math.abs(moved[far] - rest[far]) - grown)).toBeLessThanOrEqual(1)
})

it('tells how far a text spills past its box', () => {
  const box = { ...wholeCanvas, width: 100, height: 50 }
  const spillOf = (fields: Partial<TextItem>, frame?: TextFrameInfo) =>
    measureTextOverflow(textItem(fields), box, render, frame)
  // At rest a spill of at most half a pixel gives null, but with a frame the four sides are
  // returned even if all are zero.
  expect(spillOf({ text: 'it' })).toBeNull()
  expect(spillOf({ text: 'it' }, at(0))).toEqual([0, 0, 0, 0])
  const [left, top, right, bottom] = spillOf({
    text: 'it',
    textShadow: { offsetX: -20, offsetY: 30, blur: 0, color: '#000000' },
  })!
  expect([top, right]).toEqual([0, 0])
  // The shadow reaches 20 px to the left and 30 px down, but the room between letters and box
  // takes up a part of that, hence the lower limits.
  expect(left).toBeGreaterThan(10)
  expect(bottom).toBeGreaterThan(10)
  // A scale of zero has to end before the box is divided by it.
  expect(measureTextOverflow(textItem({ text: 'it' }), { ...box, contentScaleX: 0 }, render)).toBeNull()
})

it('makes no raster for what lies off the canvas, nor an enormous one', () => {
  const context = new OffscreenCanvas(10, 10).getContext('2d')!
  let draws = 0
  const drawThrough = (x: number, size: number, target = context) =>
    drawTextThroughRaster(target, { x, y: 0, width: size, height: size }, () => draws++, render)
  // True means that nothing is left to do, so a place off the canvas counts as handled though the
  // callback never ran.
  expect(drawThrough(50, 20)).toBe(true)
  expect(draws).toBe(0)
  expect(drawThrough(0, 5)).toBe(true)
  expect(draws).toBe(1)
  // It has nothing but a transform and a size, so the refusal must come before any drawing. The
  // false result tells `drawTextItem` to paint directly.
  const huge = { getTransform: () => new DOMMatrix(), canvas: { width: 8000, height: 8000 } }
  expect(drawThrough(0, 8000, huge as OffscreenCanvasRenderingContext2D)).toBe(false)
})

it('measures a text once, and again after another font came in', async () => {
  // A cache of its own keeps the widths of this test apart from the shared one.
  const cache = new TextMeasureCache()
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.font = '40px "Late Font", monospace'
  const width = cache.measure(context, 'width', 0)
  // Spacing counts once for each of the five letters: 5 * 2 = 10 px.
  expect(cache.measure(context, 'width', 2)).toBeCloseTo(width + 10, 3)
  const bytes = await (await fetch(interUrl)).arrayBuffer()
  // The font string stays the same while the face behind it changes from the monospace fallback,
  // so a width kept from before would be wrong.
  await registerFontFace({ ...testFontRecord('thai'), family: 'Late Font' }, bytes)
  expect(cache.measure(context, 'width', 0)).not.toBeCloseTo(width, 1)
})
