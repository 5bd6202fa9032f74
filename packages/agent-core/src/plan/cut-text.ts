/** The trimmed text, cut to its first characters but never through an emoji. */
export function cutText(text: string, maxLength: number): string {
  return text
    .trim()
    .slice(0, maxLength)
    .replace(/[\uD800-\uDBFF]$/, '')
    .trim()
}
