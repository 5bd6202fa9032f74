/*
 * Builds the panes around the picture and hands them to the frame as ready nodes, so that the
 * frame decides where they stand. useEditorDocks takes the sizes from the responsive layout and
 * wraps what can be locked in InteractionLockedPane. The side panel switches between the clip
 * inspector, a page and the library by what EditorLayoutStore holds. The chips write to that same
 * store, so a press on one comes back as a new page or category.
 */
import { LoaderCircle, MessageCircle } from 'lucide'
import { Activity, memo, type ReactNode, useState } from 'react'
import { useStore } from '@/base/use-store'
import { Button, IconButton } from '@/ui/kit/button'
import { attachFadingStrip } from '@/ui/kit/fading-strip'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ErrorBoundary } from '../start/error-boundary'
import { useAgentEditing } from './agent-editing'
import { useAgentPhase } from './agent-session-provider'
import { EditorRail } from './editor-rail'
import { EditorLayoutStore } from './layout-store'
import { openAssistant, useResponsivePanelLayout } from './panel-layout'
import { currentPanelTab, type LibraryCategory, type PanelTab } from './panel-tabs'
import { AgentPanel, ClipInspector, isPanelOffered, sidePanel } from './places'
import { SidePanelResizeHandle } from './side-panel-resize-handle'

interface LibraryCategorySectionsProps {
  shown: LibraryCategory
  /** The library stands in the side panel. */
  active: boolean
}

const AssistantIcon = createIcon(MessageCircle, 'AssistantIcon')
const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')

export interface AssistantDock {
  content: ReactNode
  width: number
  /**
   * False beside the strip, as just the column can be resized.
   */
  handle: ReactNode
}

interface EditorDocks {
  shell: { rail: ReactNode; assistant: AssistantDock | null }
  /** Above a timeline that takes the whole width. */
  topAssistant: AssistantDock | null
  /**
   * Comes and goes with the rail: a layout without a rail has no side panel either.
   */
  leftSide: ReactNode
}

/** What stands around the picture. Locked docks are seen but take no input. */
export function useEditorDocks(locked: boolean): EditorDocks {
  const translate = useTranslate()
  const { assistant, panel, rail } = useResponsivePanelLayout()
  const isAssistantOnTop = useStore(EditorLayoutStore, (state) => state.fullWidthTimeline)
  // The assistant stays open to the person, who may want to stop it.
  const isAgentEditing = useAgentEditing()

  // Null when the layout gives the assistant no mode. The column is locked by the caller's flag
  // alone, and the strip, which merely opens the assistant, is not locked at all.
  const assistantDock: AssistantDock | null = assistant.mode && {
    content:
      assistant.mode === 'column' ? (
        <InteractionLockedPane locked={locked}>
          <ErrorBoundary level="feature">
            <AgentPanel surface="editor" />
          </ErrorBoundary>
        </InteractionLockedPane>
      ) : (
        <AssistantStrip />
      ),
    width: assistant.width,
    handle: assistant.mode === 'column' && (
      <SidePanelResizeHandle
        {...assistant}
        panel="assistant"
        label={translate('editor.shell.resizeAssistant')}
      />
    ),
  }

  // The assistant dock goes to one of two places, never both, so the conversation is not mounted
  // twice. The side panel is hidden rather than removed when it is not visible, which keeps its
  // contents mounted. An editing agent locks the rail and the side panel even if the caller does
  // not.
  return {
    shell: {
      rail: rail && (
        <InteractionLockedPane locked={locked || isAgentEditing}>
          <EditorRail />
        </InteractionLockedPane>
      ),
      assistant: isAssistantOnTop ? null : assistantDock,
    },
    topAssistant: isAssistantOnTop ? assistantDock : null,
    leftSide: rail && (
      <div
        className="quobrix-editor-docked-panel quobrix-editor-docked-panel-start"
        data-testid="editor-side-panel-slot"
        hidden={!panel.visible}
        style={{ width: panel.width }}
      >
        <InteractionLockedPane locked={locked || isAgentEditing}>
          <ErrorBoundary level="feature">
            <SidePanel />
          </ErrorBoundary>
        </InteractionLockedPane>
        <SidePanelResizeHandle {...panel} panel="panel" label={translate('editor.shell.resizePanel')} />
      </div>
    ),
  }
}

/**
 * Takes no props, so a new render of the docks passes it by and it follows its stores alone.
 */
const SidePanel = memo(function SidePanel() {
  const translate = useTranslate()
  const isInspecting = useStore(EditorLayoutStore, (state) => state.inspecting)
  const tab = useStore(EditorLayoutStore, currentPanelTab)
  const libraryCategory = useStore(EditorLayoutStore, (state) => state.libraryCategory)
  const isLibrary = useStore(EditorLayoutStore, (state) => state.activeTab === 'library')
  const Page = useStore(EditorLayoutStore, ({ activeTab }) => sidePanel(activeTab, ''))
  // While a clip is inspected the rest is hidden, but not all of it is kept: the library sections
  // stay mounted at rest, whereas a page is removed and starts afresh afterwards.
  return (
    <>
      {isInspecting && <ClipInspector />}
      <div className="quobrix-side-panel" hidden={isInspecting}>
        <h2 className="quobrix-hidden-text">{translate(`editor.panels.${tab.id}`)}</h2>
        <PanelGroupChips tab={tab} />
        <LibraryCategorySections shown={libraryCategory} active={isLibrary && !isInspecting} />
        {Page && !isInspecting && <Page />}
      </div>
    </>
  )
})

