/*
 * Ties a label and a problem text to one control, by cloning the control with a generated id.
 */
import { cloneElement, type ReactElement, useId } from 'react'
import './form-field.css'

interface FormFieldProps {
  label: string
  /** Why the value cannot be taken. */
  problem?: string
  /**
   * Has to be one element that passes these props on to the real control, or the label and the
   * problem lose their target.
   */
  children: ReactElement<{ id?: string; 'aria-invalid'?: boolean; 'aria-describedby'?: string }>
}

/** A labelled control with its problem under it. */
export function FormField({ label, problem, children }: FormFieldProps) {
  const id = useId()
  return (
    <div className="quobrix-form-field">
      <label htmlFor={id}>{label}</label>
      {cloneElement(children, {
        id,
        'aria-invalid': problem !== undefined,
        'aria-describedby': problem && `${id}-problem`,
      })}
      {problem && (
        <p id={`${id}-problem`} role="alert">
          {problem}
        </p>
      )}
    </div>
  )
}
