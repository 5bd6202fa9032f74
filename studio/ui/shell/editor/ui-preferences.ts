import { findPanelTab, type PanelTabId } from './panel-tabs'

export type EditorWorkspace = 'edit' | 'color' | 'motion'

/** What a workspace looks like when the person comes back to it. */
export interface UiPreferences {
  colorScopesOpen: boolean
  clipInspectorTab: ClipInspectorTab
  activeTab: PanelTabId
  propertiesFullColumn: boolean
}

const CLIP_INSPECTOR_TABS = ['properties', 'effects', 'motion'] as const
type ClipInspectorTab = (typeof CLIP_INSPECTOR_TABS)[number]

const STANDARD: Record<EditorWorkspace, UiPreferences> = {
  edit: {
    colorScopesOpen: false,
    clipInspectorTab: 'properties',
    activeTab: 'media',
    propertiesFullColumn: false,
  },
  color: {
    colorScopesOpen: true,
    clipInspectorTab: 'effects',
    activeTab: 'effects',
    propertiesFullColumn: true,
  },
  motion: {
    colorScopesOpen: false,
    clipInspectorTab: 'motion',
    activeTab: 'effects',
    propertiesFullColumn: true,
  },
}

const TABS_BY_WORKSPACE: Record<EditorWorkspace, readonly PanelTabId[]> = {
  edit: ['media', 'text', 'shapes', 'captions', 'effects', 'audio', 'create', 'canvas'],
  color: ['media', 'effects'],
  motion: ['media', 'text', 'shapes', 'effects', 'create', 'canvas'],
}

/** Each field of a stored record counts only when it is valid. */
export function readUiPreferences(stored: unknown, workspace: EditorWorkspace): UiPreferences {
  const standard = STANDARD[workspace]
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return standard
  const { colorScopesOpen, clipInspectorTab, activeTab, propertiesFullColumn } = stored as Partial<
    Record<keyof UiPreferences, unknown>
  >
  const tab = findPanelTab(activeTab)?.id
  return {
    colorScopesOpen: typeof colorScopesOpen === 'boolean' ? colorScopesOpen : standard.colorScopesOpen,
    clipInspectorTab:
      CLIP_INSPECTOR_TABS.find((known) => known === clipInspectorTab) ?? standard.clipInspectorTab,
    activeTab: tab && TABS_BY_WORKSPACE[workspace].includes(tab) ? tab : standard.activeTab,
    propertiesFullColumn:
      typeof propertiesFullColumn === 'boolean' ? propertiesFullColumn : standard.propertiesFullColumn,
  }
}
