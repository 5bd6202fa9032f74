/*
 * Keeps the arrangement of the editor in one store: the workspace, the tab in the side panel,
 * which columns are open and how wide they are. Starting values come from storage when the store
 * is created; later actions change the state first and then write the part that is kept. The
 * preferences, with the active tab and the color scopes, are stored for each workspace, while open
 * columns and widths apply to all of them. Whether the side panel can be seen depends on three
 * flags together, so toggling and picking go through isSidePanelShown.
 */
import { createStore } from '@/base/store'
import {
  currentPanelTabViewKey,
  type LibraryCategory,
  type PanelTabId,
  type PanelTabState,
  type PanelTabView,
  panelTabViewFor,
  rememberPanelTabView,
} from './panel-tabs'
import { prefixedStorage } from './prefixed-storage'
import { readUiPreferences, type UiPreferences, type WorkspaceName } from './ui-preferences'

type SideColumn = 'panel' | 'assistant' | 'tracks'

interface EditorLayoutState extends PanelTabState {
  workspace: WorkspaceName
  preferences: UiPreferences
  /** The docked side panel. */
  panelOpen: boolean
  /** It shows the inspector rather than a tab. */
  inspecting: boolean
  /** Without rail, side panel and assistant. */
  focusMode: boolean
  /** Without rail and side panel. */
  leftSideHidden: boolean
  /** px; null is the usual width. */
  panelWidth: number | null
  assistantSidebarOpen: boolean
  assistantPanelWidth: number | null
  /** Of the column beside the timeline's lanes. */
  trackHeadersWidth: number | null
  /** The assistant then stands above the timeline, else beside it in the full height. */
  fullWidthTimeline: boolean

  setWorkspace(workspace: WorkspaceName): void
  /** In this workspace. */
  toggleColorScopes(): void
  setPanelOpen(open: boolean): void
  togglePanel(): void
  toggleFocusMode(): void
  toggleLeftSide(): void
  setAssistantSidebarOpen(open: boolean): void
  toggleFullWidthTimeline(): void
  showPanelTab(tab: PanelTabId): void
  showInspector(): void
  /** The rail's choice: what is shown already closes the panel. */
  pickPanelTab(tab: PanelTabId): void
  pickInspector(): void
  showLibraryCategory(category: LibraryCategory): void
  setActiveTab(page: string): void
  /** `persist: false` is for the time of a drag. */
  setSidePanelWidth(column: SideColumn, width: number | null, options?: { persist?: boolean }): void
}

const storage = prefixedStorage('quobrix-studio:editor:', () => 'localStorage' in globalThis)

/**
 * Each value is both the field in the state and the name in storage, so renaming one loses the
 * width stored under the old name.
 */
const WIDTH_FIELDS = {
  panel: 'panelWidth',
  assistant: 'assistantPanelWidth',
  tracks: 'trackHeadersWidth',
} as const

