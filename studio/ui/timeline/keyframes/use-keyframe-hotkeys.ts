import { type RefObject, useEffect, useState } from 'react'
import { bindHotkey, type HotkeyCommand } from '@/base/hotkeys'
import { KeyframeEditorStore } from './editor-store'
import { easyEase } from './key-timing'
import { copySelectedKeyframes, pasteKeyframes } from './keyframe-clipboard'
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
  CUT: () => copySelectedKeyframes(true),
  PASTE: pasteKeyframes,
  DELETE: removeSelectedKeys,
  SELECT_ALL: selectAllKeys,
  CLEAR_SELECTION: () => KeyframeEditorStore.getState().selectKeys([]),
}

export function useKeyframeHotkeys(panel: RefObject<HTMLElement | null>): void {
  const isInUse = useIsInUse(panel)
  useEffect(() => bindAll(EASE_HOTKEYS), [])
  useEffect(() => (isInUse ? bindAll(KEY_HOTKEYS) : undefined), [isInUse])
}

/** Where the last press or focus was: a key that is deleted takes the focus with it, and no event tells. */
function useIsInUse(panel: RefObject<HTMLElement | null>): boolean {
  const [isInUse, setInUse] = useState(false)
  useEffect(() => {
    const stop = new AbortController()
    const note = ({ target }: Event) => setInUse(panel.current?.contains(target as Node) ?? false)
    for (const type of ['pointerdown', 'focusin']) {
      document.addEventListener(type, note, { signal: stop.signal, capture: true })
    }
    return () => stop.abort()
  }, [panel])
  return isInUse
}

function bindAll(hotkeys: Partial<Record<HotkeyCommand, () => void>>): () => void {
  const releases = Object.entries(hotkeys).map(([command, run]) =>
    bindHotkey(command as HotkeyCommand, () => run()),
  )
  return () => {
    for (const release of releases) release()
  }
}
