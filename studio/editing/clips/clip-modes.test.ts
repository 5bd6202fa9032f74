/*
 * Checks the operations that change how clips play or what they show: rate stretch, time remap,
 * reversal and subject mattes, and also clearing, cut and beat lookup and the insertion of new
 * media. Most tests start from the same two linked pairs of picture and sound and replace that
 * timeline where the numbers matter. A recurring concern is that linked clips stay in step in the
 * source although timeline frames are whole, and several tests count undo steps to see that a
 * refused change leaves none.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { sourceSecondsAt } from '@/animation/values/source-time'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedCompanionOffset } from '@/document/core/linked-clips'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Keyframe } from '@/document/records'
import {
  clearTimeline,
  fitRateStretch,
  musicMarkerFrames,
  ReverseRequestStore,
  rateStretchDurationRange,
  rateStretchItem,
  requestReverseItems,
  reverseItems,
  setTimeRemapEnabled,
  timelineCutFrames,
} from './clip-modes'
import { addCaptionOnboardingMedia, addItemWithLinkedAudio } from './media-insertion'
import { splitItem } from './split'
import { eraseObject, setLayerOcclusion, setSubjectMatte } from './subject-matte'
import { trimItem } from './trim'

/**
 * Despite its type it gives undefined for a clip that does not exist, which the insertion test
 * uses to see that nothing was added.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * Gives pairs of frame and value without ids or easing, and undefined if the clip has no such
 * lane.
 */
const laneOf = (id: string, property: string) =>
  KeyframesStore.getState()
    .getKeyframesForItem(id)
    ?.properties.find((lane) => lane.property === property)
    ?.keyframes.map((key) => [key.frame, key.value])
/**
 * The frame serves as id, so keys of one lane need different frames.
 */
const keyOf = (frame: number, value: number): Keyframe => ({ id: `${frame}`, frame, value, easing: 'linear' })

// The pairs are 10 frames apart, and the first one starts at source frame 30, so that a mix-up of
// timeline and source frames shows in the results.
beforeEach(() =>
  fillTimeline({
    items: [
      makeClip('v', 'V1', 0, 100, { linkedGroupId: 'pair', sourceStart: 30, sourceEnd: 130 }),
      makeClip('a', 'A1', 0, 100, { linkedGroupId: 'pair', sourceStart: 30, sourceEnd: 130 }),
      makeClip('next', 'V1', 110, 150, { linkedGroupId: 'later' }),
      makeClip('sound', 'A1', 110, 150, { linkedGroupId: 'later' }),
    ],
  }),
)

