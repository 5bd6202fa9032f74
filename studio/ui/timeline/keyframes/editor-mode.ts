import { createStore } from '@/base/store'

interface KeyframeEditorMode {
  mode: 'dopesheet' | 'graph'
  setMode(mode: 'dopesheet' | 'graph'): void
}

/** What the keyframe editor shows: rows of keys, or their values as curves. */
export const KeyframeEditorModeStore = createStore<KeyframeEditorMode>((set) => ({
  mode: 'dopesheet',
  setMode: (mode) => set({ mode }),
}))
