import type { CaptionEdit } from '@quobrix/agent-core/operations/captions'
import { firstOf, lastOf } from '@/base/known-entries'
import { shortTextHash } from '@/base/text-hash'
import type { CaptionCue, CaptionWord } from '@/document/records'
import { joinSpokenWords } from './spoken-text'

export type CaptionWordEdit =
  | Exclude<CaptionEdit, { type: 'shift-cue' | 'merge-cue' | 'hidden' | 'emoji' }>
  | { type: 'insert-word'; afterWordId: string }

/** As long as the agent's edits take ids. */
const LONGEST_ID = 160

/** The shortest that an edit makes a word. */
export const MIN_WORD_SECONDS = 0.04

/** The cue or cues that replace this one, none when its last word goes; null when the edit changes nothing. */
export function applyCaptionWordEdit(cue: CaptionCue, edit: CaptionWordEdit): CaptionCue[] | null {
  const words = cue.words ?? []
  const at = words.findIndex(
    (word) => word.id === (edit.type === 'insert-word' ? edit.afterWordId : edit.wordId),
  )
  const word = words[at]
  if (!word) return null
  switch (edit.type) {
    case 'word-timing':
      return one(retimeWord(cue, words, at, edit))
    case 'word-boundary':
      return one(moveBoundary(cue, words, at, edit.seconds))
    case 'word-text':
      if (edit.text === word.text) return null
      return [withWords(cue, words.with(at, { ...word, text: edit.text }))]
    case 'insert-word':
      return [withWords(cue, insertAfter(cue, words, at))]
    case 'remove-word':
      return words.length === 1 ? [] : [withWords(cue, words.toSpliced(at, 1))]
    case 'merge-word':
      return one(mergeWords(cue, words, edit.direction === 'previous' ? at - 1 : at))
    case 'split-at-word':
      return splitCue(cue, words, at)
    case 'move-word-line':
      return one(moveToLine(cue, words, at, edit.direction))
  }
}

/** The words of a cue whose text was replaced. In another number they share its time by their length. */
export function retimeEditedWords(cue: CaptionCue, texts: readonly string[], stamp: number): CaptionWord[] {
  const words = cue.words ?? []
  if (texts.length === words.length) return words.map((word, at) => ({ ...word, text: texts[at]! }))
  const start = words[0]?.startSeconds ?? cue.startSeconds
  const span = Math.max(0.001, (words.at(-1)?.endSeconds ?? cue.endSeconds) - start)
  const weights = texts.map((text) => Math.max(1, [...text].length))
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  let passed = 0
  return texts.map((text, at): CaptionWord => {
    const startSeconds = start + (span * passed) / total
    passed += weights[at]!
    const { emphasis, breakAfter, style } = words[Math.floor((at * words.length) / texts.length)] ?? {}
    return {
      id: withinLimit(`${cue.id}:edit:${stamp}:${at}`),
      text,
      startSeconds,
      endSeconds: start + (span * passed) / total,
      ...(emphasis && { emphasis }),
      ...(breakAfter && { breakAfter }),
      ...(style && { style }),
    }
  })
}

function retimeWord(
  cue: CaptionCue,
  words: readonly CaptionWord[],
  at: number,
  wanted: { startSeconds: number; endSeconds: number },
): CaptionCue | null {
  const word = words[at]!
  const after = words.length - 1 - at
  const low = at === 0 ? 0 : cue.startSeconds + at * MIN_WORD_SECONDS
  const high = after === 0 ? Number.POSITIVE_INFINITY : cue.endSeconds - after * MIN_WORD_SECONDS
  if (high - low < MIN_WORD_SECONDS) return null
  const startSeconds = Math.min(Math.max(wanted.startSeconds, low), high - MIN_WORD_SECONDS)
  const endSeconds = Math.max(Math.min(wanted.endSeconds, high), startSeconds + MIN_WORD_SECONDS)
  if (startSeconds === word.startSeconds && endSeconds === word.endSeconds) return null
  const settled = settleWordNeighbours(words.with(at, { ...word, startSeconds, endSeconds }), at)
  return {
    ...cue,
    words: settled,
    ...(at === 0 && { startSeconds: Math.min(cue.startSeconds, firstOf(settled).startSeconds) }),
    ...(after === 0 && { endSeconds: Math.max(cue.endSeconds, lastOf(settled).endSeconds) }),
  }
}

function moveBoundary(
  cue: CaptionCue,
  words: readonly CaptionWord[],
  at: number,
  seconds: number,
): CaptionCue | null {
  const word = words[at]!
  const next = words[at + 1]
  if (!next) return null
  const low = word.startSeconds + MIN_WORD_SECONDS
  const high = next.endSeconds - MIN_WORD_SECONDS
  if (high < low) return null
  const boundary = Math.min(Math.max(seconds, low), high)
  if (word.endSeconds === boundary && next.startSeconds === boundary) return null
  const moved = words
    .with(at, { ...word, endSeconds: boundary })
    .with(at + 1, { ...next, startSeconds: boundary })
  return { ...cue, words: settleWordNeighbours(moved, at) }
}

