/*
 * Draws one cue on an offscreen canvas and reads back where pixels of a given colour lie, or asks
 * measureSubtitleBounds for the box that the captions cover. A cue from `spoken` is wrapped into
 * an item by `captions`, and `placed` turns that item's transform and a time in seconds into the
 * three arguments that both drawing and measuring take after the item. Colour tells the words
 * apart: the one being said is looked for as yellow, the others as white. The fonts are loaded
 * once before the tests run, and one measure cache serves them all.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import type { CaptionCue, CaptionItem, CaptionPresentation } from '@/document/records'
import { captionSafeBand, defaultCaptionStyle, platformSafeArea } from '@/document/values/caption-box'
import { TextMeasureCache } from '../drawing/measure-cache'
import { loadFonts } from '../fonts/loading'
import { loadTestFont } from '../test-fonts/font-fixture'
import { drawSubtitleItem, measureSubtitleBounds } from './draw-captions'
import { captionRecipes } from './recipes'

const LANDSCAPE = { width: 640, height: 360 }
const textMeasureCache = new TextMeasureCache()

/** A word every half second. */
function spoken(text: string, fields: Partial<CaptionCue> = {}): CaptionCue {
  // The words follow each other without a gap, so a time within the cue falls on one word: of
  // three words the last runs from 1 s to 1.5 s, where the cue ends too.
  const words = text
    .split(' ')
    .map((word, at) => ({ id: `w${at}`, text: word, startSeconds: at / 2, endSeconds: at / 2 + 0.5 }))
  return { id: 'cue', startSeconds: 0, endSeconds: words.length / 2, text, words, ...fields }
}

/**
 * Passing `{}` as the look differs from leaving it out: an empty object is truthy, so the item
 * gets a captionPresentation with the recipe, while without a look it has none.
 */
function captions(cue: CaptionCue, look?: Partial<CaptionPresentation>, canvas = LANDSCAPE): CaptionItem {
  return {
    id: 'captions',
    type: 'subtitle',
    trackId: 'V1',
    from: 0,
    durationInFrames: 300,
    label: '',
    ...defaultCaptionStyle(canvas.width, canvas.height),
    source: { type: 'transcript' },
    cues: [cue],
    ...(look && { captionPresentation: { recipeId: 'clean-highlight', recipeVersion: 1, ...look } }),
  }
}

function placed({ transform }: CaptionItem, seconds: number, canvas = LANDSCAPE) {
  const { x = 0, y = 0, width = 0, height = 0 } = transform!
  const render = { canvasSettings: { ...canvas, fps: 30 }, textMeasureCache }
  return [
    { x, y, width, height },
    render,
    { relativeFrame: seconds * 30, fps: 30, durationInFrames: 300 },
  ] as const
}

interface Ink {
  left: number
  right: number
  top: number
  bottom: number
  pixels: number
}

/** What was drawn in colours that pass the test. */
function inkOf(
  item: CaptionItem,
  seconds: number,
  counts: (r: number, g: number, b: number) => boolean,
): Ink {
  const { width, height } = LANDSCAPE
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  drawSubtitleItem(context, item, ...placed(item, seconds))
  const { data } = context.getImageData(0, 0, width, height)
  // The edges start inside out, so the first pixel that counts sets all four of them. When none
  // counts, `pixels` stays 0.
  const ink = { left: width, right: -1, top: height, bottom: -1, pixels: 0 }
  for (let pixel = 0; pixel < width * height; pixel++) {
    const [r, g, b, a] = data.subarray(pixel * 4, pixel * 4 + 4)
    if (a! < 200 || !counts(r!, g!, b!)) continue
    const [x, y] = [pixel % width, Math.floor(pixel / width)]
    ink.pixels++
    ink.left = Math.min(ink.left, x)
    ink.right = Math.max(ink.right, x)
    ink.top = Math.min(ink.top, y)
    ink.bottom = Math.max(ink.bottom, y)
  }
  return ink
}

const isWhite = (r: number, g: number, b: number) => Math.min(r, g, b) > 200
const isYellow = (r: number, g: number, b: number) => r > 200 && g > 180 && b < 120

beforeAll(() => loadFonts(['Inter'], [400, 500, 600, 700]))

describe('a highlight', () => {
  it('follows the spoken word from left to right', () => {
    const item = captions(spoken('one two three'), {})
    // 0.2 s falls in the first word (0 to 0.5 s) and 1.2 s in the third (1 to 1.5 s).
    const [first, last] = [inkOf(item, 0.2, isYellow), inkOf(item, 1.2, isYellow)]
    expect(first.right).toBeLessThan(inkOf(item, 0.2, isWhite).left)
    expect(last.left).toBeGreaterThan(inkOf(item, 1.2, isWhite).right)
  })

  it('goes from right to left in Hebrew', async () => {
    const wordStyles = { default: { fontFamily: await loadTestFont('hebrew') } }
    const item = captions(spoken('שלום לכם'), { wordStyles })
    expect(inkOf(item, 0.2, isYellow).left).toBeGreaterThan(inkOf(item, 0.2, isWhite).right)
  })

  it('goes down a column of Japanese', async () => {
    const wordStyles = { default: { fontFamily: await loadTestFont('japanese') } }
    const item = captions(spoken('日本 です'), { wordStyles, writingMode: 'vertical-rl' })
    // The spoken word has to end above the rest, and left edges less than 6 px apart show that
    // both stand in one column.
    const [word, rest] = [inkOf(item, 0.2, isYellow), inkOf(item, 0.2, isWhite)]
    expect(word.bottom).toBeLessThan(rest.top)
    expect(Math.abs(word.left - rest.left)).toBeLessThan(6)
  })
})

