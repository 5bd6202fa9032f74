/*
 * Checks the way from face outlines to eyes at a moment: finding and mixing samples, measuring one
 * eye, then choosing a face and smoothing its eyes. Apart from one 10 px case the frames are 100
 * px on a side, so a share of 0.5 reads as 50 px.
 */
import { expect, it } from 'vitest'
import type { EyeShape } from '@/document/records'
import { eyeFromLandmarks, eyeSamplesFromFaces, eyesAt } from './eye-samples'

const eye = (px: number): EyeShape => ({ cx: 50, cy: 50, rx: 20, ry: 8, angle: 0, px, py: 50 })
const record = (times: readonly number[]) => ({
  sourceWidth: 100,
  sourceHeight: 100,
  samples: times.map((t, at) => ({ t, eyes: [eye(40 + at * 10), eye(40)] as [EyeShape, EyeShape] })),
})

// Pupils at 40 and 50 that lie 0.2 s apart mix to 45 halfway; at 0.3 s apart they don't mix, and
// the nearer sample is taken whole.
it.each([
  ['between two near samples', [0, 0.2], 0.1, 45],
  ['at the nearer of two that lie apart', [0, 0.3], 0.08, 40],
  ['nowhere near enough', [0, 0.4], 0.2, undefined],
  ['just past the last one', [0, 0.2], 0.28, 50],
])('finds the eyes %s', (_, times, seconds, pupil) => {
  expect(eyesAt(record(times), seconds)?.[0].px).toEqual(pupil && expect.closeTo(pupil))
})

const contour: [number, number][] = [
  [0.4, 0.5],
  [0.5, 0.45],
  [0.6, 0.5],
  [0.5, 0.55],
]

it('measures the opening of an eye, whose pupil rests in the middle unless it is known', () => {
  const opening = { cx: 50, cy: 50, rx: 10, ry: 5, angle: 0, px: 50, py: 50 }
  const shape = Object.fromEntries(
    Object.entries(opening).map(([key, value]) => [key, expect.closeTo(value)]),
  )
  expect(eyeFromLandmarks(contour, undefined, 100, 100)).toEqual(shape)
  expect(eyeFromLandmarks(contour.slice(1), undefined, 100, 100)).toBeNull()
  // At 10 px the half width comes to 1, below the least of 2.
  expect(eyeFromLandmarks(contour, undefined, 10, 10)).toBeNull()
})

it('follows the largest face, and smooths it over its neighbours', () => {
  const face = (size: number, pupil: number) => ({
    box: [0, 0, size, size] as [number, number, number, number],
    leftEye: contour,
    rightEye: contour,
    leftPupil: [pupil, 0.5] as [number, number],
    rightPupil: [0.5, 0.5] as [number, number],
  })
  // The small face comes first and its left pupil would give 10, so taking faces by their order
  // would fail here.
  const frames = [0.5, 0.52, 0.56].map((pupil, at) => ({
    t: at / 10,
    faces: [face(0.1, 0.1), face(0.3, pupil)],
  }))
  const samples = eyeSamplesFromFaces(frames, 100, 100)
  // (50 + 52) / 2, (50 + 52 + 56) / 3 and (52 + 56) / 2: the ends have one neighbour.
  expect(samples.map(({ eyes }) => eyes?.[0].px)).toEqual([51, 52.67, 54])
})
