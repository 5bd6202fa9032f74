import { runAtOnce } from '@quobrix/agent-core/event-loop'
import type { EditorSnapshot, HistoryEntry, ItemChanges } from '../records'
import { itemChanges } from './item-rules'
import { ItemsStore } from './items-store'
import { videosLeftWithoutSound } from './linked-clips'
import { refreshAgentOwnership } from './ownership-marks'
import { differingRecords } from './record-index'
import { repairTransitionsAfterEdit } from './transition-repair'

const FOLLOW_UP_ORDER = [
  // What follows from an edit is no work of the person's.
  'ownership',
  'marked-edits',
  'transitions',
  'removed-sound',
  'landing-sounds',
  'caption-clips',
  'imported-subtitles',
  'removed-pieces',
  'preset-exits',
  'group-layouts',
  'group-states',
  'clip-markers',
  'track-followers',
  'text-animations',
] as const

export type FollowUpOrder = (typeof FOLLOW_UP_ORDER)[number]
export type EditFollowUp = (before: EditorSnapshot, changes: ItemChanges) => void

export const editFollowUps = new Map<FollowUpOrder, EditFollowUp>([
  [
    'transitions',
    (_before, { changed, added, removed }) => repairTransitionsAfterEdit([...changed, ...added], removed),
  ],
  ['removed-sound', keepSilent],
  ['landing-sounds', keepLandings],
  ['ownership', refreshAgentOwnership],
])

let origin: HistoryEntry['origin'] = 'editor'

/** Who makes the step that runs now. */
export function setEditOrigin(next: HistoryEntry['origin']): void {
  origin = next
}

export function runEditFollowUps(before: EditorSnapshot): void {
  runAtOnce(editFollowUpsInSteps(before))
}

export function editFollowUpsInSteps(before: EditorSnapshot): Generator<void, void> {
  return run(
    before,
    origin === 'agent' ? FOLLOW_UP_ORDER.filter((order) => order !== 'ownership') : FOLLOW_UP_ORDER,
  )
}

/** The rest is restored with the snapshot, whose marks tell what was whose. */
export function runUndoFollowUps(before: EditorSnapshot): void {
  runAtOnce(run(before, ['group-states']))
}

/** Sound that was taken away must not come back out of the video file. */
function keepSilent(before: EditorSnapshot, { removed }: ItemChanges): void {
  if (removed.length === 0) return
  const gone = new Set(removed)
  const sounds = before.items.filter((item) => item.type === 'audio' && gone.has(item.id))
  const { items, _updateItems } = ItemsStore.getState()
  _updateItems(videosLeftWithoutSound(items, sounds).map(({ id }) => [id, { embeddedAudioMuted: true }]))
}

/**
 * A sound that lands with a layer is still where a person moved it when the layer lands again: further from the layer,
 * or with it.
 */
function keepLandings(before: EditorSnapshot, { changed }: ItemChanges): void {
  const { itemById, _updateItems } = ItemsStore.getState()
  const sounds = changed.flatMap((id) => itemById.get(id) ?? []).filter((item) => item.alignedTo)
  if (sounds.length === 0) return
  const earlier = new Map(before.items.map((item) => [item.id, item]))
  const movedBy = (id: string) => {
    const [then, now] = [earlier.get(id), itemById.get(id)]
    return then && now ? now.from - then.from : 0
  }
  _updateItems(
    sounds.flatMap((sound) => {
      const { alignedTo } = sound
      const former = earlier.get(sound.id)
      const frames = movedBy(sound.id)
      const isMoved = frames !== 0 && former?.durationInFrames === sound.durationInFrames
      if (!alignedTo || !isMoved || former.alignedTo !== alignedTo) return []
      const offsetFrames = alignedTo.offsetFrames + frames - movedBy(alignedTo.itemId)
      return [
        [sound.id, { alignedTo: { ...alignedTo, offsetFrames, frame: alignedTo.frame + frames } }] as const,
      ]
    }),
  )
}

/** Each sees what the earlier ones did to the open timeline. */
function* run(before: EditorSnapshot, orders: readonly FollowUpOrder[]): Generator<void, void> {
  let compared = before.items
  let changes: ItemChanges = { changed: [], added: [], removed: [] }
  for (const order of orders) {
    const followUp = editFollowUps.get(order)
    if (!followUp) continue
    const { items } = ItemsStore.getState()
    if (items !== compared) {
      const { gone, arrived } = differingRecords(before.items, items)
      changes = itemChanges(gone, arrived)
    }
    compared = items
    yield
    followUp(before, changes)
  }
}
