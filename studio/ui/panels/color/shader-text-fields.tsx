/*
 * Wraps the text field so that a refused text shows its reason below the field, tied to it for
 * screen readers.
 */
import { type ComponentProps, useId, useState } from 'react'
import { TextField } from '@/ui/kit/text-field'
import './shader-text-fields.css'

interface ShaderTextFieldProps
  extends Pick<
    ComponentProps<typeof TextField>,
    'label' | 'value' | 'placeholder' | 'maxLength' | 'disabled'
  > {
  /** Names of the code. */
  isCode?: boolean
  /** Answers why the text can't be taken, else null. */
  onCommit(text: string): string | null
}

export function ShaderTextField({ isCode, onCommit, ...field }: ShaderTextFieldProps) {
  // Null means the last commit was taken, or the edit was cancelled since.
  const [problem, setProblem] = useState<string | null>(null)
  const problemId = useId()
  return (
    <div className="quobrix-shader-text" data-code={isCode || undefined}>
      <TextField
        {...field}
        aria-invalid={problem !== null}
        aria-describedby={problem ? problemId : undefined}
        spellCheck={!isCode}
        onCommit={(text) => {
          // The caller's answer serves twice: as the message shown, and turned into 'refused' or
          // undefined for the field. A text that is taken clears an earlier message.
          const refusal = onCommit(text)
          setProblem(refusal)
          return refusal === null ? undefined : 'refused'
        }}
        onCancel={() => setProblem(null)}
      />
      {problem && (
        <p id={problemId} role="alert">
          {problem}
        </p>
      )}
    </div>
  )
}
