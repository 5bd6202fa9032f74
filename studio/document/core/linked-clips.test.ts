/*
 * Checks how clips that belong together are found, measured against each other, moved and given
 * sound clips. The tests build small lists of plain clips and hand them straight to the functions,
 * so no store or set-up step is involved. Most expected values are written out by hand; the
 * exception is the random test, which compares two runs of the same functions.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import type { ItemKeyframes, TimelineItem } from '../records'
import {
  addLinkedAudioLanes,
  expandToLinkGroups,
  findRollCounterparts,
  linkedAudioItemOf,
  linkedCompanionOffset,
  linkedGroupMembers,
  linkedGroups,
  pressedOfLinked,
  resolveDrawnClip,
  spreadLinkedMoves,
} from './linked-clips'
import { makeClip } from './timeline-fixture'
import { createTrack } from './tracks'

/**
 * The fields are spread after the group id, so a test can put a clip in a group other than 'pair',
 * as the test for cuts does with 'a' and 'b'.
 */
const linked = (id: string, track: string, from: number, end: number, fields: Partial<TimelineItem> = {}) =>
  makeClip(id, track, from, end, { linkedGroupId: 'pair', ...fields })
const ids = (items: readonly TimelineItem[]) => items.map((item) => item.id)

// The last three clips share their `originId` with the old pair and still stay out: `oldCopy`
// starts at 30 instead of 20, and `pieceLaidOver` starts at 20 but shows its source from frame 30.
it('finds the clips of one group, those placed together in old projects too', () => {
  const items = [
    linked('video', 'V1', 0, 10),
    linked('sound', 'A1', 0, 10),
    makeClip('alone', 'V1', 10, 20, { linkedGroupId: 'alone' }),
    makeClip('oldVideo', 'V1', 20, 30, { originId: 'drop' }),
    makeClip('oldSound', 'A1', 20, 30, { originId: 'drop' }),
    makeClip('oldCopy', 'V1', 30, 40, { originId: 'drop' }),
    makeClip('pieceLaidOver', 'V2', 20, 30, { originId: 'drop', sourceStart: 30 }),
  ]
  expect(ids(linkedGroupMembers(items, 'sound'))).toEqual(['video', 'sound'])
  expect(ids(linkedGroupMembers(items, 'alone'))).toEqual(['alone'])
  expect(ids(linkedGroupMembers(items, 'oldVideo'))).toEqual(['oldVideo', 'oldSound'])
  expect(linkedGroupMembers(items, 'gone')).toEqual([])
  // The ids asked for come first in their own order, and only then the linked ones that were
  // missing, so 'video' ends up last although it leads the list.
  expect(expandToLinkGroups(items, ['alone', 'sound'])).toEqual(['alone', 'sound', 'video'])
})

// The seed fixes the sequence, so a failure comes back the same on each run.
it('finds the same groups after small edits as in lists that it has never met', () => {
  const random = seededRandom(5)
  const below = (count: number) => Math.floor(random() * count)
  const anyClip = (id: string) => {
    // A third of the clips on average get neither field. The few origins and the four possible
    // starts (0, 10, 20, 30) make clips of one origin coincide often enough to form groups.
    const fields = [{ linkedGroupId: `group${below(30)}` }, { originId: `drop${below(9)}` }, {}][below(3)]
    return makeClip(id, below(2) ? 'V1' : 'A1', below(4) * 10, 50, { sourceStart: 0, ...fields })
  }
  // Each list is the one before it with at most one clip taken out and at most one put in at the
  // same place, so neighbouring lists share nearly all their clip objects.
  const edits = [Array.from({ length: 100 }, (_, at) => anyClip(`clip${at}`))]
  while (edits.length < 400) {
    const items = edits.at(-1)!
    const at = below(items.length)
    const [removed, added] = [below(2), below(2)]
    // A clip that is taken out and put back keeps its id but draws new fields, so the same id can
    // change its group from one list to the next.
    const id = removed ? items[at]!.id : `new${edits.length}`
    edits.push(items.toSpliced(at, removed, ...(added ? [anyClip(id)] : [])))
  }
  const everyId = [...new Set(edits.flatMap(ids))]
  const groupsIn = (items: readonly TimelineItem[]) => {
    // Ids that a list does not hold are asked for too and must give an empty string there.
    const members = everyId.map((id) => ids(linkedGroupMembers(items, id)).join())
    // Groups are sorted because only their content is compared; the order of the clips within a
    // group still counts.
    return { members, all: linkedGroups(items).map(ids).sort() }
  }
  const afterEdits = edits.map(groupsIn)
  // The copies are new arrays of new clip objects, so nothing kept for the edited lists by
  // identity can serve the expected side.
  expect(afterEdits).toEqual(edits.map((items) => groupsIn(items.map((item) => ({ ...item })))))
})

