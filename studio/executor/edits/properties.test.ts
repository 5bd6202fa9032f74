/*
 * Sets layer properties through edit_properties in a real editor state and reads the stores to see
 * where each value landed: on the layer, in a keyframe or on a linked clip. Other tests check the
 * refusals, whose messages have to say what stands in the way. Clip a matters most for frames, as
 * it starts at timeline frame 50 while its keyframes count from its own start.
 */
import { beforeEach, expect, it } from 'vitest'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '../core/editor-fixture'

// The clips take a start and an end frame, so a shows from 50 up to 100. Only a begins with a
// keyframe, and only made is marked as made by the agent.
beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [
      makeClip('a', 'V1', 50, 100),
      makeClip('made', 'V2', 0, 50, { ownership: { madeByAgent: { callId: 'earlier' } } }),
      makeClip('text', 'V3', 0, 50, { type: 'text', text: 'Hi', mediaId: undefined }),
    ],
  })
  // Frame 5 of the clip, which is frame 55 of the timeline.
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 5, 0.5)
})

/**
 * Looks the item up anew on each call, because an edit may replace the stored object.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)
/**
 * Leaving out atFrame asks for the resting value; giving it asks for a keyframe at that timeline
 * frame.
 */
const edit = (itemId: string, values: object, atFrame?: number, override?: boolean) =>
  startRun().call('edit_properties', {
    summary: 'Set',
    override,
    edits: [{ itemIds: [itemId], set: values, atFrame }],
  })

it.each<[string, string, object, object]>([
  ['a base value', 'a', { rotation: 30, volume: -6 }, { transform: { rotation: 30 }, volume: -6 }],
  [
    'a shadow that was not there',
    'text',
    { textShadowBlur: 9 },
    { textShadow: { offsetX: 0, offsetY: 0, blur: 9, color: '#000000' } },
  ],
  ['a stroke', 'text', { strokeWidth: 3 }, { stroke: { width: 3, color: '#111827' } }],
])('sets %s', async (_, itemId, values, expected) => {
  expect(await edit(itemId, values)).toMatchObject({ status: 'success', data: { edits: 1 } })
  // The shadow and the stroke were absent before, so their other fields show the starting values:
  // no offset and black, or the dark stroke colour.
  expect(item(itemId)).toMatchObject(expected)
})

// x has no keyframes at first, and naming a frame is enough to start them. Timeline frames 50 and
// 80 become 0 and 30 within the clip.
it('makes the first keyframe where a frame is named, and refuses what would not show', async () => {
  await edit('a', { x: -700 }, 50)
  await edit('a', { x: 0 }, 80)
  const lanes = KeyframesStore.getState().getKeyframesForItem('a')!.properties
  expect(lanes.find(({ property }) => property === 'x')?.keyframes).toMatchObject([
    { frame: 0, value: -700 },
    { frame: 30, value: 0 },
  ])
  expect((await edit('a', { z: 5 })).summary).toContain('z needs the layer')
  const source = { itemId: 'made', property: 'x' }
  // The link makes x of the text follow another layer, so even a keyframe of its own would not
  // show and is refused.
  const link = { type: 'set_property_link', itemId: 'text', property: 'x', source }
  await startRun().call('finish_timeline', { summary: 'Link', operations: [link] })
  expect((await edit('text', { x: 5 }, 10)).summary).toContain('x of “text” follows another layer')
})

// Film and sound are one linked pair. Pan and volume move to the audio clip while opacity stays on
// the picture.
it('gives the sound of a video to the clip that is heard', async () => {
  const pair = { linkedGroupId: 'pair' }
  fillTimeline({ items: [makeClip('film', 'V1', 0, 50, pair), makeClip('sound', 'A1', 0, 50, pair)] })
  await edit('film', { audioPan: -1, volume: -3, opacity: 0.5 })
  expect(item('sound')).toMatchObject({ audioPan: -1, volume: -3 })
  expect(item('film')).toMatchObject({ transform: { opacity: 0.5 } })
  expect(item('film')?.audioPan).toBeUndefined()
  // Keyframes set through finish_timeline are not passed on to the sound clip; the answer names
  // the ID to use.
  const operation = { type: 'set_keyframes', itemId: 'film', property: 'audioMix:reverb' }
  const keyed = await startRun().call('finish_timeline', {
    summary: 'Mix',
    operations: [{ ...operation, keyframes: [{ frame: 0, keyframeId: null, value: 0, easing: 'linear' }] }],
  })
  expect(keyed.summary).toContain('use the ID sound')
})

it('keys what has keyframes, where the clip is', async () => {
  // Timeline frame 55 meets the existing keyframe, so its 0.5 becomes 1 and no second keyframe
  // appears.
  await edit('a', { opacity: 1 }, 55)
  await edit('a', { opacity: 0 }, 60)
  const [lane] = KeyframesStore.getState().getKeyframesForItem('a')!.properties
  expect(lane!.keyframes).toMatchObject([
    { frame: 5, value: 1 },
    { frame: 10, value: 0 },
  ])
  // The end is not part of the clip: 99 is its last frame, and 100 is already outside.
  expect((await edit('a', { opacity: 0 }, 100)).summary).toContain('Frame 100 is outside “a”')
  // The same property without a frame is refused, since the keyframes would hide a resting value.
  expect((await edit('a', { opacity: 0 })).summary).toContain('opacity of “a” has keyframes')
  expect((await edit('a', { fontSize: 20 })).summary).toContain('fontSize does not apply to video layers')
  expect((await edit('text', { dropShadowSize: 20 })).summary).toContain('no dropShadow style yet')
})

it('leaves the person’s changes alone unless told', async () => {
  // Changes the clip outside any agent run, which makes this volume the person's own.
  updateItem('made', { volume: -6 })
  expect(await edit('made', { volume: 3 })).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('Your changes win: volume on made'),
  })
  // The same edit goes through once override is given.
  expect(await edit('made', { volume: 3 }, undefined, true)).toMatchObject({ status: 'success' })
  expect(item('made')).toMatchObject({ volume: 3 })
})
