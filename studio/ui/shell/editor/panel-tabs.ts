/** What the library of made things is sorted into; the names stand under `editor.libraryCategories`. */
export const LIBRARY_CATEGORIES = {
  text: 'Text',
  shapes: 'Shapes',
  captions: 'Captions',
  animations: 'Animations',
  transitions: 'Transitions',
  effects: 'Effects',
  shaders: 'Shaders',
  lottie: 'Lottie',
  stock: 'Stock',
  music: 'Music',
  sounds: 'Sounds',
  '3d': '3D',
} as const

export type LibraryCategory = keyof typeof LIBRARY_CATEGORIES

/** What the side panel shows: a page of its own, or `library` on one of its categories. */
export interface PanelTabView {
  activeTab: string
  libraryCategory: LibraryCategory
}

export interface PanelTab {
  id: PanelTabId
  label: string
  /** Pages beside those of the library. */
  pages: readonly { id: string; label: string }[]
  categories: readonly LibraryCategory[]
}

export type PanelTabId = 'media' | 'text' | 'shapes' | 'captions' | 'effects' | 'audio' | 'create' | 'canvas'

/** The rail from top to bottom; the last tab stands at its end. */
export const PANEL_TAB_GROUPS: readonly (readonly PanelTab[])[] = [
  [
    { id: 'media', label: 'Assets', pages: [{ id: 'assets', label: 'Assets' }], categories: ['stock'] },
    { id: 'text', label: 'Text', pages: [], categories: ['text'] },
    { id: 'shapes', label: 'Shapes', pages: [], categories: ['shapes', 'lottie', '3d'] },
    { id: 'captions', label: 'Captions', pages: [], categories: ['captions'] },
  ],
  [
    {
      id: 'effects',
      label: 'Effects',
      pages: [],
      categories: ['effects', 'transitions', 'animations', 'shaders'],
    },
    { id: 'audio', label: 'Sound', pages: [], categories: ['music', 'sounds'] },
    { id: 'create', label: 'Create', pages: [{ id: 'create', label: 'Create' }], categories: [] },
  ],
  [
    {
      id: 'canvas',
      label: 'Canvas',
      pages: [
        { id: 'canvas', label: 'Canvas' },
        { id: 'layers', label: 'Layers' },
      ],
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
export function currentPanelTabViewKey({ activeTab, libraryCategory }: PanelTabView): PanelTabId {
  const tab = PANEL_TABS.find(({ pages, categories }) =>
    activeTab === 'library'
      ? categories.includes(libraryCategory)
      : pages.some((page) => page.id === activeTab),
  )
  return tab?.id ?? 'media'
}

/** The current view when it is of this tab, else the tab's last one, else its first. */
export function panelTabViewFor(state: PanelTabState, id: PanelTabId): PanelTabView {
  const { activeTab, libraryCategory, panelTabViews } = state
  if (currentPanelTabViewKey(state) === id) return { activeTab, libraryCategory }
  return panelTabViews[id] ?? standardView(findPanelTab(id)!, libraryCategory)
}

export function rememberPanelTabView(state: PanelTabState, view: PanelTabView): PanelTabState {
  return { ...view, panelTabViews: { ...state.panelTabViews, [currentPanelTabViewKey(view)]: view } }
}

function standardView({ pages, categories }: PanelTab, libraryCategory: LibraryCategory): PanelTabView {
  const page = pages[0]
  return page
    ? { activeTab: page.id, libraryCategory }
    : { activeTab: 'library', libraryCategory: categories[0]! }
}
