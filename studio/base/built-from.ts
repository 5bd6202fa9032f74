/** Builds a value anew only once one of its inputs is another one; records and lists are replaced when they change. */
export function builtFrom<Value>(readInputs: () => readonly unknown[], build: () => Value): () => Value {
  let known: { inputs: readonly unknown[]; value: Value } | undefined
  return () => {
    const inputs = readInputs()
    if (!known || inputs.some((input, at) => input !== known?.inputs[at])) known = { inputs, value: build() }
    return known.value
  }
}
