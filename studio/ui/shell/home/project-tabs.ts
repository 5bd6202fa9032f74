import { createStore } from '@/base/store'

interface ProjectTabsState {
  /** Ids, in the order of the tabs. */
  open: readonly string[]
  /** The last closed first. */
  closed: readonly string[]
}

const STORAGE_KEY = 'quobrix:tabs'
const MAX_CLOSED = 10

/** The projects that stand in the title bar, kept for this browser tab. Some may be of another workspace. */
export const ProjectTabsStore = createStore<ProjectTabsState>(() => readStoredTabs())

ProjectTabsStore.subscribe((state) => {
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(state))
  } catch {
    // The tabs then last as long as the page.
  }
})

export function openProjectTab(projectId: string): void {
  const { open, closed } = ProjectTabsStore.getState()
  if (open.includes(projectId)) return
  ProjectTabsStore.setState({ open: [...open, projectId], closed: closed.filter((id) => id !== projectId) })
}

export function closeProjectTabs(projectIds: readonly string[]): void {
  const { open, closed } = ProjectTabsStore.getState()
  const gone = open.filter((id) => projectIds.includes(id))
  if (gone.length === 0) return
  ProjectTabsStore.setState({
    open: open.filter((id) => !gone.includes(id)),
    closed: [...gone.reverse(), ...closed].slice(0, MAX_CLOSED),
  })
}

/** For a deleted project: its tab goes and can't be reopened. */
export function forgetProjectTab(projectId: string): void {
  const { open, closed } = ProjectTabsStore.getState()
  ProjectTabsStore.setState({
    open: open.filter((id) => id !== projectId),
    closed: closed.filter((id) => id !== projectId),
  })
}

/** The tab that takes the place of a closed one: its right neighbour, else the left one, else home. */
export function neighbourTab(projectId: string, open: readonly string[]): string | null {
  const index = open.indexOf(projectId)
  return open[index + 1] ?? open[index - 1] ?? null
}

function readStoredTabs(): ProjectTabsState {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? 'null')
    const { open, closed } = (stored ?? {}) as Partial<Record<keyof ProjectTabsState, unknown>>
    return { open: idsOf(open), closed: idsOf(closed) }
  } catch {
    return { open: [], closed: [] }
  }
}

function idsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((id) => typeof id === 'string') : []
}
