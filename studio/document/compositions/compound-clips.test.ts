import { beforeEach, expect, it } from 'vitest'
import { CompositionsStore } from '../core/compositions-store'
import { stepEditorHistory } from '../core/history'
import { ItemsStore } from '../core/items-store'
import { KeyframesStore } from '../core/keyframes-store'
import { CompositionNavigationStore } from '../core/navigation-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '../core/timeline-fixture'
import { useTimelineStore } from '../core/timeline-store'
import { TransitionsStore } from '../core/transitions-store'
import type { Composition, ItemKeyframes } from '../records'
import { createCompoundClip, dissolveCompoundClip, removeEditorialItemsFromComposite } from './compound-clips'

const opacityKeys = (itemId: string, ...frames: number[]): ItemKeyframes => ({
  itemId,
  properties: [
    {
      property: 'opacity',
      keyframes: frames.map((frame) => ({ id: `k${frame}`, frame, value: 1, easing: 'linear' })),
    },
  ],
})

const compositionOf = (id: string | false) => CompositionsStore.getState().getComposition(String(id))

beforeEach(() => {
  CompositionsStore.getState().setCompositions([])
  fillTimeline({
    items: [
      makeClip('before', 'V1', 0, 20),
      makeClip('a', 'V1', 20, 60, { linkedGroupId: 'pair' }),
      makeClip('b', 'V1', 60, 100),
      makeClip('sound', 'A1', 20, 60, { linkedGroupId: 'pair' }),
    ],
    transitions: [makeCrossfade('a', 'b', 8)],
    keyframes: [opacityKeys('a', 0, 30)],
  })
})

it('moves clips into a composition with everything on them, and back', () => {
  const id = createCompoundClip(undefined, ['a', 'b'])
  const composition = compositionOf(id)
  expect(composition).toMatchObject({ name: 'Compound Clip 1', durationInFrames: 80 })
  expect(composition?.items.map((item) => [item.id, item.from])).toEqual([
    ['a', 0],
    ['b', 40],
    ['sound', 0],
  ])
  expect(composition?.transitions?.[0]?.trackId).toBe(composition?.items[0]?.trackId)
  expect(composition?.keyframes).toEqual([opacityKeys('a', 0, 30)])
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 20],
      [20, 100],
    ],
    [[20, 100]],
  ])
  const [, wrapper, sound] = ItemsStore.getState().items
  expect(wrapper?.linkedGroupId).toBe(sound?.linkedGroupId)

  expect(dissolveCompoundClip(wrapper!.id, () => undefined)).toBe(true)
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 20],
      [20, 60],
      [60, 100],
    ],
    [[20, 60]],
  ])
  expect(TransitionsStore.getState().transitions).toHaveLength(1)
  expect(KeyframesStore.getState().keyframes[0]?.properties[0]?.keyframes.map((key) => key.frame)).toEqual([
    0, 30,
  ])
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items.map((item) => item.id)).toEqual(['before', 'a', 'b', 'sound'])
})

it('lays back only what a trimmed and faster clip showed, with keys in step', () => {
  createCompoundClip('Scene', ['a', 'b'])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  ItemsStore.getState()._updateItems([
    [wrapper.id, { sourceStart: 10, sourceEnd: 50, speed: 2, durationInFrames: 20 }],
  ])
  dissolveCompoundClip(wrapper.id, () => undefined)
  expect(spansOnTrack('V1').slice(1)).toEqual([
    [20, 35],
    [35, 40],
  ])
  const first = ItemsStore.getState().items.find((item) => item.from === 20 && item.type === 'video')!
  expect(first).toMatchObject({ sourceStart: 30, speed: 2 })
  const keys = KeyframesStore.getState().getKeyframesForItem(first.id)?.properties[0]?.keyframes
  expect(keys?.map((key) => key.frame)).toEqual([-5, 10])
})

it('leaves clips in between where they are', () => {
  createCompoundClip(undefined, ['before', 'b'])
  expect(spansOnTrack('V1')).toEqual([[20, 60]])
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')
  expect(wrapper).toMatchObject({ from: 0, durationInFrames: 100 })
  expect(
    ItemsStore.getState()
      .tracks.slice(0, 2)
      .map((track) => track.id),
  ).toEqual([wrapper?.trackId, 'V1'])
})

