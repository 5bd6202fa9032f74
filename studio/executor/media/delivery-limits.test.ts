/*
 * Tries the limits for bundles and exports at their edges: first the largest amounts that pass,
 * then inputs that break one rule, matched by a part of the refusal.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ProjectDocument, TimelineItem } from '@/document/records'
import { checkBundleSources, checkBundleTimeline, checkExportItems } from './delivery-limits'

const MIB = 1024 ** 2

/**
 * Fills in only the fields that checkBundleTimeline reads, hence the cast.
 */
function documentWith(items: TimelineItem[], order = 0): ProjectDocument {
  const tracks = [{ id: 'V1', order }]
  return { rootTimeline: { items, tracks }, compositions: [] } as unknown as ProjectDocument
}

/**
 * Each clip gets media of its own, so 101 clips stay far below the item limit but exceed the
 * source limit of an export.
 */
const clips = (count: number) =>
  Array.from({ length: count }, (_, at) => makeClip(`c${at}`, 'V1', at, at + 1, { mediaId: `m${at}` }))

it('takes projects up to its limits', () => {
  expect(() => checkBundleTimeline(documentWith(clips(2000)))).not.toThrow()
  // Meets the limits on count and total at once: two large files and 98 of one byte make 100
  // sources, and the 98 bytes taken off the second bring the sum to exactly 256 MiB.
  const sources = [{ fileSize: 128 * MIB }, { fileSize: 128 * MIB - 98 }]
  expect(checkBundleSources([...sources, ...Array(98).fill({ fileSize: 1 })])).toBe(256 * MIB)
})

it.each<[string, ProjectDocument]>([
  ['invalid track order', documentWith([], Number.NaN)],
  ['at most 2000 items', documentWith(clips(2001))],
  ['Import or relink', documentWith([makeClip('a', 'V1', 0, 1, { mediaId: undefined })])],
  ['referenced composition is missing', documentWith([makeClip('a', 'V1', 0, 1, { compositionId: 'gone' })])],
])('refuses a timeline with: %s', (message, document) => {
  expect(() => checkBundleTimeline(document)).toThrow(message)
})

// In the last row each file is within its own limit, and only the sum is one byte over.
it.each<[string, number[]]>([
  ['at most 100 source assets', Array(101).fill(1)],
  ['known size', [0]],
  ['known size', [1.5]],
  ['known size', [128 * MIB + 1]],
  ['exceeding 256 MiB', [128 * MIB, 128 * MIB, 1]],
])('refuses sources: %s', (message, sizes) => {
  expect(() => checkBundleSources(sizes.map((fileSize) => ({ fileSize })))).toThrow(message)
})

it.each<[string, TimelineItem[]]>([
  ['too many items', clips(2001)],
  ['Import or relink', [makeClip('a', 'V1', 0, 1, { mediaId: undefined })]],
  ['Too many source assets', clips(101)],
])('refuses an export with: %s', (message, items) => {
  expect(() => checkExportItems(items)).toThrow(message)
})