describe('rate stretch', () => {
  it('gives picture, sound and keys another length', () => {
    const lanes = [
      { property: 'opacity', keyframes: [keyOf(50, 1)] },
      { property: 'speedRamp', keyframes: [keyOf(0, 2)] },
    ]
    KeyframesStore.getState().setKeyframes([{ itemId: 'v', properties: lanes }])
    // The arguments are the clip, its new start, its new length and its new speed; 100 source
    // frames at speed 2 fill 50.
    rateStretchItem('v', 0, 50, 2)
    for (const id of ['v', 'a']) {
      expect(itemOf(id)).toMatchObject({ durationInFrames: 50, speed: 2, sourceStart: 30, sourceEnd: 130 })
    }
    // The opacity key keeps its relative place, from 50 of 100 to 25 of 50. The speed ramp changes
    // in value instead, from 2 to 4, because the clip plays twice as fast.
    expect([laneOf('v', 'opacity'), laneOf('v', 'speedRamp')]).toEqual([[[25, 1]], [[0, 4]]])
  })

  it.each([
    [0.5, 200],
    [2, 50],
  ])('at speed %d takes what lies behind along', (speed, length) => {
    rateStretchItem('v', 0, length, speed)
    // The later pair keeps its gap of 10 and its length of 40, whether the stretched clip grows or
    // shrinks.
    expect(spansOnTrack('V1')).toEqual([
      [0, length],
      [length + 10, length + 50],
    ])
    expect(spansOnTrack('A1')).toEqual(spansOnTrack('V1'))
  })

  it('keeps a longer companion in step with a very short clip', () => {
    fillTimeline({
      items: [
        makeClip('v', 'V1', 100, 103, { linkedGroupId: 'pair' }),
        makeClip('a', 'A1', 40, 200, { linkedGroupId: 'pair' }),
      ],
    })
    // The sound begins 60 frames before the picture, which is 30 at double speed: 100 - 30 = 70.
    // Scaling by the picture's lengths, 2 to 3, would give 60 instead, as 1.5 frames had to be
    // rounded to 2.
    rateStretchItem('v', 100, 2, 2)
    expect(itemOf('a')).toMatchObject({ from: 70, durationInFrames: 80, speed: 2 })
  })

  it('makes room for a companion that begins before the clip, and for linked takes on one track', () => {
    fillTimeline({
      items: [
        makeClip('v', 'V1', 3, 99, { linkedGroupId: 'pair', sourceStart: 24 }),
        makeClip('a', 'A1', 13, 84, { linkedGroupId: 'pair', sourceStart: 34 }),
        makeClip('more', 'A1', 84, 89, { linkedGroupId: 'pair', mediaId: 'song' }),
      ],
    })
    // The picture begins 10 frames before the sound, so at half speed 20 before it, which would be
    // frame -7. Everything shifts right by 7, to 0 and 20, and the second take follows the first
    // without a gap.
    rateStretchItem('a', 13, 142, 0.5)
    expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
      [[0, 192]],
      [
        [20, 162],
        [162, 172],
      ],
    ])
  })

  it('brings a companion back in step that was half a frame off', () => {
    fillTimeline({
      items: [
        makeClip('v', 'V1', 50, 90, { linkedGroupId: 'pair', sourceStart: 300, sourceEnd: 380, speed: 2 }),
        makeClip('a', 'A1', 43, 91, { linkedGroupId: 'pair', sourceStart: 285, sourceEnd: 380, speed: 2 }),
      ],
    })
    // The sources start 15 frames apart, which is 7.5 timeline frames at speed 2 but was stored as
    // 7. The new distance comes from the source, 15 / 0.5 = 30, and not from the stored 7 times 4.
    rateStretchItem('v', 50, 160, 0.5)
    expect([itemOf('v').from, itemOf('a').from]).toEqual([50, 20])
  })

  it('changes nothing when an earlier clip is in the way', () => {
    // A start at 90 would overlap the first clip, which ends at 100; the stretch is refused whole
    // and leaves no undo step.
    rateStretchItem('next', 90, 60, 0.7)
    expect(spansOnTrack('V1')[1]).toEqual([110, 150])
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  // The second and fourth cases ask for lengths out of reach and get the nearest possible one,
  // with the speed that belongs to it. In the third, 100 frames at 24 last as long as 125 at 30,
  // and 125 / 40 = 3.125.
  it.each([
    [100, 10, 30, 30, { duration: 10, speed: 10 }],
    [100, 2, 30, 30, { duration: 7, speed: 100 / 7 }],
    [100, 40, 24, 30, { duration: 40, speed: 3.125 }],
    [100, 5000, 30, 30, { duration: 1000, speed: 0.1 }],
  ])('fits %i source frames into %i', (source, target, sourceFps, fps, fit) => {
    const { duration, speed } = fitRateStretch(source, target, sourceFps, fps)
    expect(duration).toBe(fit.duration)
    expect(speed).toBeCloseTo(fit.speed)
  })

  it('tells the lengths that a stretch can give', () => {
    // Agrees with the fits above, where a wish for 2 frames gave 7 and one for 5000 gave 1000.
    expect(rateStretchDurationRange(100, false, 30, 30)).toEqual({ min: 7, max: 1000 })
    expect(rateStretchDurationRange(100, true, 30, 30)).toEqual({ min: 7, max: 991 })
  })
})

