/*
 * Checks the sums that place captions on a frame of 1920 by 1080: percent to pixels and back, the
 * free heights, and the advice given when captions cover other content. The caption fixture is 100
 * px high and has its box centre in the middle of its lines.
 */
import { describe, expect, it } from 'vitest'
import { captionSafeBand, defaultCaptionBox } from '@/document/values/caption-box'
import type { CaptionPlacement } from '../records'
import {
  captionOffset,
  captionsOverContent,
  centerToStoredY,
  findCaptionBandPosition,
  freeCaptionBands,
} from './placement'

const canvas = { width: 1920, height: 1080 }
const band = captionSafeBand(canvas.width, canvas.height)
const at = (top: number, height: number) => ({ left: 400, top, width: 1000, height })
const caption = (centre: number): CaptionPlacement => ({
  itemId: 'captions',
  cueId: 'cue',
  bounds: at(centre - 50, 100),
  boxCentreY: centre,
})

it('stores the percent that brings the lines to a height of the frame', () => {
  const box = defaultCaptionBox(canvas.width, canvas.height)
  for (const wanted of [20, 50, 85]) {
    const yPercent = centerToStoredY(wanted, box, canvas)
    const presentation = { recipeId: 'noir', recipeVersion: 1 as const, position: { xPercent: 50, yPercent } }
    const { y } = captionOffset(presentation, undefined, canvas.width, canvas.height)
    // Goes full circle: the stored percent becomes an offset, which is added to the box's own
    // place and must land on the wanted height.
    expect(canvas.height / 2 + box.y + y).toBeCloseTo((wanted / 100) * canvas.height)
  }
})

describe('a free place', () => {
  it('is their own where nothing is in the way, and the higher of two that are equally near', () => {
    // 810 of 1080 px is 75 %, where the captions already are.
    expect(findCaptionBandPosition(caption(810), [], { canvas })).toBe(75)
    const inTheWay = { bounds: at(490, 100) }
    // The block takes 490 to 590, so the centre must be at most 440 or at least 640. That allows
    // 40 % (432 px) and 60 % (648 px), both 10 points from 50.
    expect(findCaptionBandPosition(caption(540), [inTheWay], { canvas })).toBe(40)
  })

  it('lies in the bands that other content leaves across their width', () => {
    const beside = { bounds: { left: 0, top: 0, width: 400, height: 1080 } }
    // The block ends at x 400, just where the captions begin; a shared edge takes no room.
    expect(freeCaptionBands(caption(810), [beside], { canvas })).toEqual([band])
    const whole = { bounds: at(0, 1080) }
    expect(freeCaptionBands(caption(810), [whole], { canvas })).toEqual([])
    expect(
      freeCaptionBands(caption(810), [{ bounds: at(500, 100) }, { bounds: at(0, 100) }], { canvas }),
    ).toEqual([
      { top: 100, bottom: 500 },
      { top: 600, bottom: band.bottom },
    ])
  })
})

it('names the layer that captions cover most, and where they would be free', () => {
  const layers = [
    { itemId: 'logo', name: 'Logo', bounds: at(850, 200) },
    { itemId: 'title', name: 'Title', bounds: at(780, 80), text: {} },
  ]
  // The captions span 760 to 860. The title shares 80 px of that height and the logo 10, so the
  // title is named and the logo is counted.
  const [finding, ...others] = captionsOverContent([caption(810)], layers, canvas)
  expect(others).toEqual([])
  expect(finding).toMatchObject({ itemId: 'captions', otherItemId: 'title' })
  // At 67 % the lines end at 773.6 px, above the title's top at 780; at 68 % they would end at
  // 784.4.
  expect(finding!.message).toBe(
    "the captions sit on the video's own text Title and 1 more of its words and graphics, so neither reads; " +
      'move them clear with set_caption_style centerYPercent 67 (the middle of the lines, in % of the frame height; ' +
      'the free band there runs 5–72 % of the height), or move that content',
  )
  expect(captionsOverContent([caption(300)], layers, canvas)).toEqual([])
})
