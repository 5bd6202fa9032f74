import { beforeEach, expect, it } from 'vitest'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '../core/editor-fixture'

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
  expect(markers()[1]!.triggers).toBeUndefined()
  expect(MarkersStore.getState()).toMatchObject({ inPoint: 5, outPoint: 50 })

  const triggerId = markers()[0]!.triggers![0]!.id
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
