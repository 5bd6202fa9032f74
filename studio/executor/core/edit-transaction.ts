/*
 * Runs an agent's changes to the open timeline as one batch that stands whole or not at all, and
 * reports which clips it touched. `runAgentEdit` keeps the state from before, lets the mutation
 * run inside a history command and then checks the outcome for ownership, locked tracks and size;
 * a refusal thrown there rolls the command back. The finders turn ids into clips and can refuse
 * before anything has changed. What is reported comes from comparing the stores with the snapshot,
 * not from what the mutation says it did.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { nearest, type ToolIssue } from '@quobrix/agent-core/wording/issues'
import { onOneLine, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { firstOf } from '@/base/known-entries'
import { toldText } from '@/base/text-error'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { nextHistoryEntry, prepareHistory, runHistoryCommand } from '@/document/core/history'
import { changedItemIds } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { captureEditorSnapshot, keepEqualRecords } from '@/document/core/snapshots'
import { useTimelineStore } from '@/document/core/timeline-store'
import { resolveTracks } from '@/document/core/tracks'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { MIN_HANDLE_LENGTH } from '../perception/layer-handles'
import type { ToolResult } from '../records'
import { asOneChange } from './document-signature'
import { refuseInvalid } from './errors'
import { type DocumentBefore, markAgentOwnership } from './ownership-pass'

/**
 * Only this limit refuses an edit. The others shorten what is told about clips and unknown ids.
 */
const MAX_CHANGED_ITEMS = 1000
const MAX_LISTED_CLIPS = 100
const MAX_TEXT = 300
const MAX_SHOWN_ID = 80
const MAX_ISSUES = 5

/** A clip as receipts show it: frames of the timeline, volume in dB. */
export interface ClipSummary {
  id: string
  type: TimelineItem['type']
  label: string
  trackId: string
  fromFrame: number
  durationFrames: number
  [fact: string]: unknown
}

export interface AgentEditResult<Data extends object> extends ToolResult {
  changed: boolean
  changedItemIds: string[]
  data: Data & { clips: ClipSummary[] }
}

let editTitle: Reason | undefined

/** What the undo steps of a commit are called where another language than English is spoken. */
export function namingEdits<Result>(title: Reason, commit: () => Result): Result {
  editTitle = title
  try {
    return commit()
  } finally {
    // The title holds only while `commit` runs synchronously: one that returns a promise loses it
    // at its first await.
    editTitle = undefined
  }
}

/**
 * Runs store edits as one undo step of the agent, synchronously. Protected layers, locked tracks and what the person
 * changed by hand refuse the batch, which then leaves nothing behind.
 */
export function runAgentEdit<Data extends object>(
  callId: string,
  summary: string,
  mutate: () => Data,
  summarize?: (data: Data) => string | undefined,
  { allowOverride = false }: { allowOverride?: boolean } = {},
): AgentEditResult<Data> {
  prepareHistory()
  const { items, itemById, tracks } = ItemsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  // Stores replace records instead of changing them, so these references keep the earlier state
  // without a copy.
  const before: DocumentBefore = { items, itemById, keyframesByItemId }
  // Locks are read before the mutation, so a batch that unlocks a track is still held to the lock.
  const locked = new Set(resolveTracks(tracks).flatMap((track) => (track.locked ? track.id : [])))
  // If another entry is on top afterwards, the command was recorded. That is how an edit without
  // effect is told from a real one.
  const lastEntry = nextHistoryEntry('undo')
  const snapshot = captureEditorSnapshot()

  const edit = asOneChange(() =>
    runHistoryCommand(
      'AGENT_EDIT',
      () => {
        const data = mutate()
        // Must come before the edited clips are counted, since keyframe entries are compared by
        // identity there: one rewritten with equal content should not count as changed.
        keepEqualRecords(snapshot)
        markAgentOwnership(before, callId, allowOverride)
        checkLockedTracks(before, locked)
        // 1000 changed clips pass and 1001 are refused. The throw has to happen inside the command
        // for the batch to be rolled back.
        if (editedClipIds(snapshot).length > MAX_CHANGED_ITEMS) {
          refuseInvalid('This batch affects too many clips. Propose a smaller edit.')
        }
        // A summary made from the data reaches only the result. The history entry has the plain
        // `summary`, because its options are built before the mutation runs.
        return { data, summary: summarize?.(data) ?? summary }
      },
      { summary: editTitle ? toldText({ ...editTitle, message: summary }) : summary, callId },
    ),
  )

  const isChanged = nextHistoryEntry('undo') !== lastEntry
  // What follows clips, such as their captions, moves when the command ends.
  const editedIds = isChanged ? editedClipIds(snapshot) : []
  const changed = new Set(editedIds)
  // Read from the store as it is now, so removed clips are missing here although `changedItemIds`
  // names them.
  const clips = ItemsStore.getState()
    .items.filter(({ id }) => changed.has(id))
    .slice(0, MAX_LISTED_CLIPS)
  return {
    summary: isChanged ? edit.summary : 'The timeline already matches this request.',
    changed: isChanged,
    changedItemIds: editedIds,
    ...(isChanged && { undoToken: callId }),
    data: { ...edit.data, clips: clips.map(summarizeClip) },
  }
}

