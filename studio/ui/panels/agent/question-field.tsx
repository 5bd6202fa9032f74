/*
 * Draws one field of an agent's question with its label and hint, and picks the control by the
 * field's type. The controls keep no state of their own: they show the answer passed in, and
 * report each change as a whole new answer under the field's id. Text and documents answer with
 * `text`, choices with `values`, which is a list even where only one option can be chosen.
 */
import type { AgentAnswers, QuestionField } from '@quobrix/agent-core/operations/questions'
import * as Radio from 'radix-ui/radio-group'
import { useId } from 'react'
import { Checkbox } from '@/ui/kit/checkbox'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import './question-field.css'

export type Answer = AgentAnswers[number]
/**
 * Keeps those kinds of field that have options, so the two choice controls can read them without a
 * check.
 */
type ChoiceField = Extract<QuestionField, { options: unknown }>

interface QuestionFieldProps<Field extends QuestionField = QuestionField> {
  field: Field
  answer: Answer | undefined
  onChange(answer: Answer): void
}

/**
 * Both limits count UTF-16 units, as maxLength does. The browser applies them to what the person
 * types, not to a value set from code, so a longer suggestion or document is not cut.
 */
const MAX_TEXT_ANSWER = 6_000
const MAX_DOCUMENT = 12_000

export function QuestionFieldView(props: QuestionFieldProps) {
  const translate = useTranslate()
  // Base for the ids that tie the label and the hint to the control, unique even when several
  // questions are on the page.
  const id = useId()
  const { field } = props
  const { label, description, required } = field
  return (
    <div className="quobrix-agent-field">
      <label id={`${id}-label`} htmlFor={id}>
        {label}
        {!required && <small>{` ${translate('agentPanel.question.optional')}`}</small>}
      </label>
      {description && <p id={`${id}-hint`}>{description}</p>}
      <FieldControl
        {...props}
        id={id}
        aria-labelledby={`${id}-label`}
        aria-describedby={description && `${id}-hint`}
      />
    </div>
  )
}

interface ControlNames {
  id: string
  'aria-labelledby': string
  'aria-describedby': string | undefined
}

function FieldControl({ field, answer, onChange, ...names }: QuestionFieldProps & ControlNames) {
  // This is the field's own id, which goes into the answer. The DOM id of the control travels in
  // `names`, and the two must not be mixed up.
  const { id } = field
  switch (field.type) {
    case 'text':
      return (
        <Textarea
          {...names}
          rows={3}
          maxLength={MAX_TEXT_ANSWER}
          placeholder={field.placeholder}
          value={answer?.text ?? ''}
          onChange={(event) => onChange({ id, text: event.currentTarget.value })}
        />
      )
    case 'document':
      // Without a control there is no `onChange`, so a document that is only to be read never
      // yields an answer from here.
      if (!field.editable) return <p className="quobrix-agent-text">{field.content}</p>
      return (
        <Textarea
          {...names}
          className="quobrix-agent-document"
          maxLength={MAX_DOCUMENT}
          value={answer?.text ?? field.content}
          onChange={(event) => onChange({ id, text: event.currentTarget.value })}
        />
      )
    case 'single':
      return <SingleChoice field={field} answer={answer} onChange={onChange} {...names} />
    case 'multiple':
      return <SeveralChoices field={field} answer={answer} onChange={onChange} {...names} />
  }
}

/**
 * The options carry their own ids as values. Until one is chosen the fallback keeps the group
 * controlled, since an undefined value would leave Radix to track the choice itself.
 */
function SingleChoice({ field, answer, onChange, ...names }: QuestionFieldProps<ChoiceField> & ControlNames) {
  return (
    <Radio.Root
      {...names}
      className="quobrix-agent-options"
      value={answer?.values?.[0] ?? ''}
      onValueChange={(value) => onChange({ id: field.id, values: [value] })}
    >
      {field.options.map((option) => (
        <Radio.Item key={option.id} value={option.id}>
          <span className="quobrix-agent-radio" aria-hidden="true" />
          <OptionText option={option} />
        </Radio.Item>
      ))}
    </Radio.Root>
  )
}

function SeveralChoices({
  field,
  answer,
  onChange,
  ...names
}: QuestionFieldProps<ChoiceField> & ControlNames) {
  const chosen = answer?.values ?? []
  const toggle = (value: string) => {
    // Values stand in the order they were ticked, not in that of the options: with a and b chosen,
    // unticking a and ticking it again gives b, a. Unticking the last one reports an empty list,
    // which is still an answer.
    const values = chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]
    onChange({ id: field.id, values })
  }
  // Each checkbox id joins the control's id with the option's, so equal option ids in two fields
  // do not collide and a click on a label reaches its own box.
  return (
    // biome-ignore lint/a11y/useSemanticElements: the field's label stands above, where a legend cannot.
    <div {...names} role="group" className="quobrix-agent-options">
      {field.options.map((option) => (
        <label key={option.id} htmlFor={`${names.id}-${option.id}`}>
          <Checkbox
            id={`${names.id}-${option.id}`}
            checked={chosen.includes(option.id)}
            onCheckedChange={() => toggle(option.id)}
          />
          <OptionText option={option} />
        </label>
      ))}
    </div>
  )
}

function OptionText({ option }: { option: ChoiceField['options'][number] }) {
  const translate = useTranslate()
  return (
    <span>
      {option.label}
      {option.recommended && <em>{translate('agentPanel.question.recommended')}</em>}
      {option.description && <small>{option.description}</small>}
    </span>
  )
}
