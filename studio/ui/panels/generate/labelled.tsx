import { type ReactNode, useId } from 'react'

interface LabelledProps {
  label: string
  /** The control names itself by the label's id. */
  children(labelId: string): ReactNode
}

/** A control with its label above it. */
export function Labelled({ label, children }: LabelledProps) {
  const id = useId()
  return (
    <div className="quobrix-generate-field">
      <strong id={id}>{label}</strong>
      {children(id)}
    </div>
  )
}
