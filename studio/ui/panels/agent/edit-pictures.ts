import { HistoryStore } from '@/document/core/history'
import { changedItemIds, coversFrame } from '@/document/core/item-rules'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import type { EditorSnapshot, HistoryEntry } from '@/document/records'
import type { ReviewTimeline } from '@/executor/records'

const LONG_EDGE = 640

/** A frame in which a step of the open timeline shows, as it was before the step and after it. */
export async function drawEdit(
  step: HistoryEntry,
  signal: AbortSignal,
): Promise<{ before: Blob; after: Blob }> {
  const { undoStack } = HistoryStore.getState()
  const [next] = undoStack
    .slice(undoStack.indexOf(step) + 1)
    .filter((later) => later.contextKey === step.contextKey)
  const before = step.beforeSnapshot
  const after = next?.beforeSnapshot ?? captureEditorSnapshot()
  const frame = frameToCompare(before, after)
  return { before: await drawAsOf(before, frame, signal), after: await drawAsOf(after, frame, signal) }
}

/** The playhead's where something changed there, else the middle of what changed. */
function frameToCompare(before: EditorSnapshot, after: EditorSnapshot): number {
  const { currentFrame } = PlaybackStore.getState()
  const changedIds = new Set(changedItemIds(before.items, after.items))
  const changed = [...after.items, ...before.items].filter(({ id }) => changedIds.has(id))
  const isAtPlayhead = changed.some((item) => coversFrame(item, currentFrame))
  if (isAtPlayhead) return currentFrame
  const [first] = changed
  return first
    ? first.from + Math.floor(first.durationInFrames / 2)
    : Math.max(0, Math.min(currentFrame, activeTimelineEnd() - 1))
}

async function drawAsOf(
  { items, tracks, keyframes, transitions, compositions }: EditorSnapshot,
  frame: number,
  signal: AbortSignal,
): Promise<Blob> {
  const { drawSnapshotStill, visualReadSnapshot } = await import('@/executor/perception/visual-snapshot')
  const compositionById = new Map(compositions.map((composition) => [composition.id, composition]))
  const asOf = (view: ReviewTimeline) => ({ ...view, items, tracks, keyframes, transitions, compositionById })
  const snapshot = visualReadSnapshot([], asOf)
  // The timeline may have been longer then than it is now.
  const durationFrames = Math.max(snapshot.durationFrames, frame + 1)
  const still = await drawSnapshotStill({ ...snapshot, durationFrames }, frame, LONG_EDGE, signal)
  return still.convertToBlob()
}
