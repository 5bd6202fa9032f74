/*
 * Checks how cutting silence, filler words and chosen words out of clips changes the whole
 * timeline. Ranges are given in seconds of the source, keyed by media or by clip, and results are
 * read in frames at 30 fps. The cases follow what must move along with a cut: linked sound, later
 * clips, captions, fades and the undo stack. Each starts from the same small timeline or fills its
 * own, and the last one only marks ranges without cutting.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  HistoryStore,
  registerEditFollowUp,
  runHistoryCommand,
  stepEditorHistory,
} from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { captionItemOf, isTranscriptCaption } from '../captions/caption-items'
import { attachTranscriptCaptions } from '../captions/commands'
import { syncCaptionsWithClips } from '../captions/follow-clips'
import {
  removeFillerWordsFromItems,
  removeFromLongSpeech,
  removeSilenceFromItems,
  removeWordsFromItems,
  showRemovalOverlays,
  useRemovalOverlayStore,
} from './removal'

const steps = () => HistoryStore.getState().undoStack.length
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

// Captions follow the clips only through this follow-up of an edit, so it must be registered
// before the first removal.
beforeAll(() => registerEditFollowUp('caption-clips', syncCaptionsWithClips))
beforeEach(() => {
  // `shot` and `sound` are ten seconds of one source, linked as picture and sound. `later` has
  // another source, so ranges for `media` do not cut it but only shift it.
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 0, 300, { linkedGroupId: 'shot', originId: 'shot' }),
      makeClip('sound', 'A1', 0, 300, { linkedGroupId: 'shot', originId: 'shot' }),
      makeClip('later', 'V1', 300, 400, { mediaId: 'other' }),
      makeClip('title', 'V2', 310, 340, { type: 'text' }),
    ],
  })
})

describe('removing silence', () => {
  it('closes the gaps with the linked sound, later clips and captions in step, and comes back as one step', () => {
    const cue = (id: string, startSeconds: number, endSeconds: number) => ({
      id,
      startSeconds,
      endSeconds,
      text: id,
    })
    const cues = [cue('first', 0, 1), cue('second', 3, 4), cue('third', 7, 9)]
    attachTranscriptCaptions([{ clipId: 'shot', transcript: { cues, updatedAt: 1 } }])
    const before = spansOnTrack('V1')

    // These take 5.5 seconds, or 165 frames. What stays is 0.5 to 1, 3 to 4 and 7 to 10, which
    // makes pieces of 15, 30 and 90 frames. `later` moves from 300 to 135 and the title from 310
    // to 145.
    const silence = [
      { start: 0, end: 0.5 },
      { start: 1, end: 3 },
      { start: 4, end: 7 },
    ]
    // The linked pair shares its ranges, so they count once, while the removed items count for
    // both clips: three each.
    expect(removeSilenceFromItems(['shot', 'sound'], { media: silence })).toMatchObject({
      removedRangeCount: 3,
      removedItemCount: 6,
    })
    const pieces = [
      [0, 15],
      [15, 45],
      [45, 135],
    ]
    expect(spansOnTrack('V1')).toEqual([...pieces, [135, 235]])
    expect(spansOnTrack('A1')).toEqual(pieces)
    expect(spansOnTrack('V2')).toEqual([[145, 175]])
    const { items } = ItemsStore.getState()
    for (const video of items.filter((entry) => entry.type === 'video' && entry.mediaId === 'media')) {
      // Each piece of picture needs a link to its own piece of sound. If all pieces kept one
      // group, this would find the first sound every time and the starts would differ.
      const sound = items.find(
        (entry) => entry.type === 'audio' && entry.linkedGroupId === video.linkedGroupId,
      )
      expect(sound).toMatchObject({ from: video.from, sourceStart: video.sourceStart })
      expect(captionItemOf(items, video.id)?.cues).toHaveLength(1)
    }
    expect(
      items
        .filter(isTranscriptCaption)
        .sort((a, b) => a.from - b.from)
        .map(({ cues: [line] }) => line?.text),
    ).toEqual(['first', 'second', 'third'])

    // A single undo must bring back the clips and also join the three captions into the one there
    // was.
    stepEditorHistory('undo')
    expect(spansOnTrack('V1')).toEqual(before)
    expect(ItemsStore.getState().items.filter(isTranscriptCaption)).toHaveLength(1)
  })

  it('leaves a range whose cut would fall into a transition, and locked tracks', () => {
    fillTimeline({
      items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200, { mediaId: 'other' })],
      transitions: [makeCrossfade('a', 'b', 20)],
    })
    // The first range is frames 30 to 60, clear of the crossfade. The second ends at frame 95,
    // within the 20 frames of the crossfade at the cut, so it is left whole and not shortened.
    const ranges = {
      media: [
        { start: 1, end: 2 },
        { start: 2.5, end: 95 / 30 },
      ],
    }
    expect(removeSilenceFromItems(['a'], ranges)).toMatchObject({ removedRangeCount: 1 })
    expect(removeSilenceFromItems(['b'], ranges)).toMatchObject({ removedRangeCount: 0 })
    // The call for `b` found no ranges for its source, and a removal that cuts nothing adds no
    // undo step.
    expect(steps()).toBe(1)

    fillTimeline({ items: [makeClip('a', 'V1', 0, 100)], tracks: { V1: { locked: true } } })
    expect(removeSilenceFromItems(['a'], ranges)).toEqual({ ok: false, reason: 'locked', track: 'V1' })
  })
})

it('takes chosen words out of each clip alone, though another one says the same', () => {
  // Both clips play the same three seconds of the source, so only ranges keyed by clip can tell
  // them apart.
  fillTimeline({ items: [makeClip('a', 'V1', 0, 90), makeClip('again', 'V1', 90, 180, { sourceStart: 0 })] })
  const words = new Map([
    ['a', [{ start: 2, end: 3 }]],
    ['again', [{ start: 0, end: 1 }]],
  ])
  // The cuts are frames 60 to 90 and 90 to 120. They touch on the timeline and are counted as one.
  expect(removeWordsFromItems(words)).toMatchObject({ removedRangeCount: 1 })
  expect(spansOnTrack('V1')).toEqual([
    [0, 60],
    [60, 120],
  ])
  expect(ItemsStore.getState().items.map(({ sourceStart }) => sourceStart)).toEqual([0, 30])
})

it('cuts the next speaker with the words over which they are heard already, on a track out of sync lock', () => {
  const next = { linkedGroupId: 'next', mediaId: 'other' }
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 0, 100),
      makeClip('next', 'V1', 100, 200, next),
      makeClip('sound', 'A1', 80, 200, next),
    ],
    tracks: { A1: { syncLock: false } },
  })
  // This is frames 90 to 100 of the timeline, where the sound of `next` already runs under `shot`.
  // That sound loses the same ten frames although its track is out of sync lock; otherwise it
  // would lag behind its picture, which moves from 100 to 90.
  removeWordsFromItems(new Map([['shot', [{ start: 3, end: 100 / 30 }]]]))
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 90],
      [90, 190],
    ],
    [
      [80, 90],
      [90, 190],
    ],
  ])
})

it('cuts an hour of speech once more when the person edits meanwhile', async () => {
  const ranges = { media: Array.from({ length: 9 }, (_, second) => ({ start: second, end: second + 0.5 })) }
  let now = 0
  // Every reading moves the clock on by 20 ms, so work that measures its own time soon finds it
  // used up.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 20))
  const removal = removeFromLongSpeech('fillers', ['shot', 'sound'], ranges)
  // Runs while the removal is still pending, so the timeline it started from is no longer the
  // current one.
  runHistoryCommand('REMOVE_ITEMS', () => ItemsStore.getState()._removeItems(['later']))
  await expect(removal).resolves.toMatchObject({ removedRangeCount: 9 })
  clock.mockRestore()
  // The first range starts at 0 and leaves nothing before it, so nine cuts leave nine pieces. A
  // tenth span would mean that `later` had come back from the older state.
  expect(spansOnTrack('V1')).toHaveLength(9)
  expect(HistoryStore.getState().undoStack.map(({ type }) => type)).toEqual([
    'REMOVE_ITEMS',
    'REMOVE_FILLER_WORDS',
  ])
})

it.each([
  ['filler words', removeFillerWordsFromItems],
  ['silence', removeSilenceFromItems],
])('ramps the sound where %s was cut, of the clip that sounds', (_, remove) => {
  // Only the picture is named, yet the fades belong on its linked sound. They lie at the two sides
  // of the cut; the outer edges stay as they were.
  remove(['shot'], { media: [{ start: 2, end: 3 }] })
  const sounds = ItemsStore.getState().itemsByTrackId.get('A1')!
  expect(sounds.map(({ audioFadeIn, audioFadeOut }) => [audioFadeIn, audioFadeOut])).toEqual([
    [undefined, 0.02],
    [0.02, undefined],
  ])
  expect(item('shot').audioFadeOut).toBeUndefined()
})

it('marks what a removal would take, linked clips once', () => {
  // The clips show seconds 0 to 10, so the second range is clipped to 9 to 10 and the third falls
  // away: two ranges, two seconds. Ratios are parts of the clip, so second 1 is 0.1.
  const ranges = {
    media: [
      { start: 1, end: 2 },
      { start: 9, end: 12 },
      { start: 50, end: 60 },
    ],
  }
  expect(showRemovalOverlays(['shot', 'sound', 'later'], ranges, 'silence', 'silence', 'danger')).toEqual({
    rangeCount: 2,
    totalSeconds: 2,
  })
  const overlays = () => useRemovalOverlayStore.getState().overlaysByItemId
  expect(Object.keys(overlays())).toEqual(['shot', 'sound'])
  expect(overlays().shot).toEqual([
    {
      id: 'silence',
      label: '2 silence ranges',
      tone: 'danger',
      ranges: [
        { startRatio: 0.1, endRatio: 0.2 },
        { startRatio: 0.9, endRatio: 1 },
      ],
    },
  ])
  // Showing with no ranges clears the earlier marks of these clips.
  showRemovalOverlays(['shot', 'sound'], {}, 'silence', 'silence', 'danger')
  expect(overlays()).toEqual({})
})
