import { useEffect, useMemo } from 'react'
import type { Transition } from '@/document/records'
import {
  beginTransitionDrag,
  dragTransition,
  endTransitionDrag,
  type TransitionDrag,
  updateTransition,
} from '@/editing/clips/transition-commands'

export interface TransitionLiveEdit {
  /** Live only; a commit or a cancel follows. */
  show(patch: Partial<Transition>): void
  commit(patch: Partial<Transition>): void
  cancel(): void
}

function transitionLiveEdit(transitionId: string): TransitionLiveEdit {
  let drag: TransitionDrag | null = null
  const take = () => {
    const taken = drag
    drag = null
    return taken
  }
  return {
    show(patch) {
      if (!drag?.isLive) drag = beginTransitionDrag(transitionId)
      dragTransition(drag, patch)
    },
    commit(patch) {
      const taken = take()
      if (!taken || !endTransitionDrag(taken, patch)) updateTransition(transitionId, patch)
    },
    cancel() {
      const taken = take()
      if (taken) endTransitionDrag(taken, null)
    },
  }
}

/** What is still being dragged when the panel goes is put back. */
export function useTransitionLiveEdit(transitionId: string): TransitionLiveEdit {
  const edit = useMemo(() => transitionLiveEdit(transitionId), [transitionId])
  useEffect(() => edit.cancel, [edit])
  return edit
}
