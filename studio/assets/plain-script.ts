/** What a script hands to whoever asks as a module loader does; a built one is a module like any other. */
export async function loadPlainScript<Value>(load: () => Promise<{ default?: Value }>): Promise<Value> {
  const scope = globalThis as { define?: unknown }
  let defined: Value | undefined
  const define = (_needs: readonly string[], make: () => Value) => {
    defined = make()
  }
  scope.define = Object.assign(define, { amd: true })
  try {
    const loaded = await load()
    const value = loaded.default ?? defined
    if (value === undefined) throw new Error('A decoder could not be loaded.')
    return value
  } finally {
    delete scope.define
  }
}
