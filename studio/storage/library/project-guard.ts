/*
 * Ties an abort controller to the media library's current project through a store subscription,
 * which lasts until the caller runs `dispose`.
 */
import type { EditGuard } from '@/base/abort-guard'
import { openWorkspaceScope } from '../session'
import { MediaLibraryStore } from './media-library-store'

/** For a job that belongs to the open project. It also ends with the account, the workspace and the outer guard. */
export function createProjectGuard(
  projectId: string,
  controller: AbortController,
  outer?: EditGuard,
): { guard: EditGuard; dispose(): void; canPublish(): boolean } {
  const scope = openWorkspaceScope()
  const isOpen = () => MediaLibraryStore.getState().currentProjectId === projectId
  const endWithProject = () => {
    if (!isOpen()) controller.abort(new DOMException('Project changed', 'AbortError'))
  }
  const dispose = MediaLibraryStore.subscribe(endWithProject)
  // The subscription reports only later changes, so a project that was already closed has to be
  // noticed here.
  endWithProject()
  const signals = [controller.signal, scope.signal, scope.account.signal]
  return {
    guard: {
      signal: AbortSignal.any(outer ? [...signals, outer.signal] : signals),
      assertCurrent() {
        scope.assertCurrent()
        controller.signal.throwIfAborted()
        outer?.assertCurrent()
      },
    },
    dispose,
    // Leaves out the controller and the outer guard: a cancelled job may still publish while its
    // project is open.
    canPublish: () => isOpen() && !scope.signal.aborted && !scope.account.signal.aborted,
  }
}
