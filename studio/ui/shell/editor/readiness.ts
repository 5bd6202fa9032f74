import { createStore } from '@/base/store'

/** Whose project the editor shows, and whether it is loaded and drawn far enough to be seen. */
export const EditorReadiness = createStore<{ projectId: string | null; ready: boolean }>(() => ({
  projectId: null,
  ready: false,
}))
