import { LoaderCircle, MessageCircle } from 'lucide'
import { lazy, memo, type ReactNode, Suspense } from 'react'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ErrorBoundary } from '../start/error-boundary'
import { useAgentEditing } from './agent-editing'
import { useAgentPhase } from './agent-session-provider'
import { EditorRail } from './editor-rail'
import { EditorLayoutStore } from './layout-store'
import { LibraryCategorySections } from './library-category-sections'
import { PanelGroupChips } from './panel-group-chips'
import { openAssistant, useResponsivePanelLayout } from './panel-layout'
import { currentPanelTab } from './panel-tabs'
import { ClipInspector, sidePanel } from './places'
import { SidePanelResizeHandle } from './side-panel-resize-handle'

const AgentPanel = lazy(async () => ({
  default: (await import('@/ui/panels/agent/agent-panel')).AgentPanel,
}))

const AssistantIcon = createIcon(MessageCircle, 'AssistantIcon')
const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')

export interface AssistantDock {
  content: ReactNode
  width: number
  handle: ReactNode
}

interface EditorDocks {
  shell: { rail: ReactNode; assistant: AssistantDock | null }
  /** Above a timeline that takes the whole width. */
  topAssistant: AssistantDock | null
  leftSide: ReactNode
}

/** What stands around the picture. Locked docks are seen but take no input. */
export function useEditorDocks(locked: boolean): EditorDocks {
  const translate = useTranslate()
  const { assistant, panel, rail } = useResponsivePanelLayout()
  const isAssistantOnTop = useStore(EditorLayoutStore, (state) => state.fullWidthTimeline)
  // The assistant stays open to the person, who may want to stop it.
  const isAgentEditing = useAgentEditing()

  const assistantDock: AssistantDock | null = assistant.mode && {
    content:
      assistant.mode === 'column' ? (
        <InteractionLockedPane locked={locked}>
          <ErrorBoundary level="feature">
            <Suspense>
              <AgentPanel surface="editor" />
            </Suspense>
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
            <Suspense>
              <SidePanel />
            </Suspense>
          </ErrorBoundary>
        </InteractionLockedPane>
        <SidePanelResizeHandle {...panel} panel="panel" label={translate('editor.shell.resizePanel')} />
      </div>
    ),
  }
}

const SidePanel = memo(function SidePanel() {
  const translate = useTranslate()
  const isInspecting = useStore(EditorLayoutStore, (state) => state.inspecting)
  const tab = useStore(EditorLayoutStore, currentPanelTab)
  const libraryCategory = useStore(EditorLayoutStore, (state) => state.libraryCategory)
  const isLibrary = useStore(EditorLayoutStore, (state) => state.activeTab === 'library')
  const Page = useStore(EditorLayoutStore, ({ activeTab }) => sidePanel(activeTab, ''))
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
  const isWaiting = phase === 'approval'
  const label = isWaiting ? `${open} · ${translate('agentPanel.waitingForYou')}` : open
  const Icon = phase === 'idle' || isWaiting ? AssistantIcon : WorkingIcon
  return (
    <div className="quobrix-assistant-strip" data-testid="assistant-strip">
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={label}
        data-tooltip={label}
        data-tooltip-side="left"
        data-waiting={isWaiting || undefined}
        onClick={openAssistant}
      >
        <Icon className={Icon === WorkingIcon ? 'quobrix-spinning' : undefined} />
      </Button>
    </div>
  )
}

/** A dock that the person sees but cannot use while it is locked. */
function InteractionLockedPane({ locked, children }: { locked: boolean; children: ReactNode }) {
  const translate = useTranslate()
  const reason = useAgentEditing() ? 'agentEditingHint' : 'maskEditing'
  return (
    <div className="quobrix-locked-pane" data-interaction-locked={locked}>
      <div inert={locked}>{children}</div>
      {locked && <div className="quobrix-lock-cover" title={translate(`editor.interactionLock.${reason}`)} />}
    </div>
  )
}
