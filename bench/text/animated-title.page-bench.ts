/*
 * Times how the letters of an animated title are placed, without drawing them, once at a fixed
 * font size and once with the size keyframed. placeLetters works out the style at a frame and
 * hands the result to the measuring, which gets the same cache in both benches. They share the
 * frame counter too, so one goes on where the other stopped.
 */
import { bench } from 'vitest'
import type { ItemKeyframes, TextItem } from '@/document/records'
import { measureTextOverflow } from '@/text/drawing/draw-text'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import { loadFonts } from '@/text/fonts/loading'
import { evaluateTextStyleAtFrame } from '@/text/layout/item-text'

const LENGTH = 200
/**
 * The sentence has 51 characters with its last space, so four make 204, enough to cut 200 from; a
 * LENGTH above 204 needs more repeats.
 */
const text = 'A title in which every letter comes in on its own. '.repeat(4).slice(0, LENGTH)

const title: TextItem = {
  id: 'title',
  type: 'text',
  trackId: 'track',
  from: 0,
  durationInFrames: 300,
  label: 'Title',
  text,
  fontSize: 60,
  textMotion: {
    in: {
      presetId: 'rise',
      durationFrames: 12,
      staggerFrames: 1,
      intensity: 1,
      order: 'forward',
      easing: 'ease-out',
      seed: 0,
    },
  },
  textAnimators: [
    {
      id: 'wave',
      name: 'Wave',
      enabled: true,
      properties: { position: [0, -30], rotation: 20, tracking: 2, fillColor: '#ffcc00' },
      selectors: [
        {
          id: 'sweep',
          type: 'range',
          mode: 'add',
          basedOn: 'characters',
          units: 'percentage',
          start: 0,
          end: 20,
          offset: 0,
          amount: 100,
          shape: 'smooth',
          smoothness: 100,
          easeHigh: 0,
          easeLow: 0,
        },
      ],
    },
  ],
}

const key = (id: string, frame: number, value: number) => ({ id, frame, value, easing: 'linear' as const })
/**
 * The property's path is put together from the ids of the animator and its selector in the title,
 * so they must be renamed together. The offset rises evenly and stands at about 33 at frame 100.
 */
const sweep: ItemKeyframes = {
  itemId: title.id,
  properties: [
    { property: 'textAnimator:wave:selector:sweep:offset', keyframes: [key('a', 0, 0), key('b', 299, 100)] },
  ],
}
/**
 * The size grows by about 0.13 a frame, so no two frames of a pass share one.
 */
const growth = { property: 'fontSize', keyframes: [key('c', 0, 40), key('d', 299, 80)] }

// Text measured before its font is there gets the widths of another font, so the benches wait for
// it.
await loadFonts(['Inter'])

const render = {
  canvasSettings: { width: 1920, height: 1080, fps: 30 },
  textMeasureCache: new TextMeasureCache(),
}
const box = { x: 0, y: 0, width: 1600, height: 800 }

/** All but the drawing itself: the style, the layout and where every letter stands. */
function placeLetters(keyframes: ItemKeyframes, frame: number): void {
  const item = evaluateTextStyleAtFrame(title, keyframes, frame, { fps: 30 })
  measureTextOverflow(item, box, render, { relativeFrame: frame, fps: 30, durationInFrames: 300 })
}

let frame = 0
const nextFrame = () => {
  // Counts up before it answers: the first call gives 1, and after 299 comes 0.
  frame = (frame + 1) % 300
  return frame
}

/** Aim: under 3 ms. */
bench(`a frame of a title of ${LENGTH} moving letters`, () => placeLetters(sweep, nextFrame()))

/**
 * A new object, so that sweep keeps its fixed size for the other bench.
 */
const growing = { ...sweep, properties: [...sweep.properties, growth] }
bench('the same while its size changes, so that it is laid out anew', () =>
  placeLetters(growing, nextFrame()),
)
