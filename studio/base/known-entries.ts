// Entries that are known to be there. One that is missing after all fails here, not far from its cause.

export function firstOf<Entry>(list: ArrayLike<Entry>): Entry {
  return endsOf(list)[0]
}

export function lastOf<Entry>(list: ArrayLike<Entry>): Entry {
  return endsOf(list)[1]
}

export function endsOf<Entry>(list: ArrayLike<Entry>): [first: Entry, last: Entry] {
  if (list.length === 0) throw new RangeError('This list has no entries.')
  return [list[0]!, list[list.length - 1]!]
}

export function lookUp<Key, Value>(map: { get(key: Key): Value | undefined }, key: Key): Value {
  const value = map.get(key)
  if (value === undefined) throw new RangeError(`There is no entry for "${key}".`)
  return value
}

export function hasFour<Entry>(list: readonly Entry[]): list is readonly [Entry, Entry, Entry, Entry] {
  return list.length === 4
}
