/*
 * Feeds normalizeTimeline and normalizeItem with damaged, partial or contradictory data and checks
 * what a load makes of it. The cases go from the whole timeline through overlaps, compositions,
 * ids and tracks to keyframes, markers, single items and composition controls. Where a repair
 * matters to the user, the test hands in its own list of repairs and reads what was added to it.
 */
import { describe, expect, it } from 'vitest'
import { makeClip, makeCrossfade } from '../core/timeline-fixture'
import type { Composition, TimelineItem, TimelineRepair } from '../records'
import { normalizeItem, normalizeTimeline } from './normalize-timeline'

const track = (id: string, fields: object = {}) => ({ id, name: id, kind: 'video', ...fields })

const fromOf = (items: readonly TimelineItem[]) => items.map((item) => [item.id, item.from])

// Lists of the wrong type count as empty, and entries that are no records are skipped, so the last
// value also ends as an empty timeline.
it.each([undefined, null, 7, 'text', [], { items: 5, tracks: 'x', compositions: [null, 3] }])(
  'makes an empty timeline of %j',
  (stored) => {
    expect(normalizeTimeline(stored)).toMatchObject({ items: [], tracks: [], currentFrame: 0 })
  },
)

// Numbers out of range are moved to the nearest limit, while absent ones take the default: a zoom
// of 0 becomes 0.01, a missing zoom 1. The current frame is rounded down, 12.7 to 12.
it.each([
  [
    { currentFrame: -3, zoomLevel: 0, scrollPosition: -1 },
    { currentFrame: 0, zoomLevel: 0.01, scrollPosition: 0 },
  ],
  [{ currentFrame: 12.7 }, { currentFrame: 12, zoomLevel: 1, scrollPosition: 0 }],
])('holds the view %j to its limits', (stored, expected) => {
  expect(normalizeTimeline(stored)).toMatchObject(expected)
})

describe('items that overlap', () => {
  const load = (items: TimelineItem[], transitions: unknown[] = []) => {
    // The list is filled by the call below, so it has to be made first and read afterwards.
    const repairs: TimelineRepair[] = []
    const timeline = normalizeTimeline({ tracks: [track('V1')], items, transitions }, repairs)
    return { from: fromOf(timeline.items), repairs }
  }

  // Clip b lasts 3 frames and moves from 5 to 10, behind a. Clip c then clears a by going to 10,
  // meets b there and goes on to 13. That is why c appears in two of the messages, each with the
  // frames of the overlap at that moment.
  it('make room for each other, each shift told', () => {
    const { from, repairs } = load([
      makeClip('a', 'V1', 0, 10),
      makeClip('b', 'V1', 5, 8),
      makeClip('c', 'V1', 9, 20),
    ])
    expect(from).toEqual([
      ['a', 0],
      ['b', 10],
      ['c', 13],
    ])
    expect(repairs.map((repair) => repair.message)).toEqual([
      'Items "a" and "b" overlap on track "V1" (frames 5-10); "b" was shifted to frame 10',
      'Items "a" and "c" overlap on track "V1" (frames 9-10); "c" was shifted to frame 10',
      'Items "b" and "c" overlap on track "V1" (frames 10-13); "c" was shifted to frame 13',
    ])
  })

  // The overlap from 5 to 10 is the same kind as above, but the crossfade from a to b accounts for
  // it, so nothing moves and nothing is told.
  it('stay under a transition that joins them', () => {
    const clips = [makeClip('a', 'V1', 0, 10), makeClip('b', 'V1', 5, 15)]
    expect(load(clips, [makeCrossfade('a', 'b')])).toEqual({ from: fromOf(clips), repairs: [] })
  })

  // All 3000 clips share frames 0 to 10, the worst case for a repair that compares pairs. The list
  // of repairs must stay at 1000 or fewer, although far more clips are in the way of each other.
  it('do not hold up the load, however many there are', () => {
    const { repairs } = load(Array.from({ length: 3000 }, (_, at) => makeClip(`c${at}`, 'V1', 0, 10)))
    expect(repairs.length).toBeLessThanOrEqual(1000)
  })
})

