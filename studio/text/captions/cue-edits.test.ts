/*
 * Checks the edits of caption lines as functions from one list to another, mostly through a short
 * helper that applies one edit to a shared list of two lines. The cases cover how words share out
 * time, how lines split and merge, which ids and looks the results carry, and which edits are
 * refused with null. The retiming of retyped text and the search for whole words are tested
 * directly. The sample lines are shared by the tests, so an edit that altered its input would
 * upset later cases.
 */
import { describe, expect, it } from 'vitest'
import type { CaptionCue } from '@/document/records'
import { applyCueEdit, type CaptionCueEdit, clearCuePlacement } from './cue-edits'
import { wholeWords } from './spoken-text'
import { retimeEditedWords, rewordCue } from './word-edits'

const word = (id: string, startSeconds: number, endSeconds: number, fields = {}) => ({
  id,
  text: id,
  startSeconds,
  endSeconds,
  ...fields,
})
/**
 * Three words of one second each without a pause, so a word can only gain time at the cost of a
 * neighbour or by stretching the line. The id of a word is also its text.
 */
const line: CaptionCue = {
  id: 'line',
  startSeconds: 1,
  endSeconds: 4,
  text: 'a b c',
  emoji: '🎉',
  words: [word('a', 1, 2), word('b', 2, 3), word('c', 3, 4)],
}
const next: CaptionCue = { id: 'next', startSeconds: 4, endSeconds: 5, text: 'end' }
const cues = [line, next]

const edit = (change: CaptionCueEdit, list = cues, cueId = 'line') => applyCueEdit(list, cueId, change)
/**
 * Rounded to milliseconds, so that sums of fractions can be compared exactly.
 */
const timesOf = (cue: CaptionCue | undefined) =>
  cue?.words?.map(({ startSeconds, endSeconds }) =>
    [startSeconds, endSeconds].map((time) => Math.round(time * 1000) / 1000),
  )

