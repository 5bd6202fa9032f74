import { firstOf } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import type { TextIn } from '@/base/translate'

/** What the library of made things is sorted into. */
export type LibraryCategory = TextIn<'editor.libraryCategories'>

/** What the side panel shows: a page of its own, or `library` on one of its categories. */
export interface PanelTabView {
  activeTab: string
  libraryCategory: LibraryCategory
}

export interface PanelTab {
  id: PanelTabId
  /** Pages beside those of the library. */
  pages: readonly ('assets' | 'create' | 'canvas' | 'layers')[]
  categories: readonly LibraryCategory[]
}

export type PanelTabId = 'media' | 'text' | 'shapes' | 'captions' | 'effects' | 'create' | 'canvas'

const MEDIA_TAB: PanelTab = { id: 'media', pages: ['assets'], categories: ['stock'] }

/** The rail from top to bottom; the last tab stands at its end. */
export const PANEL_TAB_GROUPS: readonly (readonly PanelTab[])[] = [
  [
    MEDIA_TAB,
    { id: 'text', pages: [], categories: ['text'] },
    { id: 'shapes', pages: [], categories: ['shapes', 'lottie', '3d'] },
    { id: 'captions', pages: [], categories: ['captions'] },
  ],
  [
    {
      id: 'effects',
      pages: [],
      categories: ['effects', 'transitions', 'animations', 'shaders'],
    },
    { id: 'create', pages: ['create'], categories: [] },
  ],
  [
    {
      id: 'canvas',
      pages: ['canvas', 'layers'],
      categories: [],
    },
  ],
]

const PANEL_TABS = PANEL_TAB_GROUPS.flat()

export interface PanelTabState extends PanelTabView {
  /** The last view of each tab, by its key. */
  panelTabViews: Partial<Record<PanelTabId, PanelTabView>>
}

export function findPanelTab(id: unknown): PanelTab | undefined {
  return PANEL_TABS.find((tab) => tab.id === id)
}

/** The tab that the view belongs to. */
export function currentPanelTab({ activeTab, libraryCategory }: PanelTabView): PanelTab {
  const tab = PANEL_TABS.find(({ pages, categories }) =>
    activeTab === 'library' ? categories.includes(libraryCategory) : pages.some((page) => page === activeTab),
  )
  return tab ?? MEDIA_TAB
}

export function currentPanelTabViewKey(view: PanelTabView): PanelTabId {
  return currentPanelTab(view).id
}

/** The current view when it is of this tab, else the tab's last one, else its first. */
export function panelTabViewFor(state: PanelTabState, id: PanelTabId): PanelTabView {
  const { activeTab, libraryCategory, panelTabViews } = state
  if (currentPanelTabViewKey(state) === id) return { activeTab, libraryCategory }
  return (
    panelTabViews[id] ??
    standardView(
      entryWhere(PANEL_TABS, (tab) => tab.id === id),
      libraryCategory,
    )
  )
}

export function rememberPanelTabView(state: PanelTabState, view: PanelTabView): PanelTabState {
  return { ...view, panelTabViews: { ...state.panelTabViews, [currentPanelTabViewKey(view)]: view } }
}

function standardView({ pages, categories }: PanelTab, libraryCategory: LibraryCategory): PanelTabView {
  const page = pages[0]
  return page
    ? { activeTab: page, libraryCategory }
    : { activeTab: 'library', libraryCategory: firstOf(categories) }
}
