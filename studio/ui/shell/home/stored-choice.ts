import { useState } from 'react'

/** A choice that the page remembers; a stored value that is no longer offered counts as none. */
export function useStoredChoice<Value extends string>(
  key: string,
  choices: readonly Value[],
  standard: Value,
): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => readChoice(key, choices, standard))
  const choose = (next: Value) => {
    setValue(next)
    keepChoice(key, next)
  }
  return [value, choose]
}

export function readChoice<Value extends string>(
  key: string,
  choices: readonly Value[],
  standard: Value,
): Value {
  try {
    return choices.find((choice) => choice === localStorage.getItem(key)) ?? standard
  } catch {
    return standard
  }
}

export function keepChoice(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {
    // A blocked storage keeps the choice for this page only.
  }
}
