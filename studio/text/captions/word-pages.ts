/*
 * Splits a caption's spoken words into pages and lines, then gives the words of one page the text,
 * look and breaks they are drawn with. Grouping lays down word after word and asks the caller's
 * line breaker whether the page would still fit, dressing the trial page with the same code that
 * produces the finished one. Line ends are remembered by object identity, so a page has to be
 * dressed with the very word objects it was grouped from.
 */
import type { CaptionEmphasis, CaptionRecipe, CaptionWord } from '@/document/records'
import type { CaptionLineBreaker, CaptionPageWord } from '../records'
import { joinSpokenWords } from './spoken-text'
import { MIN_WORD_SECONDS } from './word-edits'
import { styleOfCaptionWord, type WordMoment } from './word-styles'

interface WordPage {
  words: CaptionWord[]
  /** The words after which a line is full. */
  lineEnds: Set<CaptionWord>
}

/** Words that stand together, by the recipe's limits, the pauses and what fits the box. */
export function groupWordsIntoPages(
  words: readonly CaptionWord[],
  recipe: CaptionRecipe,
  fits: CaptionLineBreaker,
  language?: string,
): WordPage[] {
  const { maxWordsPerPage, maxLinesPerPage, maxCharactersPerLine, pauseBreakSeconds } = recipe.grouping
  const pages: WordPage[] = []
  let page: WordPage = { words: [], lineEnds: new Set() }
  let lines = 1
  let letters = 0
  // Makes a fresh object instead of emptying the old one, which is already in the result and must
  // keep its words.
  const startPage = () => {
    page = { words: [], lineEnds: new Set() }
    lines = 1
    letters = 0
  }
  // Tries the word on a copy, so a refusal leaves the page untouched. No moment is passed, so the
  // grouping does not change as the words are spoken.
  const fitsWith = (word: CaptionWord) =>
    fits(dressPage({ ...page, words: [...page.words, word] }, recipe, { language }))
  for (const word of words) {
    const last = page.words.at(-1)
    if (last) {
      // Alone on its page, nobody could read it.
      const isTooBrief = maxWordsPerPage === 1 && (isBrief(word) || page.words.every(isBrief))
      const isFull =
        last.breakAfter === 'page' ||
        (page.words.length >= maxWordsPerPage && !isTooBrief) ||
        word.startSeconds - last.endSeconds >= pauseBreakSeconds
      // The 1 stands for the space: with a limit of 10, "hello" and "world" make 5 + 1 + 5 = 11,
      // so the second starts a new line. A word longer than the limit still gets a line, since an
      // empty line is not ended.
      const endsLine = letters > 0 && letters + 1 + word.text.length > maxCharactersPerLine
      // A tie outranks the limits, the pause and the fit, so tied words may overrun a page.
      const isTied = last.breakAfter === 'none'
      if (isFull && !isTied) startPage()
      else if (last.breakAfter === 'line' || (endsLine && !isTied)) {
        if (lines >= maxLinesPerPage) startPage()
        else {
          page.lineEnds.add(last)
          lines++
          letters = 0
        }
      }
      // Asked after the line break is settled, because the trial page must carry it. A page just
      // started takes its first word unasked, however large.
      if (page.words.length > 0 && !isTied && !fitsWith(word)) startPage()
    }
    // A page enters the result with its first word, so none is empty.
    if (page.words.length === 0) pages.push(page)
    page.words.push(word)
    letters += word.text.length + (letters > 0 ? 1 : 0)
  }
  return pages
}

function isBrief({ startSeconds, endSeconds }: CaptionWord): boolean {
  return endSeconds - startSeconds < 1.5 * MIN_WORD_SECONDS
}

