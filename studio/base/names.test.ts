/*
 * Checks how names are searched, compared and sorted, above all where Turkish letters, accents and
 * Unicode forms make equal-looking texts differ. Search is the most lenient: it joins ı and i,
 * which a name keeps apart.
 */
import { describe, expect, test } from 'vitest'
import { compareNames, findFolded, foldText, isSameName } from './names'
import { installTranslator } from './translate'

describe('a search finds', () => {
  test.each([
    ['istanbul', 'İstanbul ışıkları'],
    ['IŞIK', 'İstanbul ışıkları'],
    ['ızgara', 'Izgara'],
    ['images', 'IMAGES'],
    ['Zürich', 'Zürich Café.mp4'.normalize('NFD')],
    ['ｖ１', 'V1'],
    ['unschärfe', 'Bewegungs\u00ADunschärfe'],
  ])('%s in %s', (query, text) => {
    // Both sides have to be folded: the plain query would still hold its capitals or full-width
    // letters.
    expect(foldText(text)).toContain(foldText(query))
  })
})

test.each([
  ['İzmir ', 'izmir', true],
  ['Café', 'CAFE\u0301', true],
  ['Sınır', 'Sinir', false],
  ['Cafe', 'Café', false],
])('%j and %j: the same name is %s', (one, other, isSame) => {
  expect(isSameName(one, other)).toBe(isSame)
})

test('what is found keeps its place in the text as it was written', () => {
  const text = 'An İzmir, in I\u0307ZMI\u0307R'
  const places = findFolded(text, [foldText('izmir')])
  // The second place spans seven code units though the folded term has five, as each combining dot
  // belongs to the letter before it.
  expect(places.map(([start, end]) => text.slice(start, end))).toEqual(['İzmir', 'I\u0307ZMI\u0307R'])
})

test('names stand in the order of the person’s language', () => {
  const names = ['Zeder', 'Ähre', 'ılık', 'iri']
  const sortedIn = (code: string) => {
    // `compareNames` asks for the language at each comparison, so a new translator takes effect at
    // once.
    installTranslator({ translate: () => undefined, language: () => code, onChange: () => () => {} })
    return names.toSorted(compareNames)
  }
  // Turkish puts ı before i.
  expect(sortedIn('tr')).toEqual(['Ähre', 'ılık', 'iri', 'Zeder'])
  expect(sortedIn('en')[0]).toBe('Ähre')
})