it('refuses locked clips, none, and those that hold the open composition', () => {
  const id = createCompoundClip(undefined, ['b']) as string
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  CompositionNavigationStore.getState().enterComposition(id)
  ItemsStore.getState()._addItem({ ...wrapper, id: 'loop', from: 200 })
  expect(createCompoundClip(undefined, ['loop'])).toBe(false)
  fillTimeline({ items: [makeClip('a', 'V1', 0, 20)], tracks: { V1: { locked: true } } })
  expect([createCompoundClip(undefined, ['a']), createCompoundClip(undefined, [])]).toEqual([false, false])
})

it.each([
  ['open', 10, 40],
  ['closed', 90.4, 90],
])(
  'takes clips out of a 2D composition that is %s, with the tracks they leave',
  (state, suggested, length) => {
    const scene = {
      ...compositionOf(createCompoundClip('Scene', ['a', 'b'])),
      id: 'scene',
      editorKind: 'composite-2d',
    } as Composition
    CompositionsStore.getState().setCompositions([scene])
    if (state === 'open') CompositionNavigationStore.getState().enterComposition('scene')
    const removed = removeEditorialItemsFromComposite({
      compositionId: 'scene',
      editorialItemIds: ['b', 'sound', 'gone'],
      suggestedDurationInFrames: suggested,
    })
    CompositionNavigationStore.getState().leaveTo(0)
    const { items, tracks, transitions, keyframes, durationInFrames } = compositionOf('scene')!
    expect([removed, durationInFrames]).toEqual([2, length])
    expect([items.map(({ id }) => id), tracks.map(({ name }) => name)]).toEqual([['a'], ['V1']])
    expect([transitions, keyframes]).toEqual([[], scene.keyframes])
  },
)

it('keeps a picture silent without its linked sound, and leads a voice to the inner tracks', () => {
  const linked = { linkedGroupId: 'pair' }
  const audioDucking = { duckOthersDb: -12, targetTrackIds: ['A2'] }
  fillTimeline({
    items: [
      makeClip('picture', 'V1', 0, 50, linked),
      makeClip('sound', 'A1', 0, 50, linked),
      makeClip('voice', 'A3', 0, 50, { audioDucking }),
      makeClip('music', 'A2', 0, 50),
    ],
  })
  useTimelineStore.getState().setLinkedSelectionEnabled(false)
  const id = createCompoundClip('Inner', ['picture', 'voice', 'music'])
  const { items } = CompositionsStore.getState().getComposition(String(id))!
  const inner = (label: string) => items.find((item) => item.label === label)!
  expect(inner('picture').embeddedAudioMuted).toBe(true)
  expect(inner('voice').audioDucking!.targetTrackIds).toEqual([inner('music').trackId])

  dissolveCompoundClip(
    ItemsStore.getState().items.find((item) => item.type === 'composition')!.id,
    () => undefined,
  )
  const outer = (label: string) => ItemsStore.getState().items.find((item) => item.label === label)!
  expect(outer('voice').audioDucking!.targetTrackIds).toEqual([outer('music').trackId])
})

it('keeps a sound on the landing of its layer, inside and back outside', () => {
  const alignedTo = { itemId: 'b', event: 'land', offsetFrames: 4, frame: 74 } as const
  ItemsStore.getState()._addItem(makeClip('hit', 'A1', 70, 90, { alignedTo }))
  const inner = compositionOf(createCompoundClip(undefined, ['b', 'hit']))!
  expect(inner.items.find(({ id }) => id === 'hit')!.alignedTo).toEqual({ ...alignedTo, frame: 14 })
  const wrapper = ItemsStore.getState().items.find((item) => item.type === 'composition')!
  ItemsStore.getState()._updateItem(wrapper.id, { from: 100, durationInFrames: 20, speed: 2 })
  dissolveCompoundClip(wrapper.id, () => undefined)
  const outer = (label: string) => ItemsStore.getState().items.find((item) => item.label === label)!
  expect(outer('hit').alignedTo).toEqual({ ...alignedTo, itemId: outer('b').id, frame: 107, offsetFrames: 2 })
  const alone = compositionOf(createCompoundClip(undefined, [outer('hit').id]))!
  expect(alone.items[0]).not.toHaveProperty('alignedTo')
})
