/*
 * Checks how subtitle markup becomes styled spans, with crossed, unknown and stray tags and bare
 * angle brackets among the cases.
 */
import { expect, it } from 'vitest'
import { parseSubtitleMarkup } from './markup'

it.each([
  [
    '{\\an8}<i>Hello</i> <font color="#ff0">world</font>',
    [{ text: 'Hello', fontStyle: 'italic' }, { text: ' ' }, { text: 'world', color: '#ff0' }],
  ],
  [
    '<b>a<i>b</b>c</i>d',
    [
      { text: 'a', fontWeight: 'bold' },
      { text: 'b', fontWeight: 'bold', fontStyle: 'italic' },
      { text: 'c', fontWeight: 'bold' },
      { text: 'd' },
    ],
  ],
  ['{\\an0}{\\pos(1,2)}<font face="Arial">plain</font></u>', [{ text: 'plain' }]],
  ['1 < 2 and 3 > 2', [{ text: '1 < 2 and 3 > 2' }]],
])('reads %s', (text, spans) => {
  expect(parseSubtitleMarkup(text).spans).toEqual(spans)
})

it('tells where the text goes and what it says', () => {
  // The later place tag wins, in either case of letters. The spans keep their outer spaces; the
  // plain text doesn't.
  expect(parseSubtitleMarkup('{\\an8}{\\AN3} low right ')).toEqual({
    spans: [{ text: ' low right ' }],
    plainText: 'low right',
    isEmpty: false,
    alignment: { textAlign: 'right', verticalAlign: 'bottom' },
  })
  // A lone space still makes a span.
  expect(parseSubtitleMarkup('<i> </i>').isEmpty).toBe(true)
})
