import { createStore } from '@/base/store'

const LockStore = createStore<{ editedIds: readonly string[] | null }>(() => ({ editedIds: null }))

/** True while the agent edits the open project: the working area then takes no input. */
export const agentEditingLock = {
  get locked(): boolean {
    return LockStore.getState().editedIds !== null
  },
  subscribe: (listener: () => void): (() => void) => LockStore.subscribe(listener),
}

/** The clips that the running edit names; none while there is no edit. */
export function agentEditedIds(): readonly string[] {
  return LockStore.getState().editedIds ?? NO_IDS
}

/** Null ends the lock. */
export function setAgentEditing(editedIds: readonly string[] | null): void {
  LockStore.setState({ editedIds })
}

const NO_IDS: readonly string[] = []
