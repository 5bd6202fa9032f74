const LONGEST_NAME = 64
/** Leaves room for the number of a repeated name. */
const LONGEST_STEM = 58

/** A name of a foreign file as the editor shows and stores it; a colon parts the keys that hold it. */
export function cleanModelName(name: unknown, fallback: string): string {
  if (typeof name !== 'string') return fallback
  const printable = [...name.slice(0, 128)].map((character) => {
    const code = character.charCodeAt(0)
    return code < 32 || code === 127 || character === ':' ? ' ' : character
  })
  return printable.join('').trim().slice(0, LONGEST_NAME).trim() || fallback
}

export function uniqueModelNames(names: readonly string[]): string[] {
  const given = new Set<string>()
  const nextNumbers = new Map<string, number>()
  return names.map((name) => {
    const stem = name.slice(0, LONGEST_STEM)
    let number = nextNumbers.get(stem) ?? 2
    let unique = name
    for (; given.has(unique); number++) unique = `${stem} ${number}`
    nextNumbers.set(stem, number)
    given.add(unique)
    return unique
  })
}