it('moves and scales captions about the middle of their lines, and tells where they are', () => {
  const plain = captions(spoken('moved'), {})
  const moved = captions(spoken('moved'), { position: { xPercent: 50, yPercent: 35 }, canvasScale: 2 })
  const [before, after] = [inkOf(plain, 0.2, isYellow), inkOf(moved, 0.2, isYellow)]
  const middle = ({ top, bottom }: Ink) => (top + bottom) / 2
  // The middle has to rise by 0.4 * 360 = 144 px; a precision of -1 lets it be off by less than 5
  // px.
  expect(middle(after) - middle(before)).toBeCloseTo(-0.4 * LANDSCAPE.height, -1)
  expect(Math.round((after.right - after.left) / (before.right - before.left))).toBe(2)
  const bounds = measureSubtitleBounds(moved, ...placed(moved, 0.2))!
  // Bounds count from the corner of the box, so they are brought to canvas pixels by the same sum
  // that drawSubtitleItem translates by.
  const top = LANDSCAPE.height / 2 + moved.transform!.y - moved.transform!.height / 2 + bounds.y
  expect(top).toBeLessThan(after.top)
  expect(top + bounds.height).toBeGreaterThan(after.bottom)
})

it('draws lines of a file as they are marked up, for as long as they last', () => {
  // `spoken` would cut the markup at its spaces into words, so they are taken away again and the
  // cue is drawn from its text.
  const item = captions({
    ...spoken('plain <font color="#ffe000">marked</font>'),
    words: undefined,
    endSeconds: 2,
  })
  expect(inkOf(item, 1, isYellow).left).toBeGreaterThan(inkOf(item, 1, isWhite).right)
  expect(inkOf(item, 2, () => true).pixels).toBe(0)
})

it('leaves out lines that are hidden or drawn by a graphic', () => {
  for (const fields of [{ hidden: true }, { drawnBy: 'graphic' }]) {
    const item = captions(spoken('unseen', fields), {})
    expect(measureSubtitleBounds(item, ...placed(item, 0.2))).toBeNull()
  }
})

it.each([
  ['tall', { width: 1080, height: 1920 }],
  ['wide', { width: 1920, height: 1080 }],
])('keeps every look within the safe area of a %s frame', (_, canvas) => {
  const cue = spoken('Unbelievable, the internationalization conference starts right here and now', {
    emoji: '🎉',
  })
  const safe = platformSafeArea(canvas.width, canvas.height)
  const band = captionSafeBand(canvas.width, canvas.height)
  // Collects a line of text for each failure instead of asserting at once, so that a failed run
  // names the look, the word and the measured box.
  const outside = captionRecipes.flatMap(({ id }) => {
    const item = captions(cue, { recipeId: id, shadow: null }, canvas)
    const { x = 0, y = 0, width = 0, height = 0 } = item.transform!
    return cue.words!.flatMap((word) => {
      const bounds = measureSubtitleBounds(item, ...placed(item, word.startSeconds + 0.2, canvas))!
      const left = canvas.width / 2 + x - width / 2 + bounds.x
      const top = canvas.height / 2 + y - height / 2 + bounds.y
      // The sides are held to the safe area but top and bottom to the caption band, with 1 px of
      // tolerance at each edge.
      const isInside =
        left >= safe.left - 1 &&
        left + bounds.width <= safe.left + safe.width + 1 &&
        top >= band.top - 1 &&
        top + bounds.height <= band.bottom + 1
      return isInside
        ? []
        : [`${id} at ${word.text}: ${[left, top, bounds.width, bounds.height].map(Math.round)}`]
    })
  })
  expect(outside).toEqual([])
})

// 1.016 s is frame 30.48 and rounds to 30, while 1.018 s is frame 30.54 and rounds to 31. The end
// at 2 s is frame 60, which no longer shows the line.
it.each([
  [1.016, 30],
  [1.018, 31],
])('shows a line said at %d s from the frame nearest to it', (startSeconds, frame) => {
  const item = captions({ id: 'cue', startSeconds, endSeconds: 2, text: 'Hello' })
  const isShown = (at: number) => measureSubtitleBounds(item, ...placed(item, at / 30)) !== null
  expect([isShown(frame - 1), isShown(frame), isShown(59), isShown(60)]).toEqual([false, true, true, false])
})
