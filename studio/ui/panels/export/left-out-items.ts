import { playedTimelines } from '@/media/export/played-timelines'
import type { RenderQueueJob } from '@/media/records'

/** What the film lacks and why, each by the name of its layer in whichever timeline holds it. */
export function leftOutItems({ snapshot, output }: RenderQueueJob) {
  if (!output || output.leftOut.length === 0) return []
  const layers = playedTimelines(snapshot).flatMap(({ items }) => items)
  const labelById = new Map(layers.map(({ id, label }) => [id, label]))
  return output.leftOut.map((left) => ({ ...left, label: labelById.get(left.itemId) ?? left.itemId }))
}
