/** What this browser keeps under a key, as `read` finds it good; else the standard. */
export function storedValue<Value>(
  key: string,
  read: (stored: unknown) => Value | null | undefined,
  standard: Value,
): Value {
  try {
    return read(JSON.parse(storedText(key) ?? 'null')) ?? standard
  } catch {
    return standard
  }
}

/** The good entries of a stored list; null without one. */
export function storedList<Entry>(
  key: string,
  read: (stored: unknown) => Entry | null | undefined,
): Entry[] | null {
  const entries = (stored: unknown) =>
    Array.isArray(stored) ? stored.flatMap((entry) => read(entry) ?? []) : null
  return storedValue(key, entries, null)
}

/** A choice that is no longer offered counts as none. */
export function storedChoice<Choice extends string>(
  key: string,
  choices: readonly Choice[],
  standard: Choice,
): Choice {
  const text = storedText(key)
  return choices.find((choice) => choice === text) ?? standard
}

/** Null in workers and Node too, and where the browser blocks storage. */
export function storedText(key: string): string | null {
  try {
    return 'window' in globalThis ? localStorage.getItem(key) : null
  } catch {
    return null
  }
}

export function keepValue(key: string, value: unknown): boolean {
  return keepText(key, JSON.stringify(value))
}

/** False when it lasts for this page only, as the storage is full or blocked. */
export function keepText(key: string, text: string): boolean {
  if (!('window' in globalThis)) return false
  try {
    localStorage.setItem(key, text)
    return true
  } catch {
    return false
  }
}

export function forgetValue(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // Where storage is blocked, nothing was kept.
  }
}
