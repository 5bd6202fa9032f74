/*
 * Checks how a text is laid out in parts: the sizes that new lines get, what is kept when the
 * number changes, and the words for a blank text.
 */
import { describe, expect, test } from 'vitest'
import type { TextItem } from '@/document/records'
import { layOutParts, partLayoutOf } from './text-parts'

const text = (fields: Partial<TextItem>) => ({ type: 'text', text: 'Dusk', ...fields }) as TextItem
const sizes = (fields: Partial<TextItem>) =>
  layOutParts(text(fields), 'three').textSpans?.map(({ fontSize }) => fontSize)

describe('a text in parts', () => {
  // At 40, the shares of 0.3 and 0.42 give 12 and 17, which are raised to the least sizes 18 and
  // 22. Without a size, 60 is assumed for the small lines only.
  test.each([
    [100, [30, 100, 42]],
    [40, [18, 40, 22]],
    [undefined, [18, undefined, 25]],
  ])('of size %s gets lines that go with it', (fontSize, expected) => {
    expect(sizes({ fontSize })).toEqual(expected)
  })

  test('keeps its words and their look, whatever the number of parts', () => {
    const two = text({ ...layOutParts(text({}), 'two') })
    expect([partLayoutOf(two), two.text]).toEqual(['two', 'Dusk\nSubtitle'])
    const named = text({ ...two, textSpans: [two.textSpans![0]!, { text: 'A film', color: '#ff0000' }] })
    const three = text({ ...layOutParts(named, 'three') })
    expect(three.textSpans).toMatchObject([
      { text: 'Tag' },
      { text: 'Dusk' },
      { text: 'A film', color: '#ff0000' },
    ])
    // Going down to two drops the line above the title, while a single text keeps all three as
    // lines.
    expect(layOutParts(three, 'two').text).toBe('Dusk\nA film')
    expect(layOutParts(three, 'single')).toEqual({ text: 'Tag\nDusk\nA film' })
  })

  test('has something to say where the text was blank', () => {
    expect(layOutParts(text({ text: ' ' }), 'two').text).toBe('Headline\nSubtitle')
  })
})
