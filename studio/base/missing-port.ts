/** What a port function is until the page's start fills it, where nothing harmless can stand for it. */
export function missingPort(name: string): () => never {
  return () => {
    throw new Error(`The port "${name}" was used before it was filled.`)
  }
}