describe('compositions that hold themselves', () => {
  // A composition with a single clip, which plays the composition named by the second argument.
  // Naming its own id makes the shortest possible loop.
  const nested = (id: string, plays: string, fields: object = {}) => ({
    id,
    name: id,
    tracks: [track('V1')],
    items: [makeClip(`${id}-clip`, 'V1', 0, 30, { type: 'composition', compositionId: plays } as object)],
    ...fields,
  })
  const load = (compositions: unknown[]) => {
    const repairs: TimelineRepair[] = []
    return { compositions: normalizeTimeline({ compositions }, repairs).compositions!, repairs }
  }

  // Keys and transitions that name the removed clip would point at nothing, so they have to go
  // with it. The repair names both the clip and the composition that held it.
  it('lose the looping clip with its keys and transitions', () => {
    const keyframes = [{ itemId: 'x-clip', properties: [] }]
    const transitions = [makeCrossfade('x-clip', 'other')]
    const { compositions, repairs } = load([nested('x', 'x', { keyframes, transitions })])
    expect(compositions[0]).toMatchObject({ items: [], keyframes: [], transitions: [] })
    expect(repairs).toMatchObject([
      { code: 'COMPOSITION_CYCLE_REMOVED', itemIds: ['x-clip'], compositionId: 'x' },
    ])
  })

  // Here x plays y and y plays x. Taking one clip away is enough to break the circle: x keeps its
  // clip and y loses the one that leads back.
  it('lose only the reference that closes the circle', () => {
    const { compositions } = load([nested('x', 'y'), nested('y', 'x')])
    expect(compositions.map(({ items }) => items.length)).toEqual([1, 0])
  })

  // A transition can play a composition too, so x would contain itself without any item. The
  // transition survives as a dissolve, and its compositionId is removed altogether, not merely
  // emptied.
  it('dissolve where one plays as its own transition', () => {
    const transition = {
      ...makeCrossfade('a', 'b'),
      id: 't',
      presentation: 'composition',
      compositionId: 'x',
    }
    const { compositions } = load([{ id: 'x', tracks: [], items: [], transitions: [transition] }])
    expect(compositions[0]?.transitions?.[0]).toMatchObject({ presentation: 'dissolve' })
    expect(compositions[0]?.transitions?.[0]).not.toHaveProperty('compositionId')
  })
})

// Four items go in and four different ids must come out, the first twin keeping its own. The item
// on the unknown track and the one with no track at all must both end on a track that the timeline
// lists.
it('gives items without a track one, and the later of two items with one id another', () => {
  const items = [
    makeClip('twin', 'V1', 0, 10),
    makeClip('twin', 'V1', 20, 30),
    makeClip('stray', 'gone', 0, 10),
    { ...makeClip('none', 'V1', 0, 10), trackId: undefined },
  ]
  const timeline = normalizeTimeline({ tracks: [track('V1')], items })
  const trackIds = new Set(timeline.tracks.map(({ id }) => id))
  expect(new Set(timeline.items.map(({ id }) => id)).size).toBe(4)
  expect(timeline.items[0]?.id).toBe('twin')
  expect(timeline.items.every((item) => trackIds.has(item.trackId))).toBe(true)
})

