/** A count with its unit, which takes an s for any number but one. */
export function tellSeconds(seconds: number): string {
  return `${seconds.toFixed(2)} s`
}

/** A frame, or a number of them, as time. */
export function tellTime(frames: number, fps: number): string {
  return tellSeconds(frames / fps)
}

/** What did not fit is counted in a last line. */
export function firstLines(lines: readonly string[], limit: number): string[] {
  const unlisted = lines.length - limit
  return [...lines.slice(0, limit), ...(unlisted > 0 ? [`…and ${unlisted} more`] : [])]
}

/** A layer's label as lines name it. */
export function quoteLabel(label: string): string {
  return JSON.stringify(label.slice(0, 24))
}
