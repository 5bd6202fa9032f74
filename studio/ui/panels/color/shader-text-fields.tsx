import { type KeyboardEvent, useId, useState } from 'react'
import { CompactInput } from '@/ui/kit/input'
import { Textarea } from '@/ui/kit/textarea'
import './shader-text-fields.css'

interface ShaderTextFieldProps {
  label: string
  value: string
  placeholder?: string
  maxLength?: number
  disabled?: boolean
  /** Names of the code. */
  isCode?: boolean
  /** Answers why the text can't be taken, else null. */
  onCommit(text: string): string | null
}

/** Keeps what is typed until it is left or confirmed; Escape gives the old text back. */
export function ShaderTextField(props: ShaderTextFieldProps) {
  const { label, value, placeholder, maxLength, disabled, isCode, onCommit } = props
  const [draft, setDraft] = useState<string | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  const problemId = useId()
  const commit = () => {
    const refusal = draft !== null && draft !== value ? onCommit(draft) : null
    setProblem(refusal)
    if (!refusal) setDraft(null)
  }
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation()
    if (event.key === 'Enter') commit()
    else if (event.key === 'Escape') {
      setDraft(null)
      setProblem(null)
    }
  }
  return (
    <div className="quobrix-shader-text">
      <CompactInput
        aria-label={label}
        aria-invalid={problem !== null}
        aria-describedby={problem ? problemId : undefined}
        data-code={isCode || undefined}
        spellCheck={!isCode}
        value={draft ?? value}
        placeholder={placeholder}
        maxLength={maxLength}
        disabled={disabled}
        onChange={(event) => setDraft(event.currentTarget.value)}
        onKeyDown={handleKey}
        onBlur={commit}
      />
      {problem && (
        <p id={problemId} role="alert">
          {problem}
        </p>
      )}
    </div>
  )
}

interface ShaderDescriptionFieldProps {
  label: string
  value: string
  onCommit(text: string): void
}

export function ShaderDescriptionField({ label, value, onCommit }: ShaderDescriptionFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  return (
    <Textarea
      aria-label={label}
      placeholder={label}
      rows={2}
      maxLength={500}
      value={draft ?? value}
      onFocus={() => setDraft(value)}
      onChange={(event) => setDraft(event.currentTarget.value)}
      onKeyDown={(event) => event.stopPropagation()}
      onBlur={() => {
        if (draft !== null && draft !== value) onCommit(draft)
        setDraft(null)
      }}
    />
  )
}
