import { describe, expect, it } from 'vitest'
import type { CaptionItem, CaptionRecipe, CaptionWord, Marker } from '@/document/records'
import { captionPageWords, cuesAt, isPlainCue, subtitleLook, withMarkerEmphasis } from './pages'
import { findCaptionRecipe } from './recipes'

const plain = findCaptionRecipe('plain-subtitle')!
/**
 * `grouping` is merged key by key over limits fixed here, while an entry of `fields` replaces the
 * recipe's own whole. A `grouping` passed in `fields` would be overwritten.
 */
const recipe = (grouping: Partial<CaptionRecipe['grouping']>, fields: Partial<CaptionRecipe> = {}) => ({
  ...plain,
  ...fields,
  grouping: {
    maxWordsPerPage: 24,
    maxLinesPerPage: 2,
    maxCharactersPerLine: 42,
    pauseBreakSeconds: 0.5,
    ...grouping,
  },
})
/** A word a second. */
const spoken = (text: string, changes: Record<number, Partial<CaptionWord>> = {}): CaptionWord[] =>
  text
    .split(' ')
    .map((word, at) => ({ id: `${at}`, text: word, startSeconds: at, endSeconds: at + 0.9, ...changes[at] }))
/** The page at a time, its lines parted by "/". */
const pageAt = (seconds: number, words: CaptionWord[], look: CaptionRecipe, fits = () => true) =>
  captionPageWords(words, seconds, look, true, fits)
    .map(({ text, breakAfter }) => (breakAfter === 'line' ? `${text} /` : text))
    .join(' ')

describe('words on pages', () => {
  const thirty = 'abcdefghij abcdefghi abcdefghi'
  const twenty = 'abcdefghijabcdefghij'

  it.each([
    ['a line that is full', `${thirty} ${twenty}`, {}, `${thirty} / ${twenty}`],
    ['a page that is full', `${thirty} ${twenty}`, { maxLinesPerPage: 1 }, thirty],
    ['enough words', 'one two three', { maxWordsPerPage: 2 }, 'one two'],
  ])('break after %s', (_, text, grouping, expected) => {
    // The first three words take 30 characters with their spaces; the fourth would make it 30 + 1
    // + 20 = 51, over the 42 of a line.
    expect(pageAt(0, spoken(text), recipe(grouping))).toBe(expected)
  })

  it('break at pauses and where it was asked for, never after a word that is tied to the next', () => {
    // The second word ends at 1.4 and the third starts at 2, a silence of 0.6 s against the limit
    // of 0.5. The other silences last 0.1 s, so "three" and "four" part by the asked break alone.
    const words = spoken('one two three four', { 1: { endSeconds: 1.4 }, 2: { breakAfter: 'page' } })
    expect([0, 2, 3].map((seconds) => pageAt(seconds, words, recipe({})))).toEqual([
      'one two',
      'three',
      'four',
    ])
    // The tie outranks the limit: all 51 characters stay on a page of one line.
    const tied = spoken(`${thirty} ${twenty}`, { 2: { breakAfter: 'none' } })
    expect(pageAt(0, tied, recipe({ maxLinesPerPage: 1 }))).toBe(`${thirty} ${twenty}`)
  })

  it('go on where they no longer fit the box', () => {
    const fits = ({ length }: { length: number }) => length < 3
    // Two words fit, so the third opens a new page, and at second 2 that page has just begun.
    const words = captionPageWords(spoken('one two three'), 2, recipe({}), true, fits)
    expect(words.map(({ text }) => text)).toEqual(['three'])
  })
})

it('writes and styles the words of a moment', () => {
  const look = recipe(
    { pauseBreakSeconds: 9 },
    {
      casing: 'upper',
      punctuation: 'hide',
      autoEmphasis: { primary: 'longest' },
      layout: { breakAroundEmphasis: true },
      wordStyles: {
        default: { color: '#111111' },
        active: { color: '#222222' },
        emphasis: { color: '#333333' },
      },
    },
  )
  // Second 0.5 falls in the first word, which gets the active colour. The lone dash vanishes as a
  // word, and `tr` turns the small i into a dotted capital. "truly" and "izmir" both have five
  // letters; the earlier one takes the emphasis.
  const words = captionPageWords(spoken('“It’s 50% (truly) – izmir!”'), 0.5, look, true, () => true, 'tr')
  expect(words.map(({ text, style }) => [text, style.color])).toEqual([
    ['IT’S', '#222222'],
    ['50%', '#111111'],
    ['TRULY', '#333333'],
    ['İZMİR', '#111111'],
  ])
  // The emphasised word gets a line to itself: one break comes before it, after "50%", and one
  // behind it.
  expect(words.map(({ breakAfter }) => breakAfter)).toEqual([undefined, 'line', 'line', undefined])
})