it('tells the clip that carries a sound from other linked clips', () => {
  // The music stands first in the group and is a sound as well, so taking the first linked audio
  // clip would be wrong: the medium has to match too.
  const items = [
    linked('music', 'A2', 0, 10, { mediaId: 'song' }),
    linked('video', 'V1', 0, 10),
    linked('sound', 'A1', 0, 10),
  ]
  expect(linkedAudioItemOf(items, items[1]!)?.id).toBe('sound')
  expect(resolveDrawnClip(items, items[2]!)?.id).toBe('video')
  // No picture in the group plays 'song', so the music has no clip to stand for it.
  expect(resolveDrawnClip(items, items[0]!)).toBeUndefined()
})

it('finds the sounds that meet at the cut of their pictures', () => {
  // The two pictures are in different groups. Each brings its own sound, and the pair counts
  // because both sounds lie on A1 and meet at 10, where the pictures meet.
  const left = linked('left', 'V1', 0, 10, { linkedGroupId: 'a' })
  const right = linked('right', 'V1', 10, 20, { linkedGroupId: 'b' })
  const leftSound = linked('leftSound', 'A1', 0, 10, { linkedGroupId: 'a' })
  const rightSound = linked('rightSound', 'A1', 10, 20, { linkedGroupId: 'b' })
  const items = [left, right, leftSound, rightSound]
  expect(findRollCounterparts(items, left, right)).toEqual({
    leftCounterpart: leftSound,
    rightCounterpart: rightSound,
  })
  // The moved sound still starts at 10, but on A2, and two clips on different tracks share no cut.
  const moved = { ...rightSound, trackId: 'A2' }
  expect(findRollCounterparts([left, right, leftSound, moved], left, right)).toBeNull()
})

describe('linkedCompanionOffset', () => {
  // The offset is asked for the video, so a positive number means that the picture comes later
  // than the sound. The drag changes only how the video is shown, not the clip in the list.
  const offset = (video: Partial<TimelineItem>, sound: Partial<TimelineItem>, drag?: Partial<TimelineItem>) =>
    linkedCompanionOffset(
      [linked('video', 'V1', 0, 60, video), linked('sound', 'A1', 0, 60, sound)],
      'video',
      30,
      (item) => (item.id === 'video' ? ({ ...item, ...drag } as TimelineItem) : item),
    )

  // Compared are the frames at which both clips would show the start of their source. A picture
  // from 10 with `sourceStart` 10 gives 10 - 10 = 0, like its sound. Four source frames at 300 fps
  // are 0.4 frames at 30 fps, which rounds to 0 and so to null. Reversed clips count from their
  // source end: 10 + 50 equals 0 + 60.
  it.each([
    ['in step', {}, {}, null],
    ['both trimmed alike', { from: 10, sourceStart: 10 }, {}, null],
    ['picture late', { from: 5 }, {}, 5],
    ['sound late', {}, { from: 5 }, -5],
    ['less than half a frame', {}, { sourceStart: 4, sourceFps: 300 }, null],
    ['both reversed and trimmed', { isReversed: true, from: 10, sourceEnd: 50 }, { isReversed: true }, null],
    ['captions from their first line on', {}, { type: 'subtitle', from: 15 }, null],
    ['another medium, which shares no moment', { from: 5 }, { mediaId: 'song' }, null],
  ])('%s', (_, video, sound, frames) => {
    expect(offset(video as Partial<TimelineItem>, sound as Partial<TimelineItem>)).toBe(frames)
  })

  it('counts a drag that is under way', () => {
    // The stored clips are in step, so the 12 can come only from the shown position.
    expect(offset({}, {}, { from: 12 })).toBe(12)
  })
})

