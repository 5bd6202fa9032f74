/*
 * Runs the composition actions against the real document stores and checks what the stores hold
 * afterwards, often with an undo to show that one step takes everything back. The setup before
 * each test resets the project, the compositions, the tabs and the main timeline, and the saving
 * port is replaced so that no storage is needed. Results are read largely through the views and
 * not from the raw records, because an open or held timeline can be ahead of its record. A second
 * setup adds nested compositions for the tests that reach across timelines.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { CompositionsStore } from '../core/compositions-store'
import { HistoryStore, stepEditorHistory } from '../core/history'
import { ItemsStore } from '../core/items-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '../core/navigation-store'
import { CurrentProjectStore } from '../core/project-store'
import { fillTimeline, makeClip, makeCrossfade } from '../core/timeline-fixture'
import { createTrack } from '../core/tracks'
import { TransitionsStore } from '../core/transitions-store'
import { documentPorts } from '../load/ports'
import type { Composition, ItemKeyframes, Project, TimelineItem } from '../records'
import { setCompositionCanvasSettings, updateProjectMetadata } from './canvas-and-controls'
import { compositionNestingDepth, tileFit } from './composition-rules'
import {
  allCompositions,
  compositionContainsEdited,
  compositionIndex,
  countItemReferences,
  createCompositeComposition,
  createSequence,
  deleteComposition,
  duplicateSequence,
  getTimelineForComposition,
  removeProjectItems,
  renameCompoundClip,
  updateProjectItem,
} from './compositions'

/**
 * Portrait size, unlike the 1920 by 1080 that serves without a project, so a test can tell a value
 * taken from the project from a fallback. The undo test compares this very object by identity.
 */
const metadata = {
  width: 1080,
  height: 1920,
  fps: 25,
  backgroundColor: '#112233',
  colorBlending: 'linear',
  textParentScale: 'scale',
} as const

function compoundClip(id: string, compositionId: string, from = 0, fields: object = {}): TimelineItem {
  return makeClip(id, 'V1', from, from + 30, { type: 'composition', compositionId, ...fields } as object)
}

/**
 * A length of 0 makes the view measure the content instead, so tests that need a fixed length pass
 * `durationInFrames`.
 */
function composition(id: string, items: TimelineItem[] = [], fields: Partial<Composition> = {}): Composition {
  return {
    id,
    name: id,
    editorKind: 'sequence',
    items,
    tracks: [],
    fps: 25,
    width: 1080,
    height: 1920,
    durationInFrames: 0,
    ...fields,
  }
}

const stepNames = () => HistoryStore.getState().undoStack.map((entry) => entry.type)
const recordOf = (id: string) => allCompositions().find((entry) => entry.id === id)

beforeEach(() => {
  documentPorts.updateProject = async () => CurrentProjectStore.getState().currentProject!
  CurrentProjectStore.setState({ currentProject: { id: 'p', metadata } as Project })
  CompositionsStore.getState().setCompositions([])
  TopLevelSequencesStore.getState().setTopLevelSequenceIds([])
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50)], fps: 25 })
})

it('shows any timeline with its own canvas and what it takes from the project', () => {
  // Both compositions get the same white background and width. The width shows in both views, the
  // background just in the 2D one, since a sequence takes that from the project.
  const own = { backgroundColor: '#ffffff', width: 400, scene3d: { exposure: 1 } }
  CompositionsStore.getState().setCompositions([
    composition('sequence', [makeClip('n', 'V1', 0, 40)], own),
    composition('2d', [], { ...own, editorKind: 'composite-2d', durationInFrames: 250 }),
  ])
  const view = (id: string | null) => {
    const { id: shown, width, backgroundColor, durationFrames } = getTimelineForComposition(id)
    return [shown, width, backgroundColor, durationFrames]
  }
  // The lengths 50 and 40 are the ends of the last clips; 250 is the length set on the 2D
  // composition.
  expect(view(null)).toEqual([null, 1080, '#112233', 50])
  expect(view('sequence')).toEqual(['sequence', 400, '#112233', 40])
  expect(view('2d')).toEqual(['2d', 400, '#ffffff', 250])
  expect(view('gone')).toEqual(view(null))
  expect([...compositionIndex().byId.keys()]).toEqual(['main', 'sequence', '2d'])
})

