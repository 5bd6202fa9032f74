/*
 * Draws the panel's header and the menu of the project's conversations. PanelHeader frames its
 * children and adds the fold button in the editor. ConversationMenu reads from the conversation's
 * store, asks for a fresh list of saved conversations when it opens, and clears or restores
 * through the controller. FullHeightRow is separate from all this and switches a setting of the
 * editor's layout.
 */
import { Ellipsis, PanelRightClose } from 'lucide'
import type { ReactNode } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import type { SavedConversation } from '@/conversation/history/saved-conversations'
import { joinTexts } from '@/conversation/session/prompt'
import { IconButton } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { formatRelativeTime } from '@/ui/shell/home/relative-time'
import { useConversation, useConversationState } from './conversation-context'
import { refreshSavedConversations } from './saved-list'

const MenuIcon = createIcon(Ellipsis, 'MenuIcon')
const FoldIcon = createIcon(PanelRightClose, 'FoldIcon')

/**
 * Applied after the open conversation is taken out: of 15 saved ones including the open one, 14
 * remain and the first 12 are listed.
 */
const MAX_LISTED = 12

interface PanelHeaderProps {
  surface: 'editor' | 'planner' | 'home'
  children?: ReactNode
}

export function PanelHeader({ surface, children }: PanelHeaderProps) {
  const translate = useTranslate()
  return (
    <header className="quobrix-agent-header">
      <h2>{translate('agentPanel.title')}</h2>
      {children}
      {surface === 'editor' && (
        <IconButton
          icon={FoldIcon}
          label={translate('launch.foldAssistant')}
          data-tooltip-side="bottom"
          onClick={() => EditorLayoutStore.getState().setAssistantSidebarOpen(false)}
        />
      )}
    </header>
  )
}

/** The conversations of the project. They rest while the agent works. */
export function ConversationMenu({ surface }: Pick<PanelHeaderProps, 'surface'>) {
  const translate = useTranslate()
  const { store, controller, projectId } = useConversation()
  const openId = useConversationState(({ conversationId }) => conversationId)
  // Any phase but idle disables both starting anew and restoring, so neither can replace a
  // conversation in the middle of a run.
  const isRunning = useConversationState(({ phase }) => phase !== 'idle')
  const isEmpty = useConversationState(({ entries }) => entries.length === 0)
  // The selector returns the store's own array and the filtering follows outside it. Filtering
  // inside would build a new array on each read, which a comparison by identity takes for a
  // change.
  const earlier = useConversationState(({ savedConversations }) => savedConversations)
    .filter(({ id }) => id !== openId)
    .slice(0, MAX_LISTED)
  const restore = (saved: SavedConversation) => {
    // A conversation without messages is not kept, but what was to be its first one is.
    const unsent = isEmpty ? store.getState().draft : ''
    try {
      // The saved conversation's own draft goes before the unsent words, so neither replaces the
      // other.
      controller.restore({ ...saved, draft: joinTexts([saved.draft, unsent]) })
    } catch (error) {
      // A failed restore ends as a notice and does not escape the menu's handler.
      notices.error(errorText(error as Error))
    }
  }
  // Refreshes on opening, not on closing. The menu does not wait for it: it shows the list at hand
  // and renders again when the store gets a new one.
  return (
    <DropdownMenu onOpenChange={(isOpen) => isOpen && void refreshSavedConversations(store, projectId)}>
      <DropdownMenuTrigger asChild>
        <IconButton icon={MenuIcon} label={translate('agentPanel.menu')} data-tooltip-side="bottom" />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="quobrix-agent-conversations">
        <DropdownMenuItem disabled={isRunning || isEmpty} onSelect={() => controller.clear()}>
          {translate('agentPanel.newConversation')}
        </DropdownMenuItem>
        {earlier.length > 0 && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuLabel>{translate('agentPanel.earlier')}</DropdownMenuLabel>
            {earlier.map((saved) => (
              <DropdownMenuItem key={saved.id} disabled={isRunning} onSelect={() => restore(saved)}>
                <span data-tooltip="">{saved.title}</span>
                <small>{formatRelativeTime(saved.updatedAt)}</small>
              </DropdownMenuItem>
            ))}
          </>
        )}
        {surface === 'editor' && <FullHeightRow />}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** Room for long conversations; the timeline gets narrower for it. */
function FullHeightRow() {
  const translate = useTranslate()
  // The setting is stored the other way round: the box is ticked while fullWidthTimeline is false,
  // so toggling that flag flips the tick.
  const isFull = useStore(EditorLayoutStore, (state) => !state.fullWidthTimeline)
  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuCheckboxItem
        checked={isFull}
        onCheckedChange={EditorLayoutStore.getState().toggleFullWidthTimeline}
      >
        {translate('agentPanel.fullHeight')}
      </DropdownMenuCheckboxItem>
    </>
  )
}
