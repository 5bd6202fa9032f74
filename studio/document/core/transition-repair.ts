/*
 * Brings the stored transitions back in line with the clips once an edit has run: the rules judge
 * them against the current stores, and the outcome is written back only if something changed. Call
 * it after the clips have changed, since it reads them afresh.
 */
import { createLogger, measureTiming } from '@/base/logger'
import { sendTelemetryEvent } from '@/base/telemetry'
import { ItemsStore } from './items-store'
import { useTimelineStore } from './timeline-store'
import { frameInTransition, validateTransitions } from './transition-rules'
import { TransitionsStore } from './transitions-store'

const log = createLogger('TransitionRepair')

/** Keeps, reassigns, shortens or drops the transitions of the touched clips. */
export function repairTransitionsAfterEdit(
  itemIds: readonly string[],
  removedIds: readonly string[] = [],
): void {
  const { transitions, setTransitions } = TransitionsStore.getState()
  if (transitions.length === 0) return
  const { valid, repaired, broken } = measureTiming('tl.repairTransitions', () =>
    validateTransitions(
      itemIds,
      ItemsStore.getState().items,
      transitions,
      removedIds,
      useTimelineStore.getState().fps,
    ),
  )
  if (repaired.length === 0 && broken.length === 0) return
  // Broken transitions go by being left out of the new list; repaired ones move behind the valid
  // ones.
  setTransitions([...valid, ...repaired.map((repair) => repair.repaired)])
  for (const { action } of repaired) log.info(action)
  if (broken.length > 0) {
    sendTelemetryEvent('timeline.transitionBreakagesDetected', { breakages: JSON.stringify(broken) })
  }
}

/** Whether a key may stand at that frame of the item. */
export function isOutsideTransitionRegion(itemId: string, frame: number): boolean {
  const item = ItemsStore.getState().itemById.get(itemId)
  // `frame` counts from the start of the clip, and an unknown item blocks nothing.
  return !item || !frameInTransition(frame, item, TransitionsStore.getState().transitions)
}
