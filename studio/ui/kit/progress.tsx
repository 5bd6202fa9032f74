/*
 * Draws a bar whose indicator is shifted left by what is missing: 30 gives -70%, null or no value
 * -100%, as zero does.
 */
import * as Primitive from 'radix-ui/progress'
import type { ComponentProps } from 'react'
import './progress.css'

/** `value` in percent. */
export function Progress({ value, ...rest }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root data-slot="progress" value={value} {...rest}>
      <Primitive.Indicator data-slot="progress-indicator" style={{ translate: `${(value ?? 0) - 100}%` }} />
    </Primitive.Root>
  )
}
