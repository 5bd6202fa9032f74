import { interfaceLanguage } from './translate'

/** They tell where a label may be broken into lines. */
const BREAK_HINTS = /[\u00AD\u200B]/g

const collators = new Map<string, Intl.Collator>()

/** In the order in which people of the interface language look names up. */
export function compareNames(one: string, other: string): number {
  const language = interfaceLanguage()
  let collator = collators.get(language)
  if (!collator) {
    collator = new Intl.Collator(language)
    collators.set(language, collator)
  }
  return collator.compare(one, other)
}

/** In any case of the letters, with accents within the letters or, as macOS writes them, behind them. */
export function isSameName(one: string, other: string): boolean {
  return nameKey(one) === nameKey(other)
}

/** The same for all spellings of a name, in every language of the interface. */
export function nameKey(name: string): string {
  return lowerCased(name.trim().replace(/\s+/g, ' ').normalize('NFC'))
}

/**
 * What a search compares: full-width letters and ligatures count as the plain ones too. So do i and ı, as nobody knows
 * whether an I is English or Turkish.
 */
export function foldText(text: string): string {
  return lowerCased(text.normalize('NFKC')).replaceAll('ı', 'i').replace(BREAK_HINTS, '')
}

/** Places of folded texts in a text as it was written. */
export function findFolded(text: string, terms: readonly string[]): [start: number, end: number][] {
  const { folded, placeOf } = foldedPlaces(text)
  const found: [number, number][] = []
  for (const term of terms) {
    if (term === '') continue
    for (let at = folded.indexOf(term); at >= 0; at = folded.indexOf(term, at + term.length)) {
      found.push([placeOf[at]!, placeOf[at + term.length]!])
    }
  }
  return found
}

/** Folding may change how long a text is. */
function foldedPlaces(text: string): { folded: string; placeOf: number[] } {
  let folded = ''
  const placeOf: number[] = []
  for (const { index, 0: letter } of text.matchAll(/.\p{M}*/gsu)) {
    const plain = foldText(letter)
    for (let at = 0; at < plain.length; at++) placeOf.push(index)
    folded += plain
  }
  return { folded, placeOf: [...placeOf, text.length] }
}

/** A lower-cased İ keeps its dot as a letter of its own. */
function lowerCased(text: string): string {
  return text.toLowerCase().replaceAll('i\u0307', 'i')
}
