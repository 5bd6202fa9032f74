import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '../core/editor-fixture'
import { executorPorts } from '../core/ports'

const transform = { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 }
const box = { width: 3413, height: 1920 }
const position = [
  { frame: 0, x: 200, y: 0 },
  { frame: 99, x: -300, y: 0 },
]
const reframeClip = vi.fn(async () => ({ box, position }))
const reframeClips = vi.fn<typeof executorPorts.reframeClips>(async ({ clips }) => ({
  plans: clips.map(({ id }) => ({ clipId: id, keys: { box, position } })),
  centred: clips.map(({ id }) => id),
  shots: [],
  barred: 0,
}))
const forgetVisionFailure = vi.fn()

beforeEach(() => {
  openEditor()
  const source = { sourceWidth: 1920, sourceHeight: 1080, transform }
  fillTimeline({
    items: [
      makeClip('film', 'V1', 0, 100, source),
      makeClip('logo', 'V2', 0, 100, { type: 'image', transform: { ...transform, width: 200, height: 200 } }),
    ],
  })
  Object.assign(executorPorts, {
    reframeClip,
    reframeClips,
    forgetVisionFailure,
    visionJobState: () => undefined,
  })
})

const edit = (...operations: object[]) => startRun().call('edit_footage', { operations })
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

it('reframes a clip with keys that can be edited, in place of an earlier zoom', async () => {
  const keyframes = [{ id: 'zoom', frame: 0, value: 2, easing: 'linear' } as const]
  const zoom = { kind: 'scalar', property: 'layerScale', keyframes } as const
  KeyframesStore.getState()._replaceLaneKeyframes('film', zoom)
  const receipt = await edit({ type: 'reframe', itemId: 'film', subject: 'center' })
  expect(receipt).toMatchObject({ status: 'success', summary: 'Reframed “film” with 2 position keys.' })
  expect(item('film').transform).toMatchObject({ ...box, x: 200 })
  const { properties, vectorProperties } = KeyframesStore.getState().getKeyframesForItem('film')!
  expect(properties.flatMap((lane) => lane.keyframes)).toEqual([])
  const [lane] = vectorProperties!
  expect(lane!.keyframes.map(({ frame, value }) => [frame, value.x])).toEqual([
    [0, 200],
    [99, -300],
  ])
})

it('leaves a recording without clicks as it is', async () => {
  KeyframesStore.getState()._addKeyframe('film', 'x', 0, -100)
  const { keyframes } = KeyframesStore.getState()
  const zoomOnCursor = async () => ({ position: [], scale: [], clicks: 0, zooms: 0 })
  Object.assign(executorPorts, { zoomOnCursor })
  const receipt = await edit({ type: 'follow_cursor', itemId: 'film' })
  expect(receipt.summary).toBe('Found no clicks in “film” to zoom to. Nothing was changed.')
  expect(KeyframesStore.getState().keyframes).toEqual(keyframes)
})

it('gives the timeline another shape, and leaves small pictures small', async () => {
  const receipt = await edit({ type: 'reframe_timeline', aspect: '9:16' })
  expect(receipt.summary).toBe(
    'Made the timeline 1080×1920 and reframed 1 clips. Centred, no face or subject found: film frames 0–99.',
  )
  expect(CurrentProjectStore.getState().currentProject!.metadata).toMatchObject({ width: 1080, height: 1920 })
  expect(reframeClips.mock.lastCall![0].canvas).toEqual({ width: 1080, height: 1920, fps: 30 })
  expect(item('film').transform).toMatchObject(box)
  expect(item('logo').transform!.width).toBeLessThan(500)
})

it('keeps depth settings, erases an object and tells how far both are', async () => {
  await edit({ type: 'set_depth', itemId: 'film', mode: 'fog', focus: 0.3 })
  const changed = await edit({ type: 'set_depth', itemId: 'film', mode: 'fog', amount: 0.5 })
  expect(changed.summary).toBe('Gave “film” fog in #c8d2dc from 0.3 depth farther, up to 0.5.')
  expect(forgetVisionFailure.mock.lastCall![0].job).toMatchObject({ op: 'depth' })
  await edit({ type: 'erase_object', itemId: 'film', box: [0.6, 0.7, 0.2, 0.1], atFrame: 15 })
  expect(item('film').subjectMatte).toEqual({
    kind: 'object',
    erase: true,
    at: 0.5,
    box: [0.2, 0.1, 0.6, 0.7],
  })
  const { data } = await startRun().call('read_footage', {})
  expect(data).toMatchObject({
    erased: [{ itemId: 'film', matte: 'working', fill: { state: 'waiting' } }],
    depth: [{ itemId: 'film', mode: 'fog', state: 'working' }],
  })
})

describe('refusals', () => {
  it.each<[string, object, string]>([
    ['an object without its box', { type: 'reframe', subject: 'object' }, 'Give the box around the object'],
    ['a track without its id', { type: 'reframe', subject: 'track' }, 'Give the trackId of a motion track'],
    ['a tiny box', { type: 'erase_object', box: [0.2, 0.2, 0.205, 0.9] }, 'The box is too small'],
    ['eyes off the Mac', { type: 'eye_contact' }, 'vision framework of a Mac'],
  ])('refuses %s', async (_, operation, message) => {
    const { summary } = await edit({ itemId: 'film', ...operation })
    expect(summary).toContain(message)
  })

  it('refuses a shape without numbers', async () => {
    const { summary } = await edit({ type: 'reframe_timeline', aspect: 'tall' })
    expect(summary).toContain('such as 9:16')
  })
})
