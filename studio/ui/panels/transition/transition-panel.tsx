/*
 * Shows the inspector for one or more selected transitions: a heading, a delete button, the shared
 * fields and a row for the place relative to the cut. The selected ids are matched against the
 * transitions store at each render, so the panel follows undo and edits made elsewhere. Field
 * changes go through one live edit that is made for all the ids. A new look takes another way, as
 * a drop onto the places at the playhead, and a deletion passes its outcome on to be told if it
 * was refused.
 */
import { Trash2 } from 'lucide'
import { type Ref, useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Transition } from '@/document/records'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { tellRefusal } from '@/editing/refusals'
import { transitionName } from '@/locales/catalogue-names'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { dropTransition, transitionPlacesAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import { ChoiceRow } from '../inspector/choice-rows'
import '../inspector/clip-inspector.css'
import { sharedValue } from '../inspector/mixed-value'
import { PropertySection } from '../inspector/property-rows'
import { type TransitionLiveEdit, useTransitionLiveEdit } from './live-edit'
import { TransitionFields } from './transition-fields'

const DeleteIcon = createIcon(Trash2, 'DeleteIcon')

interface TransitionPanelProps {
  ref: Ref<HTMLElement>
  transitionIds: readonly string[]
}

/** The settings of the selected transitions. */
export function TransitionPanel({ ref, transitionIds }: TransitionPanelProps) {
  const translate = useTranslate()
  const all = useStore(TransitionsStore, (state) => state.transitions)
  // The result keeps the order of the store, not that of the selection, and leaves out ids that
  // the store no longer has.
  const transitions = useMemo(() => all.filter(({ id }) => transitionIds.includes(id)), [all, transitionIds])
  // Called before the early return, since React needs the same hooks in the same order on each
  // render.
  const edit = useTransitionLiveEdit(transitionIds)
  const [first] = transitions
  // Nothing is drawn once none of the selected transitions exists, for example right after they
  // are deleted.
  if (!first) return null
  const { presentation, presetName } = first
  // Can be missing for a look that the catalogue does not know. The heading uses it only for a
  // single transition without a preset name.
  const definition = transitionDefinition(presentation)
  const count = transitions.length
  return (
    <section ref={ref} className="quobrix-inspector" aria-label={translate('editor.shell.inspector')}>
      <header>
        <h2 data-tooltip="">
          {count > 1
            ? translate('editor.transitionPanel.selected', { count })
            : (presetName ?? (definition && transitionName(definition)))}
        </h2>
        {count === 1 && <span>{translate('timeline.transition')}</span>}
        <IconButton
          label={translate('common.delete')}
          icon={DeleteIcon}
          onClick={() => tellRefusal(removeTransitions(transitionIds))}
        />
      </header>
      <div className="quobrix-inspector-body">
        <PropertySection title={translate('timeline.transition')}>
          <TransitionFields
            transitions={transitions}
            edit={edit}
            // The places are those of the selected transitions.
            onChooseLook={(look) => dropTransition(transitionPlacesAtPlayhead(look), look)}
          >
            <AlignmentRow transitions={transitions} edit={edit} />
          </TransitionFields>
        </PropertySection>
      </div>
    </section>
  )
}

interface AlignmentRowProps {
  transitions: readonly Transition[]
  edit: TransitionLiveEdit
}

/** The share of a transition that lies before the cut. */
const ALIGNMENTS = { endsAtCut: 1, centeredOnCut: 0.5, startsAtCut: 0 } as const

/**
 * Offers the three usual places and still tells of any other. Select values are text, so shares
 * are turned into strings for the list and back into numbers on a change.
 */
function AlignmentRow({ transitions, edit }: AlignmentRowProps) {
  const translate = useTranslate()
  // Either the one share that all of them have or the word 'mixed'.
  const share = sharedValue(transitions.map(({ alignment }) => alignment))
  const options = Object.entries(ALIGNMENTS).map(
    ([name, value]) =>
      [String(value), translate(`editor.transitionPanel.${name as keyof typeof ALIGNMENTS}`)] as const,
  )
  // Both a mixed selection and an unusual share match no option and are passed on as 'mixed'; the
  // placeholder tells them apart. A common share of 0.3 gives "30%", while differing shares give
  // no placeholder of their own.
  const isUsual = options.some(([value]) => value === String(share))
  return (
    <ChoiceRow
      label={translate('editor.transitionPanel.alignment')}
      value={isUsual ? String(share) : 'mixed'}
      // An agent can place them anywhere.
      placeholder={share === 'mixed' ? undefined : `${Math.round(share * 100)}%`}
      options={options}
      onChange={(next) => edit.commit(() => ({ alignment: Number(next) }))}
    />
  )
}
