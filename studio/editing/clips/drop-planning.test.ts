/*
 * Runs the drop planners against small timelines that are filled into the document store and read
 * back, then checks how a finished plan is committed and how files from outside are imported.
 * Expected values name tracks by ids such as V1 or by their numbered names, so that a failing case
 * shows at once which track was picked. The planners are called directly on the store's state,
 * while the reporting test also looks at the items, the undo stack and the notice that come out. A
 * single mocked presenter catches the notices of all tests and is emptied before each one.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import type { DropEntry, PlaceableMedia } from '../records'
import {
  parseMediaItemsPayload,
  planDropTracks,
  plannedDropGeometry,
  planTrackDrop,
  planZoneDrop,
  reportPlacementResult,
} from './drop-planning'
import { assignTracksByIndex } from './drop-tracks'
import { importDroppedFiles, matchProjectToDroppedVideo } from './dropped-files'

/**
 * Installed once for the whole module; clearing it before each test keeps lastCall and
 * not.toHaveBeenCalled from seeing a notice of an earlier test.
 */
const shown = vi.fn<(notice: Notice) => void>()
installNoticePresenter(shown)
beforeEach(() => shown.mockClear())

/**
 * Every entry lasts 20 frames, which is the step between the start frames expected below.
 */
const entry = (label: string, mediaType: 'video' | 'audio' | 'image', hasLinkedAudio = false): DropEntry => ({
  payload: null,
  label,
  mediaType,
  durationInFrames: 20,
  hasLinkedAudio,
})
const film = entry('film', 'video', true)
const song = entry('song', 'audio')
const still = entry('still', 'image')

/**
 * Reads the tracks and the items by track back from the store instead of building them here, so
 * the planner gets lists that agree with each other. Each call refills the store.
 */
function scene(items: TimelineItem[], tracks: Record<string, Partial<Track>>) {
  fillTimeline({ items, tracks })
  const state = ItemsStore.getState()
  return { tracks: state.tracks, existingItems: state.items, existingTrackItemsById: state.itemsByTrackId }
}

describe('planTrackDrop', () => {
  const tracks = { V2: {}, V1: {}, A1: {}, A2: {}, A3: { locked: true } }
  // Reduces a plan to one list per entry, with "track@start" for each placement; a film with its
  // sound gives two strings, a still or a song one.
  const plan = (entries: DropEntry[], dropTargetTrackId: string, items: TimelineItem[] = []) => {
    const { plannedItems } = planTrackDrop({
      entries,
      dropFrame: 10,
      dropTargetTrackId,
      ...scene(items, tracks),
    })
    return plannedItems.map(({ placements }) => placements.map(({ trackId, from }) => `${trackId}@${from}`))
  }

  it('lays entries one after the other, each on a track of its kind', () => {
    // The still covers 10 to 30, the song starts at 30 and the film at 50. The song moves to A1
    // although the drop is over V1, and still uses up its 20 frames of the sequence.
    expect(plan([still, song, film], 'V1')).toEqual([['V1@10'], ['A1@30'], ['V1@50', 'A1@50']])
  })

  it('pairs picture and sound by the number of their tracks', () => {
    // The drop is over a sound track, so the picture is looked up from A2 by its number and lands
    // on V2.
    expect(plan([film], 'A2')).toEqual([['V2@10', 'A2@10']])
  })

  it('starts where the picture track is free, with the sound on a track that is free then', () => {
    // V1 is taken until 25, so the picture starts there. With 20 frames it would end at 45, but A1
    // is taken from 40 on, so the sound moves to A2 and keeps the start of the picture.
    const busy = [makeClip('x', 'V1', 0, 25), makeClip('y', 'A1', 40, 60)]
    expect(plan([film], 'V1', busy)).toEqual([['V1@25', 'A2@25']])
    expect(plan([film], 'A1', busy)).toEqual([['V1@25', 'A2@25']])
  })

  // A target that can't be edited gives an empty plan; the song is not moved over to A1 or A2.
  it('places nothing on a locked track', () => expect(plan([song], 'A3')).toEqual([]))
})

