/*
 * Packs where a task's result goes into the flat, untyped data of a background task, and reads it
 * back. Both directions use the same `place…` keys, so a field added to one must be added to the
 * other. Data that fails a check gives null, not an error.
 */
import type { BackgroundTask, TaskPlacement } from '../records'

const PLACEMENT_KINDS: readonly TaskPlacement['kind'][] = ['video', 'image', 'audio']
const isId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{1,100}$/.test(value)

/** Where the result lands; null when the task leaves that open. */
export function taskPlacementOf({ data }: BackgroundTask): TaskPlacement | null {
  const { placeCompositionId, placeTrackId, placeFrom, placeFrames, placeLabel, placeTool } = data
  const kind = PLACEMENT_KINDS.find((known) => known === data.placeKind)
  // A null track passes, while a missing one does not.
  const isPlaced =
    kind &&
    isId(placeCompositionId) &&
    (placeTrackId === null || isId(placeTrackId)) &&
    Number.isFinite(placeFrom) &&
    Number.isFinite(placeFrames) &&
    typeof placeLabel === 'string' &&
    typeof placeTool === 'string'
  // Rounded before the test below: 0.4 becomes 0 and gives null, 0.5 becomes 1.
  const durationInFrames = Math.round(placeFrames as number)
  if (!isPlaced || !(durationInFrames > 0)) return null
  return {
    compositionId: placeCompositionId,
    trackId: placeTrackId,
    kind,
    fromFrame: Math.max(0, Math.round(placeFrom as number)),
    durationInFrames,
    label: placeLabel,
    tool: placeTool,
  }
}

/** As a task keeps it in its data. */
export function placementData(placement: TaskPlacement): Record<string, unknown> {
  return {
    placeCompositionId: placement.compositionId,
    placeTrackId: placement.trackId,
    placeKind: placement.kind,
    placeFrom: placement.fromFrame,
    placeFrames: placement.durationInFrames,
    placeLabel: placement.label,
    placeTool: placement.tool,
  }
}
