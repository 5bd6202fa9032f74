/*
 * Tests how comments stay attached to plan text that may have changed, and how new ones are added.
 * A comment stores its quote and a start, and its present place is found by searching for the
 * quote near that start.
 */
import { describe, expect, it } from 'vitest'
import { addPlanComment, commentRange, openComments } from './comments'
import type { PlanComment, PlanScene } from './records'

const scene: PlanScene = {
  id: 's1',
  beat: 'Hook',
  narration: 'one two one two',
  onScreenText: '',
  visual: { kind: 'footage', description: 'A street' },
}
const comment = (fields: Partial<PlanComment>): PlanComment => ({
  id: 'c1',
  sceneId: 's1',
  field: 'narration',
  quote: 'one',
  start: 0,
  text: 'Shorter',
  at: 1,
  ...fields,
})

// From 20 the matches at 10 and 30 are equally far, and the earlier one wins; from 21 the
// distances are 11 and 9, so the later one does.
it.each([
  ['..........cut.................cut', 'cut', 20, { start: 10, end: 13 }],
  ['..........cut.................cut', 'cut', 21, { start: 30, end: 33 }],
  ['aaaa', 'aa', 2, { start: 2, end: 4 }],
  ['aaaa', 'b', 0, null],
])('finds in %s the %s nearest to %i', (text, quote, start, range) => {
  expect(commentRange(text, { quote, start })).toEqual(range)
})

// 'one' stands at 0 and 8, so a stored start of 9 moves to 8. A quote that is gone keeps its start
// and is marked detached, and resolved comments are left out.
it('tells open comments where they stand now', () => {
  const comments = [
    comment({ start: 9 }),
    comment({ id: 'c2', quote: 'three', start: 4 }),
    comment({ id: 'c3', resolved: true }),
  ]
  expect(openComments({ scenes: [scene], comments })).toEqual([
    comment({ start: 8, end: 11 } as Partial<PlanComment>),
    { ...comment({ id: 'c2', quote: 'three', start: 4 }), detached: true },
  ])
})

describe('addPlanComment', () => {
  const made = { id: 'new', at: 5 }
  const on = (narration: string, start: number, end: number, comments: PlanComment[] = []) =>
    addPlanComment(
      { scenes: [{ ...scene, narration }], comments },
      { sceneId: 's1', field: 'narration', start, end, text: ' Why? ' },
      made,
    )?.comments

  // The selection 3 to 11 has blanks at both ends, so the start moves to 5, where 'hello' begins.
  it('quotes the selection without the blanks around it', () => {
    expect(on('Say  hello now', 3, 11)).toEqual([
      { id: 'new', sceneId: 's1', field: 'narration', quote: 'hello', start: 5, text: 'Why?', at: 5 },
    ])
  })

  // The emoji fills two string units, 299 and 300, so a cut at 300 would keep half of it.
  it('never cuts through an emoji', () => {
    const [added] = on(`${'x'.repeat(299)}🎬 and more`, 0, 310) ?? []
    expect(added?.quote).toBe('x'.repeat(299))
  })

  it('adds nothing to blank text or past its end', () => {
    expect(on('Say  hello', 3, 5)).toBeUndefined()
    expect(on('Say', 10, 20)).toBeUndefined()
  })

  // With 60 open comments nothing is added. Once `c2` is resolved it gives up its place, and the
  // new comment goes last.
  it('makes room by forgetting the first resolved comment', () => {
    const full = Array.from({ length: 60 }, (_, index) => comment({ id: `c${index}` }))
    expect(on('Say', 0, 3, full)).toBeUndefined()
    const ids = on('Say', 0, 3, full.with(2, comment({ id: 'c2', resolved: true })))?.map(({ id }) => id)
    expect(ids).toHaveLength(60)
    expect(ids).not.toContain('c2')
    expect(ids?.at(-1)).toBe('new')
  })
})