/** The words of a page in their looks: those of a moment, or without one those that they keep throughout. */
export function dressPage(
  { words, lineEnds }: WordPage,
  recipe: CaptionRecipe,
  { seconds, language }: { seconds?: number; language?: string },
): CaptionPageWord[] {
  const emphasis = emphasisOfWords(words, recipe.autoEmphasis)
  // The last word that has begun stays active through the pause after it. Before the first word
  // begins the index is -1, and the whole page is still to come.
  const spoken = seconds === undefined ? -1 : words.findLastIndex((word) => word.startSeconds <= seconds)
  const standsAlone = recipe.layout?.breakAroundEmphasis === true && emphasis.some(Boolean)
  return words.map((word, at) => {
    const moment: WordMoment | null =
      seconds === undefined ? null : at === spoken ? 'active' : at < spoken ? 'past' : 'future'
    const { style, motion } = word
    const look = styleOfCaptionWord(recipe.wordStyles, moment, emphasis[at], style)
    const next = emphasis[at + 1]
    // Breaking around emphasis replaces the line ends found in grouping: plain, plain, emphasised,
    // plain breaks after the second and third words. A tie still holds.
    const endsLine = standsAlone
      ? at < words.length - 1 && word.breakAfter !== 'none' && Boolean(emphasis[at]) !== Boolean(next)
      : lineEnds.has(word)
    const before = words[at - 1]
    return {
      id: word.id,
      text: casedText(word.text, look.casing ?? recipe.casing, language),
      startSeconds: word.startSeconds,
      endSeconds: word.endSeconds,
      isSpaced: before !== undefined && joinSpokenWords([before.text, word.text]).includes(' '),
      ...((endsLine || word.breakAfter) && { breakAfter: endsLine ? 'line' : word.breakAfter }),
      style: look,
      ...(motion && { motion }),
    }
  })
}

/** Without the marks around words, and without words that are nothing else; marks inside a word stay. */
export function withoutPunctuation(words: readonly CaptionWord[]): CaptionWord[] {
  return words
    .map((word) => ({ ...word, text: word.text.replaceAll(MARKS_AT_EDGES, '') }))
    .filter(({ text }) => text !== '')
}

/** Signs that are read aloud, like & and %, are no punctuation here. */
const MARKS = String.raw`[^\P{P}&%@#*/'’]`
/**
 * Whole runs go at either end: "(well-known)." becomes "well-known", "100%!" becomes "100%", and a
 * lone dash becomes empty.
 */
const MARKS_AT_EDGES = new RegExp(`^${MARKS}+|${MARKS}+$`, 'gu')

/** The words' own emphasis; a page whose words have none of a kind gets the recipe's. */
function emphasisOfWords(
  words: readonly CaptionWord[],
  automatic: CaptionRecipe['autoEmphasis'] = {},
): (CaptionEmphasis | undefined)[] {
  const emphasis = words.map((word) => word.emphasis)
  for (const kind of ['primary', 'accent'] as const) {
    const choice = automatic[kind]
    if (!choice || emphasis.includes(kind)) continue
    const at = { first: 0, last: words.length - 1, longest: longestWord(words) }[choice]
    // A word's own emphasis wins, and the kind then goes unused. If both kinds choose the first
    // word, primary takes it and accent gets none.
    emphasis[at] ??= kind
  }
  return emphasis
}

function longestWord(words: readonly CaptionWord[]): number {
  // Marks at the edges do not count, and of equally long words the first wins.
  const lengths = words.map(({ text }) => text.replaceAll(MARKS_AT_EDGES, '').length)
  return lengths.indexOf(Math.max(...lengths))
}

function casedText(text: string, casing: CaptionRecipe['casing'], language: string | undefined): string {
  if (casing === 'source') return text
  // Casing depends on the language, as with the Turkish dotted i. A malformed code would make the
  // casing calls throw, so English stands in.
  const locales = language && isLanguage(language) ? language : 'en'
  return casing === 'upper' ? text.toLocaleUpperCase(locales) : text.toLocaleLowerCase(locales)
}

function isLanguage(code: string): boolean {
  try {
    return Intl.getCanonicalLocales(code).length > 0
  } catch {
    return false
  }
}