describe('time remap', () => {
  it('keeps what shows at both ends of the clip', () => {
    ItemsStore.getState()._updateItem('v', { speed: 2, isReversed: undefined })
    // The sound cannot be remapped and is passed over, and the repeated id does no harm; one
    // remapped clip is enough for true.
    expect(setTimeRemapEnabled({ itemIds: ['v', 'a', 'v'], enabled: true, fps: 30 })).toBe(true)
    expect(itemOf('v').timeRemapExtrapolation).toBe('hold')
    expect(itemOf('a').timeRemapExtrapolation).toBeUndefined()
    const [first, last] = laneOf('v', 'timeRemap')!
    // Values are seconds in the source: the clip starts at source frame 30, which is 1 second at
    // 30 frames a second.
    expect(first).toEqual([0, 1])
    // The last key lies on the last frame shown, 99, and not on the end at 100. At speed 2 that
    // frame shows source frame 30 + 99 * 2 = 228, or 7.6 seconds.
    expect(last![0]).toBe(99)
    expect(last![1]).toBeCloseTo(7.6)
    setTimeRemapEnabled({ itemIds: ['v'], enabled: false, fps: 30 })
    // Either an empty lane or none will do.
    expect(laneOf('v', 'timeRemap') ?? []).toEqual([])
    expect(itemOf('v')).toMatchObject({ speed: 2, sourceStart: 30 })
    expect(itemOf('v').timeRemapExtrapolation).toBeUndefined()
  })

  it('leaves each piece of a cut and trimmed clip at its own place in the source', () => {
    fillTimeline({
      items: [makeClip('v', 'V1', 0, 100, { sourceStart: 30, sourceEnd: 130, sourceDuration: 900 })],
    })
    setTimeRemapEnabled({ itemIds: ['v'], enabled: true, fps: 30 })
    // The cut at 40 starts the right piece at source frame 70, and trimming 10 more gives 80.
    // Switching the remap off has to arrive at the same place from the keys.
    const right = splitItem('v', 40).rightItem!.id
    trimItem(right, 'start', 10)
    setTimeRemapEnabled({ itemIds: [right], enabled: false, fps: 30 })
    expect(itemOf(right)).toMatchObject({ from: 50, sourceStart: 80, sourceEnd: 130 })
  })

  it('ends a reversal with its copy', () => {
    ItemsStore.getState()._updateItem('v', {
      isReversed: true,
      reverseConformSrc: 'blob:x',
      reverseConformStatus: 'ready',
    })
    setTimeRemapEnabled({ itemIds: ['v'], enabled: true, fps: 30, extrapolation: 'loop' })
    expect(itemOf('v')).toMatchObject({ timeRemapExtrapolation: 'loop' })
    // Looks at the names of the fields, so one left behind with the value undefined would fail
    // too.
    expect(Object.keys(itemOf('v')).filter((field) => /revers/i.test(field))).toEqual([])
  })

  it('needs a clip that can', () => {
    // One clip is a sound and the other does not exist, so nothing changes and the answer is
    // false.
    expect(setTimeRemapEnabled({ itemIds: ['a', 'gone'], enabled: true, fps: 30 })).toBe(false)
  })
})

describe('reversing', () => {
  it('asks for the copies of videos first, and turns back at once', () => {
    requestReverseItems(['v'])
    const { request, close } = ReverseRequestStore.getState()
    expect(request).toMatchObject({ videoItems: [{ id: 'v' }], timelineFps: 30 })
    // The request alone changes nothing; the clip turns when reverseItems is called with the
    // finished copies.
    expect(itemOf('v').isReversed).toBeUndefined()
    const copy = { itemId: 'v', quality: 'full' as const, src: 'blob:x', path: 'p', key: 'k' }
    // The request's items include the linked sound, which needs no copy of its own.
    reverseItems(request!.items, [copy])
    close()
    expect(itemOf('a').isReversed).toBe(true)
    expect(itemOf('v')).toMatchObject({
      isReversed: true,
      reverseConformSrc: 'blob:x',
      reverseConformStatus: 'ready',
    })
    // Turning back needs no copies and so opens no request. Naming the sound is enough to turn the
    // picture too.
    requestReverseItems(['a'])
    expect(ReverseRequestStore.getState().request).toBeNull()
    // Passes just when both fields are null or undefined; a stored false would fail.
    expect(itemOf('v').isReversed ?? itemOf('v').reverseConformSrc).toBeUndefined()
  })

  // The columns are the sound's start and end, the distance from timeline to source frames, and
  // the span expected after reversing. In the last case the reversed sound would reach source
  // frame 0 at frame 110, so it ends there and not at 160.
  it.each([
    ['longer than its picture', 20, 130, 100, [20, 130]],
    ['shorter at both ends', 45, 90, 100, [45, 90]],
    ['longer than the source goes back', 30, 160, -20, [30, 110]],
  ])('keeps a sound in step that is %s', (_, from, end, offset, span) => {
    const shot = { linkedGroupId: 'pair', sourceDuration: 1000 }
    const source = (frame: number) => frame + offset
    // Another picture of the same group shows the same source later on the track; the sound has to
    // stay in step with the one it overlaps.
    fillTimeline({
      items: [
        makeClip('other take', 'V1', 200, 270, { ...shot, sourceStart: source(30), sourceEnd: source(100) }),
        makeClip('v', 'V1', 30, 100, { ...shot, sourceStart: source(30), sourceEnd: source(100) }),
        makeClip('a', 'A1', from, end, { ...shot, sourceStart: source(from), sourceEnd: source(end) }),
      ],
    })
    const before = ItemsStore.getState().items
    // These frames lie in both clips in each case; 45 and 89 are the first and last of the
    // shortest sound.
    const shownAt = (id: string) => [45, 60, 89].map((frame) => sourceSecondsAt(itemOf(id), frame, 30))
    reverseItems(before, [])
    expect(shownAt('a')).toEqual(shownAt('v'))
    expect(spansOnTrack('A1')).toEqual([span])
    reverseItems(ItemsStore.getState().items, [], false)
    expect(shownAt('a')).toEqual(shownAt('v'))
    // Where the sound had to be shortened, its old source range is not expected back.
    if (end === span[1])
      expect(itemOf('a')).toMatchObject({ sourceStart: source(from), sourceEnd: source(end) })
  })

  it('keeps a longer sound in step with a slow picture whose end was rounded', () => {
    // The picture's 173 frames at half speed take 86.5 source frames, but its range holds 86. The
    // half frame lost there must not push the longer sound out of step.
    const half = { linkedGroupId: 'pair', sourceDuration: 1000, speed: 0.5, sourceStart: 295 }
    fillTimeline({
      items: [
        makeClip('v', 'V1', 27, 200, { ...half, sourceEnd: 381 }),
        makeClip('a', 'A1', 27, 220, { ...half, sourceEnd: 391 }),
      ],
    })
    reverseItems(ItemsStore.getState().items, [])
    // Null means here that the linked clips agree.
    expect(linkedCompanionOffset(ItemsStore.getState().items, 'v', 30)).toBeNull()
  })

  it('twice leaves the pieces of a slow clip as they were cut', () => {
    fillTimeline({ items: [makeClip('v', 'V1', 0, 100, { speed: 0.5, sourceStart: 0, sourceEnd: 50 })] })
    // Frame 33 at half speed is source frame 16.5, so the cut falls between source frames and a
    // careless rounding would add up over two reversals.
    splitItem('v', 33)
    const { items } = ItemsStore.getState()
    reverseItems(items, [])
    reverseItems(ItemsStore.getState().items, [], false)
    expect(ItemsStore.getState().items).toEqual(items)
  })

  it('leaves remapped clips', () => {
    setTimeRemapEnabled({ itemIds: ['v'], enabled: true, fps: 30 })
    const { items } = ItemsStore.getState()
    requestReverseItems(['v'])
    // A remapped clip is neither reversed at once nor put into a request.
    expect([ItemsStore.getState().items, ReverseRequestStore.getState().request]).toEqual([items, null])
  })
})

