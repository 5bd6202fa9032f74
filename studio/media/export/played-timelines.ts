import { compositionsShownBy } from '@/document/compositions/composition-rules'
import type { Composition, ItemKeyframes, TimelineItem, Track } from '@/document/records'
import type { ExportComposition, LeftOutItem } from '../records'

interface PlayedTimeline {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  keyframes: readonly ItemKeyframes[]
}

/** The timeline itself and all that it plays. */
export function playedTimelines(composition: ExportComposition): PlayedTimeline[] {
  const { tracks, keyframes } = composition
  const root = { tracks, keyframes, items: tracks.flatMap((track) => track.items) }
  const played = playedCompositions(composition)
  return [root, ...played.map(({ keyframes = [], ...timeline }) => ({ ...timeline, keyframes }))]
}

/** Those of all files that it reads. */
export function playedAddresses(composition: ExportComposition): (string | undefined)[] {
  const items = playedTimelines(composition).flatMap((timeline) => timeline.items)
  return items.flatMap((item) => [
    item.src,
    item.audioSrc,
    item.reverseConformSrc,
    item.reverseConformPreviewSrc,
  ])
}

/** At any depth, each once. */
export function playedCompositions({
  tracks,
  transitions,
  compositionById,
}: ExportComposition): Composition[] {
  const items = tracks.flatMap((track) => track.items)
  const ids = new Set(compositionsShownBy(items, transitions))
  // Names that are added on the way are visited too.
  for (const id of ids) {
    const played = compositionById.get(id)
    for (const inner of played ? compositionsShownBy(played.items, played.transitions) : []) ids.add(inner)
  }
  return [...ids].flatMap((id) => compositionById.get(id) ?? [])
}

/** As commands answer it. */
export function toldLeftOut<Left extends LeftOutItem>(leftOut: readonly Left[]) {
  return leftOut.map((left) => ({ ...left, reason: left.reason.message }))
}

/** With the names of the layers, which can lie in any of the timelines. */
export function withLabels(
  leftOut: readonly LeftOutItem[],
  film: ExportComposition,
): (LeftOutItem & { label: string })[] {
  if (leftOut.length === 0) return []
  const layers = playedTimelines(film).flatMap(({ items }) => items)
  const labelById = new Map(layers.map(({ id, label }) => [id, label]))
  return leftOut.map((left) => ({ ...left, label: labelById.get(left.itemId) ?? left.itemId }))
}
