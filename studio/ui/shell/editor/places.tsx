import { type ComponentType, lazy } from 'react'
import type { PanelTab } from './panel-tabs'

export const CanvasGizmos = lazy(async () => ({
  default: (await import('@/render/gizmos/canvas-gizmos')).CanvasGizmos,
}))
export const TimelinePanel = lazy(async () => ({
  default: (await import('@/ui/timeline/timeline-panel')).TimelinePanel,
}))
export const ClipInspector = lazy(async () => ({
  default: (await import('@/ui/panels/inspector/clip-inspector')).ClipInspector,
}))

type AssistantModule = { AgentPanel: ComponentType<{ surface: 'editor' }> }

const [loadAssistant] = Object.values(import.meta.glob<AssistantModule>('@/ui/panels/agent/agent-panel.tsx'))

/** Null in a studio that was built without it. */
export const AgentPanel = loadAssistant
  ? lazy(async () => ({ default: (await loadAssistant()).AgentPanel }))
  : null

/** By page of the side panel, or by category of its library. */
const SIDE_PANELS: Partial<Record<string, ComponentType>> = {
  assets: lazy(async () => ({
    default: (await import('@/ui/panels/media/media-library-panel')).MediaLibraryPanel,
  })),
  canvas: lazy(async () => ({
    default: (await import('@/ui/panels/canvas/canvas-panel')).CanvasPanel,
  })),
}

export function sidePanel(activeTab: string, libraryCategory: string): ComponentType | null {
  return SIDE_PANELS[activeTab === 'library' ? libraryCategory : activeTab] ?? null
}

/** The rail shows no tab that leads nowhere. */
export function hasSidePanel({ pages, categories }: PanelTab): boolean {
  return [...pages.map(({ id }) => id), ...categories].some((name) => SIDE_PANELS[name])
}
