/*
 * Offers two ways to begin, adding media or adding text, as long as the timeline is empty and
 * nothing else is about to fill it. Each condition comes from a store or the agent's phase, so the
 * offer goes away by itself once one of them changes. Media opens the tab through the layout
 * store, while text is left to the caller.
 */
import { useStore } from '@/base/use-store'
import { PendingRequestStore } from '@/conversation/requests/pending-request'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import './empty-project-start.css'
import { useAgentPhase } from './agent-session-provider'
import { EditorLayoutStore } from './layout-store'

/** Over the picture while the film has no clip yet. */
export function EmptyProjectStart({ onOpenText }: { onOpenText(): void }) {
  const translate = useTranslate()
  const hasClips = useStore(ItemsStore, ({ items }) => items.length > 0)
  // Null stands for the main film; an empty nested composition gets no such offer.
  const isMainOpen = useStore(CompositionNavigationStore, (state) => state.activeCompositionId === null)
  /** Home has begun the film and puts its clips there. */
  const isBeingSetUp = useStore(PendingRequestStore, ({ phase }) => phase !== 'idle')
  const isAgentAtWork = useAgentPhase() !== 'idle'
  // Has to stay below all the hooks above, since React needs the same hooks in the same order on
  // every render.
  if (hasClips || !isMainOpen || isBeingSetUp || isAgentAtWork) return null
  return (
    <div className="quobrix-empty-project" data-testid="empty-project-start">
      <div>
        <h2>{translate('editor.emptyProject.title')}</h2>
        <Button
          variant="secondary"
          size="sm"
          onClick={() => EditorLayoutStore.getState().showPanelTab('media')}
        >
          {translate('editor.emptyProject.addMedia')}
        </Button>
        <Button variant="ghost" size="sm" onClick={onOpenText}>
          {translate('editor.emptyProject.addText')}
        </Button>
      </div>
    </div>
  )
}
