/*
 * Pins which frames get sampled from a timeline, which are dropped at the limit, and which frame
 * is added for texts that no resting sample shows.
 */
import { expect, it } from 'vitest'
import type { ItemKeyframes } from '@/document/records'
import { makeLayer, makeView } from '../review-fixture'
import { missedTextFrames, sampleReviewFrames } from './frame-sampling'

const SPAN = { durationInFrames: 300 }

function moving(...frames: number[]): ItemKeyframes {
  // The values count up from 0, so neighbouring keys always differ and each pair is a real change.
  const keyframes = frames.map((frame, value) => ({
    id: `${frame}`,
    frame,
    value,
    easing: 'linear' as const,
  }))
  return { itemId: 'title', properties: [{ property: 'x', keyframes }] }
}

it('looks at a still video every two seconds, and at its end', () => {
  const frames = sampleReviewFrames(makeView([makeLayer('title', 'text', { ...SPAN, text: 'Hi' })]))
  expect(frames.map(({ frame }) => frame)).toEqual([30, 90, 150, 210, 270, 299])
  expect(sampleReviewFrames(makeView([]))).toEqual([])
})

it('looks at each rest and into the middle of each move', () => {
  const view = makeView([makeLayer('title', 'shape', SPAN)], { keyframes: [moving(40, 60)] })
  // The keys span 40 to 60. The rest before gives its middle, 20, and 37, three frames before the
  // move; the rest up to 299 gives 179 and 296.
  expect(sampleReviewFrames(view)).toEqual([
    { frame: 20, why: 'rest' },
    { frame: 37, why: 'rest' },
    { frame: 50, why: 'move' },
    { frame: 179, why: 'rest' },
    { frame: 296, why: 'rest' },
    { frame: 299, why: 'end' },
  ])
})

it('drops moves before it drops rests', () => {
  const layers = Array.from({ length: 15 }, (_, index) =>
    makeLayer(`layer-${index}`, 'shape', { from: index * 20, durationInFrames: 20, fadeIn: 0.2 }),
  )
  const sampled = sampleReviewFrames(makeView(layers), 20)
  expect(sampled).toHaveLength(20)
  // Fifteen fades make 15 moves and 15 rests; with start and end, 17 frames aren't moves, which
  // leaves room for three moves.
  expect(sampled.filter(({ why }) => why !== 'move')).toHaveLength(17)
})

it('finds the texts that come and go between the frames of a video', () => {
  const view = makeView([
    makeLayer('film', 'video', { durationInFrames: 900 }),
    makeLayer('name', 'text', { from: 100, durationInFrames: 40, text: 'Ann' }),
    makeLayer('job', 'text', { from: 110, durationInFrames: 40, text: 'Pilot' }),
    makeLayer('seen', 'text', { from: 400, durationInFrames: 100, text: 'Hi' }),
  ])
  const sampled = [
    { frame: 105, why: 'move' as const },
    { frame: 450, why: 'rest' as const },
  ]
  // Frame 105 is a move and doesn't count, while 450 covers the last text. The middle of the
  // first, 120, also lies within the second.
  expect(missedTextFrames(view, sampled)).toEqual([120])
})
