import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './field.css'

export function Input({ className, type = 'text', ...rest }: ComponentProps<'input'>) {
  return <input data-slot="input" className={classNames('quobrix-field', className)} type={type} {...rest} />
}

/** The text field of the editor. */
export function CompactInput({ className, ...rest }: ComponentProps<'input'>) {
  return <Input className={classNames('quobrix-compact-field', className)} {...rest} />
}
