/*
 * Draws a Radix checkbox with a tick, or with a dash for the mixed state.
 */
import * as Primitive from 'radix-ui/checkbox'
import type { ComponentProps } from 'react'
import './checkbox.css'
import { CheckIcon, MinusIcon } from './icons'

/** `checked` is "indeterminate" where the selected things differ. */
export function Checkbox({ checked, ...rest }: ComponentProps<typeof Primitive.Root>) {
  // False gets the tick as well, but Radix doesn't render the indicator while the box is
  // unchecked.
  const Mark = checked === 'indeterminate' ? MinusIcon : CheckIcon
  return (
    <Primitive.Root data-slot="checkbox" checked={checked} {...rest}>
      <Primitive.Indicator>
        <Mark size={12} strokeWidth={3} />
      </Primitive.Indicator>
    </Primitive.Root>
  )
}
