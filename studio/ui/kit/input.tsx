/*
 * Draws a text input in the shared field style, and a compact variant with one more class.
 */
import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './field.css'
import { keepTypedKeys } from './typed-keys'

/**
 * onKeyDown is taken out of the props, so the caller's handler reaches the input only through
 * keepTypedKeys.
 */
export function Input({ className, type = 'text', onKeyDown, ...rest }: ComponentProps<'input'>) {
  return (
    <input
      data-slot="input"
      dir="auto"
      className={classNames('quobrix-field', className)}
      type={type}
      {...rest}
      onKeyDown={keepTypedKeys(onKeyDown)}
    />
  )
}

/** The text field of the editor. */
export function CompactInput({ className, ...rest }: ComponentProps<'input'>) {
  return <Input className={classNames('quobrix-compact-field', className)} {...rest} />
}