/** The other words make room for a changed one, in order and none too short. */
function settleWordNeighbours(words: readonly CaptionWord[], changed: number): CaptionWord[] {
  const settled = words.map((word) => ({ ...word }))
  let next = settled[changed]!.startSeconds
  for (const word of settled.slice(0, changed).reverse()) {
    word.endSeconds = Math.min(word.endSeconds, next)
    word.startSeconds = Math.min(word.startSeconds, word.endSeconds - MIN_WORD_SECONDS)
    next = word.startSeconds
  }
  let previous = settled[changed]!.endSeconds
  for (const word of settled.slice(changed + 1)) {
    word.startSeconds = Math.max(word.startSeconds, previous)
    word.endSeconds = Math.max(word.endSeconds, word.startSeconds + MIN_WORD_SECONDS)
    previous = word.endSeconds
  }
  return settled
}

/** The new word takes the pause behind the word, else half of its time. */
function insertAfter(cue: CaptionCue, words: readonly CaptionWord[], at: number): CaptionWord[] {
  const word = words[at]!
  const gapEnd = words[at + 1]?.startSeconds ?? cue.endSeconds
  const fitsGap = gapEnd - word.endSeconds >= MIN_WORD_SECONDS
  const startSeconds = fitsGap ? word.endSeconds : (word.startSeconds + word.endSeconds) / 2
  const inserted: CaptionWord = {
    id: freeWordId(`${cue.id}:insert:${word.id}`, words),
    text: 'new',
    startSeconds,
    endSeconds: fitsGap ? gapEnd : word.endSeconds,
  }
  const before = fitsGap ? word : { ...word, endSeconds: startSeconds }
  return words.toSpliced(at, 1, before, inserted)
}

function freeWordId(stem: string, words: readonly CaptionWord[]): string {
  const taken = new Set(words.map(({ id }) => id))
  for (let count = words.length; ; count++) {
    const id = withinLimit(`${stem}:${count}`)
    if (!taken.has(id)) return id
  }
}

/** Ids made of ids grow with each edit; a hash stands for a long tail. The same edit makes the same id everywhere. */
function withinLimit(id: string): string {
  if (id.length <= LONGEST_ID) return id
  const hash = shortTextHash(id)
  return `${id.slice(0, LONGEST_ID - hash.length - 1)}.${hash}`
}

/** The words of two lines that become one; those that were made alike in both get ids of their own. */
export function joinCueWords(first: readonly CaptionWord[], second: readonly CaptionWord[]): CaptionWord[] {
  const joined = [...first]
  const taken = new Set(first.map(({ id }) => id))
  for (const word of second) {
    joined.push(taken.has(word.id) ? { ...word, id: freeWordId(word.id, [...first, ...second]) } : word)
  }
  return joined
}

function mergeWords(cue: CaptionCue, words: readonly CaptionWord[], at: number): CaptionCue | null {
  const first = words[at]
  const second = words[at + 1]
  if (!first || !second) return null
  const { breakAfter: _, ...kept } = first
  const merged: CaptionWord = {
    ...kept,
    text: joinSpokenWords([first.text, second.text]),
    startSeconds: Math.min(first.startSeconds, second.startSeconds),
    endSeconds: Math.max(first.endSeconds, second.endSeconds),
    ...(second.breakAfter && { breakAfter: second.breakAfter }),
  }
  return withWords(cue, words.toSpliced(at, 2, merged))
}

function splitCue(cue: CaptionCue, words: readonly CaptionWord[], at: number): CaptionCue[] | null {
  const before = words[at - 1]
  const word = words[at]!
  if (!before) return null
  const { emoji: _, ...plain } = cue
  const first = { ...cue, endSeconds: before.endSeconds }
  const second = { ...plain, id: withinLimit(`${cue.id}:split:${word.id}`), startSeconds: word.startSeconds }
  return [withWords(first, words.slice(0, at)), withWords(second, words.slice(at))].map((part) =>
    part.presentation ? { ...part, presentation: { ...part.presentation } } : part,
  )
}

/** The line ends before the word when it goes to the next one, and behind it when it goes to the previous one. */
function moveToLine(
  cue: CaptionCue,
  words: readonly CaptionWord[],
  at: number,
  direction: 'previous' | 'next',
): CaptionCue | null {
  const word = words[at]!
  const before = words[at - 1]
  if (!before) return null
  const toNext = direction === 'next'
  const breaks: [CaptionWord['breakAfter'], CaptionWord['breakAfter']] = toNext
    ? ['line', word.breakAfter === 'line' ? 'none' : word.breakAfter]
    : ['none', at === words.length - 1 ? word.breakAfter : 'line']
  if (before.breakAfter === breaks[0] && word.breakAfter === breaks[1]) return null
  const moved = words.with(at - 1, { ...before, breakAfter: breaks[0] }).with(at, withBreak(word, breaks[1]))
  return { ...cue, words: moved }
}

function withBreak(
  { breakAfter: _, ...word }: CaptionWord,
  breakAfter: CaptionWord['breakAfter'],
): CaptionWord {
  return breakAfter ? { ...word, breakAfter } : word
}

function withWords(cue: CaptionCue, words: CaptionWord[]): CaptionCue {
  return { ...cue, text: joinSpokenWords(words.map((word) => word.text)), words }
}

function one(cue: CaptionCue | null): CaptionCue[] | null {
  return cue && [cue]
}
