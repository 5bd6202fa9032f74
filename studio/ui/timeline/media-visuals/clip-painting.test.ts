/*
 * Checks paintWaveform with a fake context that notes each bar's height under its x.
 */
import { expect, it } from 'vitest'
import { paintWaveform } from './clip-painting'

it('draws hours of sound in a narrow clip, and nothing where none has been read yet', () => {
  const bars: number[] = []
  const context = {
    beginPath() {},
    fill() {},
    rect: (x: number, _y: number, _width: number, bar: number) => (bars[x] = bar),
  }
  const peaks = new Float32Array(80).fill(0.5, 60, 61)
  const waveform = {
    peaks,
    sampleRate: 1,
    duration: 100,
    channels: 1,
    stereo: false,
    maxPeak: 0.5,
    isComplete: false,
  }
  const played = { effectiveStart: 0, effectiveEnd: 100, speed: 1, isReversed: false }
  // At 0.1 px a second each pixel stands for 10 samples.
  const window = { renderWidth: 10, visibleStartPx: 0, visibleEndPx: 10, height: 20, pixelsPerSecond: 0.1 }
  paintWaveform(context as object as CanvasRenderingContext2D, waveform, played, window)
  // Pixel 6 covers samples 60 to 69 and so the loud one; pixels 8 and 9 start at 80, past the
  // peaks.
  expect(bars).toEqual([1, 1, 1, 1, 1, 1, 20, 1])
})
