import { useNavigate } from '@tanstack/react-router'
import { Activity, lazy, Suspense, useEffect, useState } from 'react'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import { type EditorProject, EditorStage } from '../home/project-launch'
import { closeProjectTabs } from '../home/project-tabs'
import { ErrorBoundary } from '../start/error-boundary'
import { AddMenu } from './add-menu'
import { useEditorDocks } from './editor-docks'
import { EditorLoadingVeil } from './editor-loading-veil'
import { AssistantColumn, EditorWorkspace } from './editor-workspace'
import { useKeptProject, useLinkedSelectionSetting } from './kept-project'
import { EditorLayoutStore } from './layout-store'
import { useOpenedProject } from './open-project'
import { TimelinePanel } from './places'
import { ProjectMenu } from './project-menu'
import { EditorReadiness } from './readiness'
import { useRunningExport } from './running-export'
import { saveOnCommand } from './save-project'
import { SplitView } from './split-view'
import { TitleBarActions } from './title-bar-actions'
import { useEditorHotkeys } from './use-editor-hotkeys'
import { Viewer } from './viewer'

const ExportDialog = lazy(async () => ({
  default: (await import('@/ui/panels/export/export-dialog')).ExportDialog,
}))

/** The first picture may come later than the rest of the editor, but not much. */
const LONGEST_PICTURE_WAIT_MS = 1_500

export default function EditorPage({ project, isHidden }: EditorProject & { isHidden: boolean }) {
  const navigate = useNavigate()
  const { isOpen, failure, retry } = useOpenedProject(project)
  const isStaged = useStore(EditorStage, (state) => state.projectId === project.id)
  const [exportView, setExportView] = useState<'settings' | 'jobs' | null>(null)
  const openExport = () => setExportView('settings')
  useKeptProject(isOpen, isHidden)
  useLinkedSelectionSetting()
  useReadiness(project.id, isOpen)
  useRunningExport(exportView !== null && !isHidden, () => setExportView('jobs'))

  const close = async () => {
    await navigate({ to: '/projects' })
    closeProjectTabs([project.id])
  }
  return (
    <>
      {/* Behind home it keeps its place, but neither draws nor takes keys. */}
      <Activity mode={isHidden && !isStaged ? 'hidden' : 'visible'}>
        <EditorFrame isOnScreen={!isHidden} onExport={openExport} />
      </Activity>
      {isOpen && !isHidden && <EditorHotkeys onExport={openExport} />}
      <Suspense>
        {exportView && (
          <ExportDialog
            open={!isHidden}
            showsJobs={exportView === 'jobs'}
            onOpenChange={() => setExportView(null)}
          />
        )}
      </Suspense>
      <EditorLoadingVeil
        visible={!isOpen}
        failure={failure}
        canvas={project.metadata}
        onRetry={retry}
        onClose={close}
      />
    </>
  )
}

function EditorFrame({ isOnScreen, onExport }: { isOnScreen: boolean; onExport(): void }) {
  const isLoading = useStore(useTimelineStore, (state) => state.isTimelineLoading)
  const isTimelineWide = useStore(EditorLayoutStore, (state) => state.fullWidthTimeline)
  const { shell, topAssistant, leftSide } = useEditorDocks(isLoading)
  return (
    <EditorWorkspace
      {...shell}
      header={isOnScreen && <ProjectMenu onExport={onExport} />}
      actions={isOnScreen && <TitleBarActions onExport={onExport} />}
    >
      {!isTimelineWide && leftSide}
      <SplitView
        top={
          <div className="quobrix-editor-top">
            {isTimelineWide && leftSide}
            <ErrorBoundary level="feature">
              <Viewer />
            </ErrorBoundary>
            {topAssistant && <AssistantColumn {...topAssistant} />}
          </div>
        }
        timeline={(isMinimized, toggleMinimized) => (
          <div className="quobrix-editor-timeline">
            <ErrorBoundary level="feature">
              <Suspense>
                <TimelinePanel
                  isMinimized={isMinimized}
                  onToggleMinimized={toggleMinimized}
                  addMenu={<AddMenu />}
                />
              </Suspense>
            </ErrorBoundary>
          </div>
        )}
      />
    </EditorWorkspace>
  )
}

function EditorHotkeys({ onExport }: { onExport(): void }) {
  useEditorHotkeys({ onSave: saveOnCommand, onExport })
  return null
}

/** Ready is what can be shown without anything jumping into its place. */
function useReadiness(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    EditorReadiness.setState({ projectId, ready: false })
    if (!isOpen) return
    const settle = () => EditorReadiness.setState({ ready: true })
    const timer = setTimeout(settle, LONGEST_PICTURE_WAIT_MS)
    const unsubscribe = PreviewCaptureStore.subscribe(({ displayedFrame }) => {
      if (displayedFrame !== null) settle()
    })
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [projectId, isOpen])
}