it('creates a sequence with the rate of the project, open in its own tab, undone in one step', () => {
  const id = createSequence('  Cutdown ')
  expect(recordOf(id)).toMatchObject({ name: 'Cutdown', fps: 25, width: 1080, backgroundColor: '#112233' })
  expect(recordOf(id)?.tracks.map(({ name, kind }) => [name, kind])).toEqual([
    ['V1', 'video'],
    ['A1', 'audio'],
  ])
  expect(CompositionNavigationStore.getState().activeCompositionId).toBe(id)
  CompositionNavigationStore.getState().switchToSequence(null)
  expect(stepEditorHistory('undo')).toBe(true)
  expect([allCompositions(), TopLevelSequencesStore.getState().topLevelSequenceIds]).toEqual([[], []])
})

it('duplicates a sequence with its bonds led to the copies', () => {
  const [picture, sound, child] = [1, 2, 3].map(
    (digit) => `${`${digit}`.repeat(8)}-aaaa-4aaa-8aaa-aaaaaaaaaaaa`,
  )
  // The label is the same word as the link group: the copy needs a new group that its two clips
  // share, while the label has to stay.
  const items = [
    makeClip(picture!, 'V1', 0, 50, { linkedGroupId: 'pair', label: 'pair' }),
    makeClip(sound!, 'A1', 0, 50, { linkedGroupId: 'pair' }),
    makeClip(child!, 'V2', 0, 50, { trackMatte: { itemId: picture!, mode: 'alpha' } }),
  ]
  const source = `thisComp.layer("${picture}").opacity`
  const keyframes = [
    {
      itemId: child,
      properties: [],
      expressions: [{ type: 'expression', targetProperty: 'x', source, enabled: true }],
    },
  ] as ItemKeyframes[]
  CompositionsStore.getState().setCompositions([composition('one', items, { keyframes }), composition('two')])
  TopLevelSequencesStore.getState().setTopLevelSequenceIds(['one', 'two'])

  const id = duplicateSequence('one', undefined, false)!
  const copy = recordOf(id)!
  const [first, second, third] = copy.items
  expect(TopLevelSequencesStore.getState().topLevelSequenceIds).toEqual(['one', id, 'two'])
  expect(new Set([...copy.items, ...items].map((item) => item.id)).size).toBe(6)
  expect(first).toMatchObject({ linkedGroupId: second?.linkedGroupId, label: 'pair' })
  expect(first?.linkedGroupId).not.toBe('pair')
  expect(third?.trackMatte?.itemId).toBe(first?.id)
  // The id inside the expression's text has to follow the copied layer too, not just the id
  // fields.
  expect(copy.keyframes?.[0]).toMatchObject({
    itemId: third?.id,
    expressions: [{ source: `thisComp.layer("${first?.id}").opacity` }],
  })
  expect(duplicateSequence('gone')).toBeUndefined()
})

it('duplicates layers whose ids are words that records use', () => {
  // The ids `text`, `from` and `type` are also a clip type, a text, labels and field names.
  // Replacing every equal string would spoil those, so ids may change only in places that refer to
  // a layer or a track.
  const items = [
    makeClip('text', 'type', 0, 50, { type: 'text', text: 'text', label: 'from' } as object),
    makeClip('from', 'type', 50, 90, {
      transformParent: { parentItemId: 'text' },
      audioDucking: { duckOthersDb: -6, targetTrackIds: ['type'] },
    } as object),
  ]
  const tracks = [createTrack({ tracks: [], kind: 'video', order: 0 })].map((track) => ({
    ...track,
    id: 'type',
  }))
  // Here `text` is a layer id in the middle of the property path and in the first argument of
  // `prop`. The second argument is a property name and `from` a bare word, and both have to stay.
  const keyframes = [
    {
      itemId: 'from',
      properties: [{ property: 'rigParent:text:weight', keyframes: [] }],
      expressions: [
        { type: 'expression', targetProperty: 'x', source: 'prop("text", "text") + from', enabled: true },
      ],
    },
  ] as ItemKeyframes[]
  const scene3d = { exposure: -2 }
  const compositionControls = {
    version: 1 as const,
    controls: [
      {
        id: 'text',
        name: 'text',
        targetItemId: 'text',
        property: 'text',
        kind: 'text',
        defaultValue: 'text',
      },
    ],
  } as Composition['compositionControls']
  CompositionsStore.getState().setCompositions([
    composition('one', items, { keyframes, tracks, scene3d, compositionControls }),
  ])
  const copy = recordOf(duplicateSequence('one', undefined, false)!)!
  const [first, second] = copy.items
  const trackId = copy.tracks[0]?.id
  expect(first).toEqual({ ...items[0], id: first?.id, trackId })
  expect(second).toEqual({
    ...items[1],
    id: second?.id,
    trackId,
    transformParent: { parentItemId: first?.id },
    audioDucking: { duckOthersDb: -6, targetTrackIds: [trackId] },
  })
  expect(copy.keyframes).toMatchObject([
    {
      itemId: second?.id,
      properties: [{ property: `rigParent:${first?.id}:weight` }],
      expressions: [{ source: `prop("${first?.id}", "text") + from` }],
    },
  ])
  // Every field of the control reads `text`, yet only `targetItemId` names a layer and gets the
  // new id.
  const [control] = compositionControls!.controls
  expect(copy).toMatchObject({
    scene3d,
    compositionControls: { controls: [{ ...control, targetItemId: first?.id }] },
  })
})

