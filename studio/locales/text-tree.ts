export interface TextTree {
  readonly [key: string]: string | TextTree
}

/** The texts of a language: its base file first, then the partials by name. */
export function mergeModules(modules: Readonly<Record<string, { default?: TextTree }>>): TextTree {
  const paths = Object.keys(modules).sort()
  const ordered = [...paths.filter(isBaseFile), ...paths.filter((path) => !isBaseFile(path))]
  return mergeTexts(ordered.map((path) => modules[path]!.default ?? {}))
}

function isBaseFile(path: string): boolean {
  return path.endsWith('.json')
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