it('clears the timeline for good', () => {
  splitItem('v', 50)
  clearTimeline()
  expect(ItemsStore.getState()).toMatchObject({ items: [], tracks: [] })
  // The history goes along with the clips, so not even the split before can be undone, and the
  // project counts as unchanged.
  expect(stepEditorHistory('undo')).toBe(false)
  expect(useTimelineStore.getState().isDirty).toBe(false)
})

it('tells cuts between shots from cuts inside one', () => {
  splitItem('v', 50)
  // Closes the gap so that the next shot touches the end of the first. The cut at 50 lies within
  // one continuous take and is not reported.
  ItemsStore.getState()._moveItems([{ id: 'next', from: 100 }])
  expect(timelineCutFrames()).toEqual([100])
})

it('finds the beats marked on music', () => {
  ItemsStore.getState()._updateItem('sound', { soundRole: 'music' })
  MarkersStore.getState().setMarkers(
    [140, 120, 115].map((frame) => ({ id: `${frame}`, frame, color: '#000000', clipId: 'sound' })),
  )
  // This marker is attached to no clip, so it is no beat although its frame lies below the limit.
  MarkersStore.setState(({ markers }) => ({
    markers: [...markers, { id: 'own', frame: 3, color: '#000000' }],
  }))
  // The frames come back in rising order, and 140 is left out as it lies beyond 130.
  expect(musicMarkerFrames(130)).toEqual([115, 120])
})

