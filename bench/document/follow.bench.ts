/*
 * Measures edits in a timeline where 300 layers follow a motion track on the pieces of one clip,
 * with edits to unrelated clips for comparison. The document is filled and the edits are wired up
 * before the benchmarks run. All of them share one document and one turn counter, which moves on
 * to another clip each time.
 */
import { bench } from 'vitest'
import { runHistoryCommand, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { MotionTrack, TimelineItem } from '@/document/records'
import { splitItem } from '@/editing/clips/split'
import { wireEdits } from '@/wire-edits'

const PIECES = 300
const FRAMES = 60

/** A tracked clip in 300 pieces, a caption that follows the face in each, and 4,400 other clips. */
function fillFilm(): void {
  const length = PIECES * FRAMES
  const face: MotionTrack = {
    id: 'face',
    label: 'Face',
    kind: 'face',
    samples: Array.from({ length: length / 5 }, (_, at) => {
      return { frame: at * 5, x: 900 + (at % 50), y: 500, width: 100, height: 100 }
    }),
  }
  const spanOf = (at: number) => [at * FRAMES, (at + 1) * FRAMES] as const
  const pieces = Array.from({ length: PIECES }, (_, at) =>
    makeClip(`piece${at}`, 'V1', ...spanOf(at), {
      originId: 'shot',
      sourceWidth: 1920,
      sourceHeight: 1080,
      motionTracks: [face],
    }),
  )
  // Each caption lies over its own piece but names piece0 as the clip it follows. The pieces share
  // the origin 'shot'.
  const followers = Array.from({ length: PIECES }, (_, at) =>
    makeClip(`title${at}`, 'V2', ...spanOf(at), {
      type: 'shape',
      shapeType: 'rectangle',
      transform: { x: 0, y: 0, width: 60, height: 20, rotation: 0, opacity: 1 },
      trackFollow: { clipId: 'piece0', trackId: 'face', channels: ['position'], offset: { x: 0, y: 0 } },
    } as ItemPatch),
  )
  const others = Array.from({ length: 4400 }, (_, at) =>
    makeClip(`other${at}`, `V${3 + (at % 20)}`, ...spanOf(Math.floor(at / 20))),
  )
  fillTimeline({ items: [...pieces, ...followers, ...others] as TimelineItem[] })
}

let turn = 0

function patchNext(prefix: string, patch: ItemPatch): void {
  // The caller has worked out its patch before turn goes up here. Within one benchmark a clip
  // comes round again after 300 turns with another value: volume -10 at turn 0, and 300 % 7 - 10 =
  // -4 at turn 300.
  const id = `${prefix}${turn++ % PIECES}`
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItem(id, patch))
}

fillFilm()
wireEdits()

bench('change the sound of a piece that 300 layers may follow: aim 5 ms', () =>
  patchNext('piece', { volume: (turn % 7) - 10 }),
)

bench('move the picture of such a piece: aim 10 ms', () =>
  patchNext('piece', {
    transform: { x: turn % 90, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 },
  }),
)

bench('change any other clip: aim 5 ms', () => patchNext('other', { volume: (turn % 7) - 10 }))

bench('split such a piece and undo: aim 16 ms', () => {
  const at = turn++ % PIECES
  // Cuts in the middle, piece 2 at frame 150. The undo joins it again, so the next visit finds a
  // whole piece of 60 frames.
  splitItem(`piece${at}`, at * FRAMES + FRAMES / 2)
  stepEditorHistory('undo')
})
