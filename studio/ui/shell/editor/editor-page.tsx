/*
 * Puts the editor of one project together: the frame, its dialogs, hotkeys, title bar parts and
 * the work that runs beside it. Two flags steer nearly everything. isOpen comes from
 * useOpenedProject and says that the project can be worked on; until then the veil covers the
 * frame. isHidden comes from the caller: the page then stays mounted with its state, but gives up
 * hotkeys, title bar and file drops. Effects take the project's id as a dependency, so another
 * project ends the old work before new work starts.
 */
import { useNavigate } from '@tanstack/react-router'
import { Activity, memo, type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { bindHotkey } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { followHostedTasks } from '@/creation/generation/hosted-tasks'
import { drawPlanPreviews } from '@/creation/planner/plan-previews'
import { MakeSeriesDialogStore } from '@/creation/series/make-series-dialog-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { lazyPart } from '@/ui/kit/lazy-part'
import { ShaderEditorStore } from '@/ui/panels/color/shader-editor-store'
import { LocalModelSetup } from '@/ui/panels/local-models/local-model-setup'
import { importDropToLibrary } from '@/ui/panels/media/import-media'
import { type EditorProject, EditorStage } from '../home/project-launch'
import { closeProjectTabs } from '../home/project-tabs'
import { ErrorBoundary } from '../start/error-boundary'
import { catchFileDrops } from '../start/file-drops'
import { useKeysOnHold } from './agent-editing'
import { AssistantSessionOpener } from './agent-session-provider'
import { useAutomaticCaptions } from './automatic-captions'
import { useCompoundClipNotices } from './compound-clip-notices'
import { useEditorDocks } from './editor-docks'
import { EditorLoadingVeil } from './editor-loading-veil'
import { AssistantColumn, EditorWorkspace } from './editor-workspace'
import { useHeldExports } from './held-exports'
import { KeptProject, useLinkedSelectionSetting } from './kept-project'
import { EditorLayoutStore } from './layout-store'
import { useMissingMediaNotices } from './missing-media'
import { useOpenedProject } from './open-project'
import { ColorScopesMonitor, ExportDialog } from './places'
import { ProjectMenu } from './project-menu'
import { EditorReadiness } from './readiness'
import { useRunningExport } from './running-export'
import { saveOnCommand } from './save-project'
import { SplitView } from './split-view'
import { TitleBarActions } from './title-bar-actions'
import { useEditorHotkeys } from './use-editor-hotkeys'
import { Viewer } from './viewer'

/**
 * Dialogs and watchers that are not needed for the first view are loaded when they are first
 * rendered.
 */
const ShortcutsDialog = lazyPart(async () => (await import('./shortcuts-dialog')).ShortcutsDialog)

const QuickstartSetupWatcher = lazyPart(async () => (await import('./quickstart-watcher')).default)
const MakeSeriesDialog = lazyPart(async () => (await import('../home/series/make-series-dialog')).default)
const OrphanedClipsDialog = lazyPart(
  async () => (await import('@/ui/panels/media/orphaned-clips-dialog')).default,
)
const ShaderEditor = lazyPart(async () => (await import('@/ui/panels/color/shader-editor')).default)

/**
 * Starts work for a project and returns the function that ends it.
 */
type Companion = (projectId: string) => () => void

/** Shows the mattes and depth maps that clips ask for, and has the missing ones made. */
const clipVision = async (): Promise<Companion> =>
  (await import('@/local-ai/vision/clip-vision')).followClipVision

/** Has new footage described on this device, as far as the settings allow it. */
const importPreparation = async (): Promise<Companion> =>
  (await import('@/local-ai/prepare-imports')).prepareImportedMedia

/** Measures when clips speak that lower other sound. */
const voices = async (): Promise<Companion> => (await import('./follow-voices')).followVoices

export { loadFirstParts } from './places'

// Runs once, when this module is loaded, and so does not depend on a page being mounted or a
// project being open.
followHostedTasks()

/** The first picture may come later than the rest of the editor, but not much. */
const LONGEST_PICTURE_WAIT_MS = 1_500

export default function EditorPage({ isHidden, ...opened }: EditorProject & { isHidden: boolean }) {
  const { project } = opened
  const navigate = useNavigate()
  const { isOpen, failure, retry } = useOpenedProject(opened)
  // A staged project keeps its frame visible even while the page itself is hidden.
  const isStaged = useStore(EditorStage, (state) => state.projectId === project.id)
  // Null means closed, the other two name the view to start with. The choice outlives hiding, so
  // the dialog is there again when the person comes back. It may also be set before the project is
  // open, and the dialog then waits for that.
  const [exportView, setExportView] = useState<'settings' | 'jobs' | null>(null)
  const [areShortcutsOpen, setShortcutsOpen] = useState(false)
  const areOrphansShown = useStore(MediaLibraryStore, (state) => state.showOrphanedClipsDialog)
  const isSeriesAsked = useStore(MakeSeriesDialogStore, (state) => state.projectId === project.id)
  const isShaderOpen = useStore(ShaderEditorStore, ({ edited, imported }) => Boolean(edited ?? imported))
  const showShortcuts = () => setShortcutsOpen(true)
  useLinkedSelectionSetting()
  useReadiness(project.id, isOpen)
  useMissingMediaNotices(project.id, isOpen)
  useKeysOnHold()
  useFileDrops(isOpen && !isHidden)
  useCompanion(clipVision, project.id, isOpen)
  useAutomaticCaptions(project.id, isOpen)
  useCompanion(voices, project.id, isOpen)
  useCompoundClipNotices()
  useCompanion(importPreparation, project.id, isOpen)
  useHeldExports(project.id, isOpen && !isHidden)
  // hasNewFilm is a ref, read at the moment the export is opened rather than while rendering, so
  // openExport picks the view by the latest state.
  const hasNewFilm = useRunningExport(exportView !== null && !isHidden, () => setExportView('jobs'))
  const openExport = () => setExportView(hasNewFilm.current ? 'jobs' : 'settings')

  // What drawPlanPreviews returns becomes the cleanup, so hiding the page or changing the project
  // ends it.
  useEffect(
    () => (isOpen && !isHidden ? drawPlanPreviews(project.id) : undefined),
    [project.id, isOpen, isHidden],
  )

  const close = async () => {
    // Leaving comes first and is awaited, so that the tab is not closed under a page that is still
    // on the screen.
    await navigate({ to: '/projects' })
    closeProjectTabs([project.id])
  }
  return (
    <>
      {/* Behind home it keeps its place, but neither draws nor takes keys. */}
      <Activity mode={isHidden && !isStaged ? 'hidden' : 'visible'}>
        <EditorFrame />
      </Activity>
      <KeptProject isOpen={isOpen} isHidden={isHidden} />
      {!isHidden && <ExportHotkey onExport={openExport} />}
      {isOpen && !isHidden && <EditorHotkeys onShowShortcuts={showShortcuts} />}
      {isOpen && <AssistantSessionOpener projectId={project.id} />}
      {isOpen && !isHidden && <QuickstartSetupWatcher projectId={project.id} />}
      {!isHidden && (
        <>
          <TitleBarSlot slot="menu-host">
            <ProjectMenu onExport={openExport} onShowShortcuts={showShortcuts} />
          </TitleBarSlot>
          <TitleBarSlot slot="actions">
            <TitleBarActions onExport={openExport} />
          </TitleBarSlot>
        </>
      )}
      {isOpen && exportView && (
        <ExportDialog
          open={!isHidden}
          showsJobs={exportView === 'jobs'}
          onOpenChange={() => setExportView(null)}
        />
      )}
      {areShortcutsOpen && <ShortcutsDialog open={!isHidden} onOpenChange={setShortcutsOpen} />}
      {areOrphansShown && !isHidden && <OrphanedClipsDialog />}
      {isSeriesAsked && isOpen && !isHidden && <MakeSeriesDialog projectId={project.id} />}
      {isShaderOpen && isOpen && !isHidden && <ShaderEditor />}
      {!isHidden && <LocalModelSetup />}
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

/**
 * Without props and memoized, so opening a dialog on the page does not render the viewer and docks
 * again.
 */
const EditorFrame = memo(function EditorFrame() {
  const isLoading = useStore(useTimelineStore, (state) => state.isTimelineLoading)
  const isTimelineWide = useStore(EditorLayoutStore, (state) => state.fullWidthTimeline)
  const { shell, topAssistant, leftSide } = useEditorDocks(isLoading)
  // With a wide timeline the side panel stands in the upper row beside the viewer, otherwise next
  // to the whole split view. Those are different parents, so switching between them mounts the
  // panel anew and loses what it held in its own state.
  return (
    <EditorWorkspace {...shell}>
      {!isTimelineWide && leftSide}
      <SplitView>
        <div className="quobrix-editor-top">
          {isTimelineWide && leftSide}
          <ErrorBoundary level="feature">
            <Viewer />
          </ErrorBoundary>
          <ColorScopes />
          {topAssistant && <AssistantColumn {...topAssistant} />}
        </div>
      </SplitView>
    </EditorWorkspace>
  )
})

function ColorScopes() {
  // The scopes need both the color workspace and the preference, which stays set while another
  // workspace is open.
  const isShown = useStore(
    EditorLayoutStore,
    ({ workspace, preferences }) => workspace === 'color' && preferences.colorScopesOpen,
  )
  if (!isShown) return null
  return (
    <ErrorBoundary level="feature">
      <ColorScopesMonitor onClose={EditorLayoutStore.getState().toggleColorScopes} />
    </ErrorBoundary>
  )
}

/** Taken while the project still opens, as an early press would be the browser's; the dialog then follows. */
function ExportHotkey({ onExport }: { onExport(): void }) {
  const startExport = useEffectEvent(onExport)
  // The key is bound once for the life of the component, and the effect event makes it call the
  // newest onExport without binding again.
  useEffect(() => bindHotkey('EXPORT', () => startExport(), { capture: true }), [])
  return null
}

/**
 * A component rather than a hook in the page, so that mounting and unmounting it turns the hotkeys
 * on and off.
 */
function EditorHotkeys(commands: { onShowShortcuts(): void }) {
  useEditorHotkeys({ onSave: saveOnCommand, ...commands })
  return null
}

/** Ready is what can be shown without anything jumping into its place. */
function useReadiness(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    // Taken back first on each change, so the readiness of one project is never read as that of
    // the next.
    EditorReadiness.setState({ projectId, ready: false })
    if (!isOpen) return
    const settle = () => EditorReadiness.setState({ ready: true })
    // Whichever comes first settles it, a displayed frame or the end of the 1.5 seconds. Later
    // calls set the same value again, which changes nothing.
    const timer = setTimeout(settle, LONGEST_PICTURE_WAIT_MS)
    const unsubscribe = PreviewCaptureStore.subscribe(({ displayedFrame }) => {
      if (displayedFrame !== null) settle()
    })
    return () => {
      // Without this a timer from the project before could report the new one as ready too early.
      clearTimeout(timer)
      unsubscribe()
    }
  }, [projectId, isOpen])
}

/** What works beside the open editor is fetched once it is there. */
function useCompanion(load: () => Promise<Companion>, projectId: string, isOpen: boolean): void {
  // The loader is a dependency, so it has to be a constant of the module: a function written
  // inline would be new on each render and would end and restart the companion every time.
  useEffect(() => {
    if (!isOpen) return
    let isLeft = false
    let end = () => {}
    void load().then((follow) => {
      // The page may be left while the module is still loading. The companion is then not started
      // at all, as the cleanup has already run and nothing would end it.
      if (!isLeft) end = follow(projectId)
    })
    return () => {
      // Covers both cases: the flag stops a start that is still to come, and end stops a companion
      // that is already running. Before the start, end does nothing.
      isLeft = true
      end()
    }
  }, [load, projectId, isOpen])
}

/** Files that no panel takes, as on the picture, become assets of the open project. */
function useFileDrops(isTaking: boolean): void {
  // The returned function is the cleanup, so drops are let go as soon as the page is hidden.
  useEffect(() => (isTaking ? catchFileDrops(document, 'copy', importDropToLibrary) : undefined), [isTaking])
}

/** Puts a part of the editor into the title bar of the window. */
function TitleBarSlot({ slot, children }: { slot: 'menu-host' | 'actions'; children: ReactNode }) {
  // Looked up once, on the first render: the title bar has to be in the document by then, and a
  // later change of slot would not be followed. Without a host nothing is drawn.
  const [host] = useState(() => document.querySelector(`.quobrix-titlebar-${slot}`))
  return host && createPortal(children, host)
}
