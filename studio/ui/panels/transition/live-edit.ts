/*
 * Turns the live changes of a panel into one drag on a fixed list of transitions. The first show
 * begins the drag and later ones reuse it; a commit or a cancel takes it out of the closure and
 * ends it.
 */
import { useEffect, useMemo } from 'react'
import {
  beginTransitionDrag,
  changeTransitions,
  dragTransition,
  endTransitionDrag,
  type TransitionChange,
  type TransitionDrag,
} from '@/editing/clips/transition-commands'
import { tellRefusal } from '@/editing/refusals'

export interface TransitionLiveEdit {
  /** Live only; a commit or a cancel follows. */
  show(change: TransitionChange): void
  commit(change: TransitionChange): void
  cancel(): void
}

function transitionLiveEdit(transitionIds: readonly string[]): TransitionLiveEdit {
  let drag: TransitionDrag | null = null
  // Empties the variable before the drag is ended, so no drag can be ended twice through this
  // object.
  const take = () => {
    const taken = drag
    drag = null
    return taken
  }
  return {
    show(change) {
      // A drag that has stopped being live is replaced by a new one.
      if (!drag?.isLive) drag = beginTransitionDrag(transitionIds)
      dragTransition(drag, change)
    },
    commit(change) {
      const taken = take()
      // Without a drag, as with a typed value, or when the drag cannot be ended with the change,
      // the plain command makes it and its refusal is told.
      if (!taken || !endTransitionDrag(taken, change)) tellRefusal(changeTransitions(transitionIds, change))
    },
    cancel() {
      const taken = take()
      if (taken) endTransitionDrag(taken, null)
    },
  }
}

/** What is still being dragged when the panel goes is put back. */
export function useTransitionLiveEdit(transitionIds: readonly string[]): TransitionLiveEdit {
  // Callers must keep the same array between renders: a new one, even with equal ids, makes a new
  // edit, and the cleanup then cancels the drag in progress.
  const edit = useMemo(() => transitionLiveEdit(transitionIds), [transitionIds])
  useEffect(() => edit.cancel, [edit])
  return edit
}
