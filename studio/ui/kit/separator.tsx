/*
 * A line between contents, hidden from screen readers unless the caller sets `decorative` to
 * false.
 */
import * as Primitive from 'radix-ui/separator'
import type { ComponentProps } from 'react'
import './separator.css'

export function Separator({ decorative = true, ...rest }: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="separator" decorative={decorative} {...rest} />
}
