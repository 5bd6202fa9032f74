/*
 * Lays out the title bar, the editor layer, the routed page and an open plan, and starts the work
 * that lasts as long as the app is mounted. On mount it loads the project list, continues a
 * project move and begins watching workspace access and other tabs. Editor and planner share one
 * agent session provider, while the title bar stands outside it. The pages stay mounted but inert
 * beneath an open plan.
 */
import { Outlet, useParams } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { StudioSettingsStore } from '@/base/settings'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { withEditorTexts } from '@/locales/runtime'
import { followListInOtherTabs, useProjectList } from '@/storage/workspace/project-list'
import { lazyPart } from '@/ui/kit/lazy-part'
import { PortalClass } from '@/ui/kit/portal-class'
import { EditorAgentSessionProvider } from '../editor/agent-session-provider'
import { TelemetryClient } from '../start/telemetry-consent'
import { watchWorkspaceAccess } from '../start/workspace-access'
import { AppTitleBar } from './app-title-bar'
import { EditorLayer } from './editor-layer'
import { PlannerStage } from './planner-stage'
import { continueProjectMove } from './project-move'
import './app-layout.css'

const PrivacyPrompt = lazyPart(async () => (await import('../start/privacy-prompt')).default)
const FirstRunModels = lazyPart(
  async () => (await withEditorTexts(import('../start/first-run-models'))).default,
)
const PlannerLayer = lazyPart(async () => (await withEditorTexts(import('./planner-layer'))).default)

const HOME_PORTALS = 'quobrix-dashboard-portal'

/** The one frame around home and editor. */
export function AppLayout() {
  const asksForConsent = useStore(TelemetryClient, ({ ready, consent }) => ready && !consent.answered)
  // Worked out once, on the first render. A later change of the setting does not take the model
  // setup off the screen while it is in use.
  const [offersModels] = useState(
    () => !StudioSettingsStore.getState().localAiSetupSeen && getDesktopBridge() !== null,
  )
  const plannedId = usePlannedProject()
  useEffect(() => {
    useProjectList
      .getState()
      .loadProjects()
      .catch((error: Error) => {
        notices.error(translate('projects.toasts.listFailed'), { description: errorText(error) })
      })
    void continueProjectMove()
    // The returned function is the effect's cleanup, so the watch ends with the layout.
    return watchWorkspaceAccess()
  }, [])
  useEffect(followListInOtherTabs, [])
  // Either false or the prompt. When models are offered it is handed to that step as its child;
  // otherwise it stands alone, so it is rendered from one place only.
  const privacyPrompt = asksForConsent && <PrivacyPrompt />
  return (
    <div className="quobrix-app">
      <PortalClass value={HOME_PORTALS}>
        <AppTitleBar />
        {offersModels ? <FirstRunModels>{privacyPrompt}</FirstRunModels> : privacyPrompt}
      </PortalClass>
      <EditorAgentSessionProvider>
        <div className="quobrix-app-content">
          <div className="quobrix-app-pages" inert={plannedId !== null}>
            <EditorLayer />
            <PortalClass value={HOME_PORTALS}>
              <Outlet />
            </PortalClass>
          </div>
          {plannedId && <PlannerLayer projectId={plannedId} />}
        </div>
      </EditorAgentSessionProvider>
    </div>
  )
}

/** A plan that is open waits while the person is elsewhere. */
function usePlannedProject(): string | null {
  const shownId = useParams({ strict: false }).projectId
  const plannedId = useStore(PlannerStage, (state) => state.projectId)
  // With a plan open for project A, going to project B gives null and hides the planner, yet the
  // store keeps A, so returning to A shows the plan again. With neither a plan nor a project in
  // the route the result is null as well.
  return plannedId === shownId ? plannedId : null
}
