import * as Primitive from 'radix-ui/radio-group'
import type { ReactNode } from 'react'
import './segmented.css'

interface SegmentedProps<Value extends string> {
  label: string
  value: Value
  options: readonly { value: Value; label: ReactNode; name?: string }[]
  onChange(value: Value): void
}

/** One choice of a few. `name` is the accessible name of a segment that shows only an icon. */
export function Segmented<Value extends string>({ label, value, options, onChange }: SegmentedProps<Value>) {
  return (
    <Primitive.Root
      className="quobrix-segmented"
      data-slot="segmented"
      orientation="horizontal"
      aria-label={label}
      value={value}
      onValueChange={(next) => onChange(next as Value)}
    >
      {options.map((option) => (
        <Primitive.Item
          key={option.value}
          className="quobrix-segmented-item"
          data-state={option.value === value ? 'active' : 'inactive'}
          value={option.value}
          aria-label={option.name}
          data-tooltip={option.name}
        >
          {option.label}
        </Primitive.Item>
      ))}
    </Primitive.Root>
  )
}
