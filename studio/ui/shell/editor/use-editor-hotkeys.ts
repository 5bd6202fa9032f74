/*
 * Binds the editor's hotkeys when the calling component mounts and releases them when it unmounts.
 * Commands go to the layout store, the history, the transport table or the two callbacks of the
 * caller. A pointerup listener on the window works alongside: it takes the focus off controls that
 * use the arrow keys themselves, so that these keys reach the timeline again.
 */
import { useEffect, useEffectEvent } from 'react'
import { bindHotkey, type HotkeyCommand } from '@/base/hotkeys'
import { SceneBrowserStore } from '@/local-ai/search/scene-browser'
import { stepHistory } from './history-step'
import { EditorLayoutStore } from './layout-store'
import { toggleAssistant } from './panel-layout'
import { transportHotkeys } from './transport'
import type { WorkspaceName } from './ui-preferences'

interface EditorHotkeys {
  onSave?(): void
  onShowShortcuts?(): void
}

/** These move by the arrow keys, Home and End. */
const STEPPED = '[data-slot="slider-thumb"], [role="radio"], [role="tab"], [role="separator"]'

/** The keys that act on the whole editor, for as long as it is on the screen. */
export function useEditorHotkeys({ onSave, onShowShortcuts }: EditorHotkeys): void {
  // The effect below runs once, so it would hold on to the first callbacks for good. An effect
  // event calls the ones from the latest drawing without binding the keys again.
  const save = useEffectEvent(() => onSave?.())
  const showShortcuts = useEffectEvent(() => onShowShortcuts?.())
  useEffect(() => {
    // Each binding returns its release, and all of them must be in this list: one left out would
    // go on acting after the editor is gone.
    const releases = [
      bindHotkey('SAVE', () => save(), { inFormFields: true }),
      bindHotkey('OPEN_SCENE_BROWSER', toggleSceneBrowser, { capture: true, inFormFields: true }),
      bindHotkey('SHOW_SHORTCUTS', () => showShortcuts()),
      ...bindAll({
        // The store is asked at each press, not once at binding, so the call works on the state of
        // that moment. The transport table is spread last and would win if a command were in both.
        TOGGLE_TOOLS_PANEL: () => EditorLayoutStore.getState().togglePanel(),
        TOGGLE_ASSISTANT_PANEL: toggleAssistant,
        TOGGLE_LEFT_SIDE: () => EditorLayoutStore.getState().toggleLeftSide(),
        TOGGLE_FOCUS_MODE: () => EditorLayoutStore.getState().toggleFocusMode(),
        UNDO: () => stepHistory('undo'),
        REDO: () => stepHistory('redo'),
        ...transportHotkeys,
      }),
      bindWorkspace('WORKSPACE_EDIT', 'edit'),
      bindWorkspace('WORKSPACE_COLOR', 'color'),
      bindWorkspace('WORKSPACE_ANIMATE', 'motion'),
    ]
    window.addEventListener('pointerup', leaveStepped)
    return () => {
      for (const release of releases) release()
      window.removeEventListener('pointerup', leaveStepped)
    }
  }, [])
}

/** After the pointer the next key means the timeline again; a dialog keeps the focus. */
function leaveStepped(): void {
  // The resize handles have the role separator, so after a drag they would keep the focus and take
  // the next arrow key as a resize. Keyboard users are not affected, as only pointerup leads here.
  const { activeElement } = document
  const isStepped = activeElement?.matches(STEPPED) && !activeElement.closest('[aria-modal="true"]')
  if (isStepped) (activeElement as HTMLElement).blur()
}

/** The scenes are found in the assets, which may be behind another tab. */
function toggleSceneBrowser(): void {
  const layout = EditorLayoutStore.getState()
  const isShown = layout.panelOpen && !layout.inspecting && layout.activeTab === 'assets'
  const { isOpen, toggleBrowser } = SceneBrowserStore.getState()
  if (isShown || !isOpen) toggleBrowser()
  if (!isShown) layout.showPanelTab('media')
}

function bindWorkspace(command: HotkeyCommand, workspace: WorkspaceName): () => void {
  return bindHotkey(command, () => EditorLayoutStore.getState().setWorkspace(workspace))
}

/**
 * Object.entries widens the keys to string, hence the cast; the parameter type has already checked
 * them.
 */
function bindAll(handlers: Partial<Record<HotkeyCommand, () => void>>): (() => void)[] {
  return Object.entries(handlers).map(([command, run]) => bindHotkey(command as HotkeyCommand, run))
}
