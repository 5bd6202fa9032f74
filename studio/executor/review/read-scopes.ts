/*
 * Measures the luma, clipping and colour cast of one frame and returns them as numbers with a
 * one-line summary. The frame is taken from a snapshot and rendered small while its media is held,
 * and only statistics leave the function, not the picture.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { EditGuard } from '@/base/abort-guard'
import { snapshotPictures, viewOfSnapshot, withSnapshotMedia } from '../perception/snapshot-pictures'
import { visualReadSnapshot } from '../perception/visual-snapshot'
import type { ToolResult } from '../records'
import { scopeStats } from './scope-stats'

/** px */
const RENDERED_EDGE = 480

const NOTES = [
  'Levels are % of full scale: BT.709 luma of display values, as the scopes draw them. Saturation and cast strength are % of the vectorscope 100% ring.',
]

export async function readScopes(call: ToolCall<'read_scopes'>, context: EditGuard): Promise<ToolResult> {
  const { frame, expectedRevision: revision } = call.args
  const snapshot = visualReadSnapshot([frame])
  // Rendering uses the guard handed to the callback, not the outer `context`, and the view comes
  // from the same snapshot whose media is held.
  const { data } = await withSnapshotMedia(call, snapshot, context, (guard) =>
    snapshotPictures(guard).frame(frame, RENDERED_EDGE, viewOfSnapshot(snapshot)),
  )
  const stats = scopeStats(data)
  const { luma, clipped, crushed, cast } = stats
  const tint = cast ? `a ${cast.strength}% cast toward ${cast.toward}` : 'no cast'
  return {
    summary: `Read the scopes of frame ${frame}: luma ${luma.min}–${luma.max}%, median ${luma.median}%; ${clipped}% clipped, ${crushed}% crushed; ${tint}. No pixels were shared.`,
    data: { frame, revision, ...stats, notes: NOTES },
  }
}
