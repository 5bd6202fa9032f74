/*
 * Draws a radio group as a row of segments. The chosen value belongs to the caller: a click only
 * reports the next one, and the mark moves once `value` has changed.
 */
import * as Primitive from 'radix-ui/radio-group'
import type { IconComponent } from './icon'
import './segmented.css'

/**
 * Values serve as keys, so each may stand in `options` only once.
 */
interface SegmentedProps<Value extends string> {
  label: string
  value: Value
  /** A segment that shows an icon or a sign tells its name in the tooltip. */
  options: readonly (readonly [value: Value, label: string | number | IconComponent, name?: string])[]
  iconSize?: number
  onChange(value: Value): void
}

/** One choice of a few. */
export function Segmented<Value extends string>(props: SegmentedProps<Value>) {
  const { label, value, options, iconSize = 14, onChange } = props
  // A function as label is drawn as an icon in `iconSize`, anything else as text. Without a name
  // there is no `aria-label`, and the text itself names the segment.
  return (
    <Primitive.Root
      className="quobrix-segmented"
      data-slot="segmented"
      orientation="horizontal"
      aria-label={label}
      value={value}
      onValueChange={(next) => onChange(next as Value)}
    >
      {options.map(([option, Label, name]) => (
        <Primitive.Item
          key={option}
          className="quobrix-segmented-item"
          data-state={option === value ? 'active' : 'inactive'}
          value={option}
          aria-label={name}
          data-tooltip={name}
        >
          {typeof Label === 'function' ? <Label size={iconSize} /> : Label}
        </Primitive.Item>
      ))}
    </Primitive.Root>
  )
}
