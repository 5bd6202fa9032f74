/** Addresses and colours may hold the sign themselves. */
export function splitOutsideBrackets(text: string, sign: string): string[] {
  const parts: string[] = []
  let start = 0
  let depth = 0
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '(') depth++
    else if (text[at] === ')') depth--
    else if (text[at] === sign && depth <= 0) {
      // `a(1,2),b` is cut at the second comma only, as the first lies at depth 1.
      parts.push(text.slice(start, at))
      start = at + 1
    }
  }
  // The rest is always added, so a text without the sign comes back as one part.
  return [...parts, text.slice(start)]
}

export function withoutComments(text: string): string {
  let css = ''
  let at = 0
  while (at < text.length) {
    const start = text.indexOf('/*', at)
    if (start < 0) return css + text.slice(at)
    css += text.slice(at, start)
    const end = text.indexOf('*/', start + 2)
    if (end < 0) return css
    at = end + 2
  }
  return css
}

export function endOfAtRule(css: string, start: number): number {
  let depth = 0
  for (let at = start; at < css.length; at++) {
    // Semicolons inside the braces end declarations, not the rule.
    if (css[at] === ';' && depth === 0) return at + 1
    if (css[at] === '{') depth++
    if (css[at] === '}' && --depth <= 0) return at + 1
  }
  return css.length
}