/** Tells what the folded assistant does, and that it waits for the person. */
function AssistantStrip() {
  const translate = useTranslate()
  const phase = useAgentPhase()
  const open = translate('editor.shell.openAssistant')
  // Waiting for approval changes the label and keeps the still icon. Phases other than that and
  // idle show the turning one, so a spinning icon means that nothing is asked of the person.
  const isWaiting = phase === 'approval'
  const label = isWaiting ? `${open} · ${translate('agentPanel.waitingForYou')}` : open
  const Icon = phase === 'idle' || isWaiting ? AssistantIcon : WorkingIcon
  return (
    <div className="quobrix-assistant-strip" data-testid="assistant-strip">
      <IconButton
        size="icon-sm"
        label={label}
        data-tooltip-side="left"
        data-waiting={isWaiting || undefined}
        onClick={openAssistant}
      >
        <Icon className={Icon === WorkingIcon ? 'quobrix-spinning' : undefined} />
      </IconButton>
    </div>
  )
}

/** A dock that the person sees but cannot use while it is locked. */
function InteractionLockedPane({ locked, children }: { locked: boolean; children: ReactNode }) {
  const translate = useTranslate()
  // The hook runs on each render, locked or not, as hooks must. The reason matters only under a
  // lock: an editing agent is named first, and without one the lock is put down to mask editing.
  const reason = useAgentEditing() ? 'agentEditingHint' : 'maskEditing'
  // The cover stands beside the inert element, not inside it: inert content gets no pointer
  // events, so a title in there would never show.
  return (
    <div className="quobrix-locked-pane" data-interaction-locked={locked}>
      <div inert={locked}>{children}</div>
      {locked && <div className="quobrix-lock-cover" title={translate(`editor.interactionLock.${reason}`)} />}
    </div>
  )
}

/** The pages and library categories of a tab, where it has more than one. */
function PanelGroupChips({ tab }: { tab: PanelTab }) {
  const translate = useTranslate()
  const activeTab = useStore(EditorLayoutStore, (state) => state.activeTab)
  const libraryCategory = useStore(EditorLayoutStore, (state) => state.libraryCategory)
  // Actions are read without subscribing, as the chips need to follow just the tab and the
  // category.
  const { setActiveTab, showLibraryCategory } = EditorLayoutStore.getState()
  // One row for both kinds, pages first: a tab with one offered page and two offered categories
  // gets three chips. A category counts as active only while the library is the active tab,
  // because the store keeps the last category under other tabs too.
  const chips = [
    ...tab.pages.filter(isPanelOffered).map((id) => ({
      id,
      label: translate(`editor.panels.${id}`),
      isActive: activeTab === id,
      show: () => setActiveTab(id),
    })),
    ...tab.categories.filter(isPanelOffered).map((category) => ({
      id: category,
      label: translate(`editor.libraryCategories.${category}`),
      isActive: activeTab === 'library' && libraryCategory === category,
      show: () => showLibraryCategory(category),
    })),
  ]
  // A single chip would offer no choice. It is counted after the filter, so a tab with two pages
  // of which one is offered shows none.
  if (chips.length < 2) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot scroll sideways.
    <div
      ref={(strip) => (strip ? attachFadingStrip(strip) : undefined)}
      className="quobrix-panel-chips quobrix-tab-scroller"
      role="group"
      aria-label={translate('editor.shell.groupsLabel')}
    >
      {chips.map(({ id, label, isActive, show }) => (
        <Button key={id} variant="ghost" size="xs" aria-pressed={isActive} onClick={show}>
          {label}
        </Button>
      ))}
    </div>
  )
}

/** A category that was shown once stays as it was left, and rests, while another one is on the screen. */
function LibraryCategorySections({ shown, active }: LibraryCategorySectionsProps) {
  const [visited, setVisited] = useState<readonly LibraryCategory[]>([])
  // Setting state while rendering makes React render again at once, before the children, so a
  // category is there the first time it is shown. The includes check ends this after one round;
  // without it the rendering would never settle. From an empty list, showing A and then B gives
  // [A], then [A, B].
  if (active && !visited.includes(shown)) setVisited([...visited, shown])
  return visited.map((category) => {
    const Content = sidePanel('library', category)
    const isShown = active && category === shown
    // A hidden Activity keeps the state and the DOM of its children but cleans up their effects.
    // The key ties each section to its category, so what was typed or scrolled in one does not
    // turn up in another.
    return (
      <Activity key={category} mode={isShown ? 'visible' : 'hidden'}>
        <div className="quobrix-library-category" data-create-tool={category}>
          {Content && <Content />}
        </div>
      </Activity>
    )
  })
}
