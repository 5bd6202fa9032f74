/*
 * Covers the editor with the plan of one project, as a modal dialog. While mounted it marks the
 * document's root element and it takes the focus once at the start. Closing goes through the stage
 * store, not through a callback from the parent.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from '@/base/use-store'
import { useTranslate } from '@/ui/kit/use-translate'
import PlannerScreen from '@/ui/panels/planner/planner-screen'
import { EditorReadiness } from '../editor/readiness'
import { ErrorBoundary } from '../start/error-boundary'
import { closePlanner } from './planner-stage'
import './planner-layer.css'

/** The plan of the open project over its editor. */
export default function PlannerLayer({ projectId }: { projectId: string }) {
  const translate = useTranslate()
  const layer = useRef<HTMLDivElement>(null)
  // Readiness counts only for this project; the store may still describe another one.
  const isReady = useStore(EditorReadiness, (state) => state.ready && state.projectId === projectId)
  // A layout effect sets the attribute before the browser paints, and its cleanup removes it when
  // the layer goes.
  useLayoutEffect(() => {
    document.documentElement.setAttribute('data-planner-open', '')
    return () => document.documentElement.removeAttribute('data-planner-open')
  }, [])
  // Works because tabIndex -1 lets a script focus the div while keeping it out of the tab order.
  useEffect(() => layer.current?.focus(), [])
  return (
    // The keys of the editor rest while the focus is in here.
    <div
      ref={layer}
      className="quobrix-product quobrix-planner-layer"
      role="dialog"
      aria-modal="true"
      aria-label={translate('planner.planViewLabel')}
      data-editor-cover="planner"
      tabIndex={-1}
    >
      <ErrorBoundary level="feature">
        <PlannerScreen
          key={projectId}
          projectId={projectId}
          isEditorReady={isReady}
          onShowEditor={closePlanner}
        />
      </ErrorBoundary>
    </div>
  )
}