// The main timeline and both compositions hold the same two layers. The main one keeps title and
// below, the first composition gets the suffix 2 and the second 3. References have to follow: the
// matte of the lower layer and the keys must name title-3 in the second composition, or they would
// reach for the layer of the main timeline.
it('gives a layer of a composition another id where one elsewhere bears it, and leads its keys there', () => {
  const matte = { trackMatte: { itemId: 'title', mode: 'alpha' } }
  const layers = {
    tracks: [track('V1')],
    items: [makeClip('title', 'V1', 0, 10), { ...makeClip('below', 'V1', 20, 10), ...matte }],
    keyframes: [
      { itemId: 'title', properties: [{ property: 'x', keyframes: [{ id: 'k', frame: 0, value: 5 }] }] },
    ],
  }
  const compositions = ['one', 'two'].map((id) => ({ ...layers, id }))
  const stored = { ...layers, compositions }
  const [one, two] = normalizeTimeline(stored).compositions as Composition[]
  expect([one, two].flatMap((composition) => composition!.items.map(({ id }) => id))).toEqual([
    'title-2',
    'below-2',
    'title-3',
    'below-3',
  ])
  expect(two!.items[1]!.trackMatte?.itemId).toBe('title-3')
  expect(two!.keyframes![0]!.itemId).toBe('title-3')
})

// The stored order 2, 1, 0 is turned round by sorting. The group has no members and vanishes, and
// low loses a parent that does not exist. A volume that is text and a lock that is a number fall
// back to 0 and false.
it('tidies tracks: by order, groups without members gone', () => {
  const { tracks } = normalizeTimeline({
    tracks: [
      track('low', { order: 2, parentTrackId: 'missing' }),
      track('group', { order: 1, isGroup: true }),
      track('high', { order: 0, volume: 'loud', locked: 1 }),
    ],
  })
  expect(tracks.map(({ id }) => id)).toEqual(['high', 'low'])
  expect(tracks[0]).toMatchObject({ volume: 0, locked: false, syncLock: true, height: 64 })
  expect(tracks[1]).not.toHaveProperty('parentTrackId')
})

// Of five entries one is left: the second tab is a repeat, 2d is a composition of another kind,
// gone has no record and null is no id.
it('keeps tabs of sequences that are there, each once', () => {
  const compositions = [
    { id: 'tab', tracks: [], items: [] },
    { id: '2d', editorKind: 'composite-2d', tracks: [], items: [] },
  ]
  const topLevelSequenceIds = ['tab', '2d', 'gone', 'tab', null]
  expect(normalizeTimeline({ compositions, topLevelSequenceIds }).topLevelSequenceIds).toEqual(['tab'])
})

it('never drops a plan', () => {
  expect(normalizeTimeline({ plan: { stray: 1 } }).plan).toEqual({ stray: 1 })
})

