import { useMatch, useNavigate } from '@tanstack/react-router'
import { lazy, Suspense, useEffect, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { EditorReadiness } from '../editor/readiness'
import { ErrorBoundary } from '../start/error-boundary'
import { type EditorProject, EditorStage, endStage } from './project-launch'
import { ProjectTabsStore } from './project-tabs'
import { revealEditor } from './reveal-editor'
import './editor-layer.css'

const EditorPage = lazy(() => import('../editor/editor-page'))

/** What takes longer, or cannot get ready, is told by the editor itself. */
const LONGEST_WAIT_MS = 4_000

/**
 * The editor lives behind the pages of home: made ready there before it is shown, and kept there while the person
 * is back on home.
 */
export function EditorLayer() {
  const layer = useRef<HTMLDivElement>(null)
  const staged = useStore(EditorStage, (state) => state.project)
  const routed = useMatch({ from: '/editor/$projectId', shouldThrow: false })?.loaderData ?? null
  const shown = useKeptProject(staged ?? routed)
  const isHidden = routed === null || routed.project.id !== shown?.project.id
  useReveal(layer, staged)

  if (!shown) return null
  const { width, height, backgroundColor } = shown.project.metadata
  return (
    <div
      ref={layer}
      className="quobrix-editor-layer"
      data-covered={isHidden || undefined}
      data-staged={staged !== null || undefined}
      inert={isHidden}
      aria-hidden={isHidden || undefined}
    >
      <ErrorBoundary level="feature">
        <Suspense
          fallback={
            <div className="quobrix-canvas-placeholder">
              <div style={{ aspectRatio: width / height, background: backgroundColor ?? '#000' }} />
            </div>
          }
        >
          <EditorPage {...shown} isHidden={isHidden} />
        </Suspense>
      </ErrorBoundary>
    </div>
  )
}

/**
 * The last project stays until another one comes or its tab is closed. What was read of it again meanwhile is not
 * newer than what its editor holds.
 */
function useKeptProject(current: EditorProject | null): EditorProject | null {
  const [last, setLast] = useState(current)
  const isOpen = useStore(ProjectTabsStore, ({ open }) => open).includes(last?.project.id ?? '')
  if (current && current.project.id !== last?.project.id) {
    setLast(current)
    return current
  }
  return current || isOpen ? last : null
}

/** Shows the staged editor once it is asked for and ready; somebody who is typing on home is not interrupted. */
function useReveal(layer: React.RefObject<HTMLElement | null>, staged: EditorProject | null): void {
  const navigate = useNavigate()
  const { request, isRevealing } = useStore(EditorStage, (state) => state)
  const projectId = staged?.project.id ?? null
  const isReady = useStore(EditorReadiness, (state) => state.ready && state.projectId === projectId)
  const hasWaited = useHasWaited(projectId)
  const isDue = projectId !== null && request !== null && (isReady || hasWaited) && !isRevealing

  useEffect(() => {
    if (!isDue) return
    const decide = () => {
      const isOffered = !request.now && isTyping()
      EditorStage.setState({ isOffered })
      if (isOffered || !layer.current) return
      EditorStage.setState({ isRevealing: true })
      const show = () => navigate({ to: '/editor/$projectId', params: { projectId } })
      revealEditor(layer.current, show).then(() => endStage(), endStage)
    }
    decide()
    document.addEventListener('focusout', decide)
    return () => document.removeEventListener('focusout', decide)
  }, [isDue, request, projectId, layer, navigate])
}

function useHasWaited(projectId: string | null): boolean {
  const [waitedFor, setWaitedFor] = useState<string | null>(null)
  useEffect(() => {
    if (!projectId) return
    const timer = setTimeout(() => setWaitedFor(projectId), LONGEST_WAIT_MS)
    return () => clearTimeout(timer)
  }, [projectId])
  return projectId !== null && waitedFor === projectId
}

function isTyping(): boolean {
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused.matches('input, textarea, [contenteditable="true"]')
}
