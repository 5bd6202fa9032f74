/*
 * Runs the caption checks in two ways: the whole sweep over real recipes, which must find nothing,
 * and single made-up pages whose faults are known beforehand.
 */
import { beforeAll, expect, it } from 'vitest'
import { installHarness } from '../page/install'
import { checkCaptionPage } from './caption-checks'
import { registerChecks } from './register'

const canvas = { width: 1000, height: 1000, fps: 30 }

beforeAll(installHarness)

it('finds captions where platforms and content leave room, on canvases of all shapes', async () => {
  const { checkCaptionPlacements } = registerChecks()
  const recipes = ['clean-highlight', 'heritage-punch']
  // The samples have 10, 6 and 4 words.
  const expected = { styles: 2, aspects: 5, pages: 2 * 5 * 20, failures: [] }
  // One page is looked at per word, so 2 recipes × 5 canvases × 20 words give 200; a page without
  // captions would lower the count.
  expect(await checkCaptionPlacements({ recipes })).toEqual(expected)
})

// The middle is at 500 with 1 px of tolerance, so a top of 499 passes and 498 fails. The third box
// ends at 960 and starts at 40, 10 px beyond the limits of 950 and 50.
it.each([
  { box: [100, 499, 800, 100], found: [] },
  { box: [100, 498, 800, 100], found: ["lower_band: the lines start 49.8 % down, above the frame's middle"] },
  {
    box: [40, 800, 905, 160],
    found: ['bottom', 'left'].map(
      (edge) => `safe_area: the lines run 10.0 px past the safe area's ${edge} edge`,
    ),
  },
  { box: [100, 600, 800, 100], broken: true, found: ['broken_word: "harbour" breaks over 2 lines'] },
])('tells what is wrong with captions at $box', ({ box, broken, found }) => {
  const [left, top, width, height] = box as [number, number, number, number]
  const bounds = { left, top, width, height }
  const caption = { itemId: 'captions', cueId: 'cue', bounds, boxCentreY: top + height / 2 }
  // Just the number of rectangles decides whether a word is broken, so the same one twice will do.
  const words = [{ text: 'harbour', rects: broken ? [bounds, bounds] : [bounds] }]
  const failures = checkCaptionPage({ canvas, caption, words, layers: [] })
  expect(failures.map(({ rule, message }) => `${rule}: ${message}`)).toEqual(found)
})