describe('subject mattes', () => {
  it('take the occlusions that used them along when they go', () => {
    ItemsStore.getState()._updateItem('next', { occlusion: { mode: 'behind', sourceId: 'v' } })
    // The sound is passed over without an error, as the second value below shows.
    setSubjectMatte(['v', 'a'], { kind: 'person' })
    expect([itemOf('v').subjectMatte, itemOf('a').subjectMatte]).toEqual([{ kind: 'person' }, undefined])
    expect(itemOf('next').occlusion).toBeDefined()
    // Without a second argument the matte is removed, and the occlusion that named this clip as
    // its source goes with it.
    setSubjectMatte(['v'])
    expect([itemOf('v').subjectMatte, itemOf('next').occlusion]).toEqual([undefined, undefined])
    // This mode names no source clip, so it works although the matte is gone.
    setLayerOcclusion(['next'], { mode: 'front' })
    expect(itemOf('next').occlusion).toEqual({ mode: 'front' })
  })

  it('erase an object and bring it back', () => {
    // Two different refusals: a sound has no picture to erase from, and a video needs a matte,
    // either set before or passed in.
    expect(() => eraseObject('a', true)).toThrow('The clip has no media to erase from')
    expect(() => eraseObject('v', true)).toThrow('Pick the object to erase first')
    // Erasing replaces cutting out: the matte is stored with erase and without cutOut.
    eraseObject('v', true, { kind: 'object', cutOut: true })
    expect(itemOf('v').subjectMatte).toEqual({ kind: 'object', erase: true })
    eraseObject('v', false)
    expect(itemOf('v').subjectMatte).toEqual({ kind: 'object' })
    // The flag wins over the matte passed in: its erase is dropped, while cutOut stays.
    eraseObject('v', false, { kind: 'person', cutOut: true, erase: true })
    expect(itemOf('v').subjectMatte).toEqual({ kind: 'person', cutOut: true })
  })
})

describe('new media', () => {
  it('brings its sound, on a new track when the others are busy', () => {
    const { tracks } = ItemsStore.getState()
    // The sound track is free from 150 on, so the sound fits there and the list of tracks stays
    // the same object.
    addItemWithLinkedAudio(makeClip('new', 'V1', 160, 200))
    expect(ItemsStore.getState().tracks).toBe(tracks)
    // The timeline has no such track, so the clip is not added.
    addItemWithLinkedAudio(makeClip('busy', 'V2', 0, 20))
    expect(itemOf('busy')).toBeUndefined()
    // Frees the picture track alone; the old sound still fills the sound track, so the new sound
    // needs a third track.
    ItemsStore.getState()._removeItems(['v'])
    addItemWithLinkedAudio(makeClip('busy', 'V1', 5, 20))
    expect(ItemsStore.getState().tracks).toHaveLength(3)
    expect(ItemsStore.getState().items.at(-1)).toMatchObject({
      type: 'audio',
      from: 5,
      linkedGroupId: itemOf('busy').linkedGroupId,
    })
    // The playhead moves to the start of the inserted clip.
    expect(PlaybackStore.getState().currentFrame).toBe(5)
    // Two insertions went through; the refused one and the direct removal from the store added no
    // step.
    expect(HistoryStore.getState().undoStack).toHaveLength(2)
  })

  // A sound clip is made if the file has an audio codec and an unlocked sound track exists; a
  // locked one leaves the picture alone. A sound file gives just a sound.
  it.each([
    ['video/mp4', 'aac', {}, ['video', 'audio']],
    ['video/mp4', undefined, {}, ['video']],
    ['video/mp4', 'aac', { A1: { locked: true } }, ['video']],
    ['audio/mpeg', 'mp3', {}, ['audio']],
  ])('starts a captioned project with %s (%s) %j', (mimeType, audioCodec, tracks, types) => {
    fillTimeline({ items: [], tracks: { V1: {}, A1: {}, ...tracks } })
    const media = {
      id: 'm',
      fileName: 'm',
      mimeType,
      duration: 2,
      fps: 30,
      width: 100,
      height: 50,
      audioCodec,
    }
    const input = { media, blobUrl: 'blob:m', canvasWidth: 100, canvasHeight: 100 }
    const { captionClipIds } = addCaptionOnboardingMedia(input)
    const { items } = ItemsStore.getState()
    expect(items.map((item) => item.type)).toEqual(types)
    // Where picture and sound are both added, the captions belong to the first clip alone, so the
    // same words are not taken twice.
    expect(captionClipIds).toEqual([items[0]?.id])
    // 2 seconds at 30 frames a second are 60 frames.
    expect(items[0]).toMatchObject({ from: 0, durationInFrames: 60 })
  })

  it('needs an unlocked track', () => {
    // The single track is locked, so there is no place for the video and the call throws.
    fillTimeline({ items: [], tracks: { V1: { locked: true } } })
    const media = { id: 'm', fileName: 'm', mimeType: 'video/mp4', duration: 2 }
    const input = { media, blobUrl: 'blob:m', canvasWidth: 100, canvasHeight: 100 }
    expect(() => addCaptionOnboardingMedia(input)).toThrow('No unlocked video track is available.')
  })
})
