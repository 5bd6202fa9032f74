/*
 * Checks plans for moved clips: how far they shift, which tracks take them, how many tracks are
 * added and which other clips make room. The setup fills the items store anew before each test,
 * and the planner reads its neighbours from there. Only the returned plan is compared; no test
 * carries a move out.
 */
import { beforeEach, expect, test } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { type MoveTarget, planMove } from './move-plan'

// V1 is free at 0–100 and 150–200. The order of -1 puts V3 above V2, so that clips there have a
// lane to rise to.
beforeEach(() => {
  fillTimeline({
    items: [
      makeClip('above', 'V2', 0, 50),
      makeClip('shot', 'V1', 100, 150, { linkedGroupId: 'pair' }),
      makeClip('wall', 'V1', 200, 300),
      makeClip('sound', 'A1', 100, 150, { linkedGroupId: 'pair' }),
    ],
    tracks: { V3: { order: -1 }, A2: {} },
  })
})

/**
 * The first id is the pressed clip. Names are looked up in the plan's own tracks, so that a newly
 * made one is found too; a track that the plan does not map keeps its clips.
 */
function plan(ids: string[], wantedFrames: number, target: MoveTarget, isCopy = false, mayLie = () => true) {
  const { itemById, tracks } = ItemsStore.getState()
  const moving = ids.map((id) => itemById.get(id)!)
  const move = planMove({ pressed: moving[0]!, moving, wantedFrames, target, isCopy, mayLie })
  const nameOf = (id: string) => move.tracks.find((track) => track.id === id)?.name
  return {
    frames: move.frames,
    tracks: moving.map(({ trackId }) => nameOf(move.trackOf.get(trackId) ?? trackId)),
    made: move.tracks.length - tracks.length,
  }
}

test.each([
  ['up to what is in the way', 70, false, 50],
  ['past it, where there is room again', 200, false, 200],
  ['behind it, when that is nearer', 130, false, 200],
  ['no further than the start', -300, false, -100],
  ['as a copy beside itself', 10, true, 50],
])('a clip goes %s', (_, wanted, isCopy, frames) => {
  // Beside wall, which lies at 200–300, shot can shift by 50 or by 200. A wish for 70 is nearer to
  // 50; one for 130 is 80 from the first and 70 from the second.
  expect(plan(['shot'], wanted, { trackId: 'V1' }, isCopy).frames).toBe(frames)
})

test('clips of several tracks keep their distance, or all stay', () => {
  expect(plan(['shot', 'above'], 0, { trackId: 'V2' }).tracks).toEqual(['V2', 'V3'])
  // Two lanes up, the clip from V2 would need a lane over V3, so neither changes track.
  expect(plan(['shot', 'above'], 0, { trackId: 'V3' }).tracks).toEqual(['V1', 'V2'])
})

test('on a track that is taken a clip lies beside what is there, on the nearer side, or stays on its own', () => {
  const lane = { trackId: 'V1' }
  // The free shifts around shot are 50 and 150, which are 60 and 40 away from 110.
  expect(plan(['above'], 110, lane)).toMatchObject({ frames: 150, tracks: ['V1'] })
  expect(plan(['above'], 90, lane)).toMatchObject({ frames: 50, tracks: ['V1'] })
  expect(plan(['above'], 90, lane, false, () => false)).toMatchObject({ frames: 90, tracks: ['V2'] })
})

test('a linked pair changes both its tracks; a picture finds no place among sounds', () => {
  expect(plan(['shot', 'sound'], 0, { trackId: 'V2' }).tracks).toEqual(['V2', 'A2'])
  expect(plan(['above'], 0, { trackId: 'A1' }).tracks).toEqual(['V2'])
})

test('above the first lane a picture gets a track of its own, a sound does not', () => {
  expect(plan(['above'], 0, { newTrackOf: 'video' })).toMatchObject({ made: 1, frames: 0 })
  expect(plan(['sound'], 0, { newTrackOf: 'video' }).made).toBe(0)
})

test('on a full track a clip goes between others, which make room with their sounds and titles', () => {
  fillTimeline({
    items: [
      makeClip('title', 'V2', 40, 80),
      makeClip('film', 'V3', 0, 300),
      makeClip('street', 'V1', 0, 100, { linkedGroupId: 'street' }),
      makeClip('talk', 'V1', 100, 200),
      makeClip('drone', 'V1', 200, 260),
      makeClip('noise', 'A1', 0, 100, { linkedGroupId: 'street' }),
    ],
  })
  const move = (wantedFrames: number) => {
    const drone = ItemsStore.getState().itemById.get('drone')!
    const target = { trackId: 'V1' }
    const { frames, others } = planMove({
      ...{ pressed: drone, moving: [drone], wantedFrames, target, isCopy: false },
      mayLie: () => true,
    })
    return { frames, others: Object.fromEntries(others.map(({ id, from }) => [id, from])) }
  }
  // The first cut is at -100, 60 away from the wish, while staying is only 40 away.
  expect(move(-40)).toEqual({ frames: 0, others: {} })
  expect(move(-90)).toEqual({ frames: -100, others: { talk: 160 } })
  // The dragged clip is 60 long, so what it passes starts 60 later. The title lies within street
  // and goes along; film outlasts every shot and stays.
  expect(move(-190)).toEqual({ frames: -200, others: { talk: 160, street: 60, noise: 60, title: 100 } })
})