describe('word times', () => {
  // Squeezed words keep 0.04 s. Asked to start at 0, b starts at 1.04, which leaves a its minimum
  // from 1. Asked to end at 3.98, a stops at 3.92, as b and c need 0.08 s before the line ends at
  // 4. A boundary at 9 falls back to 2.96 for the same reason.
  it.each<[string, CaptionCueEdit, number[][]]>([
    [
      'a middle word keeps room for those before it',
      { type: 'word-timing', wordId: 'b', startSeconds: 0, endSeconds: 3 },
      [
        [1, 1.04],
        [1.04, 3],
        [3, 4],
      ],
    ],
    [
      'later words make room',
      { type: 'word-timing', wordId: 'a', startSeconds: 1, endSeconds: 3.98 },
      [
        [1, 3.92],
        [3.92, 3.96],
        [3.96, 4],
      ],
    ],
    [
      'a blank parts a word',
      { type: 'word-text', wordId: 'b', text: 'b d' },
      [
        [1, 2],
        [2, 2.5],
        [2.5, 3],
        [3, 4],
      ],
    ],
    [
      'two words share a boundary',
      { type: 'word-boundary', wordId: 'a', seconds: 1.5 },
      [
        [1, 1.5],
        [1.5, 3],
        [3, 4],
      ],
    ],
    [
      'a boundary stops before the next word is gone',
      { type: 'word-boundary', wordId: 'a', seconds: 9 },
      [
        [1, 2.96],
        [2.96, 3],
        [3, 4],
      ],
    ],
  ])('%s', (_, change, times) => {
    expect(timesOf(edit(change)?.[0])).toEqual(times)
  })

  // A start of -1 stops at 0. An end of 4.5 is kept although the next line starts at 4, so lines
  // may overlap.
  it('let the first and last word draw the line out', () => {
    const [early] = edit({ type: 'word-timing', wordId: 'a', startSeconds: -1, endSeconds: 2 })!
    expect(early!.startSeconds).toBe(0)
    const [late] = edit({ type: 'word-timing', wordId: 'c', startSeconds: 3, endSeconds: 4.5 })!
    expect(late!.endSeconds).toBe(4.5)
  })

  // Has a pause of 0.1 s after "believed" and a whole second after the last word, which the cases
  // below use as room for added words.
  const sentence: CaptionCue = {
    id: 'line',
    startSeconds: 1,
    endSeconds: 4,
    text: 'Nobody believed that it would.',
    words: [
      word('Nobody', 1, 1.5),
      word('believed', 1.5, 2),
      word('that', 2.1, 2.4),
      word('it', 2.4, 2.6),
      word('would.', 2.6, 3),
    ],
  }
  // The eight letters of "believed" take 0.5 s, or 0.0625 s each. In its place "trusted" gets 7 ×
  // 0.0625 = 0.4375 s and "in" gets 0.125 s, which ends in the pause at 2.063. With no pause to
  // fill, "really" takes 0.04 s from the end of "Nobody".
  it.each([
    ['Nobody believed it would.', { Nobody: [1, 1.5], believed: [1.5, 2], it: [2.4, 2.6], would: [2.6, 3] }],
    [
      'nobody believed That it would!',
      { nobody: [1, 1.5], That: [2.1, 2.4], it: [2.4, 2.6], would: [2.6, 3] },
    ],
    ['Nobody trusted in that it would.', { Nobody: [1, 1.5], trusted: [1.5, 1.938], in: [1.938, 2.063] }],
    ['Nobody be lieved that it would.', { Nobody: [1, 1.5], be: [1.5, 1.625], lieved: [1.625, 2] }],
    ['Nobody believed in that it would.', { believed: [1.5, 2], in: [2, 2.1], that: [2.1, 2.4] }],
    [
      'Nobody believed that a pump would.',
      { that: [2.1, 2.4], a: [2.4, 2.44], pump: [2.44, 2.6], would: [2.6, 3] },
    ],
    ['Nobody really believed that it would.', { Nobody: [1, 1.46], really: [1.46, 1.5], believed: [1.5, 2] }],
    ['Nobody believed that it would work', { it: [2.4, 2.6], would: [2.6, 3], work: [3, 4] }],
    ['Somebody saw this, they say.', { Somebody: [1, 1.5], saw: [1.5, 2], say: [2.6, 3] }],
  ])('stay with the words that "%s" keeps', (text, expected) => {
    const words = retimeEditedWords(sentence, text.split(' '), 7)
    expect(words.map((entry) => entry.text).join(' ')).toBe(text)
    // Punctuation is stripped from the keys, so "would!" and "would." are both looked up as
    // "would".
    const times = new Map(
      words.map((entry, at) => [entry.text.replace(/\W/g, ''), timesOf({ ...sentence, words })![at]]),
    )
    // Words that a case does not list are not checked.
    expect(Object.fromEntries(times)).toMatchObject(expected)
  })

  it('stay with words that are written with a blank, or without any', () => {
    // "New York" is one timed word but arrives as two typed ones, and it must still be recognised
    // as kept.
    const joined = { ...line, words: [word('New York', 1, 2), word('is', 2, 3), word('big', 3, 4)] }
    expect(retimeEditedWords(joined, ['New', 'York', 'was', 'so', 'big'], 7).map(({ text }) => text)).toEqual(
      [...['New York', 'was', 'so', 'big']],
    )
    // Without blanks the typed text has to be matched against the words themselves. The outer two
    // keep their times; those of the middle are left open.
    const japanese = { ...line, words: [word('今日は', 1, 2), word('いい', 2, 3), word('天気', 3, 4)] }
    expect(timesOf(rewordCue(japanese, '今日は悪い天気', 7))).toEqual([[1, 2], expect.anything(), [3, 4]])
  })
})

// Case is ignored. A hyphen ties words together, so "The-first" is no match, nor is the letter
// inside a tag. Text written without blanks matches within a longer run.
it.each([
  ['the', 'And then the The-first', ['the']],
  ['New York', 'in new york.', ['new york']],
  ['i', '<i>I</i> think', ['I']],
  ['天気', 'いい天気です', ['天気']],
])('whole words: "%s" in "%s"', (find, text, found) => {
  expect(text.match(wholeWords(find))).toEqual(found)
})