// The second column is the order of the selection. Its first clip decides between film and
// captions, so the same three clips mean 'video' or 'words' depending on which one leads.
it.each([
  ['the film', ['video', 'words', 'sound'], ['video']],
  ['its captions', ['words', 'video', 'sound'], ['words']],
  ['its sound', ['sound', 'words', 'video'], ['video']],
  ['a voice with captions', ['sound', 'words'], ['words']],
  ['a voice', ['sound'], ['sound']],
])('a press on %s means one of what is linked to it', (_, selected, meant) => {
  const clips = [
    linked('video', 'V1', 0, 60),
    linked('sound', 'A1', 0, 60),
    linked('words', 'V2', 15, 60, { type: 'subtitle' } as Partial<TimelineItem>),
  ]
  // The clips are picked by id in the order of `selected`; filtering `clips` would lose that
  // order.
  const items = selected.map((id) => clips.find((clip) => clip.id === id)!)
  expect(pressedOfLinked(items).map(({ id }) => id)).toEqual(meant)
})

it('moves a group by its largest delta', () => {
  const items = [
    linked('video', 'V1', 50, 60),
    linked('sound', 'A1', 50, 60),
    makeClip('other', 'V1', 70, 80),
    makeClip('still', 'V1', 90, 95),
  ]
  const moves = (...deltas: [string, number][]) => spreadLinkedMoves(items, new Map(deltas))
  // Largest is meant without the sign: -7 beats 5, so both linked clips go from 50 to 43. 'still'
  // has no delta and gets no entry at all.
  expect(moves(['video', 5], ['sound', -7], ['other', 1])).toEqual([
    { id: 'video', from: 43 },
    { id: 'sound', from: 43 },
    { id: 'other', from: 71 },
  ])
  // With equal sizes the clip that comes first in the list wins, here the video with 3.
  expect(moves(['video', 3], ['sound', -3])[0]).toEqual({ id: 'video', from: 53 })
})

describe('addLinkedAudioLanes', () => {
  // The fixed ids replace the created ones so that clips can name their track; the orders are 0, 1
  // and 2.
  const tracks = ['V1', 'V2', 'A1'].map((id, order) => ({
    ...createTrack({ tracks: [], kind: id === 'A1' ? 'audio' : 'video', order }),
    id,
  }))
  // A medium that is not in this map counts as silent.
  const sounding = new Map([['media', true]])
  const lanes = (items: TimelineItem[], keyframes: ItemKeyframes[] = []) =>
    addLinkedAudioLanes({ tracks, items, keyframes, videoHasAudioByMediaId: sounding })

  it('gives each sounding video its sound, on new tracks where the old ones are busy', () => {
    // Videos are served by track order, so 'upper' takes A1 first. Its sound fills 0 to 50 there,
    // and 'lower', which starts at 20, needs a new track.
    const result = lanes([makeClip('upper', 'V1', 0, 50), makeClip('lower', 'V2', 20, 70)])
    const sounds = result.items.filter((item) => item.type === 'audio')
    expect(sounds.map((item) => [item.from, item.trackId])).toEqual([
      [0, 'A1'],
      [20, result.tracks[3]?.id],
    ])
    // The new track goes below the lowest one: the highest order is 2, so it gets 3.
    expect(result.tracks[3]).toMatchObject({ kind: 'audio', order: 3 })
    // Neither video had a group before; each must now share a new one with its sound alone.
    for (const sound of sounds) expect(linkedGroupMembers(result.items, sound.id)).toHaveLength(2)
  })

  it('carries the sound settings and their keys over', () => {
    const video = makeClip('video', 'V1', 0, 50, { volume: -6, audioFadeIn: 1, opacity: 1 } as never)
    const lane = (property: string) => ({
      property,
      keyframes: [{ id: 'k', frame: 0, value: 1, easing: 'linear' as const }],
    })
    const { items, keyframes } = lanes(
      [video],
      [{ itemId: 'video', properties: [lane('volume'), lane('opacity')] }],
    )
    expect(items[1]).toMatchObject({ volume: -6, audioFadeIn: 1, mediaId: 'media', sourceEnd: 50 })
    // The first container is still the video's own. An array must match in length here, so this
    // also proves that the opacity lane was left behind.
    expect(keyframes[1]).toMatchObject({ itemId: items[1]?.id, properties: [{ property: 'volume' }] })
  })

  it.each([
    ['muted by a person', [makeClip('video', 'V1', 0, 50, { embeddedAudioMuted: true })]],
    ['silent medium', [makeClip('video', 'V1', 0, 50, { mediaId: 'silent' })]],
    ['sound already there', [linked('video', 'V1', 0, 50), linked('sound', 'A1', 0, 50)]],
  ])('changes nothing: %s', (_, items) => {
    const result = lanes(items)
    expect(result).toMatchObject({ changed: false })
    // Identity is checked, not just equal content: with nothing to add, the list that was passed
    // in comes back.
    expect(result.items).toBe(items)
  })
})
