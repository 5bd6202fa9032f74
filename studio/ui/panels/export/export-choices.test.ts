/*
 * Pins down how the choices of the export dialog become sizes, settings and formats. The functions
 * under test take plain values and return new ones, so the cases need no setup and no order.
 */
import { expect, test } from 'vitest'
import {
  exportSize,
  FIRST_CHOICES,
  needsMatte,
  sizeChoices,
  toExportSettings,
  withColorSpace,
} from './export-choices'

test('sizes keep the shape of the canvas, with even sides', () => {
  const canvas = { width: 1080, height: 1350 }
  // 1080 is missing because it is the short side of this canvas, which `null` already stands for.
  expect(sizeChoices(canvas)).toEqual([null, 2160, 1440, 720, 480])
  expect(exportSize(canvas, 720)).toEqual({ width: 720, height: 900 })
  // 1921 × 480 / 1080 is about 853.8, and the nearest even number is 854.
  expect(exportSize({ width: 1921, height: 1080 }, 480)).toEqual({ width: 854, height: 480 })
  // Without a chosen size nothing is scaled or rounded, so the odd side stays.
  expect(exportSize({ width: 1921, height: 1080 }, null)).toEqual({ width: 1921, height: 1080 })
})

test('the rate and the loudness of the project hold until another is chosen', () => {
  const canvas = { width: 1920, height: 1080, fps: 23.976 }
  const settings = toExportSettings(FIRST_CHOICES, canvas)
  expect(settings).toMatchObject({ mode: 'video', codec: 'h264', frameRate: 23.976 })
  // The key has to be absent, not null.
  expect(settings).not.toHaveProperty('loudness')
  expect(toExportSettings({ ...FIRST_CHOICES, frameRate: 50, loudness: 'off' }, canvas)).toMatchObject({
    frameRate: 50,
    loudness: 'off',
  })
})

test('ten-bit colours choose the one format that holds them', () => {
  expect(withColorSpace(FIRST_CHOICES, 'hdr-pq').format).toBe('webm')
  expect(withColorSpace(FIRST_CHOICES, 'rec709').format).toBe('mp4')
})

test.each([
  ['mp4', 'srgb', true],
  ['mkv', 'srgb', true],
  ['webm', 'srgb', false],
  ['webm', 'hdr-pq', true],
  ['wav', 'srgb', false],
] as const)(
  'a transparent canvas needs a colour behind it in %s with %s: %s',
  (format, colorSpace, needed) => {
    expect(needsMatte({ ...FIRST_CHOICES, format, colorSpace })).toBe(needed)
  },
)
