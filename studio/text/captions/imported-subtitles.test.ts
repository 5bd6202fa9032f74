/*
 * Checks that subtitles linked to a film stay on its picture through trims, slips, changes of
 * pace, cuts and joins. The cases share one timeline and differ in the edit and the lines expected
 * after it. The subtitle code is not called directly: wireEdits must have run first, and the lines
 * are then read from the store. At the end each case undoes its edit and compares the items with
 * those from before.
 */
import { beforeAll, expect, it } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { CaptionItem } from '@/document/records'
import { rateStretchItem, reverseItems } from '@/editing/clips/clip-modes'
import { joinItems, splitItem } from '@/editing/clips/split'
import { rippleTrimItem, slideItem, slipEdit, trimItem } from '@/editing/clips/trim'
import { wireEdits } from '../../wire-edits'

beforeAll(wireEdits)

const film = () => ItemsStore.getState().itemById.get('film')!
const joinFilm = () => {
  const pieces = ItemsStore.getState().itemsByTrackId.get('V1')!
  joinItems(pieces.map(({ id }) => id))
}
/** Each line with the frames of the timeline at which it shows. */
const shownLines = () =>
  ItemsStore.getState().items.flatMap((item) =>
    item.type === 'subtitle'
      ? item.cues.flatMap(({ text, startSeconds, endSeconds }) => {
          // Cue times are seconds from the start of their item, at 30 frames a second: 2 seconds
          // in an item from frame 130 is frame 190.
          const frames = [startSeconds, endSeconds].map((seconds) => Math.round(item.from + seconds * 30))
          // Cut to the span of the item, so a line that reaches over its edge counts only as far
          // as it shows.
          const [from, end] = [Math.max(item.from, frames[0]!), Math.min(itemEnd(item), frames[1]!)]
          return end > from ? [`${text} ${from}-${end}`] : []
        })
      : [],
  )

it.each<[name: string, edit: () => void, lines: string[]]>([
  ['trimmed behind them', () => void trimItem('film', 'end', -20), ['one 130-190', 'two 190-270']],
  ['trimmed in their middle', () => void trimItem('film', 'end', -100), ['one 130-190', 'two 190-200']],
  [
    'trimmed and drawn out again',
    () => {
      // The first trim ends the film at 200 and hides most of "two"; the second must bring it back
      // up to 270.
      trimItem('film', 'end', -100)
      trimItem('film', 'end', 100)
    },
    ['one 130-190', 'two 190-270'],
  ],
  ['trimmed at its start', () => void trimItem('film', 'start', 40), ['one 140-190', 'two 190-270']],
  ['trimmed with a ripple', () => void rippleTrimItem('film', 'start', 40), ['one 100-150', 'two 150-230']],
  ['slowed down', () => void rateStretchItem('film', 100, 400, 0.5), ['one 160-280', 'two 280-440']],
  ['sped up', () => void rateStretchItem('film', 100, 100, 2), ['one 115-145', 'two 145-185']],
  ['slipped', () => slipEdit('film', 20), ['one 110-170', 'two 170-250']],
  ['slid', () => slideItem('film', 10), ['one 140-200', 'two 200-280']],
  ['turned round', () => reverseItems([film()], []), ['two 130-210', 'one 210-270']],
  ['cut', () => void splitItem('film', 200), ['one 130-190', 'two 190-200', 'two 200-270']],
  [
    'cut before them and trimmed',
    () => {
      // The right piece runs from 110, and the trim moves its start to 140, ten frames into "one".
      trimItem(splitItem('film', 110).rightItem!.id, 'start', 30)
    },
    ['one 140-190', 'two 190-270'],
  ],
  [
    'cut behind them and trimmed',
    () => {
      splitItem('film', 280)
      trimItem('film', 'end', -40)
    },
    ['one 130-190', 'two 190-240'],
  ],
  [
    'cut and joined',
    () => {
      // Joining the film leaves the subtitles in two items, so "two" is still listed twice.
      splitItem('film', 200)
      joinFilm()
      trimItem('film', 'end', -50)
    },
    ['one 130-190', 'two 190-200', 'two 200-250'],
  ],
  [
    'joined where a piece of them was trimmed',
    () => {
      splitItem('film', 200)
      // Shortens the right piece of the subtitles, not the film, so the gap from 200 to 220 must
      // outlast the join.
      trimItem(ItemsStore.getState().itemsByTrackId.get('V2')!.at(-1)!.id, 'start', 20)
      joinFilm()
    },
    ['one 130-190', 'two 190-200', 'two 220-270'],
  ],
])('imported subtitles stay on the picture of a film that is %s', (_, edit, lines) => {
  // Film and subtitles share a linked group. The film covers frames 100 to 300, "one" 130 to 190
  // and "two" 190 to 270, as 14/3 seconds are 140 frames.
  fillTimeline({
    items: [
      makeClip('film', 'V1', 100, 300, { sourceStart: 500, sourceEnd: 700, linkedGroupId: 'shot' }),
      {
        ...makeClip('lines', 'V2', 130, 270, { type: 'subtitle', linkedGroupId: 'shot' }),
        source: { type: 'subtitle-import', mediaId: 'media' },
        cues: [
          { id: 'one', text: 'one', startSeconds: 0, endSeconds: 2 },
          { id: 'two', text: 'two', startSeconds: 2, endSeconds: 14 / 3 },
        ],
      } as CaptionItem,
    ],
  })
  const before = ItemsStore.getState().items
  edit()
  expect(shownLines()).toEqual(lines)
  // Steps back until the history reports that nothing is left to undo.
  while (stepEditorHistory('undo'));
  expect(ItemsStore.getState().items).toEqual(before)
})
