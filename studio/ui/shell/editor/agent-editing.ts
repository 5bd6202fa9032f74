import { useEffect, useSyncExternalStore } from 'react'
import { bindingFromEvent, hotkeyBinding } from '@/base/hotkeys'
import { agentEditingLock } from '@/conversation/session/editing-lock'

/** While it is true, the project takes no edits from the person. */
export function useAgentEditing(): boolean {
  return useSyncExternalStore(agentEditingLock.subscribe, () => agentEditingLock.locked)
}

/** The editor's keys rest while the agent edits, wherever they are pressed; saving goes on. */
export function useKeysOnHold(): void {
  useEffect(() => {
    const hold = (event: KeyboardEvent) => {
      if (agentEditingLock.locked && bindingFromEvent(event) !== hotkeyBinding('SAVE'))
        event.stopPropagation()
    }
    // After the views that have the focus, before the editor's keys at the window.
    document.addEventListener('keydown', hold)
    return () => document.removeEventListener('keydown', hold)
  }, [])
}
