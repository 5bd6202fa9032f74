/*
 * Checks how styled spans survive edits: new words in a running text, a style set on a range, and
 * new lines in a title laid out in parts. Expected values are whole span lists, so they also pin
 * down that neighbours of one look are joined.
 */
import { describe, expect, it } from 'vitest'
import type { TextItem, TextSpan } from '../records'
import { replaceSpanText, restyleText, styleTextRange, textSpansOf } from './text-spans'

const bold = (text: string): TextSpan => ({ text, fontWeight: 'bold' })
const red = (text: string): TextSpan => ({ text, color: '#ff0000' })

describe('replaceSpanText', () => {
  // New letters take the look of the first span they replace. From 'Helo you' to 'Hello' the
  // shared start is 'Hel', the replaced stretch begins with the bold 'o', and so 'lo' turns out
  // bold.
  it.each([
    ['a replaced word', [bold('Hello '), red('world')], 'Hello there', [bold('Hello '), red('there')]],
    ['letters typed into a word', [bold('Helo'), red(' you')], 'Hello', [bold('Hello')]],
    ['letters behind the last', [bold('Hey'), red('!')], 'Hey!!', [bold('Hey'), red('!!')]],
    ['nothing left', [bold('Hello')], '', [bold('')]],
    ['words after nothing', [bold('')], 'New', [bold('New')]],
    ['an emoji that begins like the old one', [bold('Hi 👩‍🚀')], 'Hi 👩‍🚒', [bold('Hi 👩‍🚒')]],
  ])('%s', (_, spans, text, expected) => {
    expect(replaceSpanText(spans, text)).toEqual(expected)
  })

  it('never cuts a letter in two', () => {
    // Both families share their first code units. The comparison stops inside the emoji and must
    // step back to its start, or the new one would be split.
    const spans = [bold('a'), red('👨‍👩‍👧')]
    expect(replaceSpanText(spans, 'a👨‍👩‍👦')).toEqual([bold('a'), red('👨‍👩‍👦')])
    expect(replaceSpanText([bold('e')], 'e\u0301')).toEqual([bold('e\u0301')])
  })
})

it.each([
  [1, 3, [bold('a'), { ...bold('bc'), color: '#ff0000' }, bold('d')]],
  [0, 99, [{ ...bold('abcd'), color: '#ff0000' }]],
  [2, 2, [bold('abcd')]],
])('styles letters %d to %d', (start, end, expected) => {
  // The range may cross spans, an end of 99 is cut to the text, and an empty range only joins the
  // equal neighbours.
  expect(styleTextRange([bold('ab'), bold('cd')], start, end, { color: '#ff0000' })).toEqual(expected)
})

it('clears a style and joins what looks alike again', () => {
  expect(styleTextRange([red('ab'), { text: 'cd' }], 0, 2, { color: undefined })).toEqual([{ text: 'abcd' }])
})

it('keeps the look of each line of a designed title', () => {
  const textSpans = [bold('NEWS\nFLASH'), red('Detail')]
  const state = { text: 'NEWS\nFLASH\nDetail', textSpans }
  // The bold part holds two lines, so A and B stay bold. D has no part and takes the look of the
  // last one; with the single line 'Only' the red part disappears.
  expect(restyleText(state, 'A\nB\nC\nD').textSpans).toEqual([bold('A\nB'), red('C'), red('D')])
  expect(restyleText(state, 'Only').textSpans).toEqual([bold('Only')])
  const looks = [bold(''), red('')]
  expect(restyleText({ text: 'A', textSpans: [bold('A')] }, 'A\nB', looks).textSpans).toEqual([
    bold('A'),
    red('B'),
  ])
  // Spans without the inline layout count as separate parts, hence null.
  expect(textSpansOf({ ...state, type: 'text' } as TextItem)).toBeNull()
  expect(textSpansOf({ type: 'text', text: 'Plain' } as TextItem)).toEqual([{ text: 'Plain' }])
})
