import { afterEach, expect, it } from 'vitest'
import { segmentationJobFor } from '@/document/core/matte-sources'
import type { TimelineItem } from '@/document/records'
import { registerExportMattes } from '@/media/export/mattes'
import type { ExportComposition } from '@/media/records'
import { encodeMatteChunk } from '@/storage/workspace/vision-format'
import { makeComposition, makeSolid, makeTransition } from './frame-fixture'
import { openTestRenderer, type TestRenderer } from './renderer-fixture'

const open: TestRenderer[] = []

afterEach(() => {
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

/** A row of the frame: `R` where the red layer shows, `.` where the blue one below it does. */
async function rowOf(
  items: readonly TimelineItem[],
  { frame = 0, y = 90, ...fields }: Partial<ExportComposition> & { frame?: number; y?: number } = {},
): Promise<string> {
  const renderer = await openTestRenderer(makeComposition(items, fields))
  open.push(renderer)
  const places = [40, 120, 200, 280].map((x): [number, number] => [x, y])
  return (await renderer.pixelsAt(frame, ...places)).map(([red]) => (red > 128 ? 'R' : '.')).join('')
}

const below = makeSolid('below', '#0000ff')
const red = (mode: string, fields = {}) =>
  makeSolid('red', '#ff0000', { trackId: 'V2', trackMatte: { itemId: 'matte', mode }, ...fields })
/** Over the left half: white on its left quarter and black beside it. */
const matteLayers = (fields = {}) => [
  makeSolid('matte', '#ffffff', {
    trackId: 'V3',
    transform: { width: 160, x: -80 },
    fillType: 'linear',
    gradientStops: [
      { position: 49, color: '#ffffff' },
      { position: 51, color: '#000000' },
    ],
    ...fields,
  }),
]

it.each([
  ['alpha', 'RR..'],
  ['alpha-inverted', '..RR'],
  ['luma', 'R...'],
  ['luma-inverted', '.RRR'],
])('shows a layer through its %s matte, which itself stays hidden', async (mode, expected) => {
  const layers = [below, red(mode), ...matteLayers()]
  expect(await rowOf(layers)).toBe(expected)
  expect(await rowOf(layers, { colorBlending: 'srgb' })).toBe(expected)
})
