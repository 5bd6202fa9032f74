import { createStore } from '@/base/store'

interface MatchingVideo {
  fileName: string
  width: number
  height: number
  fps: number
}

interface ProjectMediaMatchState {
  isOpen: boolean
  /** What the open dialog asks about. */
  offer: { projectId: string; video: MatchingVideo } | null
  /** Once a project. */
  requestProjectMediaMatch(projectId: string, video: MatchingVideo): void
  close(): void
  hasHandledProjectMediaMatch(projectId: string): boolean
  /** Without asking. */
  markProjectMediaMatchHandled(projectId: string): void
}

/** Offers to take the project's size and rate from its first video. */
export const ProjectMediaMatchStore = createStore<ProjectMediaMatchState>((set, get) => {
  const handled = new Set<string>()
  return {
    isOpen: false,
    offer: null,
    requestProjectMediaMatch(projectId, video) {
      if (get().isOpen || handled.has(projectId)) return
      handled.add(projectId)
      set({ isOpen: true, offer: { projectId, video } })
    },
    close: () => set({ isOpen: false, offer: null }),
    hasHandledProjectMediaMatch: (projectId) => handled.has(projectId),
    markProjectMediaMatchHandled: (projectId) => {
      handled.add(projectId)
    },
  }
})
