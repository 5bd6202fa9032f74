import { type ComponentType, lazy } from 'react'
import { hostedAccount } from '@/storage/session'
import type { PanelTab } from './panel-tabs'

export const CanvasGizmos = lazy(async () => ({
  default: (await import('@/ui/canvas/canvas-gizmos')).CanvasGizmos,
}))
export const TrackPicker = lazy(async () => ({
  default: (await import('@/ui/panels/tracking/track-picker')).TrackPicker,
}))
export const PointedBoxPicker = lazy(async () => ({
  default: (await import('@/ui/panels/agent/pointed-box-picker')).PointedBoxPicker,
}))
export const TimelinePanel = lazy(async () => ({
  default: (await import('@/ui/timeline/timeline-panel')).TimelinePanel,
}))
export const MotionPanel = lazy(async () => ({
  default: (await import('@/ui/panels/motion/motion-panel')).MotionPanel,
}))
export const ClipInspector = lazy(async () => ({
  default: (await import('@/ui/panels/inspector/clip-inspector')).ClipInspector,
}))
export const ColorPage = lazy(async () => ({
  default: (await import('@/ui/panels/color/color-page')).ColorPage,
}))
export const ColorScopesMonitor = lazy(async () => ({
  default: (await import('@/ui/panels/color/color-scopes-monitor')).ColorScopesMonitor,
}))

/** `active` is given to categories of the library, which stay while others are shown. */
type SidePanelContent = ComponentType<{ active?: boolean }>

const LibraryPanel = lazy(async () => ({
  default: (await import('@/ui/panels/library/library-panel')).LibraryPanel,
}))

/** By page of the side panel, or by category of its library. */
const SIDE_PANELS: Partial<Record<string, SidePanelContent>> = {
  assets: lazy(async () => ({
    default: (await import('@/ui/panels/media/media-library-panel')).MediaLibraryPanel,
  })),
  canvas: lazy(async () => ({
    default: (await import('@/ui/panels/canvas/canvas-panel')).CanvasPanel,
  })),
  layers: lazy(async () => ({
    default: (await import('@/ui/panels/layers/layer-tree-panel')).LayerTreePanel,
  })),
  text: () => <LibraryPanel page="text" />,
  shapes: () => <LibraryPanel page="shapes" />,
  effects: () => <LibraryPanel page="effects" />,
  transitions: () => <LibraryPanel page="transitions" />,
  animations: () => <LibraryPanel page="animations" />,
  shaders: () => <LibraryPanel page="shaders" />,
  captions: lazy(async () => ({
    default: (await import('@/ui/panels/captions/caption-editor')).CaptionPanel,
  })),
  '3d': lazy(async () => ({
    default: (await import('@/ui/panels/create/scene3d-dock')).Scene3DDock,
  })),
  create: lazy(async () => ({
    default: (await import('@/ui/panels/generate/generate-panel')).GeneratePanel,
  })),
  stock: lazy(async () => ({
    default: (await import('@/ui/panels/stock/stock-browser')).StockBrowser,
  })),
  lottie: lazy(async () => ({
    default: (await import('@/ui/panels/stock/lottie-browser')).LottieBrowser,
  })),
}

/** Those that need an account at the hosted service. */
const HOSTED_PANELS: ReadonlySet<string> = new Set(['create', 'stock'])

export function sidePanel(activeTab: string, libraryCategory: string): SidePanelContent | null {
  return SIDE_PANELS[activeTab === 'library' ? libraryCategory : activeTab] ?? null
}

/** The rail shows no tab that leads nowhere. */
export function hasSidePanel({ pages, categories }: PanelTab): boolean {
  return [...pages, ...categories].some(isPanelOffered)
}

/** A page or a category, by its name. */
export function isPanelOffered(name: string): boolean {
  if (name === 'lottie' && !import.meta.env.VITE_LOTTIE_CATALOGUE) return false
  return SIDE_PANELS[name] !== undefined && (!HOSTED_PANELS.has(name) || hostedAccount() !== null)
}
