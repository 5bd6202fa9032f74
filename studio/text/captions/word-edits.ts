import type { CaptionEdit } from '@quobrix/agent-core/operations/captions'
import { clampUnit } from '@/base/clamp'
import { firstOf, lastOf } from '@/base/known-entries'
import { shortTextHash } from '@/base/text-hash'
import type { CaptionCue, CaptionWord } from '@/document/records'
import { joinSpokenWords, plainWord, splitSpokenText } from './spoken-text'

export type CaptionWordEdit =
  | Exclude<CaptionEdit, { type: 'shift-cue' | 'merge-cue' | 'hidden' | 'emoji' }>
  | { type: 'insert-word'; afterWordId: string; pause?: Stretch }

/** Of the source, in seconds. */
type Stretch = Pick<CaptionCue, 'startSeconds' | 'endSeconds'>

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
      return one(retypeWord(cue, words, at, edit.text))
    case 'insert-word': {
      const { startSeconds, endSeconds } = edit.pause ?? cue
      const idOf = () => freeWordId(`${cue.id}:insert:${word.id}`, words)
      const inserted = replaceWords({ ...cue, startSeconds, endSeconds }, at + 1, at + 1, ['new'], idOf)
      return [withWords(cue, inserted)]
    }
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

/**
 * The cue with another text; of a line that a cut divided, only what its piece says with these words is replaced. New
 * words at its ends may reach into the `pause` around it.
 */
export function rewordCue(
  cue: CaptionCue,
  text: string,
  stamp: number,
  pieceWordIds: readonly string[] = [],
  pause: Stretch = cue,
): CaptionCue {
  const { words } = cue
  if (!words) return { ...cue, text }
  const piece = new Set(pieceWordIds)
  const from = words.findIndex(({ id }) => piece.has(id))
  const to = words.findLastIndex(({ id }) => piece.has(id)) + 1
  const texts = splitSpokenText(text)
  if (from < 0 || to - from === words.length) {
    const { startSeconds, endSeconds } = pause
    return { ...withWords(cue, retimeEditedWords({ ...cue, startSeconds, endSeconds }, texts, stamp)), text }
  }
  const said = words.slice(from, to)
  const { startSeconds } = firstOf(said)
  const { endSeconds } = lastOf(said)
  const part = { ...cue, startSeconds, endSeconds, words: said }
  const [before, after] = [words.slice(0, from), words.slice(to)]
  return {
    ...cue,
    text: joinSpokenWords([...textsOf(before), text, ...textsOf(after)]),
    words: [...before, ...retimeEditedWords(part, texts, stamp), ...after],
  }
}

/** The words of a cue whose text was replaced: those that stayed keep their times, others share what lies between. */
export function retimeEditedWords(cue: CaptionCue, texts: readonly string[], stamp: number): CaptionWord[] {
  const kept = keptWords(cue.words ?? [], texts)
  let words = [...(cue.words ?? [])]
  let next = { at: words.length, text: texts.length }
  // From the end, so that the places before an edit stay as they are.
  for (const { at, first, last } of [...kept.toReversed(), { at: -1, first: -1, last: -1 }]) {
    const written = texts.slice(last + 1, next.text)
    const idOf = (place: number) => withinLimit(`${cue.id}:edit:${stamp}:${last + 1 + place}`)
    words = replaceWords({ ...cue, words }, at + 1, next.at, written, idOf)
    if (at >= 0) words = words.with(at, withText(words[at]!, joinSpokenWords(texts.slice(first, last + 1))))
    next = { at, text: first }
  }
  return words
}

/** The words that a new text still holds, with the first and the last of the texts that each one is written in. */
function keptWords(
  words: readonly CaptionWord[],
  texts: readonly string[],
): { at: number; first: number; last: number }[] {
  const partsOf = words.map(({ text }) => splitSpokenText(text))
  const places = commonPlaces(partsOf.flat().map(comparable), texts.map(comparable))
  let part = 0
  return partsOf.flatMap((parts, at) => {
    const found = places.slice(part, part + parts.length)
    part += parts.length
    const [first] = found
    const isWhole = first !== undefined && found.every((place, step) => place >= 0 && place === first + step)
    return isWhole ? [{ at, first, last: first + parts.length - 1 }] : []
  })
}

/** Of the first list, where each entry stands in the second, as far as both go the same way; else -1. */
function commonPlaces(one: readonly string[], other: readonly string[]): number[] {
  const width = other.length + 1
  const common = new Uint32Array((one.length + 1) * width)
  for (let a = one.length - 1; a >= 0; a--) {
    for (let b = other.length - 1; b >= 0; b--) {
      const at = a * width + b
      common[at] =
        one[a] === other[b] ? common[at + width + 1]! + 1 : Math.max(common[at + width]!, common[at + 1]!)
    }
  }
  let b = 0
  return one.map((text, a) => {
    while (b < other.length && text !== other[b] && common[a * width + b + 1] === common[a * width + b]) b++
    return b < other.length && text === other[b] ? b++ : -1
  })
}

