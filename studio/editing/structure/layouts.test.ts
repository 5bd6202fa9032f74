/*
 * Checks layout at three levels. Containers, scene nodes and group slots are tested as plain
 * calculations on sizes and places; after that, groups, tiled clips and canvas resizing run on a
 * filled timeline and are read back from the stores. Scene nodes are given by their top left
 * corner in pixels, whereas layers and group members are placed by their centre, with the middle
 * of the canvas as zero. The timeline tests share the stores and a beforeEach that refills them
 * with three layers.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import type { Rect, Size } from '@/base/geometry'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import { removeItems, updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { liveTimeline } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { Composition, ContainerLayout, Project, TimelineItem } from '@/document/records'
import { resizeCanvasWithConstraints } from './canvas-resize'
import { containerContentSize, placeInContainer } from './container-layout'
import { type LayoutMember, mergeClipPieceSlots, orderLayoutSlots } from './group-slots'
import { groupItemsInBox } from './groups'
import { layOutChangedGroups } from './laid-out-groups'
import { applyBentoLayout, applyGroupLayout, layoutGroupChildren, layoutSceneNodes } from './layouts'
import { openLookUps, setTransformParentForItems } from './parents'
import type { SceneNode } from './scene-nodes'

const canvas = { width: 1920, height: 1080, fps: 30 }
const size = (width: number, height: number): Size => ({ width, height })
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const placeOf = (id: string) => {
  const { x, y, width, height } = resolveItemTransform(item(id), { canvas, frame: 0, ...openLookUps() })
  // Rounds to a tenth; adding 0 turns -0 into 0, which toEqual would tell apart.
  return [x, y, width, height].map((value) => Math.round(value * 10) / 10 + 0)
}

describe('containers', () => {
  // Gaps count between neighbours only. The row is 100 + 10 + 50 wide and as high as its tallest
  // member; the stack takes the largest side on each axis; five cells in two columns make three
  // rows, so 10 + 2 + 10 = 22 by 30 + 2 * 2 = 34.
  it.each([
    ['row', 10, [size(100, 20), size(50, 30)], size(160, 30)],
    ['column', 5, [size(1, 20), size(9, 30), size(1, 40)], size(9, 100)],
    ['stack', 5, [size(10, 40), size(30, 20)], size(30, 40)],
    ['grid', 2, Array(5).fill(size(10, 10)), size(22, 34)],
  ])('%s', (kind, gap, sizes, content) => {
    expect(containerContentSize({ kind, gap, columns: 2 }, sizes)).toEqual(content)
  })

  it('align, justify and centre what they hold', () => {
    const place = (container: Parameters<typeof placeInContainer>[0]) =>
      placeInContainer(container, size(100, 60), [size(20, 10), size(20, 20)]).map(({ x, y }) => [x, y])
    expect(place({ kind: 'row', justify: 'space-between', align: 'end' })).toEqual([
      [0, 50],
      [80, 40],
    ])
    // The column needs 10 + 10 + 20 = 40 of the 60 px, so half of the remaining 20 lies above it
    // and the second member starts at 10 + 10 + 10.
    expect(place({ kind: 'column', gap: 10, justify: 'center', align: 'center' })).toEqual([
      [40, 10],
      [40, 30],
    ])
    // In a grid, align moves the columns sideways: 40 px of cells end at 100, so they start at 60.
    // Within its row of 20 px the lower member is centred, hence the 5.
    expect(place({ kind: 'grid', columns: 2, align: 'end' })).toEqual([
      [60, 5],
      [80, 0],
    ])
  })
})

describe('the nodes of a scene', () => {
  // The safe area ends at 1820 on the right and 1030 at the bottom, which the anchored places
  // below are measured from.
  const area = { canvas, safe: { left: 100, top: 50, width: 1720, height: 980 } }
  const layout = (nodes: SceneNode[]) =>
    layoutSceneNodes(nodes, area, {
      // Letters are 10 px wide and lines 20 px high.
      text: (node, width) => {
        // The digits in the id of a text are its number of letters: t50 is 500 px long on a single
        // line.
        const letters = Number(node.id.replace(/\D/g, ''))
        const lines = Math.max(1, Math.ceil((letters * 10) / width))
        return { width: Math.min(width, letters * 10), height: lines * 20, lines: Array(lines).fill(node.id) }
      },
      media: (_, box) => size(box.width, box.width / 2),
      // The rect of an overlay is taken here as pixels from the corner of the picture below it.
      region: (box, rect) => ({
        ...(rect as Rect),
        x: box.x + (rect as Rect).x,
        y: box.y + (rect as Rect).y,
      }),
    })
  const box = (nodes: SceneNode[], id: string) => {
    const { x, y, width, height } = layout(nodes).boxes.get(id)!
    return [x, y, width, height]
  }

  it('stand about the centre, or in the safe area at their anchor', () => {
    const shape = { id: 's', kind: 'shape', width: 200, height: 100 }
    // Without an anchor, x is a nudge from the centre of the canvas: 960 + 50 - 200 / 2 = 910.
    expect(box([{ ...shape, x: 50 }], 's')).toEqual([910, 490, 200, 100])
    // The margin goes inward from the corner and the nudge is added after it: 1820 - 10 - 200 + 5
    // = 1615, and 1030 - 10 - 100 = 920.
    expect(box([{ ...shape, anchor: 'bottom-right', margin: 10, x: 5 }], 's')).toEqual([1615, 920, 200, 100])
    expect(box([{ ...shape, anchor: 'top' }], 's')).toEqual([860, 50, 200, 100])
  })

  it('are stacked in their groups, with padding and nudges', () => {
    const nodes: SceneNode[] = [
      { id: 'g', kind: 'group', layout: 'row', gap: 10, padding: 20, children: ['a', 'inner'] },
      { id: 'a', kind: 'shape', width: 100, height: 60 },
      { id: 'inner', kind: 'group', children: ['t5', 't8'], align: 'end' },
      { id: 't5', kind: 'text', y: 3 },
      { id: 't8', kind: 'text' },
    ]
    // The content is 100 + 10 + 80 wide and 60 high; a padding of 20 on each side makes 230 by
    // 100, centred on the canvas.
    expect(box(nodes, 'g')).toEqual([845, 490, 230, 100])
    expect(box(nodes, 'inner')).toEqual([975, 510, 80, 40])
    // The shorter text ends where the longer one does, at 975 + 80, so it starts at 1005. Its
    // nudge of 3 moves it alone: the inner group is still 40 high.
    expect(box(nodes, 't5')).toEqual([1005, 513, 50, 20])
  })

  it('wrap the texts of a row that is too long', () => {
    const nodes: SceneNode[] = [
      { id: 'g', kind: 'group', layout: 'row', width: 300, children: ['icon', 't50'] },
      { id: 'icon', kind: 'shape', width: 100, height: 10 },
      { id: 't50', kind: 'text' },
    ]
    // The icon leaves 300 - 100 = 200 px, and 500 px of letters need three lines of that width.
    expect(box(nodes, 't50').slice(2)).toEqual([200, 60])
    expect(layout(nodes).lines.get('t50')).toHaveLength(3)
  })

  it('lie over parts of pictures, also of those that do so themselves', () => {
    const over = (node: string, x: number) => ({ over: { node, rect: { x, y: 10, width: 40, height: 20 } } })
    // The overlays stand before the pictures they lie on, so a single pass in list order could not
    // place them. An overlay on a node that does not exist gets no box.
    const nodes: SceneNode[] = [
      { id: 'second', kind: 'image', ...over('first', 5) },
      { id: 'first', kind: 'image', ...over('picture', 100) },
      { id: 'picture', kind: 'image', width: 800, anchor: 'top-left' },
      { id: 'lost', kind: 'image', ...over('nowhere', 0) },
    ]
    expect(box(nodes, 'first')).toEqual([200, 60, 40, 20])
    expect(box(nodes, 'second')).toEqual([205, 70, 40, 20])
    expect(layout(nodes).boxes.has('lost')).toBe(false)
  })
})

describe('the layout of a group', () => {
  const member = (id: string, x: number, y: number, fields: Partial<LayoutMember> = {}) => ({
    id,
    x,
    y,
    width: 10,
    height: 10,
    ...fields,
  })
  const ids = (slots: readonly LayoutMember[]) => slots.map((slot) => slot.id).join('')

  it('reads rows off the places of its layers', () => {
    const slots = mergeClipPieceSlots([member('c', 0, 20), member('b', 30, 4), member('a', 5, 0)])
    // The tops of a and b are 4 px apart with a height of 10, so they share a row and go left to
    // right; c starts a new row below. As a plain row, x alone decides the order.
    expect(ids(orderLayoutSlots('grid', slots))).toBe('abc')
    expect(ids(orderLayoutSlots('row', slots))).toBe('cab')
  })

  it('gives the pieces of a clip one place, unless they show together', () => {
    const piece = (id: string, from: number, to: number) =>
      member(id, 0, 0, { piece: { clip: 'x', from, to } })
    // One piece ends at the frame where the other starts, so they do not show together. In the
    // next pair frames 30 to 40 overlap, and each needs a place of its own.
    expect(mergeClipPieceSlots([piece('a', 0, 30), piece('b', 30, 60)])).toHaveLength(1)
    expect(mergeClipPieceSlots([piece('a', 0, 40), piece('b', 30, 60)])).toHaveLength(2)
  })

  it.each<[ContainerLayout['sizing'], Size]>([
    [undefined, size(25 + 6, 10 + 4)],
    ['fixed-width', size(200, 14)],
    ['fixed', size(200, 100)],
  ])('sizes its box %s', (sizing, box) => {
    const group = { x: 0, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 }
    const members = [member('a', 0, 0), member('b', 50, 0)]
    // Padding runs top, right, bottom, left. Without sizing the box wraps its content, 10 + 5 + 10
    // plus 6 of padding; the fixed kinds take the width, or both sides, from the group.
    const result = layoutGroupChildren({ direction: 'row', gap: 5, sizing }, group, [2, 3, 2, 3], members)
    expect(result.box).toEqual(box)
    const [a, b] = members.map(({ id, x }) => x + result.moves.get(id)!.dx)
    expect(b! - a!).toBeCloseTo(15)
    // Half the box to its left edge, then the left padding of 3, then half of the member, as x is
    // a centre.
    expect(a).toBeCloseTo(-box.width / 2 + 3 + 5)
  })

  it('turns with the group', () => {
    const group = { x: 100, y: 0, width: 60, height: 60, rotation: 90, opacity: 1 }
    const layout = { direction: 'row', gap: 10, align: 'center', sizing: 'fixed' } as const
    const members = [member('a', 100, -20), member('b', 100, 20)]
    // At 90 degrees the row of the group runs down the canvas. Two members of 10 with a gap of 10
    // have their centres at -10 and 10, so a moves from -20 to -10 in y and not at all in x.
    const { moves } = layoutGroupChildren({ ...layout, justify: 'center' }, group, [0, 0, 0, 0], members)
    expect(moves.get('a')?.dx).toBeCloseTo(0)
    expect(moves.get('a')?.dy).toBeCloseTo(10)
  })
})

describe('on the timeline', () => {
  beforeEach(() => {
    CurrentProjectStore.setState({ currentProject: { id: 'p', metadata: canvas } as unknown as Project })
    fillTimeline({
      items: [
        makeLayer('a', { x: -300, y: 7, width: 100, height: 100 }),
        makeLayer('b', { x: 200, y: -9, width: 50, height: 100 }),
        makeLayer('moving', { x: 0, y: 300 }),
      ],
      keyframes: [makeKeyframes('moving', { x: [[0, 0]] })],
    })
  })

  it('a group places its layers anew, but not those that move by keys', () => {
    const group = groupItemsInBox({
      childItemIds: ['a', 'b', 'moving'],
      frame: 0,
      canvas,
      groupStyle: { layout: { direction: 'row', gap: 20, align: 'center' }, padding: [10, 10, 10, 10] },
    }).group!
    const moving = placeOf('moving')
    expect(applyGroupLayout(item(group.id), 0)).toBe(true)
    // 100 + 20 + 50 is 170 for the two unkeyed layers, plus 10 of padding on each side; the keyed
    // layer takes no room.
    expect(placeOf(group.id).slice(2)).toEqual([190, 120])
    expect(placeOf('b')[0]! - placeOf('a')[0]!).toBe(95)
    expect(placeOf('a').slice(1)).toEqual([placeOf('b')[1], 100, 100])
    expect(placeOf('moving')).toEqual(moving)
    const { items } = ItemsStore.getState()
    // Laying out a group that is already in place must keep the same items array, so that a
    // repeated call counts as no change.
    expect(applyGroupLayout(item(group.id), 0)).toBe(false)
    expect(ItemsStore.getState().items).toBe(items)
  })

  it('a locked layer stays where it is, and the others are laid out', () => {
    const group = groupItemsInBox({
      childItemIds: ['a', 'b', 'moving'],
      frame: 0,
      canvas,
      groupStyle: { layout: { direction: 'row', gap: 20, align: 'center' } },
    }).group!
    // The keys are removed so that the locked track is the one thing left that can hold this layer
    // in place.
    KeyframesStore.getState().setKeyframes([])
    const { tracks, setTracks, _updateItem } = ItemsStore.getState()
    setTracks([...tracks, { ...tracks[0]!, id: 'locked', locked: true }])
    _updateItem('moving', { trackId: 'locked' })
    const locked = placeOf('moving')
    expect(applyGroupLayout(item(group.id), 0)).toBe(true)
    expect(placeOf('b')[0]! - placeOf('a')[0]!).toBe(95)
    expect(placeOf('moving')).toEqual(locked)
  })

  it('a group makes room for layers that grow, come and go', () => {
    registerEditFollowUp('group-layouts', layOutChangedGroups)
    const group = groupItemsInBox({
      childItemIds: ['a', 'b'],
      frame: 0,
      canvas,
      groupStyle: { layout: { direction: 'row', gap: 20, align: 'center' } },
    }).group!
    applyGroupLayout(item(group.id), 0)
    const widthOfGroup = () => placeOf(group.id)[2]
    expect(widthOfGroup()).toBe(170)
    // Nothing calls the layout from here on: the registered follow-up runs after each edit and
    // sees the new width, 100 + 20 + 150 = 270.
    updateItem('b', { transform: { ...item('b').transform!, width: 150 } })
    expect(widthOfGroup()).toBe(270)
    expect(placeOf('b')[0]! - placeOf('a')[0]!).toBe(145)
    removeItems(['b'])
    expect(widthOfGroup()).toBe(100)
    // One undo gives the group its former width again, along with the removal it takes back.
    stepEditorHistory('undo')
    expect(widthOfGroup()).toBe(270)
    const parent = { childItemIds: ['moving'], parentItemId: group.id, frame: 0, canvas }
    // A layer with transform keys is left out of the layout, so they have to go before this one
    // can join the row.
    KeyframesStore.getState().setKeyframes([])
    setTransformParentForItems(parent)
    expect(widthOfGroup()).toBe(270 + 20 + placeOf('moving')[2]!)
  })

  it('clips are tiled without their transform keys, joined ones on one tile', () => {
    const source = { sourceWidth: 1920, sourceHeight: 1080 }
    fillTimeline({
      items: [
        makeClip('A', 'V1', 0, 50, source),
        makeClip('B', 'V1', 50, 100, source),
        makeClip('C', 'V2', 0, 100, source),
        makeClip('S', 'A1', 0, 100),
      ],
      transitions: [makeCrossfade('A', 'B')],
      keyframes: [makeKeyframes('C', { x: [[0, 5]], opacity: [[0, 1]] })],
    })
    // With A as the single picture among the given clips there is nothing to tile, and no undo
    // step is made.
    applyBentoLayout(['A', 'S'], 1920, 1080)
    expect(HistoryStore.getState().undoStack).toEqual([])
    applyBentoLayout(['A', 'B', 'C', 'S'], 1920, 1080, { preset: 'row' })
    const [a, b, c] = ['A', 'B', 'C'].map((id) => item(id).transform!)
    // The crossfade joins A and B, so they share a tile and get the same transform, leaving two
    // tiles for three clips.
    expect(b).toEqual(a)
    expect([a!.x + c!.x, a!.y, c!.y]).toEqual([0, 0, 0])
    expect(a!.width / a!.height).toBeCloseTo(16 / 9)
    expect(c!.x - a!.x).toBeGreaterThan(a!.width)
    const keyed = KeyframesStore.getState().getKeyframesForItem('C')!.properties
    // The x lane of C stays but has lost its key, which would otherwise override the tile; opacity
    // is not part of the placing and keeps its key.
    expect(keyed.map((lane) => lane.keyframes.length)).toEqual([0, 1])
  })

  // Each edge moves in by (1920 - 1080) / 2 = 420, so a layer held left shifts by +420 and one
  // held right by -420. Scale multiplies place and width by 9/16. Stretch keeps both margins,
  // which together exceed 1080 px, so the width stops at 1. Without constraints this layer, left
  // of the centre, behaves as if held left.
  it.each([
    ['left', [-300 + 420, 100]],
    ['right', [-300 - 420, 100]],
    ['center', [-300, 100]],
    ['scale', [-300 * (9 / 16), 56.3]],
    ['stretch', [-300, 1]],
    [undefined, [-300 + 420, 100]],
  ] as const)('a layer held %s follows a narrower canvas', (horizontal, [x, width]) => {
    updateItem('a', { constraints: horizontal && { horizontal } })
    resizeCanvasWithConstraints(size(1920, 1080), size(1080, 1080))
    const place = placeOf('a')
    expect([place[0], place[1], place[2]]).toEqual([Math.round(x * 10) / 10, 7, width])
  })

  it('a title that was wider than the new canvas keeps its margins', () => {
    const box = { x: 0, y: 0, width: 1536, height: 324, rotation: 0, opacity: 1 }
    updateItem('a', { type: 'text', transform: box } as never)
    resizeCanvasWithConstraints(size(1920, 1080), size(1080, 1920))
    // The width keeps its share of the canvas, 1536 / 1920 * 1080 = 864, while the height of the
    // text box is left alone.
    expect(placeOf('a').slice(2)).toEqual([864, 324])
  })

  it('a picture that fills the canvas goes on filling it, and keys follow their layer', () => {
    updateItem('b', {
      type: 'image',
      transform: { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 },
    } as never)
    updateItem('moving', { constraints: { horizontal: 'left' } })
    resizeCanvasWithConstraints(size(1920, 1080), size(1080, 1920))
    // The picture still covers the canvas, so its height leads: 1920 * 16 / 9 is about 3413, wider
    // than the canvas itself.
    expect(placeOf('b').slice(2).map(Math.round)).toEqual([3413, 1920])
    // The key held x at 0 and shifts by the same 420 as a layer held left would.
    expect(KeyframesStore.getState().getKeyframesForItem('moving')?.properties[0]?.keyframes[0]?.value).toBe(
      420,
    )
    const { items } = ItemsStore.getState()
    resizeCanvasWithConstraints(size(1080, 1920), size(1080, 1920))
    expect(ItemsStore.getState().items).toBe(items)
  })

  // A picture as high or as wide as the canvas stays so, growing or shrinking in proportion; one
  // that touches no edge scales by 9/16, as the group does. The composition and the circle are
  // also full height, but end up 1080 wide. Text changes in width alone.
  it.each([
    ['image', [810, 1080], [1440, 1920]],
    ['image', [1920, 803], [1080, 451.7]],
    ['image', [1200, 300], [1080 * (1200 / 1920), 168.75]],
    ['composition', [1080, 1080], [1080, 1080]],
    ['shape', [1000, 1080], [1080, 1166.4]],
    ['controller', [1600, 400], [900, 225]],
    ['text', [1536, 324], [864, 324]],
  ] as const)('a layout taken to other formats and back is the first again: %s of %j', (type, box, tall) => {
    const [width, height] = box
    const transform = { x: 0, y: 0, width, height, rotation: 0, opacity: 1 }
    updateItem('moving', { type, transform, shapeType: 'circle' } as never)
    const { items, keyframes } = liveTimeline()
    // The route ends in the format it began with, so items and keyframes must come back equal, not
    // merely close, after three conversions.
    const formats = [size(1920, 1080), size(1080, 1920), size(1080, 1080), size(1920, 1080)]
    const resize = (at: number) => resizeCanvasWithConstraints(formats[at - 1]!, formats[at]!)
    resize(1)
    expect(placeOf('moving').slice(2)).toEqual(tall.map((side) => Math.round(side * 10) / 10))
    resize(2)
    resize(3)
    expect(liveTimeline()).toMatchObject({ items, keyframes })
  })

  it('what was moved by hand in another format stays moved, and goes back on the other axis', () => {
    const transform = { x: 0, y: 0, width: 1536, height: 324, rotation: 0, opacity: 1 }
    updateItem('a', { type: 'text', transform } as never)
    resizeCanvasWithConstraints(size(1920, 1080), size(1080, 1920))
    // Only y is changed by hand. On the way back it is kept at 100, while the width, untouched
    // since the first resize, returns to 1536.
    updateItem('a', { transform: { ...item('a').transform!, y: 100 } })
    resizeCanvasWithConstraints(size(1080, 1920), size(1920, 1080))
    expect(placeOf('a')).toEqual([0, 100, 1536, 324])
  })

  it('a compound clip that is shown whole is laid out anew inside, and one that is also shown small is not', () => {
    const clip = (id: string, from: number, width: number) =>
      ({
        ...makeClip(id, 'V1', from, 10),
        type: 'composition',
        compositionId: id.slice(0, 4),
        transform: { x: 0, y: 0, width, height: (width * 9) / 16, rotation: 0, opacity: 1 },
      }) as TimelineItem
    const composition = (id: string): Composition => ({
      ...{ id, name: id, editorKind: 'sequence', tracks: [], fps: 30, durationInFrames: 10 },
      ...size(1920, 1080),
      items: [makeLayer(`${id} logo`, { x: -700, y: 0, width: 100, height: 100 })],
    })
    fillTimeline({ items: [clip('card', 0, 1920), clip('inset', 10, 1920), clip('inset small', 20, 480)] })
    CompositionsStore.getState().setCompositions([composition('card'), composition('inse')])
    const logoOf = (id: string) => CompositionsStore.getState().getComposition(id)?.items[0]?.transform?.x
    resizeCanvasWithConstraints(size(1920, 1080), size(1080, 1920))
    // The logo in the first composition moves with the left edge, -700 + 420 = -280. The other
    // composition keeps its inside, since a new layout would also alter the small clip that shows
    // it.
    expect([logoOf('card'), logoOf('inse')]).toEqual([-280, -700])
    expect(placeOf('card').slice(2)).toEqual([1080, 1920])
    expect(CompositionsStore.getState().getComposition('card')).toMatchObject(size(1080, 1920))
  })
})
