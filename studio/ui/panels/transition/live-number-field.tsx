import { type ComponentProps, useState } from 'react'
import { NumberField } from '@/ui/kit/number-field'

type LiveNumberFieldProps = ComponentProps<typeof NumberField> & { value: number }

/** For a number whose live changes come back as its value: the field compares with the one before them. */
export function LiveNumberField({ value, onLiveChange, onCommit, onCancel, ...rest }: LiveNumberFieldProps) {
  const [before, setBefore] = useState<number | null>(null)
  return (
    <NumberField
      {...rest}
      value={before ?? value}
      onLiveChange={(next) => {
        if (before === null) setBefore(value)
        onLiveChange(next)
      }}
      onCommit={(next) => {
        setBefore(null)
        onCommit(next)
      }}
      onCancel={() => {
        setBefore(null)
        onCancel()
      }}
    />
  )
}
