/** Builds a value anew only once one of its inputs is another one; records and lists are replaced when they change. */
export function builtFrom<Value>(readInputs: () => readonly unknown[], build: () => Value): () => Value {
  let known: { inputs: readonly unknown[]; value: Value } | undefined
  return () => {
    const inputs = readInputs()
    if (!known || inputs.some((input, at) => input !== known?.inputs[at])) known = { inputs, value: build() }
    return known.value
  }
}

/** The same for each of several lists, as long as somebody holds them. */
export function builtForEach<List extends object, Value>(
  readInputs: () => readonly unknown[],
  build: (list: List) => Value,
): (list: List) => Value {
  const builders = new WeakMap<List, () => Value>()
  return (list) => {
    const known = builders.get(list)
    if (known) return known()
    const builder = builtFrom(readInputs, () => build(list))
    builders.set(list, builder)
    return builder()
  }
}
