interface PrefixedStorage {
  getItem(name: string): string | null
  setItem(name: string, value: string): void
  removeItem(name: string): void
}

/** The page's own storage under a prefix. It never fails: what cannot be kept lasts as long as the page. */
export function prefixedStorage(prefix: string, isEnabled: () => boolean): Readonly<PrefixedStorage> {
  const attempt = <Result>(access: (storage: Storage) => Result): Result | null => {
    try {
      return isEnabled() ? access(localStorage) : null
    } catch {
      return null
    }
  }
  const keyOf = (name: string) => `${prefix}${encodeURIComponent(name)}`
  return Object.freeze<PrefixedStorage>({
    getItem: (name) => attempt((storage) => storage.getItem(keyOf(name))),
    setItem: (name, value) => void attempt((storage) => storage.setItem(keyOf(name), value)),
    removeItem: (name) => void attempt((storage) => storage.removeItem(keyOf(name))),
  })
}
