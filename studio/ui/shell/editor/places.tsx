import { type ComponentType, lazy, type ReactNode } from 'react'
import type { Size } from '@/base/geometry'
import type { PanelTab } from './panel-tabs'

const files = import.meta.glob<Record<string, unknown>>([
  '@/render/gizmos/canvas-gizmos.tsx',
  '@/ui/timeline/timeline-panel.tsx',
  '@/ui/panels/agent/agent-panel.tsx',
  '@/ui/panels/media/media-library-panel.tsx',
  '@/ui/panels/inspector/clip-inspector.tsx',
])

interface TimelinePanelProps {
  isMinimized: boolean
  onToggleMinimized(): void
  addMenu: ReactNode
}

export const CanvasGizmos = place<{ playerSize: Size; projectSize: Size }>('CanvasGizmos', 'canvas-gizmos')
export const TimelinePanel = place<TimelinePanelProps>('TimelinePanel', 'timeline-panel')
export const AgentPanel = place<{ surface: 'editor' }>('AgentPanel', 'agent-panel')
export const ClipInspector = place('ClipInspector', 'clip-inspector')

/** By page of the side panel, or by category of its library. */
const SIDE_PANELS: Partial<Record<string, ComponentType | null>> = {
  assets: place('MediaLibraryPanel', 'media-library-panel'),
}

export function sidePanel(activeTab: string, libraryCategory: string): ComponentType | null {
  return SIDE_PANELS[activeTab === 'library' ? libraryCategory : activeTab] ?? null
}

/** The rail shows no tab that leads nowhere. */
export function hasSidePanel({ pages, categories }: PanelTab): boolean {
  return [...pages.map(({ id }) => id), ...categories].some((name) => SIDE_PANELS[name])
}

/** Null while the studio is built without it. */
function place<Props = object>(name: string, file: string): ComponentType<Props> | null {
  const load = Object.entries(files).find(([path]) => path.endsWith(`/${file}.tsx`))?.[1]
  return load ? lazy(async () => ({ default: (await load())[name] as ComponentType<Props> })) : null
}
