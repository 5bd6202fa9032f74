/*
 * Text areas in two looks, which keep plain typing from the key handlers around them.
 */
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './field.css'
import './textarea.css'
import { keepTypedKeys } from './typed-keys'

/** Grows with its content. */
export function Textarea({ className, onKeyDown, ...rest }: ComponentProps<'textarea'>) {
  // The key handler stands behind the rest, already wrapped: the caller's own runs first, then
  // plain keys are stopped from bubbling.
  return (
    <textarea
      data-slot="textarea"
      dir="auto"
      className={classNames('quobrix-field', className)}
      {...rest}
      onKeyDown={keepTypedKeys(onKeyDown)}
    />
  )
}

/** The one of the editor. */
export function CompactTextarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <Textarea className={classNames('quobrix-compact-field', className)} {...rest} />
}
