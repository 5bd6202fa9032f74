/*
 * A switch with its thumb built in; state and handlers go from the caller to the root.
 */
import * as Primitive from 'radix-ui/switch'
import type { ComponentProps } from 'react'
import './switch.css'

export function Switch(props: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root data-slot="switch" {...props}>
      <Primitive.Thumb data-slot="switch-thumb" />
    </Primitive.Root>
  )
}
