import { cutText } from '../plan/cut-text'

const USUAL_LENGTH = 80

/**
 * A name, a note or spoken words as a report for the agent may hold them. They come from files and people:
 * without line breaks and quotes of their own they can't pass for a part of the report.
 */
export function outsideText(text: string, maxLength = USUAL_LENGTH): string {
  return cutText(onOneLine(text).replace(/["“”„‟«»]/g, "'"), maxLength)
}

export function quoteOutside(text: string, maxLength?: number): string {
  return `“${outsideText(text, maxLength)}”`
}

/** Without control characters, line separators, and marks that turn the direction of what follows. */
export function onOneLine(text: string): string {
  return text.replace(/[\s\p{Cc}\u200E\u200F\u202A-\u202E\u2066-\u2069]+/gu, ' ')
}
