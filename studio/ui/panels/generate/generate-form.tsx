/*
 * Draws the form through which a person picks a model, gives it files, a prompt and settings, and
 * asks for a generation, plus the status text shown when no model can be offered. The form keeps
 * no state of its own: the draft comes in through props, and edits go to GenerationStore under the
 * current mode, from where they return with the next render. The draft is judged anew on each
 * render, and that one verdict serves both the generate button and the keyboard shortcut. Starting
 * the work is left to the caller's `onGenerate`, whose progress comes back as `run`.
 */
import { History, LoaderCircle } from 'lucide'
import { useStore } from '@/base/use-store'
import { evaluateDraft, loadCatalogue } from '@/creation/generation/generation-controller'
import {
  GenerationStore,
  isAvailable,
  selectDraftModel,
  setDraftParam,
} from '@/creation/generation/generation-store'
import type { GenerationDraft, GenerationMode, GenerationModel } from '@/creation/generation/records'
import { Button, IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { GenerateAction } from './generate-action'
import type { HandCommandRun } from './hand-command'
import { Labelled } from './labelled'
import { ReferenceInput } from './references'
import { SettingControl } from './setting-controls'

const RecentIcon = createIcon(History, 'RecentIcon')
const LoadingIcon = createIcon(LoaderCircle, 'LoadingIcon')

/** What stands in the form's place until there is a model. */
export function ModelCatalogStatus({ model }: { model: GenerationModel | undefined }) {
  const translate = useTranslate()
  const status = useStore(GenerationStore, (state) => state.catalogStatus)
  const error = useStore(GenerationStore, (state) => state.catalogError)
  // The error is looked at before the model, so a failed reload shows its message and the retry
  // button even when a model from an earlier load is still there.
  if (status === 'error') {
    return (
      <div className="quobrix-generate-status" role="alert">
        <p>{error ?? translate('editor.generate.modelsFailed')}</p>
        <Button variant="secondary" size="sm" onClick={() => loadCatalogue({ force: true })}>
          {translate('editor.generate.retry')}
        </Button>
      </div>
    )
  }
  // With a model at hand a reload stays silent: the form keeps its place instead of giving way to
  // the spinner.
  if (model) return null
  // The catalogue has arrived but gave no model for this mode, so waiting any longer would be
  // pointless.
  if (status === 'ready') {
    return <p className="quobrix-generate-status">{translate('editor.generate.noModel')}</p>
  }
  return (
    <p className="quobrix-generate-status" role="status">
      <LoadingIcon size={14} className="quobrix-spinning" />
      {translate('editor.generate.loadingModels')}
    </p>
  )
}

interface GenerateFormProps {
  mode: GenerationMode
  model: GenerationModel
  /** Of this mode. */
  models: readonly GenerationModel[]
  draft: GenerationDraft
  recentPrompts: readonly string[]
  run: HandCommandRun
  onGenerate(): void
}

export function GenerateForm(props: GenerateFormProps) {
  const { mode, model, models, draft, recentPrompts, run, onGenerate } = props
  const { prompt, references, params } = draft
  const evaluation = evaluateDraft(model, draft)
  // The shortcut in the prompt field does not pass through the button, so the conditions for
  // starting are checked here as well: a valid draft, an available model and no run in progress.
  const submit = () => {
    if (evaluation.ok && isAvailable(model) && !run.busy) onGenerate()
  }
  // An input that names another in `requires` stays disabled until the draft has an entry for that
  // other one. The test is for `undefined`, so an empty list would count as present. Clearing a
  // setting stores `undefined`, which is also what a setting nobody has touched reads as.
  return (
    <div className="quobrix-generate-form">
      <ModelSelect model={model} models={models} onChoose={(id) => selectDraftModel(mode, id)} />
      {model.inputs.map((input) => (
        <ReferenceInput
          key={input.key}
          mode={mode}
          input={input}
          files={references[input.key] ?? []}
          disabled={input.requires !== undefined && references[input.requires] === undefined}
        />
      ))}
      {model.prompt && (
        <PromptField
          value={prompt}
          maxLength={model.prompt.maxLength}
          recentPrompts={recentPrompts}
          onChange={(next) => GenerationStore.getState().patchDraft(mode, { prompt: next })}
          onSubmit={submit}
        />
      )}
      {model.params.map((spec) => (
        <SettingControl
          key={spec.key}
          spec={spec}
          value={params[spec.key]}
          onChange={(value) => setDraftParam(mode, spec.key, value)}
          onClear={() => setDraftParam(mode, spec.key, undefined)}
        />
      ))}
      <GenerateAction
        model={model}
        evaluation={evaluation}
        prompt={prompt}
        run={run}
        onGenerate={onGenerate}
      />
    </div>
  )
}

function ModelSelect(props: {
  model: GenerationModel
  models: readonly GenerationModel[]
  onChoose(id: string): void
}) {
  const { model, models, onChoose } = props
  const translate = useTranslate()
  // Labelled hands its label's id to the child function, which ties the visible label to the
  // control for screen readers; PromptField does the same.
  return (
    <Labelled label={translate('editor.generate.model')}>
      {(labelId) => (
        <>
          <CompactChoice
            aria-labelledby={labelId}
            value={model.id}
            options={models.map(({ id, name, vendor }) => [id, `${name} · ${vendor}`])}
            onChange={onChoose}
          />
          <small>{model.description}</small>
        </>
      )}
    </Labelled>
  )
}

function PromptField(props: {
  value: string
  maxLength: number
  recentPrompts: readonly string[]
  onChange(value: string): void
  onSubmit(): void
}) {
  const { value, maxLength, recentPrompts, onChange, onSubmit } = props
  const translate = useTranslate()
  // Choosing a recent prompt replaces the whole text through the same `onChange` as typing. The
  // prompts serve as React keys, so the list passed in must hold no duplicates.
  return (
    <Labelled label={translate('editor.generate.prompt')}>
      {(labelId) => (
        <>
          {recentPrompts.length > 0 && (
            <ButtonMenu
              button={
                <IconButton
                  icon={RecentIcon}
                  className="quobrix-generate-recent"
                  label={translate('editor.generate.recentPrompts')}
                />
              }
              align="end"
              className="quobrix-generate-prompts"
            >
              {recentPrompts.map((prompt) => (
                <DropdownMenuItem key={prompt} onSelect={() => onChange(prompt)}>
                  <span>{prompt}</span>
                </DropdownMenuItem>
              ))}
            </ButtonMenu>
          )}
          <Textarea
            rows={3}
            aria-labelledby={labelId}
            placeholder={translate('editor.generate.promptPlaceholder')}
            maxLength={maxLength}
            value={value}
            onChange={({ target }) => onChange(target.value)}
            onKeyDown={(event) => {
              // Plain Enter stays a line break in the text; Enter with Cmd or Ctrl submits.
              if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) onSubmit()
            }}
          />
        </>
      )}
    </Labelled>
  )
}
