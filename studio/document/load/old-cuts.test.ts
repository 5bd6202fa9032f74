/*
 * Checks that loading a project gives pieces of a cut clip back the fraction of a source frame
 * that rounding took from their starts. The pieces come from splitClip, lose their remainders and
 * pass through the whole of loadProjectDocument, so the exact cuts serve as the measure. The last
 * test holds the opposite: a piece that touches the one before it but was trimmed or placed anew
 * gets no remainder.
 */
import { expect, it } from 'vitest'
import { splitClip } from '../core/clip-pieces'
import type { ItemPatch } from '../core/item-patch'
import { trimItemStart } from '../core/source-window'
import { makeClip } from '../core/timeline-fixture'
import type { Project, TimelineItem } from '../records'
import { loadProjectDocument } from './read-project'

const FPS = 30

function opened(items: TimelineItem[], inComposition = false): TimelineItem[] {
  const lists = { tracks: [], items }
  const composition = { id: 'c', name: 'Inner', fps: FPS, ...lists }
  const timeline = inComposition ? { tracks: [], items: [], compositions: [composition] } : lists
  const record = { id: 'p', schemaVersion: 63, metadata: { width: 64, height: 36, fps: FPS }, timeline }
  const { project } = loadProjectDocument(record as unknown as Project)
  return inComposition ? project.timeline.compositions![0]!.items : project.timeline.items
}

function cutUp(fields: ItemPatch, trackId = 'V1'): TimelineItem[] {
  const film = makeClip('film', trackId, 0, 300, {
    mediaId: 'film',
    originId: 'o',
    sourceStart: 40,
    ...fields,
  })
  const pieces = [film]
  // Cutting runs from the end to the front, so the piece to split is the first of the list and
  // still starts at 0. From 297 each step is 3 + 2 = 5, down to frame 2.
  for (let frame = 297; frame > 0; frame -= 3 + (frame % 5)) {
    const { left, right } = splitClip(pieces.shift()!, frame, FPS)!
    pieces.unshift(left, right)
  }
  return pieces
}

const rounded = (items: TimelineItem[], fields: ItemPatch = {}) =>
  items.map((item) => {
    // The key has to go: a remainder of 0 would count as known, and loading would pass the piece
    // by.
    const { sourceRemainder: _, ...rest } = { ...item, ...fields }
    return rest as TimelineItem
  })

const remaindersOf = (items: TimelineItem[]) => items.map((item) => item.sourceRemainder ?? 0)

it.each([
  { name: '25 fps', fields: { sourceFps: 25 } },
  { name: '23.976 fps in a composition', fields: { sourceFps: 24_000 / 1001 }, inComposition: true },
  { name: 'slow motion', fields: { speed: 0.7 } },
  { name: 'backwards', fields: { sourceFps: 25, isReversed: true, sourceEnd: 290 } },
  { name: 'without a note of what was cut off', fields: { sourceFps: 25 }, bare: { ageAtStart: undefined } },
])('pieces with rounded starts run on as those of an exact cut: $name', ({ fields, inComposition, bare }) => {
  const pieces = cutUp(fields)
  const once = opened(rounded(pieces, bare), inComposition)
  // Keeps the comparison below from passing on zeros alone.
  expect(remaindersOf(once).some((remainder) => remainder !== 0)).toBe(true)
  for (const [at, remainder] of remaindersOf(once).entries()) {
    expect(remainder, `piece ${at}`).toBeCloseTo(remaindersOf(pieces)[at]!, 3)
  }
  // A second opening must not shift anything further.
  expect(opened(once, inComposition)).toEqual(once)
})

it('a picture stays in step with its sound where another picture was laid before it', () => {
  const pictures = rounded(cutUp({ sourceFps: 25 }))
  const sounds = rounded(cutUp({ sourceFps: 25 }, 'A1')).map((item) => ({ ...item, id: `${item.id}-sound` }))
  // Piece 4 now follows a foreign source, so only the sound at the same moment can give it a
  // remainder. It starts at frame 17, which is 17 × 25 / 30 ≈ 14.17 source frames in.
  pictures[3] = { ...pictures[3]!, mediaId: 'other' } as TimelineItem
  const items = opened([...pictures, ...sounds])
  // Two missing remainders would be equal as well.
  expect(items[4]!.sourceRemainder).not.toBe(undefined)
  expect(items[4]!.sourceRemainder).toBe(items[4 + pictures.length]!.sourceRemainder)
})

it('leaves a start that somebody chose', () => {
  const { left, right } = splitClip(makeClip('film', 'V1', 0, 60, { mediaId: 'film', speed: 0.5 }), 31, FPS)!
  // At half speed the next frame begins at a whole frame of the source.
  const trimmed = { ...trimItemStart(right, 1, FPS), from: 31 } as TimelineItem
  const placed = { ...right, sourceRemainder: undefined, originId: 'another placement' } as TimelineItem
  for (const chosen of [trimmed, placed]) {
    expect(remaindersOf(opened([left, chosen]))).toEqual([0, 0])
  }
})
