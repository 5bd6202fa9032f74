import { useState } from 'react'
import { keepText, storedChoice } from '@/base/stored-value'

/** A choice that the page remembers; a stored value that is no longer offered counts as none. */
export function useStoredChoice<Value extends string>(
  key: string,
  choices: readonly Value[],
  standard: Value,
): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => storedChoice(key, choices, standard))
  const choose = (next: Value) => {
    setValue(next)
    keepText(key, next)
  }
  return [value, choose]
}
