import { useEffect, useEffectEvent } from 'react'
import { bindHotkey, type HotkeyCommand, type HotkeyOptions } from '@/base/hotkeys'
import { stepEditorHistory } from '@/document/core/history'
import { EditorLayoutStore } from './layout-store'
import { transportHotkeys } from './transport'
import { type EditorWorkspace, OFFERED_WORKSPACES } from './ui-preferences'

interface EditorHotkeys {
  onSave?(): void
  onExport?(): void
  onShowShortcuts?(): void
}

/** The keys that act on the whole editor, for as long as it is on the screen. */
export function useEditorHotkeys({ onSave, onExport, onShowShortcuts }: EditorHotkeys): void {
  const save = useEffectEvent(() => onSave?.())
  const startExport = useEffectEvent(() => onExport?.())
  const showShortcuts = useEffectEvent(() => onShowShortcuts?.())
  useEffect(() => {
    const releases = [
      bindHotkey('SAVE', () => save(), { inFormFields: true }),
      bindHotkey('EXPORT', () => startExport(), { capture: true }),
      bindHotkey('SHOW_SHORTCUTS', () => showShortcuts()),
      ...bindAll({
        TOGGLE_TOOLS_PANEL: () => EditorLayoutStore.getState().togglePanel(),
        TOGGLE_ASSISTANT_PANEL: () => EditorLayoutStore.getState().toggleAssistantSidebar(),
        TOGGLE_LEFT_SIDE: () => EditorLayoutStore.getState().toggleLeftSide(),
        TOGGLE_FOCUS_MODE: () => EditorLayoutStore.getState().toggleFocusMode(),
        UNDO: () => void stepEditorHistory('undo'),
        REDO: () => void stepEditorHistory('redo'),
        ...transportHotkeys,
      }),
      bindWorkspace('WORKSPACE_EDIT', 'edit'),
      bindWorkspace('WORKSPACE_COLOR', 'color'),
      bindWorkspace('WORKSPACE_ANIMATE', 'motion'),
    ]
    return () => {
      for (const release of releases) release()
    }
  }, [])
}

function bindWorkspace(command: HotkeyCommand, workspace: EditorWorkspace): () => void {
  const options: HotkeyOptions = { enabled: OFFERED_WORKSPACES.includes(workspace) }
  return bindHotkey(command, () => EditorLayoutStore.getState().setWorkspace(workspace), options)
}

function bindAll(handlers: Partial<Record<HotkeyCommand, () => void>>): (() => void)[] {
  return Object.entries(handlers).map(([command, run]) => bindHotkey(command as HotkeyCommand, run))
}