it('makes the tracks of a drop beside the tracks once', () => {
  const { tracks, plannedItems } = planZoneDrop({
    entries: [film, film, still],
    dropFrame: 5,
    anchorTrackId: 'V1',
    zone: 'video',
    preferredTrackHeight: 120,
    ...scene([makeClip('x', 'V1', 0, 90)], { V1: {}, A1: {} }),
  })
  // The height of 120 is handed to new tracks only, which is how they are told from V1 and A1
  // here.
  const made = tracks.filter((track) => track.height === 120)
  expect(made.map(({ name, kind }) => [name, kind])).toEqual([
    ['V2', 'video'],
    ['A2', 'audio'],
  ])
  const [picture, sound] = made.map((track) => track.id)
  // The second film and the still reuse the tracks made for the first film, so three entries need
  // just one new track of each kind.
  expect(plannedItems.map(({ placements }) => placements.map(({ trackId }) => trackId))).toEqual([
    [picture, sound],
    [picture, sound],
    [picture],
  ])
  const boxes = plannedDropGeometry({ plannedItems, frameToPixels: (frame) => frame * 2 })
  // At 2 pixels a frame, the start at frame 5 gives 10 and the 20 frames give 40. Picture and
  // sound of one film share these numbers.
  expect(boxes.slice(0, 2)).toEqual([
    { left: 10, width: 40, label: 'film', type: 'video', targetZone: 'video' },
    { left: 10, width: 40, label: 'film', type: 'audio', targetZone: 'audio' },
  ])
  // Two boxes for each of the two films and one for the still.
  expect(boxes).toHaveLength(5)
})

describe('planDropTracks', () => {
  // Orders grow downwards: V3 is at the top and A2 at the bottom. There is no A3, which the case
  // of the lacking partner track needs.
  const names = {
    V3: { order: 0 },
    V2: { order: 1 },
    V1: { order: 2 },
    A1: { order: 3 },
    A2: { order: 4 },
  }
  const clips = [
    makeClip('v', 'V1', 0, 10, { linkedGroupId: 'pair' }),
    makeClip('a', 'A1', 0, 10, { linkedGroupId: 'pair' }),
    makeClip('top', 'V2', 0, 10),
    makeClip('low', 'V1', 20, 30),
  ]
  const drag = (ids: string[], trackId: string, zone: TrackKind | null, createNew = false) => {
    const { tracks } = scene(clips, names)
    const draggedItems = ids.map((id) => {
      const { type, trackId: initialTrackId } = clips.find((clip) => clip.id === id)!
      return { id, type, initialTrackId }
    })
    const plan = planDropTracks({
      items: clips,
      draggedItems,
      tracks,
      dropTarget: { trackId, zone, createNew },
      preferredTrackHeight: 64,
    })
    const nameOf = new Map(plan?.tracks.map((track) => [track.id, track.name]))
    // Gives the number of added tracks, then the name of the track each clip is sent to. Names
    // come from the planned tracks, as adding a track can change them. Without a plan the result
    // is undefined.
    return (
      plan && [
        plan.tracks.length - tracks.length,
        ...ids.map((id) => nameOf.get(plan.trackAssignments.get(id)!)),
      ]
    )
  }

  // In the case with distances, the clips come from V2 and V1. One new track on top becomes V4,
  // and the clips go to V4 and V3, still one track apart.
  it.each([
    ['a pair over a sound track', ['v', 'a'], 'A2', 'audio', false, [0, 'V2', 'A2']],
    ['a pair whose partner track lacks', ['v', 'a'], 'V3', 'video', false, [1, 'V3', 'A3']],
    ['a pair beside the tracks', ['v', 'a'], 'V3', 'video', true, [2, 'V4', 'A3']],
    ['clips beside the tracks, at their distance', ['top', 'low'], 'V3', 'video', true, [1, 'V4', 'V3']],
    ['clips on existing tracks', ['top', 'low'], 'V3', 'video', false, undefined],
    ['picture in the sound zone', ['top'], 'A1', 'audio', true, undefined],
    ['no zone', ['v', 'a'], 'V3', null, false, undefined],
  ] as const)('%s', (_name, ids, trackId, zone, createNew, expected) => {
    expect(drag([...ids], trackId, zone, createNew)).toEqual(expected)
  })
})

it('matches sound tracks from the lowest up', () => {
  const { tracks } = scene([], { A1: {}, A2: {} })
  // One clip and two tracks: the offset is 2 - 1 = 1, so the lower track A2 is chosen.
  expect([...assignTracksByIndex(['x'], tracks, 'audio').values()]).toEqual(['A2'])
  // With more sources than tracks, the surplus falls back to the first track for sound and, in the
  // next check, to the last one for picture.
  expect([...assignTracksByIndex(['x', 'y', 'z'], tracks, 'audio').values()]).toEqual(['A1', 'A2', 'A1'])
  expect([...assignTracksByIndex(['x', 'y', 'z'], tracks, 'video').values()]).toEqual(['A1', 'A2', 'A2'])
})

