import { beforeEach, expect, it } from 'vitest'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '../core/editor-fixture'

beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [
      makeClip('a', 'V1', 50, 100),
      makeClip('made', 'V2', 0, 50, { ownership: { madeByAgent: { callId: 'earlier' } } }),
      makeClip('text', 'V3', 0, 50, { type: 'text', text: 'Hi', mediaId: undefined }),
    ],
  })
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 5, 0.5)
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)
const edit = (itemId: string, values: object, atFrame?: number, override?: boolean) =>
  startRun().call('edit_properties', {
    summary: 'Set',
    override,
    edits: [{ itemIds: [itemId], set: values, atFrame }],
  })

it.each<[string, string, object, number | undefined, object]>([
  ['a base value', 'a', { rotation: 30, volume: -6 }, undefined, { transform: { rotation: 30 }, volume: -6 }],
  ['a base value at any frame', 'a', { x: 8 }, 70, { transform: { x: 8 } }],
  [
    'a shadow that was not there',
    'text',
    { textShadowBlur: 9 },
    undefined,
    { textShadow: { offsetX: 0, offsetY: 0, blur: 9, color: '#000000' } },
  ],
  ['a stroke', 'text', { strokeWidth: 3 }, undefined, { stroke: { width: 3, color: '#111827' } }],
])('sets %s', async (_, itemId, values, atFrame, expected) => {
  expect(await edit(itemId, values, atFrame)).toMatchObject({ status: 'success', data: { edits: 1 } })
  expect(item(itemId)).toMatchObject(expected)
})

it('keys what has keyframes, where the clip is', async () => {
  await edit('a', { opacity: 1 }, 55)
  await edit('a', { opacity: 0 }, 60)
  const [lane] = KeyframesStore.getState().getKeyframesForItem('a')!.properties
  expect(lane!.keyframes).toMatchObject([
    { frame: 5, value: 1 },
    { frame: 10, value: 0 },
  ])
  expect((await edit('a', { opacity: 0 }, 100)).summary).toContain('Frame 100 is outside “a”')
  expect((await edit('a', { opacity: 0 })).summary).toContain('opacity of “a” has keyframes')
  expect((await edit('a', { fontSize: 20 })).summary).toContain('fontSize does not apply to video layers')
  expect((await edit('text', { dropShadowSize: 20 })).summary).toContain('no dropShadow style yet')
})

it('leaves the person’s changes alone unless told', async () => {
  updateItem('made', { volume: -6 })
  expect(await edit('made', { volume: 3 })).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('Your changes win: volume on made'),
  })
  expect(await edit('made', { volume: 3 }, undefined, true)).toMatchObject({ status: 'success' })
  expect(item('made')).toMatchObject({ volume: 3 })
})