export const EditorLayoutStore = createStore<EditorLayoutState>((set, get) => {
  const preferences = readPreferences('edit')

  // Merges the patch into the preferences of the current workspace and writes the whole record
  // under its name. In 'color', toggling the scopes writes `preferences:color` and leaves
  // `preferences:edit` as it was.
  const keepPreferences = (patch: Partial<UiPreferences>) => {
    const { workspace, preferences } = get()
    const next = { ...preferences, ...patch }
    set({ preferences: next })
    write(`preferences:${workspace}`, next)
  }
  // Clears both flags that could still cover an open panel. Only panel and focus are written,
  // because inspecting and leftSideHidden start as false in each session.
  const showSidePanel = (inspecting: boolean) => {
    set({ panelOpen: true, inspecting, focusMode: false, leftSideHidden: false })
    write('panel', true)
    write('focus', false)
  }
  const openPanelTabView = (view: PanelTabView) => {
    set(rememberPanelTabView(get(), view))
    showSidePanel(false)
    keepPreferences({ activeTab: currentPanelTabViewKey(view) })
  }
  const isSidePanelShown = () => {
    const { panelOpen, focusMode, leftSideHidden } = get()
    return panelOpen && !focusMode && !leftSideHidden
  }

  // A name that was never stored reads as null. Hence `!== false` makes a column open by default,
  // and `=== true` leaves focus mode off.
  return {
    workspace: 'edit',
    preferences,
    ...panelTabViewFor(
      { activeTab: 'assets', libraryCategory: 'text', panelTabViews: {} },
      preferences.activeTab,
    ),
    panelTabViews: {},
    panelOpen: read('panel') !== false,
    inspecting: false,
    focusMode: read('focus') === true,
    leftSideHidden: false,
    panelWidth: readWidth('panelWidth'),
    assistantSidebarOpen: read('assistant') !== false,
    assistantPanelWidth: readWidth('assistantPanelWidth'),
    trackHeadersWidth: readWidth('trackHeadersWidth'),
    fullWidthTimeline: read('wideTimeline') !== false,

    setWorkspace(workspace) {
      // The tab and scopes last used in that workspace come back from storage. The workspace is
      // not stored itself, so a new session begins in 'edit'.
      const preferences = readPreferences(workspace)
      set({ workspace, preferences, ...panelTabViewFor(get(), preferences.activeTab) })
    },
    toggleColorScopes: () => keepPreferences({ colorScopesOpen: !get().preferences.colorScopesOpen }),
    setPanelOpen(panelOpen) {
      if (panelOpen) showSidePanel(get().inspecting)
      else {
        set({ panelOpen })
        write('panel', panelOpen)
      }
    },
    // With panelOpen true but focus mode on, the panel is not shown, so this opens it and ends
    // focus mode instead of closing what nobody sees.
    togglePanel: () => get().setPanelOpen(!isSidePanelShown()),
    toggleFocusMode() {
      set(({ focusMode }) => ({ focusMode: !focusMode }))
      // Read again after set, so the new value is the one written.
      write('focus', get().focusMode)
    },
    toggleLeftSide: () => set(({ leftSideHidden }) => ({ leftSideHidden: !leftSideHidden })),
    setAssistantSidebarOpen(assistantSidebarOpen) {
      set({ assistantSidebarOpen })
      write('assistant', assistantSidebarOpen)
    },
    toggleFullWidthTimeline() {
      set(({ fullWidthTimeline }) => ({ fullWidthTimeline: !fullWidthTimeline }))
      write('wideTimeline', get().fullWidthTimeline)
    },
    showPanelTab: (tab) => openPanelTabView(panelTabViewFor(get(), tab)),
    showInspector: () => showSidePanel(true),
    pickPanelTab(tab) {
      // While the inspector covers the tab, picking that same tab shows it rather than closing the
      // panel.
      const isShown = isSidePanelShown() && !get().inspecting && currentPanelTabViewKey(get()) === tab
      if (isShown) get().setPanelOpen(false)
      else get().showPanelTab(tab)
    },
    pickInspector() {
      if (isSidePanelShown() && get().inspecting) get().setPanelOpen(false)
      else get().showInspector()
    },
    showLibraryCategory: (libraryCategory) => openPanelTabView({ activeTab: 'library', libraryCategory }),
    setActiveTab: (activeTab) => openPanelTabView({ activeTab, libraryCategory: get().libraryCategory }),
    setSidePanelWidth(column, width, { persist = true } = {}) {
      const field = WIDTH_FIELDS[column]
      set({ [field]: width })
      // Without persist the width changes in the state alone; the call that ends a drag has to
      // persist it.
      if (persist) write(field, width)
    },
  }
})

function readPreferences(workspace: WorkspaceName): UiPreferences {
  return readUiPreferences(read(`preferences:${workspace}`), workspace)
}

function readWidth(name: string): number | null {
  const width = read(name)
  return typeof width === 'number' ? width : null
}

/**
 * An absent name becomes the text 'null' and so parses to null; text that is not valid JSON ends
 * in the same null.
 */
function read(name: string): unknown {
  try {
    return JSON.parse(storage.getItem(name) ?? 'null')
  } catch {
    return null
  }
}

function write(name: string, value: unknown): void {
  storage.setItem(name, JSON.stringify(value))
}
