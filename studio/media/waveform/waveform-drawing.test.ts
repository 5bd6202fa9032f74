/*
 * Checks the drawing and pointer arithmetic with numbers small enough to work out by hand, using
 * plain objects and a proxy in place of a canvas and a video.
 */
import { expect, it } from 'vitest'
import {
  computeWaveformColumns,
  drawWaveformBars,
  shouldReseekVideo,
  sourceMonitorTimeAt,
} from './waveform-drawing'

it('gives each column its loudest moment', () => {
  const peaks = new Float32Array(20)
  // The right side of frame 3. At one frame a second it falls into the second of five columns,
  // which covers 2 to 4 s.
  peaks[2 * 3 + 1] = 0.5
  const sound = { peaks, sampleRate: 1, stereo: true, durationSeconds: 10, maxPeak: 0.5 }
  expect([...computeWaveformColumns({ ...sound, width: 5 })]).toEqual([0, 1, 0, 0, 0])
  const detail = { ...sound, startTimeSeconds: 3, endTimeSeconds: 5 }
  // Columns of half a second are narrower than a frame, so the first two both read frame 3.
  expect([...computeWaveformColumns({ ...detail, width: 4 })]).toEqual([1, 1, 0, 0])
  expect([...computeWaveformColumns({ ...sound, maxPeak: 0, width: 1 })]).toEqual([0.5])
  expect([...computeWaveformColumns({ ...sound, durationSeconds: 0, width: 2 })]).toEqual([0, 0])
})

it('draws silence as a thin line', () => {
  const bars: number[][] = []
  const context = new Proxy({} as CanvasRenderingContext2D, {
    get:
      (_, name) =>
      (...numbers: number[]) =>
        name === 'fillRect' && bars.push(numbers),
    set: () => true,
  })
  drawWaveformBars(context, new Float32Array([0, 1]), { x: 10, y: 0, width: 2, height: 30 }, 'white')
  // The centre is 15 and the room 15 - 5 = 10, so silence reaches 1 pixel each way and a full
  // level 10.
  expect(bars).toEqual([
    [10, 14, 1, 2],
    [11, 5, 1, 20],
  ])
})

it.each([
  ['in the overview', 50, 10, 50],
  ['on its lower edge', 50, 20, 50],
  ['in the detail', 50, 21, 15],
  ['left of the panel', -10, 30, 10],
])('finds the time under a pointer %s', (_place, clientX, clientY, seconds) => {
  const rect = { left: 0, top: 0, width: 100 }
  const detail = { detailStartTimeSeconds: 10, detailEndTimeSeconds: 20 }
  const panel = { rect, durationSeconds: 100, ...detail, overviewHeight: 20 }
  expect(sourceMonitorTimeAt({ clientX, clientY, ...panel })).toBe(seconds)
})

it('seeks a video again only when it is six frames off', () => {
  expect(shouldReseekVideo({ seeking: false, currentTime: 1 }, 1.25, 24)).toBe(true)
  expect(shouldReseekVideo({ seeking: false, currentTime: 1 }, 1.125, 24)).toBe(false)
  expect(shouldReseekVideo({ seeking: true, currentTime: 1 }, 9, 24)).toBe(false)
})
