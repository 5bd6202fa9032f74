import type { Rect } from '@/base/geometry'
import type { LeftOutNotes } from './left-out'
import { isPictureLayer, type PsdLayerRecord, SECTION } from './psd-layers'

interface Group {
  record: PsdLayerRecord
  opacity: number
  visible: boolean
  /** Those that show, of groups inside too. */
  layers: Rect[]
  /** Whether a layer inside blends with what lies below it. */
  holdsBlending: boolean
}

/** Lets its layers blend with what lies below the group. */
const OPEN_GROUP_KEY = 'pass'
const PLAIN_KEY = 'norm'

/** How each record shows inside its groups, in the same order. Groups become no layers, so their own looks are noted. */
export function resolveGroups(
  records: readonly PsdLayerRecord[],
  notes: LeftOutNotes,
): { opacity: number; visible: boolean }[] {
  const groups: Group[] = []
  const shown = records.toReversed().map((record) => {
    const { opacity, visible } = groups.at(-1) ?? { opacity: 1, visible: true }
    const own = { opacity: opacity * record.opacity, visible: visible && !record.isHidden }
    if (isPictureLayer(record)) {
      if (own.visible && record.width * record.height > 0) addLayer(groups, record)
    } else if (record.section === SECTION.groupBottom) {
      const group = groups.pop()
      if (group) noteGroup(group, notes)
    } else groups.push({ ...own, record, layers: [], holdsBlending: false })
    return own
  })
  return shown.reverse()
}

function addLayer(groups: readonly Group[], { left, top, width, height, blendKey }: PsdLayerRecord): void {
  for (const { layers } of groups) layers.push({ x: left, y: top, width, height })
  if (blendKey === PLAIN_KEY) return
  const edge = groups.findLast(({ record }) => record.blendKey !== OPEN_GROUP_KEY)
  if (edge) edge.holdsBlending = true
}

function noteGroup({ record, layers, holdsBlending }: Group, notes: LeftOutNotes): void {
  const { name, blendKey, opacity } = record
  if (blendKey !== OPEN_GROUP_KEY && blendKey !== PLAIN_KEY) notes.add('groupBlendMode', name)
  else if (holdsBlending || (opacity < 1 && anyOverlap(layers))) notes.add('groupAsOne', name)
}

function anyOverlap(layers: readonly Rect[]): boolean {
  return layers.some((a, index) =>
    layers.some((b, other) => {
      const isBeside = a.x >= b.x + b.width || b.x >= a.x + a.width
      return other > index && !isBeside && a.y < b.y + b.height && b.y < a.y + a.height
    }),
  )
}
