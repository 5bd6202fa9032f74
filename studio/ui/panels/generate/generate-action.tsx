/*
 * Shows the generate button with its price and the notes beneath it. The evaluation of the draft
 * drives both: when it is ok it supplies the credits for the label, otherwise its first issue may
 * become a hint. A model that is switched off disables the button even if the draft itself is
 * fine.
 */
import type { DraftEvaluation } from '@/creation/generation/generation-controller'
import { inputName } from '@/creation/generation/generation-request'
import type { GenerationModel } from '@/creation/generation/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { type HandCommandRun, HandCommandRunBlock } from './hand-command'

interface GenerateActionProps {
  model: GenerationModel
  evaluation: DraftEvaluation
  prompt: string
  run: HandCommandRun
  onGenerate(): void
}

/** The button tells what the request costs. */
export function GenerateAction({ model, evaluation, prompt, run, onGenerate }: GenerateActionProps) {
  const translate = useTranslate()
  const isOff = model.unavailableReason !== undefined
  // For a model without a prompt, any text left in the draft is ignored, and with no text there is
  // no ask sentence either.
  const text = model.prompt ? prompt.trim() : ''
  const label = evaluation.ok
    ? translate('editor.generate.make', {
        price: translate('editor.generate.credits', { count: evaluation.credits }),
      })
    : translate('editor.generate.generate')
  const ask =
    evaluation.ok && text ? translate('editor.generate.ask', { model: model.name, prompt: text }) : undefined
  return (
    <>
      <HandCommandRunBlock
        label={label}
        run={run}
        ask={ask}
        disabled={!evaluation.ok || isOff}
        onRun={onGenerate}
      />
      <GenerateFootnotes hint={useHint(model, evaluation)} switchedOff={isOff} />
    </>
  )
}

function GenerateFootnotes({ hint, switchedOff }: { hint: string | undefined; switchedOff: boolean }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-generate-notes">
      {hint && <p>{hint}</p>}
      {switchedOff && <p role="status">{translate('editor.generate.switchedOff')}</p>}
      <p>{translate('editor.generate.privacy')}</p>
    </div>
  )
}

/** The file that is missing. A missing prompt shows by itself. */
function useHint(model: GenerationModel, evaluation: DraftEvaluation): string | undefined {
  const translate = useTranslate()
  // Only the first issue is looked at, so a second missing file is not mentioned until the first
  // issue is settled.
  const issue = evaluation.ok ? undefined : evaluation.issues[0]
  // An issue with a field that is not among the model's inputs finds nothing here and gives no
  // hint.
  const input = model.inputs.find(({ key }) => key === issue?.field)
  if (input) return translate('editor.generate.missingFile', { input: inputName(input) })
  return undefined
}
