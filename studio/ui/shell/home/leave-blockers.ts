import { createStore } from '@/base/store'

export interface LeaveBlocker {
  id: string
  title: string
  description: string
  /** The work goes on while another sequence of its project is open. */
  outlivesSequence?: true
}

interface LeaveRequest {
  scope: 'project' | 'sequence'
  blockers: readonly LeaveBlocker[]
  answer(leaves: boolean): void
}

/** The question that the person has not answered yet. */
export const LeaveRequestStore = createStore<{ request: LeaveRequest | null }>(() => ({ request: null }))

const blockers = new Map<string, LeaveBlocker>()

/** While this work runs, the person is asked before a project or sequence is left. The answer ends it. */
export function registerLeaveBlocker(blocker: LeaveBlocker): () => void {
  blockers.set(blocker.id, blocker)
  return () => {
    if (blockers.get(blocker.id) === blocker) blockers.delete(blocker.id)
  }
}

export function leavingInterruptsWork(): boolean {
  return blockers.size > 0
}

/** True at once when leaving interrupts nothing. A new question answers the open one with no. */
export function confirmLeave(scope: LeaveRequest['scope']): Promise<boolean> {
  const interrupted = [...blockers.values()].filter(
    ({ outlivesSequence }) => scope === 'project' || !outlivesSequence,
  )
  if (interrupted.length === 0) return Promise.resolve(true)
  LeaveRequestStore.getState().request?.answer(false)
  return new Promise((resolve) => {
    const answer = (leaves: boolean) => {
      LeaveRequestStore.setState({ request: null })
      resolve(leaves)
    }
    LeaveRequestStore.setState({ request: { scope, blockers: interrupted, answer } })
  })
}
