/*
 * Gathers the large parts of the editor as lazy components, each of which can also be fetched
 * ahead through `load`. The side panel finds its content in one table, by page or, when the page
 * is `library`, by category. `loadFirstParts` uses the same lookup to fetch what the stored layout
 * is about to show, while `hasSidePanel` and `isPanelOffered` decide what may be offered at all.
 */
import type { ComponentProps, ComponentType } from 'react'
import { hostedAccount } from '@/storage/session'
import { type LazyPart, lazyPart } from '@/ui/kit/lazy-part'
import { hasAssistant } from './assistant-place'
import { EditorLayoutStore } from './layout-store'
import type { PanelTab } from './panel-tabs'

export const CanvasGizmos = lazyPart(async () => (await import('@/ui/canvas/canvas-gizmos')).CanvasGizmos)
export const TrackPicker = lazyPart(
  async () => (await import('@/ui/panels/tracking/track-picker')).TrackPicker,
)
export const PointedBoxPicker = lazyPart(
  async () => (await import('@/ui/panels/agent/pointed-box-picker')).PointedBoxPicker,
)
export const TimelinePanel = lazyPart(
  async () => (await import('@/ui/timeline/timeline-panel')).TimelinePanel,
)
export const MotionPanel = lazyPart(async () => (await import('@/ui/panels/motion/motion-panel')).MotionPanel)
export const ClipInspector = lazyPart(
  async () => (await import('@/ui/panels/inspector/clip-inspector')).ClipInspector,
)
export const ColorPage = lazyPart(async () => (await import('@/ui/panels/color/color-page')).ColorPage)
export const ColorScopesMonitor = lazyPart(
  async () => (await import('@/ui/panels/color/color-scopes-monitor')).ColorScopesMonitor,
)

export const ExportDialog = lazyPart(
  async () => (await import('@/ui/panels/export/export-dialog')).ExportDialog,
)
export const AgentPanel = lazyPart(async () => (await import('@/ui/panels/agent/agent-panel')).AgentPanel)

/**
 * Besides rendering, every entry must have `load`, because `loadFirstParts` calls it on whatever
 * the table returns.
 */
type SidePanelContent = ComponentType & Pick<LazyPart<object>, 'load'>

const LibraryPanel = lazyPart(async () => (await import('@/ui/panels/library/library-panel')).LibraryPanel)

/**
 * Several categories share one lazy panel and differ in `page`. The wrapper is a plain function,
 * so `load` is attached by hand. It is made once per entry, as a new function on each render would
 * make React mount the panel afresh.
 */
const libraryPage = (page: ComponentProps<typeof LibraryPanel>['page']): SidePanelContent =>
  Object.assign(() => <LibraryPanel page={page} />, { load: LibraryPanel.load })

/** By page of the side panel, or by category of its library. */
const SIDE_PANELS: Partial<Record<string, SidePanelContent>> = {
  assets: lazyPart(async () => (await import('@/ui/panels/media/media-library-panel')).MediaLibraryPanel),
  canvas: lazyPart(async () => (await import('@/ui/panels/canvas/canvas-panel')).CanvasPanel),
  layers: lazyPart(async () => (await import('@/ui/panels/layers/layer-tree-panel')).LayerTreePanel),
  text: libraryPage('text'),
  shapes: libraryPage('shapes'),
  effects: libraryPage('effects'),
  transitions: libraryPage('transitions'),
  animations: libraryPage('animations'),
  shaders: libraryPage('shaders'),
  captions: lazyPart(async () => (await import('@/ui/panels/captions/caption-editor')).CaptionPanel),
  '3d': lazyPart(async () => (await import('@/ui/panels/create/scene3d-dock')).Scene3DDock),
  create: lazyPart(async () => (await import('@/ui/panels/generate/generate-panel')).GeneratePanel),
  stock: lazyPart(async () => (await import('@/ui/panels/stock/stock-browser')).StockBrowser),
  lottie: lazyPart(async () => (await import('@/ui/panels/stock/lottie-browser')).LottieBrowser),
}

/** Those that need an account at the hosted service. */
const HOSTED_PANELS: ReadonlySet<string> = new Set(['create', 'stock'])

/** What the editor shows first, so that it appears in one piece. Whatever fails here fails again where it belongs. */
export async function loadFirstParts(): Promise<void> {
  const { workspace, activeTab, libraryCategory } = EditorLayoutStore.getState()
  // Every workspace needs an entry here; the one chosen is the part to load for it.
  const below = { edit: TimelinePanel, motion: MotionPanel, color: ColorPage }[workspace]
  const assistant = hasAssistant() ? [AgentPanel, PointedBoxPicker] : []
  const parts = [below, sidePanel(activeTab, libraryCategory), CanvasGizmos, TrackPicker, ...assistant]
  // `allSettled` waits for every part and never rejects, so one that fails to load does not stop
  // the others. The `?.` covers a page or category that has no entry, for which `sidePanel` gives
  // null.
  await Promise.allSettled(parts.map((part) => part?.load()))
}

/**
 * Pages and categories share the table's keys, so a new page must not take the name of a category.
 * This is a lookup alone; accounts and settings are considered in `isPanelOffered`.
 */
export function sidePanel(activeTab: string, libraryCategory: string): SidePanelContent | null {
  return SIDE_PANELS[activeTab === 'library' ? libraryCategory : activeTab] ?? null
}

/** The rail shows no tab that leads nowhere. */
export function hasSidePanel({ pages, categories }: PanelTab): boolean {
  // One offered page or category is enough. Without a hosted account the media tab stays because
  // of `assets`, though `stock` drops out, whereas the create tab, which has nothing but `create`,
  // goes.
  return [...pages, ...categories].some(isPanelOffered)
}

/** A page or a category, by its name. */
export function isPanelOffered(name: string): boolean {
  // The animations need a catalogue set at build time; without it the category is left out even
  // though it has a panel.
  if (name === 'lottie' && !import.meta.env.VITE_LOTTIE_CATALOGUE) return false
  // The account is read at each call and not watched, so a caller has to ask again after it
  // changes.
  return SIDE_PANELS[name] !== undefined && (!HOSTED_PANELS.has(name) || hostedAccount() !== null)
}
