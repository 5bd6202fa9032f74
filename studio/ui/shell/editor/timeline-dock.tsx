import { memo, Suspense } from 'react'
import { useStore } from '@/base/use-store'
import { ErrorBoundary } from '../start/error-boundary'
import { AddMenu } from './add-menu'
import { EditorLayoutStore } from './layout-store'
import { ColorPage, MotionPanel, TimelinePanel } from './places'

interface TimelineDockProps {
  isMinimized: boolean
  onToggleMinimized(): void
}

const ADD_MENU = <AddMenu />

/** Drawn again only when it is minimized or restored, whatever moves above it. */
export const TimelineDock = memo(function TimelineDock(props: TimelineDockProps) {
  const workspace = useStore(EditorLayoutStore, (state) => state.workspace)
  const Layers = workspace === 'motion' ? MotionPanel : TimelinePanel
  return (
    <div className="quobrix-editor-timeline">
      <ErrorBoundary level="feature">
        <Suspense>
          {workspace === 'color' ? <ColorPage /> : <Layers {...props} addMenu={ADD_MENU} />}
        </Suspense>
      </ErrorBoundary>
    </div>
  )
})
