interface LruCacheOptions<K, V> {
  maxBytes?: number
  maxEntries?: number
  /** Bytes of a value; 0 when left out. */
  sizeOf?(value: V, key: K): number
  /** Called for each value that leaves the cache, also by `delete`, `clear` and when another value takes its key. */
  onEvict?(value: V, key: K): void
}

/**
 * Keeps what was used last. The newest value always stays, even when it alone is larger than the limit,
 * so that a caller can go on using what it just stored.
 */
export class LruCache<K, V> {
  /** Oldest first. */
  private readonly entries = new Map<K, { value: V; bytes: number }>()
  private totalBytes = 0
  /** The key that was used last: thousands of reads in a row ask for the same one. */
  private newest: K | undefined

  constructor(private readonly options: LruCacheOptions<K, V>) {}

  get bytes(): number {
    return this.totalBytes
  }

  get size(): number {
    return this.entries.size
  }

  has(key: K): boolean {
    return this.entries.has(key)
  }

  get(key: K): V | undefined {
    const entry = this.entries.get(key)
    if (!entry) return undefined
    if (key !== this.newest) {
      this.entries.delete(key)
      this.entries.set(key, entry)
      this.newest = key
    }
    return entry.value
  }

  set(key: K, value: V): void {
    const bytes = this.options.sizeOf?.(value, key) ?? 0
    const previous = this.entries.get(key)
    if (previous) {
      this.entries.delete(key)
      this.totalBytes -= previous.bytes
    }
    this.entries.set(key, { value, bytes })
    this.newest = key
    this.totalBytes += bytes
    if (previous && previous.value !== value) this.options.onEvict?.(previous.value, key)
    this.evictOldest()
  }

  delete(key: K): boolean {
    const entry = this.entries.get(key)
    if (!entry) return false
    this.entries.delete(key)
    this.totalBytes -= entry.bytes
    this.options.onEvict?.(entry.value, key)
    return true
  }

  /** The longest unused first. */
  keys(): K[] {
    return [...this.entries.keys()]
  }

  clear(): void {
    for (const key of this.keys()) this.delete(key)
  }

  private evictOldest(): void {
    const { maxBytes = Number.POSITIVE_INFINITY, maxEntries = Number.POSITIVE_INFINITY } = this.options
    for (const key of this.entries.keys()) {
      const fits = this.totalBytes <= maxBytes && this.entries.size <= maxEntries
      if (fits || this.entries.size <= 1) return
      this.delete(key)
    }
  }
}
