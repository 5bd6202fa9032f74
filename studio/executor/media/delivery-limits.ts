/*
 * Refuses projects that are too large or incomplete for the assistant to package or export. A
 * bundle is checked in two parts, its timelines and its source sizes, while an export has one
 * check over its items. Each check stops at the first broken rule. The messages spell the bundle
 * limits out as text, so they have to change together with the constants.
 */
import type { ProjectDocument, TimelineItem } from '@/document/records'
import { refuseInvalid } from '../core/errors'

const MIB = 1024 ** 2
const MAX_ITEMS = 2000
const MAX_SOURCES = 100
const MAX_SOURCE_BYTES = 128 * MIB
const MAX_TOTAL_BYTES = 256 * MIB
/**
 * Items of these types need media or a composition to show; other types pass without either.
 */
const MEDIA_TYPES = new Set(['video', 'audio', 'image', 'lottie'])

export function checkBundleTimeline({ rootTimeline, compositions }: ProjectDocument): void {
  // Compositions count together with the root timeline: 1500 items there and 600 in a composition
  // make 2100, which is refused.
  const timelines = [rootTimeline, ...compositions]
  const items = timelines.flatMap((timeline) => timeline.items)
  // Number.isFinite turns down NaN, the infinities and values that are not numbers, none of which
  // give a track a usable place.
  if (timelines.some(({ tracks }) => tracks.some(({ order }) => !Number.isFinite(order)))) {
    refuseInvalid(
      'The timeline contains an invalid track order. Reopen or repair its track layout before packaging.',
    )
  }
  if (items.length > MAX_ITEMS) {
    refuseInvalid(
      'Package at most 2000 items with the assistant; use the manual exporter for larger projects.',
    )
  }
  if (items.some(({ type, mediaId, compositionId }) => MEDIA_TYPES.has(type) && !mediaId && !compositionId)) {
    refuseInvalid('Import or relink every media source before packaging this project.')
  }
  const known = new Set(compositions.map(({ id }) => id))
  if (items.some(({ compositionId }) => compositionId && !known.has(compositionId))) {
    refuseInvalid('A referenced composition is missing; no incomplete bundle was written.')
  }
}

/** Answers how many bytes they are together. */
export function checkBundleSources(sources: readonly { fileSize: number }[]): number {
  if (sources.length > MAX_SOURCES) refuseInvalid('Package at most 100 source assets with the assistant.')
  // A size of 0, a fraction or NaN fails as well as one above the limit, so the sum below adds
  // whole byte counts only.
  const isUsable = ({ fileSize }: { fileSize: number }) =>
    Number.isInteger(fileSize) && fileSize >= 1 && fileSize <= MAX_SOURCE_BYTES
  if (!sources.every(isUsable)) {
    refuseInvalid(
      'Every bundle source must have a known size from 1 byte to 128 MiB. Use the manual exporter for larger files.',
    )
  }
  const total = sources.reduce((sum, { fileSize }) => sum + fileSize, 0)
  // Exactly 256 MiB still passes.
  if (total > MAX_TOTAL_BYTES) {
    refuseInvalid('Use the manual exporter for bundles exceeding 256 MiB of source media.')
  }
  return total
}

/** Takes the items of the compositions that the film plays, too. */
export function checkExportItems(items: readonly TimelineItem[]): void {
  if (items.length > MAX_ITEMS) {
    refuseInvalid('This export has too many items. Use the manual exporter or a smaller sequence.')
  }
  if (items.some(({ type, mediaId, compositionId }) => MEDIA_TYPES.has(type) && !mediaId && !compositionId)) {
    refuseInvalid('Every exported media source must be in this project library. Import or relink it first.')
  }
  // Media used by several clips count once, so 300 clips cut from 40 files make 40 sources. Items
  // without media add nothing.
  const mediaIds = new Set(items.flatMap(({ mediaId }) => mediaId ?? []))
  if (mediaIds.size > MAX_SOURCES) refuseInvalid('Too many source assets for one assistant export.')
}
