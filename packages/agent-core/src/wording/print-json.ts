/**
 * Writes a value as JSON with few line breaks. Each level lays out its parts first, then decides
 * whether they share a line.
 */
const LONGEST_LINE = 100

/** One field a line, and one line for each thing below that holds plain values: agents pay for line breaks. */
export function printJson(value: unknown): string {
  return layOut(JSON.parse(JSON.stringify(value)), '')
}

function layOut(value: unknown, indent: string): string {
  if (!isNested(value)) return JSON.stringify(value)
  const inner = `${indent}  `
  const isList = Array.isArray(value)
  const parts = isList
    ? value.map((entry) => layOut(entry, inner))
    : Object.entries(value).map(([name, field]) => `${JSON.stringify(name)}: ${layOut(field, inner)}`)
  const [start, end] = isList ? '[]' : '{}'
  const line = `${start}${parts.join(', ')}${end}`
  // Strings can't add a raw line break, since JSON escapes theirs; one here means that a part
  // below was already split.
  const isShort = line.length <= LONGEST_LINE && !line.includes('\n')
  const isPlain = isList ? isPlainList(value) : Object.values(value).every(isPlainField)
  // The outermost object has an empty indent and is split even when short, while a short outermost
  // list such as [1, 2] stays whole.
  if (parts.length === 0 || ((isShort || isPlain) && (isList || indent))) return line
  return `${start}\n${inner}${parts.join(`,\n${inner}`)}\n${indent}${end}`
}

function isPlainField(value: unknown): boolean {
  return !isNested(value) || (Array.isArray(value) && isPlainList(value))
}

function isPlainList(value: readonly unknown[]): boolean {
  return !value.some(isNested)
}

function isNested(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
