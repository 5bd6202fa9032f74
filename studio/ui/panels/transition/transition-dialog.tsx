/*
 * Lets the person set up one transition in a draft and puts it on all cuts of the chosen clips
 * when they apply it. The dialog store says for which clips; the form finds their cuts once,
 * starts its draft from a transition already there or from a plain one, and edits it through the
 * same interface as live edits on the timeline. Until Apply the timeline is untouched, so leaving
 * the dialog simply drops the draft.
 */
import { useMemo, useState } from 'react'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { mergeTransitionUpdates } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Transition } from '@/document/records'
import { setTransitions, type TransitionChange } from '@/editing/clips/transition-commands'
import { DEFAULT_TRANSITION, DEFAULT_TRANSITION_FRAMES } from '@/editing/clips/transition-placement'
import { tellRefusal } from '@/editing/refusals'
import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogCloseButton,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeading,
} from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { transitionCuts } from '@/ui/timeline/clips/cut-crossfade'
import { TransitionPreview } from '../presets/transition-preview'
import type { TransitionLiveEdit } from './live-edit'
import './transition-dialog.css'
import { TransitionDialogStore } from './transition-dialog-store'
import { TransitionFields } from './transition-fields'

/**
 * The base of each draft. Its place fields are fillers that apply removes, since the place comes
 * from the cuts.
 */
const PLAIN: Transition = {
  id: '',
  leftClipId: '',
  rightClipId: '',
  trackId: '',
  durationInFrames: DEFAULT_TRANSITION_FRAMES,
  alignment: 0.5,
  type: 'crossfade',
  presentation: DEFAULT_TRANSITION,
  timing: 'linear',
}

/** Gives all cuts of the chosen clips one transition. */
export function TransitionDialog() {
  const translate = useTranslate()
  const { isOpen, itemIds, close } = useStore(TransitionDialogStore, (state) => state)
  // A transition that comes or goes starts the form afresh, one that changes does not.
  const cuts = useStore(TransitionsStore, ({ transitions }) =>
    isOpen
      ? transitions.flatMap(({ id, leftClipId, rightClipId }) => [id, leftClipId, rightClipId]).join()
      : '',
  )
  // Has to stay below the hooks, which React needs in the same order on each render.
  if (!isOpen) return null
  return (
    <Dialog open onOpenChange={(open) => !open && close()}>
      <DialogContent className="quobrix-transition-dialog">
        <DialogHeading title={translate('timeline.transition')} />
        <TransitionForm key={`${itemIds.join()} ${cuts}`} itemIds={itemIds} onDone={close} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * A chosen preset fills the draft with its settings at the current frame rate. A bare look instead
 * clears the properties and the preset's id and name, so that nothing of the look before it stays.
 */
function TransitionForm({ itemIds, onDone }: { itemIds: readonly string[]; onDone(): void }) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  // Found once per form; the key given by the dialog makes a new form when the clips or the
  // transitions change.
  const [cuts] = useState(() => transitionCuts(itemIds))
  const { draft, edit } = useDraft(() => {
    // Cuts without a transition add undefined to the set, which matches no transition. If several
    // cuts have one, the first in the store's order is taken, and its values go over the plain
    // ones.
    const ids = new Set(cuts.map(({ existingTransitionId }) => existingTransitionId))
    const existing = TransitionsStore.getState().transitions.find(({ id }) => ids.has(id))
    return { ...PLAIN, ...existing, id: '' }
  })
  const { presentation, direction, properties, easing, shaderId, shaderValues } = draft
  const apply = () => {
    // What says where the transition sits is taken off, so that one draft can serve several cuts.
    const { id: _id, leftClipId: _left, rightClipId: _right, trackId: _track, alignment: _at, ...own } = draft
    // These keys are named first so that they are in the change even when the draft lacks them,
    // with undefined as their value. What the draft does have, a preset's id for example, then
    // overrides them.
    const { refusal } = setTransitions(cuts, {
      direction,
      easing,
      properties,
      presetId: undefined,
      presetName: undefined,
      ...own,
    })
    // The dialog closes after a refusal as well; the message is all that remains of it.
    if (refusal) tellRefusal(refusal)
    onDone()
  }
  // The preview's key is the content of its settings, so it mounts afresh when a value changes but
  // not when an equal object is built anew.
  return (
    <>
      <DialogDescription>
        {translate('timeline.transitionDialog.cuts', { count: cuts.length })}
      </DialogDescription>
      {presentation !== 'composition' && (
        <TransitionPreview
          key={JSON.stringify([properties, easing, shaderValues])}
          presentationId={presentation}
          direction={direction}
          properties={properties}
          easing={easing}
          shaderId={shaderId}
          shaderValues={shaderValues}
          active
        />
      )}
      <div>
        <TransitionFields
          transitions={[draft]}
          edit={edit}
          onChooseLook={({ settings, presentation: chosen, direction: way }) =>
            edit.commit(
              () =>
                settings?.(fps) ?? {
                  presentation: chosen,
                  direction: way,
                  properties: {},
                  presetId: undefined,
                  presetName: undefined,
                },
            )
          }
        />
      </div>
      <DialogFooter>
        <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
        <Button onClick={apply}>{translate('common.apply')}</Button>
      </DialogFooter>
    </>
  )
}

/** A transition that no cut has yet. */
function useDraft(start: () => Transition): { draft: Transition; edit: TransitionLiveEdit } {
  // The committed draft and the live one are held apart. With 15 frames kept and 20 shown, a
  // cancel goes back to 15, while a commit makes its own result the kept one.
  const [{ kept, shown }, setDraft] = useState(() => ({ kept: start(), shown: null as Transition | null }))
  const edit = useMemo((): TransitionLiveEdit => {
    // Starts from the kept draft each time, so successive live changes replace each other and do
    // not add up.
    const merge = (transition: Transition, change: TransitionChange): Transition => ({
      ...transition,
      ...mergeTransitionUpdates(transition, change(transition)),
    })
    // The updater form reads the newest state, which lets this object stay the same for the life
    // of the form.
    return {
      show: (change) => setDraft((draft) => ({ ...draft, shown: merge(draft.kept, change) })),
      commit: (change) => setDraft((draft) => ({ kept: merge(draft.kept, change), shown: null })),
      cancel: () => setDraft((draft) => ({ ...draft, shown: null })),
    }
  }, [])
  return { draft: shown ?? kept, edit }
}
