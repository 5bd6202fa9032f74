/*
 * Turns the marks of hand edits back into the values and animation that they remember. Animation
 * is written to the keyframes store group by group, while plain fields gather in a copy of the
 * item that is stored once at the end. Both happen inside one history command, so a single undo
 * takes back the whole reset.
 */
import { runHistoryCommand } from './history'
import { patchBetween } from './item-patch'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { isTrackLocked } from './open-timeline'
import { mergeGroupAnimation, writeFieldGroup } from './ownership'

/** Puts field groups back as the agent left them; their marks go with the person's changes. */
export function resetToAgentVersion(itemId: string, groups: readonly string[]): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  const manual = item?.ownership?.manual
  // An unknown item, one without marks or one on a locked track ends here, before a history step
  // is made.
  if (!item || !manual || isTrackLocked(item.trackId)) return
  const entries = Object.entries(manual).filter(([group]) => groups.includes(group))
  if (entries.length === 0) return
  runHistoryCommand(
    'RESET_TO_AGENT_VERSION',
    () => {
      let restored = item
      for (const [group, entry] of entries) {
        if (entry.agentAnimation) {
          // Read anew for each group, so that the second merge builds on the first instead of
          // overwriting it.
          const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
          setItemKeyframes(
            mergeGroupAnimation(getKeyframesForItem(itemId), itemId, group, entry.agentAnimation),
          )
        }
        // Tests for the key, not the value: the agent may have left the field unset, and then
        // undefined is what has to be restored.
        if ('agentValue' in entry) restored = writeFieldGroup(restored, group, entry.agentValue)
      }
      ItemsStore.getState()._updateItem(itemId, patchBetween(item, restored))
    },
    { itemId, groups: entries.map(([group]) => group) },
  )
}
