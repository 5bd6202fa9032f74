/** With more of them a list is indexed anew. */
export const MAX_CHANGES = 64

/**
 * A look-up by id that is never changed in place. The next version shares the large table with this one and
 * holds the few changes beside it, so that moving one clip of thousands costs no copy of them all.
 */
export class RecordIndex<Value> implements ReadonlyMap<string, Value> {
  private constructor(
    private readonly table: ReadonlyMap<string, Value>,
    /** Undefined marks an id that is gone. */
    private readonly changes: ReadonlyMap<string, Value | undefined>,
    readonly size: number,
  ) {}

  static of<Value>(entries: Iterable<readonly [string, Value]>): RecordIndex<Value> {
    const table = new Map(entries)
    return new RecordIndex(table, new Map(), table.size)
  }

  /** The next version; an id with undefined is taken out. */
  with(changes: ReadonlyMap<string, Value | undefined>): RecordIndex<Value> {
    if (this.changes.size + changes.size > MAX_CHANGES) return this.rebuilt(changes)
    const merged = new Map(this.changes)
    let size = this.size
    for (const [id, value] of changes) {
      size += Number(value !== undefined) - Number(this.has(id))
      merged.set(id, value)
    }
    return new RecordIndex(this.table, merged, size)
  }

  private rebuilt(changes: ReadonlyMap<string, Value | undefined>): RecordIndex<Value> {
    const table = new Map(this.table)
    for (const [id, value] of [...this.changes, ...changes]) {
      if (value === undefined) table.delete(id)
      else table.set(id, value)
    }
    return new RecordIndex(table, new Map(), table.size)
  }

  get(id: string): Value | undefined {
    return this.changes.has(id) ? this.changes.get(id) : this.table.get(id)
  }

  has(id: string): boolean {
    return this.get(id) !== undefined
  }

  *entries(): Generator<[string, Value], undefined, unknown> {
    for (const id of this.table.keys()) {
      const value = this.get(id)
      if (value !== undefined) yield [id, value]
    }
    for (const [id, value] of this.changes) {
      if (value !== undefined && !this.table.has(id)) yield [id, value]
    }
  }

  *keys(): Generator<string, undefined, unknown> {
    for (const [id] of this.entries()) yield id
  }

  *values(): Generator<Value, undefined, unknown> {
    for (const [, value] of this.entries()) yield value
  }

  [Symbol.iterator](): Generator<[string, Value], undefined, unknown> {
    return this.entries()
  }

  forEach(visit: (value: Value, id: string, map: ReadonlyMap<string, Value>) => void): void {
    for (const [id, value] of this.entries()) visit(value, id, this)
  }
}

/** The list with records replaced, or taken out where null stands for them. */
export function replaceInList<T>(list: readonly T[], replacements: ReadonlyMap<T, T | null>): T[] {
  if (replacements.size > MAX_CHANGES) {
    const next: T[] = []
    for (const record of list) {
      const replacement = replacements.get(record)
      if (replacement !== null) next.push(replacement ?? record)
    }
    return next
  }
  const next = list.slice()
  for (const [record, replacement] of replacements) {
    const at = next.indexOf(record)
    if (at < 0) continue
    if (replacement === null) next.splice(at, 1)
    else next[at] = replacement
  }
  return next
}

/**
 * What only one of two lists holds, by identity. Found in one pass when records were changed in place, added at the end
 * or taken out at one spot; else some of what moved is in both answers.
 */
export function differingRecords<T>(before: readonly T[], after: readonly T[]): { gone: T[]; arrived: T[] } {
  const shorter = Math.min(before.length, after.length)
  let head = 0
  while (head < shorter && before[head] === after[head]) head++
  let tail = 0
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  const differing = (list: readonly T[], other: readonly T[]) =>
    list.slice(head, list.length - tail).filter((record, at) => record !== other[head + at])
  return { gone: differing(before, after), arrived: differing(after, before) }
}
