import { useMatch } from '@tanstack/react-router'
import { useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { ErrorBoundary } from '../start/error-boundary'
import { EditorPage } from './editor-start'
import { type EditorProject, EditorStage } from './project-launch'
import { ProjectTabsStore } from './project-tabs'
import { useReveal } from './use-reveal'
import './editor-layer.css'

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
        <EditorPage {...shown} isHidden={isHidden} />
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
