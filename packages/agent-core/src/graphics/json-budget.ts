/** Whether the value takes at most so many characters as compact JSON. */
export function fitsAsJson(value: unknown, maxCharacters: number): boolean {
  return textLength(value) <= maxCharacters && JSON.stringify(value).length <= maxCharacters
}

/** Adds up the texts alone, so that megabytes are refused before they are written out as JSON. */
function textLength(value: unknown): number {
  if (typeof value === 'string') return value.length
  if (typeof value !== 'object' || value === null) return 0
  return Object.values(value).reduce((sum: number, entry) => sum + textLength(entry), 0)
}
