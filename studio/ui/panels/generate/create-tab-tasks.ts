import { TaskListStore } from '@/creation/generation/task-list'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { isWriting } from '@/ui/kit/is-writing'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'

/** Shows the panel with the results once this work has ended, unless the person is typing or in another project. */
export function trackCreateTabTask(taskKey: string): void {
  const end = TaskListStore.subscribe(({ tasks }) => {
    const task = tasks.find(({ key }) => key === taskKey)
    if (task?.status === 'active') return
    end()
    const hasResult = task !== undefined && task.status !== 'cancelled'
    const isHere = task?.projectId === MediaLibraryStore.getState().currentProjectId
    if (hasResult && isHere && !isWriting()) EditorLayoutStore.getState().showPanelTab('create')
  })
}
