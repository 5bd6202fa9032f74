/*
 * Draws the same caption at full and at half size and compares where the highlighted word lies, as
 * shares of the picture. It reads the pixels of a real canvas, so it covers the whole way from the
 * cue to the finished frame.
 */
import { beforeAll, expect, it } from 'vitest'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import { loadFonts } from '@/text/fonts/loading'
import { makeComposition, makeSolid } from '../frame/frame-fixture'
import { createCompositionRenderer } from '../frame/orchestrator'

const AUTHORED = { width: 640, height: 360 }
const words = ['one', 'two'].map((text, at) => ({ id: text, text, startSeconds: at, endSeconds: at + 1 }))
const captions = makeSolid('captions', '', {
  ...defaultCaptionStyle(AUTHORED.width, AUTHORED.height),
  type: 'subtitle',
  source: { type: 'transcript' },
  cues: [{ id: 'cue', startSeconds: 0, endSeconds: 2, text: 'one two', words }],
})

// The text's width depends on the font, so it must be loaded before anything is drawn.
beforeAll(() => loadFonts(['Inter'], [700]))

/** Left and top of the highlighted word as shares of the picture, at two frames one after the other. */
async function highlightsAt(scale: number): Promise<number[][]> {
  // Only the canvas shrinks, to 320 by 180 at half scale; the composition keeps its authored size.
  const [width, height] = [AUTHORED.width * scale, AUTHORED.height * scale]
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const renderer = await createCompositionRenderer(makeComposition([captions], AUTHORED), canvas, context)
  const highlights: number[][] = []
  for (const frame of [20, 40]) {
    await renderer.renderFrame(frame)
    const { data } = context.getImageData(0, 0, width, height)
    // Strong red with little blue picks out the highlight and passes over white and black.
    const yellow = Array.from({ length: width * height }, (_, pixel) => pixel).filter(
      (pixel) => data[pixel * 4]! > 180 && data[pixel * 4 + 2]! < 120,
    )
    const lefts = yellow.map((pixel) => pixel % width)
    // Pixels run row by row, so the first match is the topmost. At a width of 640, pixel 128100
    // lies in row 200, column 100. Without a match the shares become Infinity and NaN, and the
    // expectations fail.
    highlights.push([Math.min(...lefts) / width, Math.floor(yellow[0]! / width) / height])
  }
  renderer.dispose()
  return highlights
}

it('shows captions in the same place at every size of the picture, word by word', async () => {
  const [whole, half] = [await highlightsAt(1), await highlightsAt(0.5)]
  // The highlight must have moved right by over 2% of the width, which shows that it went on to
  // the second word.
  expect(whole[1]![0]).toBeGreaterThan(whole[0]![0]! + 0.02)
  for (const [at, place] of whole.entries()) {
    expect(Math.abs(half[at]![0]! - place[0]!)).toBeLessThan(0.01)
    expect(Math.abs(half[at]![1]! - place[1]!)).toBeLessThan(0.02)
  }
})