describe('lines', () => {
  // Merging two words leaves the text of the line as it was; only the list of words gets shorter.
  // An inserted word without a text reads "new".
  it.each<[string, CaptionCueEdit, string[]]>([
    ['a word goes', { type: 'remove-word', wordId: 'b' }, ['a c', 'end']],
    ['a word comes', { type: 'insert-word', afterWordId: 'c' }, ['a b c new', 'end']],
    ['two words become one', { type: 'merge-word', wordId: 'b', direction: 'previous' }, ['a b c', 'end']],
    ['a line is split', { type: 'split-at-word', wordId: 'b' }, ['a', 'b c', 'end']],
    ['two lines become one', { type: 'merge-cue', direction: 'next' }, ['a b c end']],
    ['a line goes', { type: 'delete-cue' }, ['end']],
  ])('%s', (_, change, texts) => {
    expect(edit(change)?.map((cue) => cue.text)).toEqual(texts)
  })

  // The first half keeps the id and the emoji, the second gets an id made from the line and the
  // word it starts with. Both carry the look.
  it('keep emoji and looks where they belong after a split', () => {
    const styled = { ...line, presentation: { color: '#ff0000' } }
    const [first, second] = edit({ type: 'split-at-word', wordId: 'b' }, [styled])!
    expect(first).toMatchObject({
      id: 'line',
      endSeconds: 2,
      emoji: '🎉',
      presentation: { color: '#ff0000' },
    })
    expect(second).toEqual({
      id: 'line:split:b',
      startSeconds: 2,
      endSeconds: 4,
      text: 'b c',
      words: line.words!.slice(1),
      presentation: { color: '#ff0000' },
    })
  })

  // After one insertion and one removal the line has three words again, so an id made from the
  // number of words alone would come up twice.
  it('give new words and lines ids of their own, as short as edits take them', () => {
    const insert = (list: CaptionCue[]) => edit({ type: 'insert-word', afterWordId: 'a' }, list)!
    const removed = edit({ type: 'remove-word', wordId: 'c' }, insert([line]))!
    const ids = insert(removed)[0]!.words!.map(({ id }) => id)
    expect(new Set(ids).size).toBe(ids.length)

    // Joined in full, the id of the second line would have 120 + 7 + 122 = 249 characters. The ids
    // must stop at 160 and still differ after another split.
    const id = 'x'.repeat(120)
    const long = { ...line, id, words: line.words!.map((entry) => ({ ...entry, id: `${id}-${entry.id}` })) }
    const [, second, ...rest] = edit({ type: 'split-at-word', wordId: `${id}-b` }, [long], id)!
    const [, third] = edit({ type: 'split-at-word', wordId: `${id}-c` }, [second!], second!.id)!
    expect([rest.length, second!.id.length, third!.id.length]).toEqual([0, 160, 160])
    expect(third!.id).not.toBe(second!.id)
  })

  it('fill a pause with a new word, else take as little as can be from the word before it', () => {
    // A pause of 0.05 s is filled whole. One of 0.03 s is too short for the minimum of 0.04, so
    // the missing 0.01 comes from the word before, which then ends at 1.99.
    const paused = (gap: number) => [{ ...line, words: [word('a', 1, 2), word('b', 2 + gap, 4)] }]
    const insert = (gap: number) => timesOf(edit({ type: 'insert-word', afterWordId: 'a' }, paused(gap))?.[0])
    expect(insert(0.05)).toEqual([
      [1, 2],
      [2, 2.05],
      [2.05, 4],
    ])
    expect(insert(0.03)).toEqual([
      [1, 1.99],
      [1.99, 2.03],
      [2.03, 4],
    ])
  })

  // The break is held by the word before it: moving b down sets one after a. Moving b back puts
  // "none" on a rather than clearing the field, and the break goes behind b.
  it('move a word to the next line and back', () => {
    const moved = edit({ type: 'move-word-line', wordId: 'b', direction: 'next' })!
    expect(moved[0]!.words!.map(({ breakAfter }) => breakAfter)).toEqual(['line', undefined, undefined])
    const back = edit({ type: 'move-word-line', wordId: 'b', direction: 'previous' }, moved)!
    expect(back[0]!.words!.map(({ breakAfter }) => breakAfter)).toEqual(['none', 'line', undefined])
  })

  it('take looks of their own, clean ones alone', () => {
    // Values out of range are brought to the nearest limit, here 10 and 0, and a blank recipe id
    // is dropped.
    const patch = { canvasScale: 50, positionYPercent: -5, recipeId: '  ' }
    const [styled, other] = edit({ type: 'presentation', patch, applyToAll: true })!
    expect([styled!.presentation, other!.presentation]).toEqual(
      Array(2).fill({ canvasScale: 10, positionYPercent: 0 }),
    )
    // The look held nothing but placement, so the whole field goes and not just its contents.
    expect(clearCuePlacement(styled!).presentation).toBeUndefined()
    expect(edit({ type: 'reset-presentation', applyToAll: true }, [styled!, other!])?.[0]).toEqual(line)
  })

  // In the line of 0.1 s, three words would need 3 × 0.04 = 0.12 s. The other cases either name
  // something that is not there or ask for what already holds.
  it.each<[string, CaptionCueEdit, CaptionCue[]?]>([
    ['a split before the first word', { type: 'split-at-word', wordId: 'a' }],
    ['a word that is not there', { type: 'remove-word', wordId: 'gone' }],
    ['a line without a neighbour', { type: 'merge-cue', direction: 'previous' }],
    ['times that stay', { type: 'word-timing', wordId: 'b', startSeconds: 2, endSeconds: 3 }],
    [
      'a line too short for its words',
      { type: 'word-timing', wordId: 'b', startSeconds: 1, endSeconds: 2 },
      [{ ...line, endSeconds: 1.1 }],
    ],
    ['looks that no line has', { type: 'reset-presentation', applyToAll: true }],
    ['a line that shows already', { type: 'hidden', hidden: false }],
  ])('refuse %s', (_, change, list) => {
    expect(edit(change, list)).toBeNull()
  })
})
