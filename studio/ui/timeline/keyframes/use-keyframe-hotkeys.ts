/*
 * Binds editor commands to hotkeys at two levels: easing for as long as the hook is mounted,
 * clipboard and selection commands through the panel given. Both tables live outside the hook, so
 * each render passes the same objects.
 */
import { type RefObject, useEffect } from 'react'
import type { HotkeyCommand } from '@/base/hotkeys'
import { KeyframeEditorStore } from './editor-store'
import { easyEase } from './key-timing'
import { copySelectedKeyframes, pasteKeyframes } from './keyframe-clipboard'
import { bindHotkeys, usePanelHotkeys } from './panel-hotkeys'
import { removeSelectedKeys, selectAllKeys } from './selected-keys'

/** Wherever the person is. */
const EASE_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  EASY_EASE: () => easyEase('both'),
  EASY_EASE_IN: () => easyEase('in'),
  EASY_EASE_OUT: () => easyEase('out'),
}

/** What these do to clips elsewhere they do to keys while the person works in the editor. */
const KEY_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  COPY: () => copySelectedKeyframes(),
  // Cutting is copying with the flag set; the wrappers here keep arguments of the hotkey call from
  // being taken for that flag.
  CUT: () => copySelectedKeyframes(true),
  PASTE: pasteKeyframes,
  DELETE: removeSelectedKeys,
  SELECT_ALL: selectAllKeys,
  CLEAR_SELECTION: () => KeyframeEditorStore.getState().selectKeys([]),
}

export function useKeyframeHotkeys(panel: RefObject<HTMLElement | null>): void {
  useEffect(() => bindHotkeys(EASE_HOTKEYS), [])
  usePanelHotkeys(panel, KEY_HOTKEYS)
}
