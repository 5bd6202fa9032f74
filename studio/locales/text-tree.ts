export interface TextTree {
  readonly [key: string]: string | TextTree
}

/** The texts of a language: one file for each first word of a key, and names that English has in the code. */
export function mergeModules(modules: Readonly<Record<string, { default: TextTree }>>): TextTree {
  return mergeTexts(Object.values(modules).map((module) => module.default))
}

/** Records merge key by key at every depth; of two texts for one key the later wins. */
export function mergeTexts(trees: readonly TextTree[]): TextTree {
  const merged: Record<string, string | TextTree> = {}
  for (const tree of trees) {
    for (const [key, value] of Object.entries(tree)) {
      const earlier = merged[key]
      merged[key] =
        typeof value === 'string'
          ? value
          : mergeTexts(typeof earlier === 'object' ? [earlier, value] : [value])
    }
  }
  return merged
}

/** The text of a dotted key. */
export function findText(tree: TextTree, key: string): string | undefined {
  let node: string | TextTree | undefined = tree
  for (const part of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, part)) return undefined
    node = node[part]
  }
  return typeof node === 'string' ? node : undefined
}
