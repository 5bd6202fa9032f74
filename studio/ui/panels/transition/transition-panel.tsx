import { Trash2 } from 'lucide'
import { useStore } from '@/base/use-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { tellRefusal } from '@/editing/refusals'
import { transitionName } from '@/locales/catalogue-names'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { dropTransition, transitionPlaceAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import '../inspector/clip-inspector.css'
import { PropertySection } from '../inspector/property-rows'
import { useTransitionLiveEdit } from './live-edit'
import { TransitionSettings } from './transition-settings'

const DeleteIcon = createIcon(Trash2, 'DeleteIcon')

/** The settings of the selected transition. */
export function TransitionPanel({ transitionId }: { transitionId: string }) {
  const translate = useTranslate()
  const transition = useStore(TransitionsStore, (state) =>
    state.transitions.find(({ id }) => id === transitionId),
  )
  const edit = useTransitionLiveEdit(transitionId)
  if (!transition) return null
  const { presentation, presetName } = transition
  const definition = transitionDefinition(presentation)
  return (
    <section className="quobrix-inspector" aria-label={translate('editor.shell.inspector')}>
      <header>
        <h2 data-tooltip="">{presetName ?? (definition && transitionName(definition))}</h2>
        <span>{translate('timeline.transition')}</span>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('common.delete')}
          data-tooltip={translate('common.delete')}
          onClick={() => tellRefusal(removeTransitions([transitionId]))}
        >
          <DeleteIcon />
        </Button>
      </header>
      <div className="quobrix-inspector-body">
        <PropertySection title={translate('timeline.transition')}>
          <TransitionSettings
            transition={transition}
            edit={edit}
            onChooseLook={(look) => {
              // The selected transition is the one that the place names.
              const place = transitionPlaceAtPlayhead(look)
              if (place) dropTransition(place, look)
            }}
          />
        </PropertySection>
      </div>
    </section>
  )
}
