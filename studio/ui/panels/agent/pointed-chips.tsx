/*
 * Lists the targets that go with the next message as chips, each with a button to remove it. The
 * list comes from `nextMessageTargets`, which is read afresh on each render, so the component
 * subscribes to the stores whose changes should show.
 */
import { useStore } from '@/base/use-store'
import { nextMessageTargets } from '@/conversation/targets/message-targets'
import {
  describePointedTarget,
  type PointedTargetInput,
  PointedTargetStore,
} from '@/conversation/targets/pointed-targets'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import './chips.css'

/** What "this" and "here" mean in the next message. */
export function PointedChips() {
  const translate = useTranslate()
  const pinned = useStore(PointedTargetStore, (state) => state)
  // The values of these two subscriptions are not used. They are there to render again when the
  // selection or the items change, as the plain calls below subscribe to nothing.
  useStore(SelectionStore, (state) => state.selectedItemIds)
  useStore(ItemsStore, (state) => state.items)
  const targets = nextMessageTargets()
  if (targets.length === 0) return null
  return (
    <ul className="quobrix-agent-chips" aria-label={translate('agentPanel.pointedTargets')}>
      {targets.map((target) => {
        // Looks for the very same object among the pinned ones. The second pinned target gets the
        // key 'pinned-1'; one that is not pinned gives -1 and takes the key 'selection'.
        const number = pinned.targets.indexOf(target)
        const name = labelOf(target)
        return (
          <li key={number < 0 ? 'selection' : `pinned-${number}`}>
            <span data-tooltip="">{name}</span>
            <Button
              variant="ghost"
              size="icon-xs"
              aria-label={translate('agentPanel.removePointedTarget', { name })}
              onClick={() => pinned.remove(target)}
            >
              <CloseIcon />
            </Button>
          </li>
        )
      })}
    </ul>
  )
}

/**
 * The items, canvas size and frame rate come from the composition that is open now, read at the
 * time of the call.
 */
function labelOf(target: PointedTargetInput): string {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { items, width, height, fps } = getTimelineForComposition(activeCompositionId)
  return describePointedTarget(target, { items, canvas: { width, height }, fps }).label
}
