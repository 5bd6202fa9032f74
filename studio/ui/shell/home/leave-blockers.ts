import { createStore } from '@/base/store'
import { translate } from '@/base/translate'

export interface LeaveBlocker {
  id: string
  title: string
  description: string
  /** The work goes on while another sequence of its project is open. */
  outlivesSequence?: true
}

interface LeaveRequest {
  /** `unsaved` gives up changes that could not be saved. */
  scope: 'project' | 'sequence' | 'unsaved'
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
export function confirmLeave(scope: 'project' | 'sequence'): Promise<boolean> {
  const interrupted = [...blockers.values()].filter(
    ({ outlivesSequence }) => scope === 'project' || !outlivesSequence,
  )
  return interrupted.length === 0 ? Promise.resolve(true) : ask(scope, interrupted)
}

/** Asks whether the latest changes are given up, as the disk refuses them. */
export function confirmLoss(reason: string): Promise<boolean> {
  return ask('unsaved', [{ id: 'save', title: translate('app.projectSaveFailed'), description: reason }])
}

function ask(scope: LeaveRequest['scope'], blockers: readonly LeaveBlocker[]): Promise<boolean> {
  LeaveRequestStore.getState().request?.answer(false)
  return new Promise((resolve) => {
    const answer = (leaves: boolean) => {
      LeaveRequestStore.setState({ request: null })
      resolve(leaves)
    }
    LeaveRequestStore.setState({ request: { scope, blockers, answer } })
  })
}