// In the first case the width is capped at 7680, the height comes from the project and 10 seconds
// at 25 fps give 250 frames. In the second the height rises to 1 and the length is cut to an hour,
// 24 × 3600 = 86,400. In the third 17 is not a supported rate, so the timeline's 25 stays.
it.each([
  [
    { width: 10_000, fps: 25 },
    { width: 7680, height: 1920, durationInFrames: 250 },
  ],
  [
    { durationInFrames: 1e9, fps: 24, height: 0 },
    { height: 1, fps: 24, durationInFrames: 86_400 },
  ],
  [{ fps: 17 }, { fps: 25 }],
])('makes a 2D composition of %j as %j', (settings, expected) => {
  expect(recordOf(createCompositeComposition(settings))).toMatchObject(expected)
})

describe('across timelines', () => {
  beforeEach(() => {
    // The main timeline plays `inner` through `top` and `outer` through `wrap`; `outer` plays
    // `inner` again through `nested`. So `inner` is reached on two levels.
    CompositionsStore.getState().setCompositions([
      composition('inner', [makeClip('deep', 'V1', 0, 10)]),
      composition('outer', [compoundClip('nested', 'inner', 0, { label: 'inner' })]),
    ])
    fillTimeline({
      items: [compoundClip('top', 'inner', 0, { label: 'Mine' }), compoundClip('wrap', 'outer', 30)],
    })
    // From here `outer` is open, the main timeline is held on the trail and `inner` is merely
    // stored, which covers the three places a timeline can be in.
    CompositionNavigationStore.getState().enterComposition('outer')
    HistoryStore.getState().clearHistory()
  })

  it('renames a compound clip where its clips still bear the old name', () => {
    expect(renameCompoundClip('inner', 'Intro')).toBe(true)
    // Trimmed, this is the name it already has: refused, and without a second step on the stack.
    expect(renameCompoundClip('inner', ' Intro ')).toBe(false)
    expect(stepNames()).toEqual(['RENAME_COMPOUND_CLIP'])
    // `outer` is open, so its clips are in the items store. `nested` bore the old name and
    // follows, while `Mine` on the main timeline is a label of its own.
    expect(ItemsStore.getState().itemById.get('nested')?.label).toBe('Intro')
    expect(getTimelineForComposition(null).items.map((item) => item.label)).toEqual(['Mine', 'wrap'])
  })

  it('counts who plays a composition', () => {
    expect(countItemReferences(['inner'])).toEqual({
      itemIds: ['top', 'nested'],
      rootReferenceCount: 1,
      nestedReferenceCount: 1,
      totalReferenceCount: 2,
    })
    // `wrap` plays `outer`, which plays `inner`: 1 + 1 = 2, deeper than the 1 below `top`.
    expect(compositionNestingDepth(getTimelineForComposition(null).items, allCompositions())).toBe(2)
    expect([compositionContainsEdited('inner'), compositionContainsEdited('outer')]).toEqual([false, true])
  })

  it('finds an item wherever it is, and undoes the change there', () => {
    const labelOf = (id: string | null) => getTimelineForComposition(id).items[0]?.label
    for (const id of ['top', 'nested', 'deep']) expect(updateProjectItem(id, { label: 'Found' })).toBe(true)
    // The same patch again changes nothing and reports false, so the three undos below are enough.
    expect(updateProjectItem('deep', { label: 'Found' })).toBe(false)
    expect([null, 'outer', 'inner'].map(labelOf)).toEqual(['Found', 'Found', 'Found'])
    for (let step = 0; step < 3; step++) stepEditorHistory('undo')
    expect([null, 'outer', 'inner'].map(labelOf)).toEqual(['Mine', 'inner', 'deep'])
    removeProjectItems(['top', 'deep'])
    expect([null, 'inner'].map((id) => getTimelineForComposition(id).items.length)).toEqual([1, 0])
  })

  it('deletes a composition with the clips that play it, but not one on the way to the open timeline', () => {
    expect(deleteComposition('outer')).toBe(false)
    expect(deleteComposition('inner')).toBe(true)
    // The open timeline loses `nested` and the held main one loses `top`; one undo returns the
    // record together with the clip.
    expect(ItemsStore.getState().items).toEqual([])
    expect(getTimelineForComposition(null).items.map((item) => item.id)).toEqual(['wrap'])
    stepEditorHistory('undo')
    expect([allCompositions().length, ItemsStore.getState().items.length]).toEqual([2, 1])
  })
})

