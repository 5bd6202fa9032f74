/*
 * Checks how splitVoiceCloneText cuts text to a token budget, with simple counters in place of a
 * tokenizer. The pieces also come back tidied, with a capital at the start and a closing mark at
 * the end, so comparisons allow for that.
 */
import { expect, it } from 'vitest'
import { splitVoiceCloneText } from './sentences'

const countWords = async (text: string) => text.split(/\s+/).length
const countCharacters = async (text: string) => text.length

// The budget may come as a string, and -2 acts like 1, giving one word a piece.
it.each([
  ['  ', 5, []],
  ['  hello   world ', 5, ['hello   world']],
  ['one two. three four! five', '4', ['One two. three four!', 'five.']],
  ['She said “Hi.” Then she left.', 3, ['She said “Hi.”', 'Then she left.']],
  ['a b c, d e f, g', 4, ['A b c,', 'd e f, g.']],
  ['one two three', -2, ['One', 'two', 'three.']],
])('splits "%s" into pieces of at most %s tokens', async (text, budget, pieces) => {
  expect(await splitVoiceCloneText(text, countWords, budget)).toEqual(pieces)
})

it('cuts a text without marks at a space that is near, else where it is full', async () => {
  const text = `${'word '.repeat(12)}${'x'.repeat(70)}`
  const pieces = await splitVoiceCloneText(text, countCharacters, 32)
  expect(pieces.join('').replaceAll(' ', '').toLowerCase()).toBe(`${text.replaceAll(' ', '')}.`)
  // Six words and five spaces make 29 characters; a seventh word would need 34, over the 32
  // allowed.
  expect(pieces[0]).toBe('Word word word word word word')
  for (const piece of pieces) expect(piece.length).toBeLessThanOrEqual(32)
  expect(await splitVoiceCloneText('你好。世界。再见。', countCharacters, 6)).toEqual([
    '你好。世界。',
    '再见。',
  ])
})

// Each character here counts as 2, so a budget of 1 is less than one character and odd budgets end
// inside one.
it.each([1, 2, 3, 5])('cuts no character of two code units in half at %d tokens', async (budget) => {
  const text = '𠀀𠀁𠀂𠀃𠀄'
  const pieces = await splitVoiceCloneText(text, countCharacters, budget)
  // With the `u` flag this class matches only a lone half; a complete pair is read as one
  // character.
  for (const piece of pieces) expect(piece).not.toMatch(/\p{Surrogate}/u)
  expect(pieces.join('').replaceAll(' ', '')).toContain(text)
})

// Unlike -2 above, 0 counts as unreadable. Eighty words are enough to fill a first piece of 75.
it('takes 75 tokens when the budget cannot be read', async () => {
  const text = 'word '.repeat(80)
  for (const budget of ['none', 0]) {
    const [first] = await splitVoiceCloneText(text, countWords, budget)
    expect(await countWords(first!)).toBe(75)
  }
})
