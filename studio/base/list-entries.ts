/** The entry of a list that holds a single one. */
export function onlyOf<Entry>([first, ...others]: readonly Entry[]): Entry | undefined {
  return others.length === 0 ? first : undefined
}

/** The first that passes; the list is known to have one. */
export function entryWhere<Entry>(list: readonly Entry[], passes: (entry: Entry) => boolean): Entry {
  const found = list.find(passes)
  if (found === undefined) throw new RangeError('The list has no such entry.')
  return found
}
