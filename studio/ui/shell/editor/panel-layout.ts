import { useMemo, useState, useSyncExternalStore } from 'react'
import { useStore } from '@/base/use-store'
import { hasAssistant } from './assistant-place'
import { EditorLayoutStore } from './layout-store'
import { type PanelLayout, RAIL_WIDTH, solvePanelWidths } from './panel-widths'
import { readStoredTimelineSize } from './timeline-split'

type LayoutState = ReturnType<typeof EditorLayoutStore.getState>

/** The columns as they are now, solved again with each change of the window or of what is open. */
export function useResponsivePanelLayout(): PanelLayout {
  const viewportWidth = useSyncExternalStore(subscribeToWindowSize, () => innerWidth)
  const state = useStore(EditorLayoutStore, (layout) => layout)
  return useMemo(() => solveLayout(state, viewportWidth), [state, viewportWidth])
}

/** What the editor that is about to appear will measure, for what stands in its place. */
export function useInitialEditorSizes(): {
  assistant: number
  panel: number
  rail: number
  timeline: number
} {
  const [sizes] = useState(() => {
    const { assistant, panel, rail } = solveLayout(EditorLayoutStore.getState(), innerWidth)
    return {
      assistant: assistant.width,
      panel: panel.width,
      rail: rail ? RAIL_WIDTH : 0,
      timeline: readStoredTimelineSize(),
    }
  })
  return sizes
}

/** Opens the assistant; where it finds no column beside the side panel, that one makes room. */
export function openAssistant(): void {
  const { focusMode, toggleFocusMode, setAssistantSidebarOpen, setPanelOpen } = EditorLayoutStore.getState()
  if (focusMode) toggleFocusMode()
  setAssistantSidebarOpen(true)
  const hasColumn = EditorLayoutStore.getState().workspace !== 'color'
  if (hasColumn && !isAssistantShown()) setPanelOpen(false)
}

/** The agent begins with what the person asked for on home, and they can follow it. */
export function arrangeForRequest(): void {
  EditorLayoutStore.getState().setWorkspace('edit')
  openAssistant()
}

export function toggleAssistant(): void {
  if (isAssistantShown()) EditorLayoutStore.getState().setAssistantSidebarOpen(false)
  else if (hasAssistant()) openAssistant()
}

function isAssistantShown(): boolean {
  return solveLayout(EditorLayoutStore.getState(), innerWidth).assistant.mode === 'column'
}

function solveLayout(state: LayoutState, viewportWidth: number): PanelLayout {
  return solvePanelWidths({
    viewportWidth,
    assistant: {
      available: hasAssistant(),
      open: state.assistantSidebarOpen,
      width: state.assistantPanelWidth,
    },
    panel: { open: state.panelOpen, width: state.panelWidth },
    focus: state.focusMode || state.workspace === 'color',
    leftSideHidden: state.leftSideHidden,
  })
}

function subscribeToWindowSize(listener: () => void): () => void {
  addEventListener('resize', listener)
  return () => removeEventListener('resize', listener)
}
