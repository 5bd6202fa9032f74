/*
 * Starts, stops, pauses and resumes folder imports for the current project. Starting and resuming
 * go through `run`, which puts failures into the intake store for the bar to show. Picking is
 * stopped through the controller in `FolderPickStore`, a running import through
 * `pauseFolderIntake`.
 */
import { isAbortError } from '@/base/failures'
import { createStore } from '@/base/store'
import { reasonOf } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import {
  FolderIntakeStore,
  importMediaFolder,
  pauseFolderIntake,
  resumeFolderIntake,
} from '@/storage/library/folder-intake'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** The person picks a folder, or it is being looked through. */
export const FolderPickStore = createStore<{ picking: AbortController | null }>(() => ({ picking: null }))

/** A folder is chosen or imported, or footage is described: nothing else can be prepared meanwhile. */
export function useIsPreparing(): boolean {
  // Each selector yields a boolean, so progress within a phase does not redraw the caller.
  const isPicking = useStore(FolderPickStore, ({ picking }) => picking !== null)
  const isImporting = useStore(FolderIntakeStore, ({ job }) => job?.phase === 'importing')
  const isAnalyzing = useStore(MediaLibraryStore, ({ analysisProgress }) => analysisProgress !== null)
  return isPicking || isImporting || isAnalyzing
}

export async function addMediaFolder(): Promise<void> {
  const picking = new AbortController()
  FolderPickStore.setState({ picking })
  await run((projectId) => importMediaFolder(projectId, picking))
  // A later call may have stored its own controller, which must stay reachable for `stopPicking`.
  if (FolderPickStore.getState().picking === picking) FolderPickStore.setState({ picking: null })
}

export function stopPicking(): void {
  FolderPickStore.getState().picking?.abort()
}

export function resumeIntake(): Promise<void> {
  // This controller is not stored, so `stopPicking` does not reach a resumed import; pausing does.
  return run((projectId) => resumeFolderIntake(projectId, new AbortController()))
}

export function pauseIntake(): void {
  const { currentProjectId } = MediaLibraryStore.getState()
  if (currentProjectId) pauseFolderIntake(currentProjectId)
}

async function run(work: (projectId: string) => Promise<unknown>): Promise<void> {
  const { currentProjectId } = MediaLibraryStore.getState()
  if (!currentProjectId) return
  FolderIntakeStore.setState({ error: null })
  try {
    await work(currentProjectId)
  } catch (error) {
    // The person stopped it, so there is no error to show.
    if (isAbortError(error)) return
    FolderIntakeStore.setState({ error: reasonOf(error, 'errors.importFailed') })
  }
}
