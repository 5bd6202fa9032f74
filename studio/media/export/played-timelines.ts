import { compositionsPlayedBy } from '@/document/compositions/composition-rules'
import type { ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import type { ExportComposition } from '../records'

export interface PlayedTimeline {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  transitions: readonly Transition[]
  keyframes: readonly ItemKeyframes[]
}

/** The composition itself and all that it plays, at any depth, each once. */
export function playedTimelines(composition: ExportComposition): PlayedTimeline[] {
  const root = { ...composition, items: composition.tracks.flatMap((track) => track.items) }
  const timelines: PlayedTimeline[] = [root]
  const met = new Set<string>()
  for (const { items, transitions } of timelines) {
    const ids = [...compositionsPlayedBy(items), ...transitions.flatMap((entry) => entry.compositionId ?? [])]
    for (const id of ids) {
      const played = composition.compositionById.get(id)
      if (!played || met.has(id)) continue
      met.add(id)
      const { transitions = [], keyframes = [] } = played
      timelines.push({ ...played, transitions, keyframes })
    }
  }
  return timelines
}
