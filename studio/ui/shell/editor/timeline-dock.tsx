/*
 * Draws the one panel that belongs to the current workspace, inside an error boundary and a
 * Suspense without a fallback, so the place stays empty while a panel suspends. The workspace is
 * read from the store here and not passed in, so a change of it draws the dock again in spite of
 * the memo.
 */
import { memo, Suspense } from 'react'
import { useStore } from '@/base/use-store'
import type { FrameRange } from '@/editing/records'
import { ErrorBoundary } from '../start/error-boundary'
import { AddMenu } from './add-menu'
import { hasAssistant } from './assistant-place'
import { EditorLayoutStore } from './layout-store'
import { ColorPage, MotionPanel, TimelinePanel } from './places'

interface TimelineDockProps {
  isMinimized: boolean
  onToggleMinimized(): void
}

/**
 * The same element at each drawing, so it does not count as a changed prop.
 */
const ADD_MENU = <AddMenu />

/**
 * The agent code is imported when a span is asked about, not together with the timeline.
 */
const askAboutSpan = async ({ start, end }: FrameRange) => {
  const { pointAt } = await import('@/ui/panels/agent/point-at')
  pointAt({ kind: 'span', startFrame: start, endFrame: end })
}

/** Drawn again only when it is minimized or restored, whatever moves above it. */
export const TimelineDock = memo(function TimelineDock(props: TimelineDockProps) {
  const workspace = useStore(EditorLayoutStore, (state) => state.workspace)
  return (
    <div className="quobrix-editor-timeline">
      <ErrorBoundary level="feature">
        <Suspense>
          {workspace === 'color' && <ColorPage />}
          {workspace === 'motion' && <MotionPanel {...props} addMenu={ADD_MENU} />}
          {workspace === 'edit' && (
            <TimelinePanel
              {...props}
              addMenu={ADD_MENU}
              onAskAboutSpan={hasAssistant() ? askAboutSpan : undefined}
            />
          )}
        </Suspense>
      </ErrorBoundary>
    </div>
  )
})
