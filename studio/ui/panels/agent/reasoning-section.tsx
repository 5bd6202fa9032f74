/*
 * Lets the person choose how hard a model reasons, as a row of buttons when the options fit and as
 * a compact select otherwise. The model decides what is drawn: known efforts give the choice, a
 * known but empty list gives nothing at all, and efforts that are not known give a spinner while
 * they load or a retry button when they do not. The chosen effort belongs to the caller and comes
 * back through onChange, with null for the standard choice.
 */
import type { ModelInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { LoaderCircle } from 'lucide'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import '@/ui/kit/segmented.css'
import { fitButtons, reasoningOptions } from './model-order'

const LoadingIcon = createIcon(LoaderCircle, 'LoadingIcon')

/** Of the list's empty choice, which a select cannot hold. */
const STANDARD = 'default'

interface ReasoningSectionProps {
  model: ModelInfo
  effort: string | null
  isLoading: boolean
  /**
   * Called by the retry button alone; the section does not start loading by itself.
   */
  onLoad(): void
  onChange(effort: string | null): void
}

/** How much the model thinks before it answers. */
export function ReasoningSection({ model, effort, isLoading, onLoad, onChange }: ReasoningSectionProps) {
  const translate = useTranslate()
  // Only an explicit false means not known. A model that leaves the field out counts as known, and
  // the length of its list decides.
  const isKnown = model.reasoningEffortsKnown !== false
  if (isKnown && model.reasoningEfforts.length === 0) return null
  return (
    <section className="quobrix-reasoning">
      <h3>{translate('agentChooser.reasoning')}</h3>
      {isKnown && <ReasoningLevels model={model} effort={effort} onChange={onChange} />}
      {!isKnown && isLoading && (
        <LoadingIcon
          size={14}
          className="quobrix-spinning"
          role="img"
          aria-hidden={false}
          aria-label={translate('agentChooser.loadingReasoning')}
        />
      )}
      {!isKnown && !isLoading && (
        <Button
          size="xs"
          variant="secondary"
          aria-label={translate('agentChooser.retryReasoning')}
          onClick={onLoad}
        >
          {translate('common.retry')}
        </Button>
      )}
    </section>
  )
}

function ReasoningLevels({
  model,
  effort,
  onChange,
}: Pick<ReasoningSectionProps, 'model' | 'effort' | 'onChange'>) {
  const translate = useTranslate()
  const options = reasoningOptions(model, translate('agentChooser.standard'))
  const label = translate('agentChooser.reasoningLevel')
  // In the select, null travels as STANDARD in both directions: an effort of null shows 'default',
  // and choosing 'default' calls onChange(null).
  if (!fitButtons(options)) {
    return (
      <CompactChoice
        aria-label={label}
        value={effort ?? STANDARD}
        options={options.map((option) => [option.id ?? STANDARD, option.label])}
        onChange={(next) => onChange(next === STANDARD ? null : next)}
      />
    )
  }
  // The option whose label the tooltip of the standard button names. The null check keeps the
  // standard option from matching a default that is null itself; without a match there is no
  // tooltip.
  const own = options.find(({ id }) => id !== null && id === model.defaultReasoningEffort)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a row of buttons is no fieldset.
    <div className="quobrix-segmented" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.id}
          type="button"
          className="quobrix-segmented-item"
          aria-pressed={option.id === effort}
          data-tooltip={
            option.id === null && own
              ? translate('agentChooser.agentDefaultOf', { label: own.label })
              : undefined
          }
          onClick={() => onChange(option.id)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
