import * as Primitive from 'radix-ui/slider'
import { type ComponentProps, useRef } from 'react'
import './slider.css'

interface SliderProps
  extends Omit<
    ComponentProps<typeof Primitive.Root>,
    'value' | 'defaultValue' | 'onValueChange' | 'onValueCommit'
  > {
  value: number
  /** The slider's accessible name. */
  label: string
  /** With each move of the thumb. */
  onLiveChange(value: number): void
  /** Once the thumb or the key is released. */
  onCommit(value: number): void
}

export function Slider({ value, label, onLiveChange, onCommit, ...rest }: SliderProps) {
  const keys = useRef<{ value?: number } | null>(null)
  const release = () => {
    const set = keys.current?.value
    keys.current = null
    if (set !== undefined) onCommit(set)
  }
  return (
    <Primitive.Root
      data-slot="slider"
      value={[value]}
      onValueChange={([next]) => next !== undefined && onLiveChange(next)}
      onValueCommit={([next]) => {
        // A key that is held down sends one with each repeat.
        if (keys.current) keys.current.value = next
        else if (next !== undefined) onCommit(next)
      }}
      {...rest}
      onKeyDown={() => {
        keys.current ??= {}
      }}
      onKeyUp={release}
      onBlur={release}
    >
      <Primitive.Track data-slot="slider-track">
        <Primitive.Range data-slot="slider-range" />
      </Primitive.Track>
      <Primitive.Thumb data-slot="slider-thumb" aria-label={label} />
    </Primitive.Root>
  )
}
