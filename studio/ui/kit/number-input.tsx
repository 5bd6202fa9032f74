import { type ComponentProps, useState } from 'react'
import { Input } from './input'
import { parseNumber } from './number-text'

interface NumberInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number | null
  /** With each letter; null while it is no number. */
  onChange(value: number | null): void
}

/** For a form: an empty field is an answer, too. */
export function NumberInput({ value, onChange, ...rest }: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      inputMode="decimal"
      {...rest}
      value={typed ?? value ?? ''}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(parseNumber(target.value))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}
