import { type FocusEvent, useEffect, useState } from 'react'
import { bindHotkey, type HotkeyCommand } from '@/base/hotkeys'
import { KeyframeEditorStore } from './editor-store'
import { easyEase } from './key-timing'
import { copySelectedKeyframes, pasteKeyframes } from './keyframe-clipboard'
import { removeSelectedKeys, selectAllKeys } from './selected-keys'

/** Wherever the focus is. */
const EASE_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  EASY_EASE: () => easyEase('both'),
  EASY_EASE_IN: () => easyEase('in'),
  EASY_EASE_OUT: () => easyEase('out'),
}

/** What these do to clips elsewhere they do to keys while the focus is in the editor. */
const KEY_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  COPY: () => copySelectedKeyframes(),
  CUT: () => copySelectedKeyframes(true),
  PASTE: pasteKeyframes,
  DELETE: removeSelectedKeys,
  SELECT_ALL: selectAllKeys,
  CLEAR_SELECTION: () => KeyframeEditorStore.getState().selectKeys([]),
}

/** Answers what tells the hook of the focus. */
export function useKeyframeHotkeys() {
  const [isFocused, setFocused] = useState(false)
  useEffect(() => bindAll(EASE_HOTKEYS), [])
  useEffect(() => (isFocused ? bindAll(KEY_HOTKEYS) : undefined), [isFocused])
  return {
    onFocus: () => setFocused(true),
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) =>
      setFocused(currentTarget.contains(relatedTarget as Node | null)),
  }
}

function bindAll(hotkeys: Partial<Record<HotkeyCommand, () => void>>): () => void {
  const releases = Object.entries(hotkeys).map(([command, run]) =>
    bindHotkey(command as HotkeyCommand, () => run()),
  )
  return () => {
    for (const release of releases) release()
  }
}
