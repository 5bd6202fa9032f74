/*
 * Ties a transition's look to its composition: the look 'composition' needs an ID, and other looks
 * must come without one.
 */
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { refuseInvalid } from '../core/errors'
import { refuseFor } from './refusals'

/** Whether a transition that looks like this may play the composition, or needs one. */
export function checkTransitionComposition(presentation: string, compositionId?: string): void {
  if (presentation !== 'composition') {
    if (compositionId) refuseInvalid("compositionId goes with presentation 'composition' only.")
    return
  }
  if (!compositionId) {
    refuseInvalid("Name the composition to play: compositionId, one of the project's compositions.")
  }
  if (!CompositionsStore.getState().getComposition(compositionId)) {
    refuseInvalid("Choose one of the project's compositions.")
  }
  // Comes last, when the composition is known to exist. One that contains the composition being
  // edited would end up playing itself.
  if (compositionContainsEdited(compositionId)) refuseFor({ ok: false, reason: 'loop' })
}
