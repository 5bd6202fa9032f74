/*
 * Turns key presses into tab actions: a capturing listener on the window reads each press, claims
 * it when it matches, and runs the action against the tabs as they are at that moment. The same
 * key table feeds the texts for menus and tooltips, so a changed binding reaches both.
 */
import { bindingFromEvent, hotkeyDisplayText } from '@/base/hotkeys'

const TAB_KEYS = { home: 'mod+1', new: 'mod+t', close: 'mod+w', reopen: 'mod+shift+t' }

/** As menus and tooltips show them. */
export type TabKeyTexts = Record<keyof typeof TAB_KEYS, string>

export interface WindowTabs {
  /** Null on home, which is the first tab. */
  activeId: string | null
  open: readonly { id: string }[]
  lastClosedId: string | null
  select(projectId: string | null): Promise<void>
  close(projectIds: readonly string[]): Promise<void>
  startNew(): Promise<void>
}

type TabShortcut =
  | { action: 'new' }
  | { action: 'close' }
  | { action: 'reopen' }
  | { action: 'select'; index: number }
  | { action: 'cycle'; offset: 1 | -1 }

export function tabShortcutOf(event: KeyboardEvent): TabShortcut | null {
  // On a Mac this is Control as well, not Command.
  if (event.key === 'Tab' && event.ctrlKey && !event.metaKey && !event.altKey) {
    return { action: 'cycle', offset: event.shiftKey ? -1 : 1 }
  }
  const binding = bindingFromEvent(event)
  for (const action of ['new', 'close', 'reopen'] as const) {
    if (binding === TAB_KEYS[action]) return { action }
  }
  // The digit counts from 1 with home first, so mod+1 gives index 0 and mod+3 gives index 2, the
  // second open project.
  const digit = /^mod\+([1-9])$/.exec(binding ?? '')?.[1]
  return digit ? { action: 'select', index: Number(digit) - 1 } : null
}

export function tabKeyTexts(): TabKeyTexts {
  const { home, new: start, close, reopen } = TAB_KEYS
  return {
    home: hotkeyDisplayText(home),
    new: hotkeyDisplayText(start),
    close: hotkeyDisplayText(close),
    reopen: hotkeyDisplayText(reopen),
  }
}

/** Takes the keys before the page does. Held down, only cycling goes on. */
export function listenForTabShortcuts(currentTabs: () => WindowTabs, signal: AbortSignal): void {
  const take = (event: KeyboardEvent) => {
    if (event.defaultPrevented) return
    const shortcut = tabShortcutOf(event)
    if (!shortcut) return
    event.preventDefault()
    event.stopPropagation()
    // An open modal stops the action, yet the key is already claimed, so the browser does not act
    // on it either.
    const isBlocked = document.querySelector('[aria-modal="true"]') !== null
    if (!isBlocked && (!event.repeat || shortcut.action === 'cycle'))
      void runShortcut(shortcut, currentTabs())
  }
  window.addEventListener('keydown', take, { capture: true, signal })
}

async function runShortcut(shortcut: TabShortcut, tabs: WindowTabs): Promise<void> {
  const { activeId, lastClosedId } = tabs
  if (shortcut.action === 'new') return tabs.startNew()
  if (shortcut.action === 'close') return activeId ? tabs.close([activeId]) : undefined
  if (shortcut.action === 'reopen') return lastClosedId ? tabs.select(lastClosedId) : undefined
  const ids = [null, ...tabs.open.map(({ id }) => id)]
  // Going back from home gives (0 - 1) % 3 = -1 with two projects open, and at(-1) picks the last
  // tab; forward from the last gives 3 % 3 = 0, home.
  const index =
    shortcut.action === 'select' ? shortcut.index : (ids.indexOf(activeId) + shortcut.offset) % ids.length
  const id = ids.at(index)
  // Null is home and a valid target; undefined means that the digit lies past the last tab.
  if (id !== undefined) await tabs.select(id)
}