/** Clips of the open timeline by their ids, each once. */
export function findClips(ids: readonly string[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  const found = ids.map((id) => itemById.get(id))
  // `found` runs parallel to `ids`, so an empty place marks an unknown id. An empty list of ids
  // has none and gives an empty result.
  const unknown = [...new Set(ids.filter((_, at) => !found[at]))]
  const [first] = unknown
  if (first === undefined) return [...new Set(found as TimelineItem[])]
  // Only the first unknown id is looked for in other timelines, and it alone shapes the main
  // message.
  const elsewhere = timelineWith(first)
  if (elsewhere !== undefined) {
    refuseInvalid(
      `Clip ${cutText(first, MAX_SHOWN_ID)} lies on ${quoteOutside(elsewhere)}, not on the open timeline: name that with --sequence.`,
    )
  }
  const known = items.map(({ id }) => id)
  const errors = unknown.slice(0, MAX_ISSUES).map((id): ToolIssue => {
    const suggestion = nearest(id, known)
    const message = `Clip ${cutText(id, MAX_SHOWN_ID)} does not exist.`
    return { code: 'missing_reference', pointer: '', message, ...(suggestion && { suggestion }) }
  })
  return refuseInvalid(`Clip ${cutText(first, MAX_SHOWN_ID)} no longer exists. Read the timeline again.`, {
    errors,
  })
}

/** The name of another timeline that has the clip, which may be named by the start of its id. */
function timelineWith(name: string): string | undefined {
  // The start of an id counts only from `MIN_HANDLE_LENGTH` characters on, as a shorter one could
  // fit many clips.
  const isNamed = ({ id }: TimelineItem) =>
    id === name || (name.length >= MIN_HANDLE_LENGTH && id.startsWith(name))
  return [null, ...CompositionsStore.getState().compositions.map(({ id }) => id)]
    .map(getTimelineForComposition)
    .find(({ items }) => items.some(isNamed))?.name
}

export function findClip(id: string): TimelineItem {
  return firstOf(findClips([id]))
}

/** As above, for clips that an edit is to change. `linked` takes the clips along that are linked with them. */
export function findEditableClips(
  ids: readonly string[],
  { linked = false, compound = false }: { linked?: boolean; compound?: boolean } = {},
): TimelineItem[] {
  const named = findClips(ids)
  const { items, tracks } = ItemsStore.getState()
  // Both the caller and the editor's linked selection must want this. With the setting off, only
  // the named clips are returned, even for `linked`.
  const takesLinked = linked && useTimelineStore.getState().linkedSelectionEnabled
  const namedIds = named.map(({ id }) => id)
  const clips = takesLinked ? findClips(expandToLinkGroups(items, namedIds)) : named
  // Free tracks are collected rather than locked ones, so a clip whose track is not among the
  // resolved ones is refused too.
  const free = new Set(resolveTracks(tracks).flatMap((track) => (track.locked ? [] : track.id)))
  for (const { trackId, type } of clips) {
    if (!free.has(trackId)) {
      refuseInvalid('A target or linked clip is on a locked track. Unlock it before editing.')
    }
    // A caller that can handle a composition clip as a whole passes `compound`.
    if (type === 'composition' && !compound) refuseInvalid('Open the composition to edit its clips.')
  }
  return clips
}

export function findEditableClip(id: string): TimelineItem {
  return firstOf(findEditableClips([id]))
}

export function summarizeClip(item: TimelineItem): ClipSummary {
  const { id, type, label, trackId, from, durationInFrames, mediaId, timeRemapExtrapolation } = item
  // Facts that belong to other types are left out. Missing values are shown as what they amount
  // to: a video without volume or speed has 0 dB and speed 1. An empty label gives way to the
  // type.
  return {
    id,
    type,
    label: cutText(onOneLine(label) || type, MAX_TEXT),
    trackId,
    fromFrame: from,
    durationFrames: durationInFrames,
    ...(mediaId && { assetId: mediaId }),
    ...((type === 'video' || type === 'audio') && {
      volumeDb: item.volume ?? 0,
      speed: item.speed ?? 1,
      linkedGroupId: item.linkedGroupId,
    }),
    ...(type === 'video' && { frameBlending: item.frameBlending ?? 'off' }),
    ...(timeRemapExtrapolation && { timeRemapExtrapolation }),
    ...(type === 'text' && {
      text: cutText(item.text, MAX_TEXT),
      ...(item.textCounter && { counter: item.textCounter }),
    }),
  }
}

/** Of the clips that were added, removed or changed since, in themselves or in how they are animated. */
export function editedClipIds(before: Pick<EditorSnapshot, 'items' | 'keyframes'>): string[] {
  const { keyframes } = KeyframesStore.getState()
  // An entry found on one side only was added, removed or replaced. A replaced one turns up twice,
  // once from each side, and the set at the end merges its clip id.
  const [earlier, later] = [new Set(before.keyframes), new Set(keyframes)]
  const animated = [
    ...before.keyframes.filter((entry) => !later.has(entry)),
    ...keyframes.filter((entry) => !earlier.has(entry)),
  ]
  const changed = changedItemIds(before.items, ItemsStore.getState().items)
  return [...new Set([...changed, ...animated.map(({ itemId }) => itemId)])]
}

function checkLockedTracks(before: DocumentBefore, lockedTrackIds: ReadonlySet<string>): void {
  const { itemById } = ItemsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  // Identity is checked first, so only records that were replaced are turned into text. One
  // rewritten with equal content is no difference.
  const differs = (now: object | undefined, then: object | undefined) =>
    now !== then && JSON.stringify(now) !== JSON.stringify(then)
  // Goes by the clips and tracks from before the edit. A clip that was removed or moved to a free
  // track therefore counts as touched: the first is undefined now, the second has another
  // `trackId`.
  const isTouched = before.items.some(
    ({ id, trackId }) =>
      lockedTrackIds.has(trackId) &&
      (differs(itemById.get(id), before.itemById.get(id)) ||
        differs(keyframesByItemId.get(id), before.keyframesByItemId.get(id))),
  )
  if (!isTouched) return
  refuseInvalid('This edit would change a clip on a locked track. The whole batch was rolled back.')
}
