/*
 * Tests the `edit_markers` tool on a small timeline: adding, changing and removing markers, the
 * triggers attached to them, and the refusals. Calls go through the tool as a run would make them,
 * and the results are read from the stores or from the spans of clips on their tracks. The tests
 * about cuts also move markers directly, to see that clips follow without the tool.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { moveMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import type { Marker } from '@/document/records'
import { layMarkedEdits } from '@/editing/clips/marked-edits'
import { splitItem } from '@/editing/clips/split'
import { openEditor, startRun } from '../core/editor-fixture'

// Registered once for all tests, whereas the editor and its timeline are set up anew before each
// one.
beforeAll(() => registerEditFollowUp('marked-edits', layMarkedEdits))
// One item for each kind of trigger: a picture, a sound and a code layer. The scene of the code
// layer has 60 frames although its clip has 100, so the limit for beats differs from the clip's
// length.
beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100),
      makeClip('sound', 'A1', 0, 100),
      makeClip('code', 'V2', 0, 100, { type: 'graphic', scene: { durationFrames: 60 } as never }),
    ],
  })
})

/**
 * Each call starts a run of its own, while the operations within one call are handled together.
 */
const edit = (...operations: object[]) => startRun().call('edit_markers', { operations })
const markers = () => MarkersStore.getState().markers

it('adds, changes and removes markers and what they set off', async () => {
  const added = await edit(
    { type: 'add', frame: 10, label: 'Hit', clipId: 'a', zoom: {} },
    { type: 'add', frame: 20, zoom: {} },
    { type: 'set_range', inFrame: 5, outFrame: 50 },
  )
  const { markerIds } = added.data as { markerIds: string[] }
  const [first, second] = markerIds
  expect(markers()).toMatchObject([
    { id: first, clipId: 'a', triggers: [{ kind: 'zoom', itemId: 'a', scale: 1.15 }] },
    { id: second, frame: 20 },
  ])
  // A zoom needs a clip to act on. The first marker names one and gets a trigger with the scale
  // 1.15; the second names none and gets no trigger at all.
  expect(markers()[1]!.triggers).toBeUndefined()
  expect(MarkersStore.getState()).toMatchObject({ inPoint: 5, outPoint: 50 })

  const triggerId = markers()[0]!.triggers![0]!.id
  // `null` takes the clip off the marker, and the key itself has to be gone afterwards. Frame 59
  // is the last one of the 60-frame scene.
  const changed = await edit(
    { type: 'update', markerId: first!, patch: { clipId: null, durationFrames: 12, label: '' } },
    { type: 'untrigger', markerId: first!, triggerId },
    { type: 'trigger', markerId: second!, kind: 'beat', itemId: 'code', sceneFrame: 59 },
    { type: 'clear_range' },
  )
  expect(changed).toMatchObject({ status: 'success' })
  expect(markers()).toMatchObject([
    { durationInFrames: 12, frame: 10 },
    { triggers: [{ kind: 'beat', itemId: 'code', sceneFrame: 59 }] },
  ])
  expect(markers()[0]).not.toHaveProperty('clipId')
  expect(MarkersStore.getState().inPoint).toBeNull()
})

it('keeps a cut and the start of a sound on their marker, one step each time', async () => {
  const clips = [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200), makeClip('hit', 'A1', 5, 25)]
  fillTimeline({ items: clips })
  await edit({ type: 'add', frame: 90 })
  const [{ id: markerId }] = markers() as [Marker]
  const held = await edit(
    { type: 'trigger', markerId, kind: 'cut', itemId: 'a' },
    { type: 'trigger', markerId, kind: 'accent', itemId: 'hit' },
  )
  expect(held).toMatchObject({ status: 'success', changedItemIds: expect.arrayContaining(['a', 'b', 'hit']) })
  const spans = () => [...spansOnTrack('V1'), ...spansOnTrack('A1')]
  // The expected spans: `a` ends on the marker, `b` starts there and still ends at 200, and the
  // sound starts there with its 20 frames. For 90 that is 0 to 90, 90 to 200 and 90 to 110.
  const onMarker = (frame: number) => [
    [0, frame],
    [frame, 200],
    [frame, frame + 20],
  ]
  expect(spans()).toEqual(onMarker(90))

  moveMarker(markerId, 120)
  expect(spans()).toEqual(onMarker(120))
  // A single undo has to bring back the clips together with the marker.
  stepEditorHistory('undo')
  expect(spans()).toEqual(onMarker(90))

  updateItem('a', { label: 'by hand' })
  // After the split at 40, the later piece is the one that ends on the marker. It follows to 110,
  // while the piece before it keeps its 40 frames.
  splitItem('a', 40)
  moveMarker(markerId, 110)
  expect(spansOnTrack('V1')).toEqual([
    [0, 40],
    [40, 110],
    [110, 200],
  ])
  // Both operations are in one call, so the cut is judged against the marker's new frame, 150.
  const outside = await edit(
    { type: 'move', markerId, frame: 150 },
    { type: 'trigger', markerId, kind: 'cut', itemId: 'a' },
  )
  expect(outside).toMatchObject({ status: 'invalid', summary: expect.stringContaining('reaches no further') })
})

it('refuses to move a marker further than the cut that it holds', async () => {
  // The source has 120 frames and the clip uses 100, so the cut can move 20 frames further: 110
  // fits, 150 does not.
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100, { sourceDuration: 120 })] })
  await edit({ type: 'add', frame: 100 })
  const [{ id: markerId }] = markers() as [Marker]
  await edit({ type: 'trigger', markerId, kind: 'cut', itemId: 'a' })
  expect(await edit({ type: 'move', markerId, frame: 110 })).toMatchObject({ status: 'success' })
  // A marker can be moved by `move` or by a patch of its frame, and both have to meet the same
  // limit.
  for (const operation of [
    { type: 'move', markerId, frame: 150 },
    { type: 'update', markerId, patch: { frame: 150 } },
  ]) {
    expect(await edit(operation)).toMatchObject({
      status: 'invalid',
      summary: expect.stringContaining('reaches no further than frame 120'),
    })
  }
  // The refused moves leave marker and clip where the last successful one put them.
  expect([markers()[0]?.frame, spansOnTrack('V1')]).toEqual([110, [[0, 110]]])
})

// Each row gives the test's name, the trigger and a part of the expected refusal. Scene frames
// count from 0, so 60 is the first one past a scene of 60 frames.
it.each<[string, object, string]>([
  ['a beat past its scene', { kind: 'beat', itemId: 'code', sceneFrame: 60 }, "past the scene's 60 frames"],
  ['a beat without its frame', { kind: 'beat', itemId: 'code' }, 'Give sceneFrame'],
  ['a beat of footage', { kind: 'beat', itemId: 'a', sceneFrame: 1 }, 'starts a code layer (graphic) beat'],
  ['the cut of a sound', { kind: 'cut', itemId: 'sound' }, 'holds the end of a picture clip'],
  ['the zoom of a sound', { kind: 'zoom', itemId: 'sound' }, 'acts on a layer with a picture'],
  ['the accent of a picture', { kind: 'accent', itemId: 'a' }, 'starts a sound clip'],
])('refuses %s', async (_, trigger, message) => {
  await edit({ type: 'add', frame: 10 })
  const refused = await edit({ type: 'trigger', markerId: markers()[0]!.id, ...trigger })
  expect(refused).toMatchObject({ status: 'invalid', summary: expect.stringContaining(message) })
})