function comparable(text: string): string {
  return plainWord(text) || text
}

/**
 * Other texts in place of some words: one by one where there are as many, else they share the time of those words.
 * Texts in place of none take the pause there, or the least that a word beside them can spare.
 */
function replaceWords(
  { words = [], ...cue }: CaptionCue,
  from: number,
  to: number,
  texts: readonly string[],
  idOf: (place: number) => string,
): CaptionWord[] {
  const replaced = words.slice(from, to)
  if (texts.length === replaced.length) {
    return words.toSpliced(from, texts.length, ...replaced.map((word, at) => withText(word, texts[at]!)))
  }
  if (texts.length === 0) return words.toSpliced(from, replaced.length)
  const beside = [...words]
  const [before, after] = [words[from - 1], words[to]]
  const pauseStart = Math.max(before?.endSeconds ?? 0, cue.startSeconds)
  const pauseEnd = Math.min(after?.startSeconds ?? Number.POSITIVE_INFINITY, cue.endSeconds)
  const heardStart = replaced[0]?.startSeconds ?? pauseStart
  const heardEnd = replaced.at(-1)?.endSeconds ?? pauseEnd
  const lengths = texts.map(spokenLength)
  const total = lengths.reduce((sum, length) => sum + length, 0)
  const heardTotal = replaced.reduce((sum, { text }) => sum + spokenLength(text), 0)
  // Two words that were heard as one take its time; what more there is was said in the pauses beside.
  const isMore = replaced.length > 0 && texts.length > replaced.length
  const missing = isMore ? (heardEnd - heardStart) * (total / heardTotal - 1) : 0
  const [roomBefore, roomAfter] = [before ? heardStart - pauseStart : 0, after ? pauseEnd - heardEnd : 0]
  const share = clampUnit(missing / (roomBefore + roomAfter || 1))
  let start = heardStart - share * roomBefore
  let end = Math.max(start, heardEnd + share * roomAfter)
  if (end - start < MIN_WORD_SECONDS && before) {
    start = Math.max(middleOf(before), end - MIN_WORD_SECONDS)
    beside[from - 1] = { ...before, endSeconds: Math.min(before.endSeconds, start) }
  } else if (end - start < MIN_WORD_SECONDS && after) {
    end = Math.min(middleOf(after), start + MIN_WORD_SECONDS)
    beside[to] = { ...after, startSeconds: Math.max(after.startSeconds, end) }
  }
  let passed = 0
  const written = texts.map((text, at): CaptionWord => {
    const startSeconds = start + ((end - start) * passed) / total
    passed += lengths[at]!
    const isLast = at === texts.length - 1
    const { emphasis, style, motion } = replaced[Math.floor((at * replaced.length) / texts.length)] ?? {}
    const breakAfter = isLast ? replaced.at(-1)?.breakAfter : undefined
    return {
      id: idOf(at),
      text,
      startSeconds,
      endSeconds: isLast ? end : start + ((end - start) * passed) / total,
      ...(emphasis && { emphasis }),
      ...(breakAfter && { breakAfter }),
      ...(style && { style }),
      ...(motion && { motion }),
    }
  })
  return beside.toSpliced(from, replaced.length, ...written)
}

/** In letters. A digit is said with as many as "seven" has. */
function spokenLength(text: string): number {
  return Math.max(1, [...plainWord(text).replace(/\p{N}/gu, 'seven')].length)
}

function middleOf({ startSeconds, endSeconds }: CaptionWord): number {
  return (startSeconds + endSeconds) / 2
}

function withText(word: CaptionWord, text: string): CaptionWord {
  return word.text === text ? word : { ...word, text }
}

/** A blank typed into a word parts it, so that each half can be cut. */
function retypeWord(cue: CaptionCue, words: readonly CaptionWord[], at: number, text: string) {
  const word = words[at]!
  if (text === word.text) return null
  const parts = wordsByBlanks(text)
  if (parts.length <= wordsByBlanks(word.text).length) {
    return withWords(cue, words.with(at, { ...word, text }))
  }
  const idOf = (place: number) =>
    place === 0 ? word.id : freeWordId(`${cue.id}:insert:${word.id}:${place}`, words)
  return withWords(cue, replaceWords(cue, at, at + 1, parts, idOf))
}

function wordsByBlanks(text: string): string[] {
  return text.split(/\s+/).filter(Boolean)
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
  const { startSeconds } = words[0] ?? cue
  const { endSeconds } = words.at(-1) ?? cue
  return {
    ...cue,
    startSeconds: Math.min(cue.startSeconds, startSeconds),
    endSeconds: Math.max(cue.endSeconds, endSeconds),
    text: joinSpokenWords(textsOf(words)),
    words,
  }
}

function textsOf(words: readonly CaptionWord[]): string[] {
  return words.map(({ text }) => text)
}

function one(cue: CaptionCue | null): CaptionCue[] | null {
  return cue && [cue]
}
