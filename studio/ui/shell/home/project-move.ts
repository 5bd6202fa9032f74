import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { currentWorkspace, isScopeError } from '@/storage/session'
import { prefixedStorage } from '../editor/prefixed-storage'
import { storageFailureText } from '../start/storage-failure'
import { chooseFolder } from '../start/workspace-access'

const TARGET = 'move-to'
const kept = prefixedStorage('quobrix:projects:', () => true)

/** How much of the move is done, from 0 to 1; null without one. */
export const ProjectMoveStore = createStore<{ share: number | null }>(() => ({ share: null }))

/** The projects of the browser's own storage follow into this workspace once it is open. */
export function planProjectMove(workspaceId: string): void {
  kept.setItem(TARGET, workspaceId)
}

/** Begins the planned move, or goes on with one that was cut off. */
export async function continueProjectMove(): Promise<void> {
  const workspace = currentWorkspace()
  const isPlanned = workspace !== null && kept.getItem(TARGET) === workspace.workspaceId
  if (!isPlanned || ProjectMoveStore.getState().share !== null) return
  ProjectMoveStore.setState({ share: 0 })
  try {
    const { movePrivateProjects } = await import('@/storage/workspace/private-projects')
    const { moved, left, failure } = await movePrivateProjects((share) =>
      ProjectMoveStore.setState({ share }),
    )
    kept.removeItem(TARGET)
    await reloadOwnWork()
    if (failure)
      tellFailure(workspace.workspaceId, translate('workspaces.someLeft', { count: left }), failure)
    else if (moved > 0) {
      notices.success(translate('workspaces.moved', { count: moved, name: workspace.name }))
    }
  } catch (error) {
    // What is left of it comes with the next start.
    if (isScopeError(error)) return
    tellFailure(workspace.workspaceId, translate('workspaces.moveFailed'), error)
  } finally {
    ProjectMoveStore.setState({ share: null })
  }
}

export function moveProjectsHere(workspaceId: string): Promise<void> {
  planProjectMove(workspaceId)
  return continueProjectMove()
}

/** The desktop's window has no projects of its own: they come from the folder of a browser, and stay there too. */
export async function copyProjectsHere(): Promise<void> {
  const title = translate('workspaces.copyHere')
  const folder = await chooseFolder('copy')
  const workspace = currentWorkspace()
  if (!folder || !workspace || ProjectMoveStore.getState().share !== null) return
  ProjectMoveStore.setState({ share: 0 })
  try {
    const { copyProjectsOfFolder } = await import('@/storage/workspace/private-projects')
    const { moved, failure } = await copyProjectsOfFolder(folder, (share) =>
      ProjectMoveStore.setState({ share }),
    )
    await reloadOwnWork()
    if (moved > 0) notices.success(translate('workspaces.moved', { count: moved, name: workspace.name }))
    if (failure) throw failure
  } catch (error) {
    if (!isScopeError(error)) notices.error(title, { description: storageFailureText(error) })
  } finally {
    ProjectMoveStore.setState({ share: null })
  }
}

/** Lists that were read before hold nothing of what has come, and would be written so. */
async function reloadOwnWork(): Promise<void> {
  const [{ BlueprintStore }, { SeriesStore }] = await Promise.all([
    import('@/creation/home/blueprints'),
    import('@/creation/series/series-store'),
  ])
  await Promise.all([BlueprintStore.getState().reload(), SeriesStore.getState().reload()])
}

function tellFailure(workspaceId: string, title: string, error: unknown): void {
  notices.error(title, {
    description: storageFailureText(error),
    action: { label: translate('common.retry'), onClick: () => void moveProjectsHere(workspaceId) },
  })
}
