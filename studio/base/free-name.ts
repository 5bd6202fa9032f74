/** "work", then "work2" and on. */
export function freeName(stem: string, taken: ReadonlySet<string>, gap = ''): string {
  if (!taken.has(stem)) return stem
  // Ends because `taken` is finite: with "work" and "work2" taken, "work3" is returned.
  for (let count = 2; ; count++) {
    const name = `${stem}${gap}${count}`
    if (!taken.has(name)) return name
  }
}