describe('keyframes', () => {
  const load = (container: object) =>
    normalizeTimeline({ keyframes: [{ itemId: 'a', ...container }] }).keyframes?.[0]
  const key = (frame: number, fields: object = {}) => ({
    id: `k${frame}`,
    frame,
    value: 1,
    easing: 'linear',
    ...fields,
  })

  // A step count is held between 1 and 101 instead of being dropped: 300 becomes 101, and 0.2
  // becomes 1.
  it.each([
    [300, 101],
    [0.2, 1],
  ])('holds %f steps to %i', (count, expected) => {
    const easingConfig = { type: 'steps', steps: { count, jump: 'end' } }
    const container = load({
      properties: [{ property: 'x', keyframes: [key(0, { easing: 'steps', easingConfig })] }],
    })
    expect(container?.properties[0]?.keyframes[0]?.easingConfig?.steps?.count).toBe(expected)
  })

  // A colour is no value for x, so the key at 10 goes, and colorInterpolation goes from the lane
  // too. The key at 0 stays because an unknown easing only falls back to linear.
  it('sorts lanes and drops keys without a usable value', () => {
    const keyframes = [key(20), key(10, { value: '#ff0000' }), key(0, { easing: 'nonsense' }), null]
    const container = load({ properties: [{ property: 'x', colorInterpolation: 'srgb', keyframes }] })
    expect(container?.properties).toEqual([{ property: 'x', keyframes: [key(0), key(20)] }])
  })

  // The reverse of the case before: on a colour property the two colours and their interpolation
  // stay, and the key at 20 goes because its value is a number.
  it('keeps colours of effects, and how they mix', () => {
    const keyframes = [key(0, { value: '#000000' }), key(10, { value: '#ffffff' }), key(20)]
    const lane = { property: 'effect:tint:fx1:color', colorInterpolation: 'srgb', keyframes }
    expect(load({ properties: [lane] })?.properties).toEqual([{ ...lane, keyframes: keyframes.slice(0, 2) }])
  })

  // Fields that end up without a usable entry are left out of the container, so a reader never
  // meets an empty list in their place.
  it.each([
    ['no lists', { vectorProperties: null, discreteProperties: 0, expressions: null, behaviours: 'x' }],
    ['a behaviour without its settings', { behaviours: [{ id: 'b', targetProperty: 'x', type: 'bounce' }] }],
    ['a link to nowhere', { propertyLinks: [{ targetProperty: 'x', sourceItemId: 'a' }] }],
  ])('keeps nothing of %s', (_, fields) => {
    expect(load({ properties: [], ...fields })).toEqual({ itemId: 'a', properties: [] })
  })

  // The other settings come back unchanged; only the count is cut, from 1e12 to 100, which bounds
  // any loop over the bounces.
  it('holds a bounce to a number of turns that ends', () => {
    const bounce = { id: 'b', type: 'bounce', targetProperty: 'y', enabled: true, elasticity: 1, gravity: 10 }
    const container = load({ properties: [], behaviours: [{ ...bounce, maxBounces: 1e12 }] })
    expect(container?.behaviours).toEqual([{ ...bounce, maxBounces: 100 }])
  })

  // Damage inside a key costs only the damaged part: an influence of 400 becomes 100, the
  // unreadable out ease disappears, and of the options just the one number in unitFrames remains.
  it('reads how a key eases, where its path runs and which preset wrote it', () => {
    const source = {
      applicationId: 'a',
      presetId: 'p',
      options: { unitFrames: [1, 'x'], caret: {}, atFrame: null },
    }
    const position = key(0, {
      value: { x: 1, y: 2 },
      spatial: {},
      temporalEase: { in: { influence: 400, speed: 1 }, out: 'fast' },
      source,
    })
    const container = load({
      properties: [],
      vectorProperties: [{ property: 'position', keyframes: [position] }],
    })
    expect(container?.vectorProperties?.[0]?.keyframes[0]).toEqual({
      ...position,
      temporalEase: { in: { influence: 100, speed: 1 } },
      source: { ...source, options: { unitFrames: [1] } },
    })
  })

  // The frames alternate between 10 and 0, so medium and heavy land where bold and normal already
  // stand and do not replace them. Sorting then puts normal at 0 in front. The other two lanes
  // hold no usable key and disappear whole.
  it('keeps one discrete key a frame, of properties and values that there are', () => {
    const lane = (property: string, values: unknown[]) => ({
      property,
      keyframes: values.map((value, at) => ({ id: `${at}`, frame: 10 - (at % 2) * 10, value })),
    })
    const container = load({
      properties: [],
      discreteProperties: [
        lane('fontWeight', ['bold', 'normal', 'medium', 'heavy']),
        lane('opacity', [1]),
        lane('videoAssetId', ['..']),
      ],
    })
    expect(container?.discreteProperties).toEqual([
      {
        property: 'fontWeight',
        keyframes: [
          { id: '1', frame: 0, value: 'normal' },
          { id: '0', frame: 10, value: 'bold' },
        ],
      },
    ])
  })
})