it('turns a transition into a dissolve when its composition goes', () => {
  CompositionsStore.getState().setCompositions([composition('wipe')])
  const wipe = { ...makeCrossfade('a', 'b'), presentation: 'composition', compositionId: 'wipe' }
  fillTimeline({ items: [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 50, 100)], transitions: [wipe] })
  deleteComposition('wipe')
  expect(TransitionsStore.getState().transitions[0]).toMatchObject({ presentation: 'dissolve' })
})

describe('the project canvas', () => {
  it('is shared by sequences with a tab alone', () => {
    CompositionsStore.getState().setCompositions(['tab', 'clip'].map((id) => composition(id)))
    TopLevelSequencesStore.getState().setTopLevelSequenceIds(['tab'])
    expect(updateProjectMetadata({ width: 1920, height: 1080, fps: 30 })).toBe(true)
    expect(allCompositions().map(({ width, fps }) => [width, fps])).toEqual([
      [1920, 30],
      [1080, 25],
    ])
    stepEditorHistory('undo')
    expect(CurrentProjectStore.getState().currentProject?.metadata).toBe(metadata)
    expect(recordOf('tab')?.width).toBe(1080)
  })

  it('keeps size and rate while another timeline is open', () => {
    CompositionsStore.getState().setCompositions([composition('clip')])
    CompositionNavigationStore.getState().enterComposition('clip')
    // The rate belongs to the open timeline here and is refused, while a background alone passes.
    expect(updateProjectMetadata({ fps: 30 })).toBe(false)
    expect(updateProjectMetadata({ backgroundColor: '#000000' })).toBe(true)
  })
})

it('holds the in and out points of a 2D composition inside a shorter length', () => {
  const points = { editorKind: 'composite-2d', durationInFrames: 300, inPoint: 100, outPoint: 200 } as const
  CompositionsStore.getState().setCompositions([composition('2d', [], points), composition('sequence')])
  // An in point of 100 goes to 79, the last frame of 80, and an out point of 200 to 80. The call
  // on the sequence is refused for its kind, so its width stays 1080.
  setCompositionCanvasSettings('2d', { durationInFrames: 80 })
  setCompositionCanvasSettings('sequence', { width: 10 })
  expect(recordOf('2d')).toMatchObject({ durationInFrames: 80, inPoint: 79, outPoint: 80 })
  expect(recordOf('sequence')?.width).toBe(1080)
})

it('centres a picture in its tile', () => {
  const tile = { width: 100, height: 100 }
  const canvas = { width: 1920, height: 1080 }
  // The tile is 200 pixels wide at scale 2. The factor is 200 / 1920, so the height 112.5 rounds
  // to 113, and half of the remaining 87 rounds to 44.
  expect(tileFit(tile, canvas, 'contain', 2)).toMatchObject({
    tileWidth: 200,
    width: 200,
    height: 113,
    x: 0,
    y: 44,
  })
  // Cover takes the larger factor, 200 / 1080: the width becomes 356 and juts out 78 pixels on
  // each side.
  expect(tileFit(tile, canvas, 'cover', 2)).toMatchObject({ width: 356, height: 200, x: -78, y: 0 })
})
