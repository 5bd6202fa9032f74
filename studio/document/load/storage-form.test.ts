/*
 * Checks the way of a project into its stored form and back: which addresses go, which ids stay,
 * how shared lists return to their items and what an empty document leaves out. The fixtures build
 * small records by hand, some with casts because they hold values as a file would. Several tests
 * also run a conversion on its own result, which has to change nothing. The port that finds a
 * medium by its address is shared by the tests and is reset after each.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { makeClip } from '../core/timeline-fixture'
import type { CaptionCue, Composition, Project, ProjectDocument, TimelineItem, Track } from '../records'
import { documentPorts } from './ports'
import { loadStoredProject, projectMediaIds, projectStorageForm, serializeTimeline } from './storage-form'

const cues: CaptionCue[] = [{ id: 'c', startSeconds: 0, endSeconds: 1, text: 'Hello' }]

/**
 * `timeline` is spread last, so a test can add compositions or list tables, or replace the
 * defaults.
 */
function projectWith(items: TimelineItem[], timeline: Partial<Project['timeline']> = {}): Project {
  return {
    id: 'project',
    name: 'Project',
    description: '',
    createdAt: 1,
    updatedAt: 1,
    duration: 0,
    schemaVersion: 63,
    metadata: { width: 1920, height: 1080, fps: 30, colorBlending: 'linear', textParentScale: 'scale' },
    timeline: { tracks: [], items, ...timeline },
  }
}

/**
 * `stored` takes the place of the cues. A number is a place in the `transcriptCues` table of the
 * timeline, as a file holds it.
 */
function captionWith(id: string, stored: unknown): TimelineItem {
  const transcript = { cues: stored, updatedAt: 1 }
  return makeClip(id, 'V1', 0, 30, { type: 'subtitle', source: { type: 'transcript' }, transcript } as object)
}

// The first test replaces this function on a shared object; without the reset its answer for
// `blob:voice` would reach the tests after it.
afterEach(() => {
  documentPorts.getMediaIdByUrl = () => undefined
})

it('takes every address out of a record, in compositions too, and keeps the medium of replacement sound', () => {
  documentPorts.getMediaIdByUrl = (url) => (url === 'blob:voice' ? 'voice' : undefined)
  const addressed = makeClip('a', 'V1', 0, 10, {
    src: 'https://elsewhere.example/track.gif',
    thumbnailUrl: 'blob:thumb',
    audioSrc: 'blob:voice',
    reverseConformPath: '/etc/passwd',
    reverseConformPreviewSrc: 'file:///etc/passwd',
  })
  const plain = makeClip('b', 'V1', 10, 20)
  // The same clip lies in a composition too, so the text search below fails if either walk misses
  // an address.
  const nested = { id: 'nested', items: [addressed], tracks: [] } as unknown as Composition
  const stored = projectStorageForm(projectWith([addressed, plain], { compositions: [nested] }))
  // Searches the whole record as text, which also catches an address in a field that nobody
  // thought of.
  expect(JSON.stringify(stored)).not.toMatch(/blob:|https:|file:|passwd/)
  expect(stored.timeline?.items[0]).toMatchObject({ mediaId: 'media', audioSrc: 'media:voice' })
  // `toBe` asks for the same object: an item with nothing to take out is not copied.
  expect(stored.timeline?.items[1]).toBe(plain)
  // A second pass finds `media:voice`, which names its medium already, and leaves it.
  expect(projectStorageForm(stored)).toEqual(stored)
})

it('puts shared cue lists back into their items, twice as well as once', () => {
  // Two captions point at place 0 and share one list. Place 7 lies outside a table of one entry,
  // and that caption has to get an empty list instead of a bare number.
  const record = projectWith([captionWith('one', 0), captionWith('two', 0), captionWith('lost', 7)], {
    transcriptCues: [cues],
  })
  const loaded = loadStoredProject(record)
  const lists = loaded.timeline?.items.map((item) => item.transcript?.cues)
  expect(lists).toEqual([cues, cues, []])
  // Both captions hold the very same array, not equal copies.
  expect(lists?.[0]).toBe(lists?.[1])
  expect(loaded.timeline).not.toHaveProperty('transcriptCues')
  expect(loadStoredProject(loaded)).toEqual(loaded)
  // Loading answers a new record; the one passed in still has its table.
  expect(record.timeline?.transcriptCues).toBeDefined()
})

it('names each medium once, and none that could leave its folder', () => {
  // The first two clips share the fixture's default medium, which must appear once. The ids `..`
  // and `../../secrets` could lead out of a media folder and must be missing from the result.
  const items = [
    makeClip('a', 'V1', 0, 10),
    makeClip('b', 'V1', 10, 20),
    makeClip('up', 'V1', 20, 30, { mediaId: '..' }),
    makeClip('away', 'V1', 30, 40, { mediaId: '../../secrets' }),
    makeClip('voice', 'V1', 40, 50, { mediaId: 'film', audioSrc: 'media:voice' }),
  ]
  // A keyframe can switch a clip to another medium, so its value counts as a use even though no
  // item names it.
  const keys = [{ id: 'k', frame: 0, value: 'camera-2' }]
  const compositions = [
    {
      id: 'nested',
      items: [makeClip('n', 'V1', 0, 10, { mediaId: 'nested-media' })],
      keyframes: [
        { itemId: 'n', properties: [], discreteProperties: [{ property: 'videoAssetId', keyframes: keys }] },
      ],
    },
  ] as unknown as Composition[]
  // The order is part of the check: main timeline before compositions, a clip's own medium before
  // its replacement sound, and items before keyframes.
  expect(projectMediaIds(projectWith(items, { compositions }))).toEqual([
    'media',
    'film',
    'voice',
    'nested-media',
    'camera-2',
  ])
})

describe('serializeTimeline', () => {
  const track = { id: 'V1', items: [makeClip('held', 'V1', 0, 10)] } as Track
  const empty: ProjectDocument = {
    rootTimeline: { compositionId: null, items: [], tracks: [track], transitions: [], keyframes: [] },
    compositions: [],
    shaders: [],
    topLevelSequenceIds: [],
    markers: [],
    inPoint: null,
    outPoint: null,
    currentFrame: 0,
    zoomLevel: 1,
    scrollPosition: 0,
    masterBusDb: 0,
    isRootTimelineLive: true,
  }

  it('leaves out what is empty, but not an in point of 0', () => {
    // Tracks, items and the three view fields are written even for an empty document. The in point
    // joins them because it is compared with null, not tested for truth.
    expect(Object.keys(serializeTimeline({ ...empty, inPoint: 0 })).sort()).toEqual(
      ['currentFrame', 'inPoint', 'items', 'scrollPosition', 'tracks', 'zoomLevel'].sort(),
    )
  })

  it('stores items in their list alone, and a composition of no kind as a sequence', () => {
    const composition = { id: 'c', name: 'C', items: [], tracks: [track], markers: [], fps: 30 }
    const { tracks, compositions } = serializeTimeline({
      ...empty,
      compositions: [composition as unknown as Composition],
    })
    // The track in the fixture holds a clip, and it has to come out empty both in the main
    // timeline and in the composition.
    expect([tracks[0]?.items, compositions?.[0]?.tracks[0]?.items]).toEqual([[], []])
    expect(compositions?.[0]).toMatchObject({ editorKind: 'sequence' })
    expect(compositions?.[0]).not.toHaveProperty('markers')
  })

  it('writes a plan that could not be read as it came', () => {
    const unreadablePlan = { title: 'Kept', stray: true }
    expect(serializeTimeline({ ...empty, unreadablePlan }).plan).toBe(unreadablePlan)
  })
})