it('keeps a line through a short silence, and shows nothing in a long one', () => {
  const cue = (startSeconds: number, endSeconds: number) => ({
    id: `${startSeconds}`,
    startSeconds,
    endSeconds,
    text: '',
  })
  const cues = [cue(0, 1), cue(1.5, 3), cue(9, 10)]
  // 1.2 lies in a silence of 0.5 s, which the first cue fills; 5 lies in one of 6 s. A cue's end
  // is exclusive, and with no cue after it nothing is filled, so 10 is empty.
  expect([0.5, 1.2, 2, 5, 10].map((seconds) => cuesAt(cues, seconds)[0]?.id)).toEqual([
    ...['0', '0', '1.5'],
    ...[undefined, undefined],
  ])
})

it('looks the same until the next word, unless something moves', () => {
  const words = spoken('one two')
  const item = {
    source: { type: 'transcript' },
    cues: [{ id: 'cue', startSeconds: 0, endSeconds: 2, text: 'one two', words }],
  } as CaptionItem
  const look = subtitleLook(item, 0.1)
  expect(look).not.toBeNull()
  // At 0.95 the first word is over, but ends count only where gaps are left empty. At 1.1 the
  // second word has begun, which changes the look.
  expect([0.95, 1.1].map((seconds) => subtitleLook(item, seconds) === look)).toEqual([true, false])
  const captionPresentation = { recipeId: 'noir', recipeVersion: 1 as const, motion: { word: 'pop' } }
  expect(subtitleLook({ ...item, captionPresentation }, 0.1)).toBeNull()
})

it('emphasises the words spoken at a marker', () => {
  const cues = [
    { id: 'a', startSeconds: 0, endSeconds: 2, text: 'one two' },
    { id: 'b', startSeconds: 2, endSeconds: 4, text: 'more' },
  ]
  // The empty `captionPresentation` matters: without it these cues, having no words of their own,
  // would count as plain and be passed over.
  const item = {
    id: 'captions',
    type: 'subtitle',
    from: 30,
    cues,
    captionPresentation: {},
  } as CaptionItem
  const markers = [
    { id: 'm', frame: 75, triggers: [{ id: 't', kind: 'emphasis', itemId: 'captions', emphasis: 'accent' }] },
  ] as Marker[]
  const marked = withMarkerEmphasis(item, markers, 30)
  // Six letters share two seconds, so "two" runs from 1 to 2. Frame 75 is 45 frames into the item,
  // 1.5 s at 30 fps, and hits it.
  expect(marked.cues[0]!.words!.map(({ emphasis }) => emphasis)).toEqual([undefined, 'accent'])
  expect(marked.cues[1]).toBe(cues[1])
  // The same item, markers array and fps must give the very same record again.
  expect(withMarkerEmphasis(item, markers, 30)).toBe(marked)
  expect(withMarkerEmphasis(item, [], 30)).toBe(item)
})

it('leaves the words of a file as they looked there, until one gets a look', () => {
  const words = [{ id: 'w', text: 'So', startSeconds: 0, endSeconds: 1 }]
  const timed = { id: 'c', text: 'So', startSeconds: 0, endSeconds: 1, words }
  const from = (type: string) => ({ source: { type } }) as CaptionItem
  expect(isPlainCue(from('subtitle-import'), timed)).toBe(true)
  expect(isPlainCue(from('transcript'), timed)).toBe(false)
  const loud = { ...timed, words: [{ ...words[0]!, emphasis: 'primary' as const }] }
  expect(isPlainCue(from('subtitle-import'), loud)).toBe(false)
})
