/*
 * Exercises turning a layer into shape layers, and a stroke into a filled outline, against the
 * real stores. The shared setup fills a timeline with a turned image on V2 and a solid on V3.
 * Conversions write to the stores, so the tests read items, tracks, keyframes and the undo stack
 * back from there and compare them along with the returned result. The first stroke test refills
 * the timeline with a ring, while the table of blockers works on plain objects and converts
 * nothing.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, ShapeDraft, ShapeItem, ShapePath, TimelineItem } from '@/document/records'
import { FRAME, makeSolid } from '../frame/frame-fixture'
import { convertToShapes, outlineShapeStroke } from './convert-to-shapes'
import { outlineStrokeDrafts, strokeOutlineBlocker } from './stroke-to-fill'

const canvas = { ...FRAME, fps: 30 }
/**
 * The image shows this space at 200 x 100, so lengths double on the way from a draft to a layer.
 */
const box = { width: 100, height: 50 }

function square(x: number, y: number, side: number): ShapePath {
  const corners = [
    [x, y],
    [x + side, y],
    [x + side, y + side],
    [x, y + side],
  ] as [number, number][]
  return {
    closed: true,
    vertices: corners.map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] })),
  }
}

/**
 * The shared label makes the names collide when several drafts are converted; `fields` comes last
 * and can override anything.
 */
const draft = (paths: ShapePath[], fields: Partial<ShapeDraft> = {}): ShapeDraft => ({
  label: 'Part',
  paths,
  opacity: 1,
  style: () => ({ fillColor: '#ff0000', strokeEnabled: true, strokeColor: '#000000', strokeWidth: 4 }),
  ...fields,
})

