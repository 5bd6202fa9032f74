/*
 * Sorts key rows into property groups and gathers the keys of a group into the clusters its
 * heading row shows.
 */
import { groupBy } from '@/base/group-by'
import { firstOf, lookUp } from '@/base/known-entries'
import { clusterByFrames, type ShownFrames } from './key-clusters'
import type { KeyRow, RowKey } from './key-rows'
import { groupKeyframeProperties } from './property-groups'

export interface DopesheetGroup {
  id: string
  label: string
  rows: KeyRow[]
}

export function buildDopesheetGroups(rows: readonly KeyRow[]): DopesheetGroup[] {
  const rowOf = new Map(rows.map((row) => [row.property, row]))
  return groupKeyframeProperties([...rowOf.keys()]).map(({ id, label, properties }) => ({
    id,
    label,
    rows: properties.map((property) => lookUp(rowOf, property)),
  }))
}

/** The keys of all rows that stand on one frame, or too close to be told apart. */
export function clustersOfGroup({ rows }: DopesheetGroup, shown: ShownFrames | null): RowKey[][] {
  // Each row is clustered first, then clusters are joined by the slot of their first key: at step
  // 5, frames 11 and 14 both fall into slot 2. At step 1 the frame itself counts, so 10.2 and 10.7
  // stay apart.
  const step = shown?.step ?? 1
  const clusters = groupBy(
    rows.flatMap(({ keys }) => clusterByFrames(keys, shown)),
    (cluster) => (step === 1 ? firstOf(cluster).frame : Math.floor(firstOf(cluster).frame / step)),
  )
  return Array.from(clusters.values(), (parts) => parts.flat())
}
