import { createStore } from '@/base/store'

/** The project whose video becomes a series, or gives its series a new style, once its editor is open. */
export const MakeSeriesDialogStore = createStore<{
  projectId: string | null
  open(projectId: string): void
  close(): void
}>((set) => ({
  projectId: null,
  open: (projectId) => set({ projectId }),
  close: () => set({ projectId: null }),
}))
