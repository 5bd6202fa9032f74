import type { EditorSnapshot, HistoryEntry, ItemChanges, TimelineItem } from '../records'
import { itemChanges } from './item-rules'
import { ItemsStore } from './items-store'
import { videosLeftWithoutSound } from './linked-clips'
import { refreshAgentOwnership } from './ownership-marks'
import { repairTransitionsAfterEdit } from './transition-repair'

const FOLLOW_UP_ORDER = [
  'transitions',
  'removed-sound',
  'caption-clips',
  'preset-exits',
  'group-states',
  'track-followers',
  'clip-markers',
  'text-animations',
  'ownership',
] as const

export type FollowUpOrder = (typeof FOLLOW_UP_ORDER)[number]
export type EditFollowUp = (before: EditorSnapshot, changes: ItemChanges) => void

export const editFollowUps = new Map<FollowUpOrder, EditFollowUp>([
  [
    'transitions',
    (_before, { changed, added, removed }) => repairTransitionsAfterEdit([...changed, ...added], removed),
  ],
  ['removed-sound', keepSilent],
  ['ownership', refreshAgentOwnership],
])

let origin: HistoryEntry['origin'] = 'editor'

/** Who makes the step that runs now. */
export function setEditOrigin(next: HistoryEntry['origin']): void {
  origin = next
}

export function runEditFollowUps(before: EditorSnapshot): void {
  run(before, origin === 'agent' ? FOLLOW_UP_ORDER.filter((order) => order !== 'ownership') : FOLLOW_UP_ORDER)
}

/** The rest is restored with the snapshot. */
export function runUndoFollowUps(before: EditorSnapshot): void {
  run(before, ['group-states', 'ownership'])
}

/** Sound that was taken away must not come back out of the video file. */
function keepSilent(before: EditorSnapshot, { removed }: ItemChanges): void {
  if (removed.length === 0) return
  const gone = new Set(removed)
  const sounds = before.items.filter((item) => item.type === 'audio' && gone.has(item.id))
  const { items, _updateItems } = ItemsStore.getState()
  _updateItems(videosLeftWithoutSound(items, sounds).map(({ id }) => [id, { embeddedAudioMuted: true }]))
}

/** Each sees what the earlier ones did to the open timeline. */
function run(before: EditorSnapshot, orders: readonly FollowUpOrder[]): void {
  let compared = before.items
  let changes: ItemChanges = { changed: [], added: [], removed: [] }
  for (const order of orders) {
    const followUp = editFollowUps.get(order)
    if (!followUp) continue
    const { items } = ItemsStore.getState()
    if (items !== compared) changes = changesBetween(before.items, items)
    compared = items
    followUp(before, changes)
  }
}

/** Most edits leave the head and the tail of a long list: only what lies between is compared by id. */
function changesBetween(before: readonly TimelineItem[], after: readonly TimelineItem[]): ItemChanges {
  const shorter = Math.min(before.length, after.length)
  let head = 0
  while (head < shorter && before[head] === after[head]) head++
  let tail = 0
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  return itemChanges(before.slice(head, before.length - tail), after.slice(head, after.length - tail))
}
