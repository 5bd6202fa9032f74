/*
 * Turns an unknown stored value into valid preferences for one workspace, with STANDARD filling in
 * whatever is missing or wrong. TABS_BY_WORKSPACE decides which tabs a workspace accepts.
 */
import { findPanelTab, type PanelTabId } from './panel-tabs'

export type WorkspaceName = 'edit' | 'color' | 'motion'

/** What a workspace looks like when the person comes back to it. */
export interface UiPreferences {
  colorScopesOpen: boolean
  activeTab: PanelTabId
}

/**
 * Each activeTab here must also be listed for its workspace in TABS_BY_WORKSPACE, as the fallback
 * is not checked again.
 */
const STANDARD: Record<WorkspaceName, UiPreferences> = {
  edit: {
    colorScopesOpen: false,
    activeTab: 'media',
  },
  color: {
    colorScopesOpen: true,
    activeTab: 'effects',
  },
  motion: {
    colorScopesOpen: false,
    activeTab: 'effects',
  },
}

const TABS_BY_WORKSPACE: Record<WorkspaceName, readonly PanelTabId[]> = {
  edit: ['media', 'text', 'shapes', 'captions', 'effects', 'create', 'canvas'],
  color: ['media', 'effects'],
  motion: ['media', 'text', 'shapes', 'effects', 'create', 'canvas'],
}

/** Each field of a stored record counts only when it is valid. */
export function readUiPreferences(stored: unknown, workspace: WorkspaceName): UiPreferences {
  const standard = STANDARD[workspace]
  // Gives out the shared STANDARD object itself, so callers must not change it.
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return standard
  const { colorScopesOpen, activeTab } = stored as Partial<Record<keyof UiPreferences, unknown>>
  // A known tab may still not belong here: 'text' stored for color gives way to 'effects', while a
  // valid colorScopesOpen beside it is kept.
  const tab = findPanelTab(activeTab)?.id
  return {
    colorScopesOpen: typeof colorScopesOpen === 'boolean' ? colorScopesOpen : standard.colorScopesOpen,
    activeTab: tab && TABS_BY_WORKSPACE[workspace].includes(tab) ? tab : standard.activeTab,
  }
}