it.each([
  [
    { id: 'm', frame: -3.6 },
    { frame: 0, color: '#3B82F6' },
  ],
  [
    { id: 'm', frame: 12.5, clipId: 'c' },
    { frame: 13, clipId: 'c', clipOffset: 0 },
  ],
  [
    { id: 'm', frame: 1, triggers: [{ id: 't', kind: 'zoom', itemId: 'a', scale: 25 }] },
    { triggers: [{ scale: 10 }] },
  ],
])('loads the marker %j as %j', (stored, expected) => {
  // A marker without an id and one without a frame are added each time. Since the expected list
  // has one entry, this also proves that both are dropped.
  expect(normalizeTimeline({ markers: [stored, { frame: 1 }, { id: 'x' }] }).markers).toMatchObject([
    expected,
  ])
})

describe('a hostile item', () => {
  // These faults leave nothing to show, so the whole item is refused. The type constructor is a
  // name that plain objects inherit, which a careless lookup in a table of types would find.
  it.each([
    ['of no type', { type: 'constructor' }],
    ['without a length', { durationInFrames: 'long' }],
    ['that plays no composition', { type: 'composition' }],
    ['whose scene leaves its folder', { type: 'graphic', scene: { projectId: '..', revision: 'x' } }],
  ])('%s is dropped', (_, fields) => {
    expect(normalizeItem({ ...makeClip('a', 'V1', 0, 10), ...fields })).toBeNull()
  })

  it('keeps only what has the form of its fields', () => {
    // The data has to come from JSON.parse: there __proto__ becomes an ordinary own key, while in
    // an object literal it would set the prototype and the case would not be tested.
    const stored = JSON.parse(`{
      "id": "a", "type": "text", "trackId": "V1", "from": 1.4, "durationInFrames": 0, "label": 7,
      "text": "Kept", "__proto__": {"polluted": true}, "mediaId": "..", "speed": 0, "masks": 4,
      "effects": [{"id": "e"}, null], "transform": {"x": 5, "width": "wide"}, "fontSize": "huge",
      "src": "https://elsewhere.example", "occlusion": {"mode": "behind", "sourceId": "a", "expand": -900},
      "compositionControlOverrides": {"title": "Mine", "__proto__": "x", "bad": 3},
      "motionLayers": [{"id": "m", "name": "M", "tracks": "none"}], "puppet": {"pins": "many"},
      "transformParent": {"parentItemId": "p", "childLocalReference": {"x": 1}, "childWorldReference": {}}
    }`)
    const item = normalizeItem(stored)
    expect(item).toEqual({
      id: 'a',
      type: 'text',
      trackId: 'V1',
      from: 1,
      durationInFrames: 1,
      label: '',
      text: 'Kept',
      effects: [],
      transform: { x: 5 },
      occlusion: { mode: 'behind', expand: -500 },
      compositionControlOverrides: { title: 'Mine' },
    })
    // An equality check with toEqual says nothing about prototypes, so the item and a fresh object
    // are examined separately.
    expect(Object.getPrototypeOf(item)).toBe(Object.prototype)
    expect(({} as Record<string, unknown>).polluted).toBeUndefined()
  })
})

it('drops controls whose layer is gone or has one already', () => {
  const items = [makeClip('title', 'V1', 0, 10, { type: 'text', text: 'Hi' } as object)]
  const control = {
    id: 'c1',
    name: ' Headline ',
    targetItemId: 'title',
    property: 'text',
    defaultValue: 'Hi',
  }
  // Only c1 remains, with its name trimmed and its kind filled in. The second repeats its layer
  // and property, the third targets a layer that is not there, and the fourth, for fillColor, goes
  // as well.
  const controls = [
    control,
    { ...control, id: 'c2' },
    { ...control, id: 'c3', targetItemId: 'gone' },
    { ...control, id: 'c4', property: 'fillColor' },
  ]
  const composition = { id: 'x', tracks: [track('V1')], items, compositionControls: { version: 1, controls } }
  const [loaded] = normalizeTimeline({ compositions: [composition] }).compositions as Composition[]
  expect(loaded?.compositionControls?.controls).toEqual([{ ...control, name: 'Headline', kind: 'text' }])
})
