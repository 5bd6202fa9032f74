import { memo, Suspense } from 'react'
import { ErrorBoundary } from '../start/error-boundary'
import { AddMenu } from './add-menu'
import { TimelinePanel } from './places'

interface TimelineDockProps {
  isMinimized: boolean
  onToggleMinimized(): void
}

const ADD_MENU = <AddMenu />

/** Drawn again only when it is minimized or restored, whatever moves above it. */
export const TimelineDock = memo(function TimelineDock(props: TimelineDockProps) {
  return (
    <div className="quobrix-editor-timeline">
      <ErrorBoundary level="feature">
        <Suspense>
          <TimelinePanel {...props} addMenu={ADD_MENU} />
        </Suspense>
      </ErrorBoundary>
    </div>
  )
})