const media: PlaceableMedia[] = [{ id: 'm', fileName: 'm.mp4', mimeType: 'video/mp4', duration: 1 }]

// The cases cover a list with one malformed entry, a bare entry without a wrapper, an unknown id,
// a wrapper without items, and values that are no objects. None of them may throw.
it.each([
  [
    { type: 'media-items', items: [{ mediaId: 'm', mediaType: 'video', fileName: 'Film' }, { mediaId: 3 }] },
    ['Film'],
  ],
  [{ mediaId: 'm', mediaType: 'video', fileName: 'Film' }, ['Film']],
  [{ mediaId: 'gone', mediaType: 'video', fileName: 'Film' }, []],
  [{ type: 'media-items' }, []],
  ['text', []],
  [null, []],
])('reads the payload %j', (payload, labels) => {
  expect(parseMediaItemsPayload(payload, media).map((item) => item.label)).toEqual(labels)
})

it('adds what found a place and tells how much did not', () => {
  const { tracks } = scene([], { V1: {} })
  // The copied track array is a different object from the one in the store, so the tracks are
  // written as well as the items.
  const dropResult = { items: [makeClip('x', 'V1', 0, 10), makeClip('y', 'V1', 10, 20)], tracks: [...tracks] }
  expect(reportPlacementResult({ dropResult, requestedCount: 5, label: 'dropped files' })).toBe(true)
  expect(ItemsStore.getState().items).toHaveLength(2)
  // Tracks and items must come back with a single undo step.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  expect(shown.mock.lastCall?.[0].title).toBe(
    'Added 2 of 5 dropped files. 3 could not be placed because no compatible track or open space was available.',
  )
  const nothing = { dropResult: { items: [], tracks }, requestedCount: 5, label: 'dropped files' }
  expect(reportPlacementResult(nothing)).toBe(false)
  expect(shown.mock.lastCall?.[0].title).toBe(
    'Unable to add dropped items. No compatible track or open space was available for 5 dropped files.',
  )
})

describe('files from outside', () => {
  const files = [{ handle: 'handle', file: new File([], 'film.mp4'), mediaType: 'video' }]
  // Every step succeeds here; the failing cases below replace one step each and keep the rest.
  const drop = {
    dropped: Promise.resolve({ supported: true, entries: files, errors: [] }),
    matchProject: async () => {},
    importHandles: async () => media,
    mediaTypeOf: () => 'video' as const,
  }

  it('are imported and come back as media to place', async () => {
    expect(await importDroppedFiles(drop)).toEqual([
      { media: media[0], mediaId: 'm', mediaType: 'video', label: 'm.mp4' },
    ])
    expect(shown).not.toHaveBeenCalled()
  })

  // The text of this error is not part of the expected titles, which depend only on the step that
  // failed.
  const fail = async () => {
    throw new Error('The disk is full.')
  }
  // An import that rejects and one that resolves with nothing have different titles, so they are
  // separate cases.
  it.each([
    [
      { dropped: Promise.resolve({ supported: false, entries: [], errors: [] }) },
      'Drag-drop not supported in this browser. Use Chrome or Edge.',
    ],
    [{ matchProject: fail }, 'Unable to inspect dropped file.'],
    [{ importHandles: fail }, 'Unable to import dropped files.'],
    [{ importHandles: async () => [] }, 'Unable to import dropped files'],
    [{ mediaTypeOf: () => null }, 'Dropped files were imported, but none could be placed on the timeline.'],
  ])('tell what went wrong (%#)', async (change, title) => {
    expect(await importDroppedFiles({ ...drop, ...change })).toBeNull()
    expect(shown.mock.lastCall?.[0].title).toBe(title)
  })

  it('offer the size of the first video to a project without one', async () => {
    const offerMatch = vi.fn()
    const readVideo = async () => ({ mimeType: 'video/mp4', width: 1080, height: 1920, fps: 25 })
    const request = { entries: files, readVideo, offerMatch }
    // A library that already holds a video, and one whose types are null, must both lead to no
    // offer. Both are checked before the third call, which does make one.
    await matchProjectToDroppedVideo({ ...request, libraryTypes: ['video/webm'] })
    await matchProjectToDroppedVideo({ ...request, libraryTypes: null })
    expect(offerMatch).not.toHaveBeenCalled()
    await matchProjectToDroppedVideo({ ...request, libraryTypes: ['image/png'] })
    expect(offerMatch).toHaveBeenCalledWith({ fileName: 'film.mp4', width: 1080, height: 1920, fps: 25 })
  })
})
