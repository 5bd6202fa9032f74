import type { ComponentProps } from 'react'
import { classNames } from './class-names'
import './field.css'
import './textarea.css'

/** Grows with its content. */
export function Textarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea data-slot="textarea" className={classNames('quobrix-field', className)} {...rest} />
}
