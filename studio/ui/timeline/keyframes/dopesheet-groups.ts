import { lookUp } from '@/base/known-entries'
import type { KeyRow, RowKey } from './key-rows'
import { groupKeyframeProperties } from './property-groups'

export interface DopesheetGroup {
  id: string
  label: string
  rows: KeyRow[]
  /** All keys of the group by their frames. */
  frameGroups: FrameGroup[]
}

interface FrameGroup {
  frame: number
  keyframes: { property: string; keyframe: RowKey }[]
}

export function buildDopesheetGroups(rows: readonly KeyRow[]): DopesheetGroup[] {
  const rowOf = new Map(rows.map((row) => [row.property, row]))
  return groupKeyframeProperties([...rowOf.keys()]).map(({ id, label, properties }) => {
    const members = properties.map((property) => lookUp(rowOf, property))
    return { id, label, rows: members, frameGroups: groupByFrame(members) }
  })
}

function groupByFrame(rows: readonly KeyRow[]): FrameGroup[] {
  const groups = new Map<number, FrameGroup>()
  for (const { property, keys } of rows) {
    for (const keyframe of keys) {
      const group = groups.get(keyframe.frame) ?? { frame: keyframe.frame, keyframes: [] }
      group.keyframes.push({ property, keyframe })
      groups.set(keyframe.frame, group)
    }
  }
  return [...groups.values()].sort((a, b) => a.frame - b.frame)
}
