/*
 * Checks the three planning steps for recipes on small hand-made inputs: wrapping layers in a
 * controller, sorting old and new layers into what to do with them, and placing new tracks. The
 * expected orders also pin down that a lower track order means higher up.
 */
import { expect, it } from 'vitest'
import { makeClip } from '../core/timeline-fixture'
import { createTrack } from '../core/tracks'
import type { TimelineItem } from '../records'
import { isRecipeGroup, orderRecipeTracks, planRecipeRegeneration, wrapRecipeInController } from './recipes'

const text = (id: string, fields: object = {}) =>
  makeClip(id, 'V1', 30, 60, { type: 'text', text: id, ...fields } as object)

it('puts the layers of a recipe under a controller as long as they are', () => {
  // The layers span 30 to 60 and 40 to 90, so the controller must run from 30 for 60 frames.
  const layers = [
    { node: 'title', item: text('t') },
    { node: 'line', item: makeClip('l', 'V1', 40, 90), parent: 'title' },
  ]
  const plan = { layers, itemIds: { title: 't', line: 'l' }, controls: [] }
  const recipe = { name: 'Opener', values: {}, source: 'return []' }
  const wrapped = wrapRecipeInController(plan, recipe, { width: 1080, height: 1920 }, 'controller')
  const [controller] = wrapped.layers
  expect(controller?.item).toMatchObject({
    id: 'controller',
    from: 30,
    durationInFrames: 60,
    label: 'Opener',
  })
  expect(isRecipeGroup(controller!.item)).toBe(true)
  // Only the layer without a parent is hung on the controller; `line` stays under `title`.
  expect(wrapped.layers.map((layer) => layer.parent)).toEqual([undefined, controller?.node, 'title'])
})

it('never touches protected layers and brings no deleted ones back', () => {
  const items = new Map<string, TimelineItem>([
    ['kept', text('kept')],
    ['turned', text('turned')],
    ['mine', text('mine', { ownership: { protected: true } })],
    ['left', text('left')],
  ])
  // One node for each outcome: `turned` changes its type, `gone` has an id but no item, `new` has
  // no id. `left` is missing here, so its item is to be removed.
  const nodes = [
    { node: 'kept', item: text('x') },
    { node: 'turned', item: makeClip('x', 'V1', 0, 10) },
    { node: 'mine', item: text('x') },
    { node: 'gone', item: text('x') },
    { node: 'new', item: text('x') },
  ]
  const itemIds = { kept: 'kept', turned: 'turned', mine: 'mine', gone: 'gone', left: 'left' }
  expect(planRecipeRegeneration(nodes, itemIds, (id) => items.get(id))).toEqual({
    update: ['kept'],
    create: ['turned', 'new'],
    remove: ['turned', 'left'],
    skipped: [
      { node: 'mine', itemId: 'mine', reason: 'protected' },
      { node: 'gone', itemId: 'gone', reason: 'deleted' },
    ],
  })
})

it('stacks new tracks above all others, or above the tracks that the recipe uses', () => {
  const tracks = [0, 1, 2].map((order) => ({
    ...createTrack({ tracks: [], kind: 'video', order }),
    id: `${order}`,
  }))
  const [first, second] = ['first', 'second'].map((id) => ({
    newTrack: { ...createTrack({ tracks: [], kind: 'video' as const, order: 0 }), id },
  }))
  const order = (layers: Parameters<typeof orderRecipeTracks>[1]) =>
    orderRecipeTracks(tracks, layers).map((track) => `${track.order}:${track.id}`)
  // From 0, `first` lands at -0.5 and `second` at -0.75, which sorts the later layer on top before
  // all are numbered afresh.
  expect(order([first!, second!])).toEqual(['0:second', '1:first', '2:0', '3:1', '4:2'])
  // The used track sets the position to 2, so `first` gets 1.5 and slips in between tracks 1 and
  // 2.
  expect(order([{ trackId: '2' }, first!])).toEqual(['0:0', '1:1', '2:first', '3:2'])
})
