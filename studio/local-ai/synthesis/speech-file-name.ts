/**
 * Builds a WAV file name from a text's leading words and the voice, leaving out whichever is
 * empty.
 */
const MOST_CHARACTERS = 48

/** The first words, and who says them. */
export function speechFileName(text: string, voice: string): string {
  const words = text.match(/[\p{L}\p{M}\p{N}'’-]+/gu) ?? []
  let name = ''
  for (const word of words) {
    // `name` keeps a leading space, so this sum is exactly the trimmed length that would result.
    if (name.length + word.length > MOST_CHARACTERS) break
    name = `${name} ${word}`
  }
  return `${[name.trim(), voice].filter(Boolean).join(' - ')}.wav`
}
