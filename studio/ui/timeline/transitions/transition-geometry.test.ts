/*
 * Checks where a transition's box is drawn for clips given in frames. All cases share an alignment
 * of 0.5 and 30 fps, and vary the clips, the length and the zoom.
 */
import { expect, it } from 'vitest'
import { transitionBoxGeometry } from './transition-geometry'

const clip = (from: number, durationInFrames: number) => ({ from, durationInFrames })
const box = (
  left: ReturnType<typeof clip>,
  right: ReturnType<typeof clip>,
  previewDuration: number,
  pixelsPerSecond: number,
) =>
  transitionBoxGeometry(
    { leftClip: left, rightClip: right, previewDuration, alignment: 0.5, fps: 30 },
    pixelsPerSecond,
  )

// In the first case a frame is 2 pixels wide: the cut at frame 300 lies at 600, and 30 frames make
// 60 pixels, half of them before it, hence 570. In the third, 10 pixels about a cut at 3 would
// start at -2, so the box moves to 0.
it.each([
  ['as wide as it lasts', box(clip(0, 300), clip(300, 300), 30, 60), { left: 570, width: 60, cutOffset: 30 }],
  [
    'widened about its middle',
    box(clip(0, 300), clip(300, 300), 2, 30),
    { left: 295, width: 10, cutOffset: 5 },
  ],
  ['kept inside short clips', box(clip(0, 3), clip(3, 300), 2, 30), { left: 0, width: 10, cutOffset: 3 }],
  ['no wider than both clips', box(clip(0, 3), clip(3, 3), 2, 30), { left: 0, width: 6, cutOffset: 3 }],
  ['cut at the right clip over a gap of a frame', box(clip(0, 299), clip(300, 300), 30, 60).cutOffset, 30],
])('a transition is drawn %s', (_case, drawn, expected) => {
  expect(drawn).toEqual(expected)
})
