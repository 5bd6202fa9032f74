import type { ComponentProps } from 'react'
import './skeleton.css'

/** Stands where content will be; the caller gives its size. */
export function Skeleton(props: ComponentProps<'div'>) {
  return <div data-slot="skeleton" aria-hidden="true" {...props} />
}