/**
 * Looks the item up at each call, because a conversion puts a new object under the same id.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const trackNames = () => ItemsStore.getState().tracks.map(({ id, order }) => [id, order])

beforeEach(() => {
  const transform = { x: 10, y: 20, width: 200, height: 100, rotation: 90 }
  // A shape can keep the rotation lane but not the fontSize lane, so a conversion has one to carry
  // over and one to report.
  fillTimeline({
    items: [
      makeSolid('image', '', { type: 'image', crop: {}, effects: [], transform, trackId: 'V2', from: 5 }),
      makeSolid('below', '#00ff00', { trackId: 'V3' }),
    ],
    tracks: { V1: {}, V2: {}, V3: {} },
    keyframes: [
      {
        itemId: 'image',
        properties: ['rotation', 'fontSize'].map((property) => ({
          property,
          keyframes: [{ id: property, frame: 0, value: 90, easing: 'linear' }],
        })),
      } as ItemKeyframes,
    ],
  })
})

it('puts one shape in the place of the layer', () => {
  // The draft without paths is filtered out first, so a single one remains and the layer is
  // replaced by a shape instead of a group.
  const request = { itemId: 'image', drafts: [draft([]), draft([square(0, 0, 50)])], box, frame: 5, canvas }
  expect(convertToShapes(request)).toEqual({ itemIds: ['image'], dropped: ['fontSize'] })
  // The stroke of 4 doubles to 8. The square's 50 px are half the width of the box and its full
  // height, hence vertices at 0.5 and 1.
  expect(item('image')).toMatchObject({
    type: 'shape',
    trackId: 'V2',
    from: 5,
    strokeWidth: 8,
    transform: { x: 10, y: 20, width: 200, height: 100 },
    pathVertices: [
      [0, 0],
      [0.5, 0],
      [0.5, 1],
      [0, 1],
    ].map((position) => ({ position })),
  })
  expect(KeyframesStore.getState().getKeyframesForItem('image')?.properties).toHaveLength(1)
})

it('hangs several on a group, each on a track above it, in one step', () => {
  const groups = [{ key: 'g', label: 'Pair', opacity: 0.5 }]
  const drafts = [
    draft([square(0, 0, 10)]),
    draft([square(40, 20, 20)], { groups }),
    draft([square(80, 40, 10)], { groups }),
  ]
  const result = convertToShapes({ itemId: 'image', drafts, box, frame: 5, canvas })!
  // The ids start with the converted layer, and a group comes just before the shapes in it.
  const [root, first, group, second, third] = result.itemIds.map(item)
  expect(root).toMatchObject({ type: 'controller', controllerKind: 'group', trackId: 'V2' })
  // The two squares together span x 40 to 90 and y 20 to 50, so 50 x 30 in the drafts becomes 100
  // x 60.
  expect(group).toMatchObject({ label: 'Pair', transform: { opacity: 0.5, width: 100, height: 60 } })
  expect([first, group, second, third].map((layer) => layer!.transformParent?.parentItemId)).toEqual([
    ...['image', 'image', group!.id, group!.id],
  ])
  // The middle of the first square lies 90 px left and 40 px above the middle, turned by a quarter.
  expect(first!.transform).toMatchObject({
    x: expect.closeTo(50),
    y: expect.closeTo(-70),
    width: 20,
    height: 20,
    rotation: 90,
  })
  expect([first, second, third].map((layer) => layer!.label)).toEqual(['Part', 'Part 2', 'Part 3'])
  const orderOf = (layer: TimelineItem) =>
    ItemsStore.getState().tracks.find(({ id }) => id === layer.trackId)!.order
  // A lower order lies higher. The four new layers push V2 from 0 to 4 and V3 from 1 to 5, and the
  // new tracks fill 3 down to 0.
  expect([root, first, group, second, third].map((layer) => orderOf(layer!))).toEqual([4, 3, 2, 1, 0])
  expect(trackNames()).toContainEqual(['V3', 5])
  expect(HistoryStore.getState().undoStack.map(({ type }) => type)).toEqual(['CONVERT_TO_SHAPES'])
  // One step back must restore items and tracks together, which holds only while the whole
  // conversion is a single history command.
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items.map(({ type }) => type)).toEqual(['image', 'shape'])
})

it('leaves a layer that is gone or locked', () => {
  const drafts = [draft([square(0, 0, 10)])]
  expect(convertToShapes({ itemId: 'nobody', drafts, box, frame: 0, canvas })).toBeNull()
  expect(convertToShapes({ itemId: 'image', drafts: [draft([])], box, frame: 0, canvas })).toBeNull()
  ItemsStore.setState({ tracks: ItemsStore.getState().tracks.map((track) => ({ ...track, locked: true })) })
  expect(convertToShapes({ itemId: 'image', drafts, box, frame: 0, canvas })).toBeNull()
  // Each refusal returns before a history command starts, so no empty undo step is left behind.
  expect(HistoryStore.getState().undoStack).toEqual([])
})

describe('a stroke as an outline', () => {
  const ring = makeSolid('ring', '#00ff00', {
    fillEnabled: false,
    strokeColor: '#0000ff',
    strokeWidth: 10,
    transform: { width: 100, height: 60 },
  }) as ShapeItem

  it('becomes the fill, with the keys of its colour', () => {
    const lane = (property: string) => ({
      property,
      keyframes: [{ id: property, frame: 0, value: '#ffffff', easing: 'linear' as const }],
    })
    const keyframes = [
      { itemId: 'ring', properties: [lane('fillColor'), lane('strokeColor')] } as ItemKeyframes,
    ]
    fillTimeline({ items: [ring], keyframes })
    const [outline] = outlineStrokeDrafts(ring, undefined)
    const result = outlineShapeStroke({ itemId: 'ring', draft: outline!, frame: 0, canvas })
    expect(result).toEqual({ itemIds: ['ring'], dropped: ['fillColor'] })
    expect(item('ring')).toMatchObject({
      shapeType: 'path',
      fillEnabled: true,
      fillColor: '#0000ff',
      strokeEnabled: false,
      pathSubpaths: [{ closed: true }],
    })
    const { properties } = KeyframesStore.getState().getKeyframesForItem('ring')!
    // The key's id tells where the lane came from: it now animates fillColor but holds what was
    // keyed for strokeColor.
    expect(properties.map(({ property, keyframes: keys }) => [property, keys[0]!.id])).toEqual([
      ['fillColor', 'strokeColor'],
    ])
  })

  const keyed = (property: string) =>
    ({ itemId: 'ring', properties: [{ property, keyframes: [{ frame: 0, value: 1 }] }] }) as ItemKeyframes

  // The first column is the expected reason, null when the stroke can be outlined. Keys for the
  // stroke's colour are no obstacle, since they can move to the fill; keys for its width are.
  it.each<[string | null, Partial<ShapeItem>, ItemKeyframes?]>([
    [null, {}, keyed('strokeColor')],
    ['strokeOnly', { fillEnabled: true }],
    ['animatedStroke', {}, keyed('strokeWidth')],
    ['animatedGeometry', {}, keyed('pathVertex:0:positionX')],
    ['animatedSize', {}, keyed('width')],
    ['animatedSize', { motionModifiers: [{ type: 'pulse', enabled: true, amplitude: 1 } as never] }],
    ['parentSize', { constraints: { horizontal: 'stretch' } }],
    ['dashes', { strokeDash: 4 }],
    ['trim', { trimPathEnd: 50, strokeDash: undefined }],
    ['taper', { taperEndLength: 20, taperEndWidth: 0 }],
    ['repeater', { shapeRepeater: { copies: 3 } }],
    ['extraPaints', { extraFills: [{ color: '#ffffff' }] }],
  ])('%s', (reason, fields, keyframes) => {
    const shape = { ...ring, ...fields } as ShapeItem
    expect(strokeOutlineBlocker(shape, keyframes, ring)).toBe(reason)
  })
})
