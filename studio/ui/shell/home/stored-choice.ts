import { useState } from 'react'

/** A choice that the page remembers; a stored value that is no longer offered counts as none. */
export function useStoredChoice<Value extends string>(
  key: string,
  choices: readonly Value[],
  standard: Value,
): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => choices.find((choice) => choice === readItem(key)) ?? standard)
  const choose = (next: Value) => {
    setValue(next)
    try {
      localStorage.setItem(key, next)
    } catch {
      // A blocked storage keeps the choice for this page only.
    }
  }
  return [value, choose]
}

function readItem(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}
