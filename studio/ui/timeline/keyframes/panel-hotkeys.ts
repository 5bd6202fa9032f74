import { type RefObject, useEffect, useState } from 'react'
import { bindHotkey, type HotkeyCommand } from '@/base/hotkeys'

type Hotkeys = Partial<Record<HotkeyCommand, () => void>>

/** Bound while the person works in the panel, over those of the timeline. */
export function usePanelHotkeys(panel: RefObject<HTMLElement | null>, hotkeys: Hotkeys | null): void {
  const isInUse = useIsInUse(panel)
  useEffect(() => (isInUse && hotkeys ? bindHotkeys(hotkeys) : undefined), [isInUse, hotkeys])
}

export function bindHotkeys(hotkeys: Hotkeys): () => void {
  const releases = Object.entries(hotkeys).map(([command, run]) =>
    bindHotkey(command as HotkeyCommand, () => run()),
  )
  return () => {
    for (const release of releases) release()
  }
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
