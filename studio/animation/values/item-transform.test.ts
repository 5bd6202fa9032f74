/*
 * Checks where a layer ends up on the canvas: first by itself, then under a parent, under weighted
 * rig parents and in a bone chain, and last the matrices that draw it. The usual pattern is to
 * bind a child to its parent in one pose, change the parent, and compare the child's resolved
 * place with the expected numbers. Layers are 100 wide unless a case says otherwise, and x and y
 * give the centre of the box. Frame, keys and canvas go in with each request, so what can carry
 * over between calls is an evaluation session or the replaced text port.
 */
import { afterEach, describe, expect, it } from 'vitest'
import type { ItemKeyframes, ItemTransform, Rig, TimelineItem } from '@/document/records'
import { animationPorts } from '../ports'
import type { ResolvedTransform } from '../records'
import { createEvaluationSession } from './evaluate-item'
import { createTransformResolver, resolveItemTransform } from './item-transform'
import { CANVAS, makeContext, makeKeyframes, makeLayer } from './layer-fixture'
import { foldLayerScale } from './layer-transform'
import {
  bindTransformParent,
  decomposeMatrixToTransform,
  layerMatrix,
  localAndWorldTransform,
  solveChainPositions,
  weightedParentTransform,
  worldToLocalTransform,
  worldTransformOf,
} from './parents'

const PLACE = ['x', 'y', 'width', 'height', 'rotation'] as const

/**
 * Compares just the fields that the wanted place sets, to four decimals, so a case can pass a
 * whole transform or two numbers.
 */
function expectPlace(actual: ItemTransform, wanted: Partial<ItemTransform>) {
  for (const field of PLACE) {
    if (wanted[field] !== undefined) expect(actual[field], field).toBeCloseTo(wanted[field], 4)
  }
}

function place(
  items: readonly TimelineItem[],
  id: string,
  frame = 0,
  keyframes: readonly ItemKeyframes[] = [],
) {
  const { getItem, getItems, getKeyframes } = makeContext(items, keyframes)
  return resolveItemTransform(getItem(id)!, { canvas: CANVAS, frame, getItem, getItems, getKeyframes })
}

function resolverOf(items: readonly TimelineItem[], keyframes: readonly ItemKeyframes[] = [], frame = 0) {
  const { getItem, getKeyframes } = makeContext(items, keyframes)
  return createTransformResolver({ canvas: CANVAS, frame, getItem, getKeyframes })
}

/** The child bound where it stands. */
function bound(child: TimelineItem, parent: TimelineItem): TimelineItem {
  // Both layers are resolved at frame 0 without keys, and the binding records that pose. A case
  // can therefore bind to one state of a parent and evaluate with another; the difference between
  // the two is what moves the child.
  const resolver = resolverOf([child, parent])
  const { local, world } = localAndWorldTransform(child, resolver)
  const parentWorld = worldTransformOf(parent, resolver)
  const transformParent = bindTransformParent({
    childLocal: local,
    childWorld: world,
    parentItemId: parent.id,
    parentWorld,
  })
  return { ...child, transformParent }
}

describe('a layer by itself', () => {
  it('adds motion layers and modifiers to its keys, then what is dragged, then markers', () => {
    const track = (property: string, blend: 'add' | 'multiply', value: number) => ({
      property,
      blend,
      keyframes: [{ id: 'k', frame: 0, value, easing: 'linear' as const }],
    })
    const layer = makeLayer(
      'a',
      { x: 10 },
      {
        motionLayers: [
          {
            id: 'm',
            name: '',
            enabled: true,
            source: 'saved-preset',
            sourcePresetId: '',
            tracks: [track('x', 'add', 5), track('width', 'multiply', 1.2)],
          },
        ],
      },
    )
    const keyframes = makeKeyframes('a', { x: [[0, 20]] })
    const at = { canvas: CANVAS, frame: 0, keyframes }
    // The key's 20 replaces the stored 10 before the motion layer adds 5. Width is 100 * 1.2 =
    // 120, and the anchor, which is not set, sits in the middle at 60.
    expect(resolveItemTransform(layer, at)).toMatchObject({ x: 25, width: 120, anchorX: 60 })
    // Dragged values replace the result so far instead of adding to it. The undefined anchor means
    // the middle of the new width, 100.
    const previewTransform = { x: 1, width: 200, anchorX: undefined }
    expect(resolveItemTransform(layer, { ...at, previewTransform })).toMatchObject({
      x: 1,
      width: 200,
      anchorX: 100,
    })
    const trigger = { id: 't', kind: 'zoom' as const, itemId: 'a', scale: 2 }
    // Starts 30 frames before the clip's frame 0 and lasts 60, so frame 0 lies halfway through,
    // where the zoom doubles the width of 120.
    const markers = [{ id: 'm', frame: -30, color: '#000000', durationInFrames: 60, triggers: [trigger] }]
    expect(resolveItemTransform(layer, { ...at, markers })).toMatchObject({ layerScale: 2, width: 240 })
  })

  it('grows about its anchor and can be folded back', () => {
    const layer = makeLayer('a', { x: 50, anchorX: 0, layerScale: 3 })
    const scaled = resolveItemTransform(layer, { canvas: CANVAS, frame: 0 })
    // The anchor is the left edge, which lies at 50 - 100 / 2 = 0 and must stay there. At three
    // times the width the centre therefore moves to 150, and folding has to undo both numbers.
    expect(scaled).toMatchObject({ width: 300, x: 150, anchorX: 0 })
    expectPlace(foldLayerScale(scaled), { x: 50, width: 100 })
  })

  // The ports are one shared object, so the function is remembered here and put back after each
  // case; otherwise a replacement would leak into later ones.
  const { fitTextItemBox } = animationPorts
  afterEach(() => {
    animationPorts.fitTextItemBox = fitTextItemBox
  })

  it('fits the box of a text and draws its letters at the scale of the layer', () => {
    // Fitting comes before the layer's scale: the fitted height of 40 is doubled to 80, and the
    // unset anchor follows to its middle at 40.
    animationPorts.fitTextItemBox = (_item, transform) => ({ ...transform, height: 40, anchorY: undefined })
    const text = makeLayer('t', { layerScale: 2 }, { type: 'text', text: 'Hi' })
    const resolved = resolveItemTransform(text, { canvas: CANVAS, frame: 0 })
    expect(resolved).toMatchObject({ height: 80, anchorY: 40, contentScaleX: 2, contentScaleY: 2 })
  })
})

describe('parents', () => {
  const parent = makeLayer('p', { x: 100, y: 50, rotation: 30 })
  const child = bound(makeLayer('c', { x: 200, y: -20, width: 40, rotation: 10, anchorX: 5 }), parent)

  it('leave the child in place, then take it along', () => {
    expectPlace(place([child, parent], 'c'), { x: 200, y: -20, rotation: 10, width: 40 })
    const moved = makeKeyframes('p', {
      x: [
        [0, 100],
        [10, 130],
      ],
      width: [
        [0, 100],
        [10, 200],
      ],
      rotation: [
        [0, 30],
        [10, 30],
      ],
    })
    const shifted = place([child, { ...parent, transform: { ...parent.transform!, x: 130 } }], 'c')
    expectPlace(shifted, { x: 230, y: -20, rotation: 10 })
    // The parent turns by 90 degrees from the 30 it was bound at, so the child goes from 10 to
    // 100. Its centre swings round the parent as well, which is why the rotation alone is
    // compared.
    const turned = place([child, { ...parent, transform: { ...parent.transform!, rotation: 120 } }], 'c')
    expect(turned.rotation).toBeCloseTo(100)
    // The parent stretches along its own axis at 30 degrees while the child lies at 10, so the
    // child widens by less than the parent's factor of two.
    expect(place([child, parent], 'c', 10, [moved]).width).toBeGreaterThan(40)
  })

  it('take a world pose back to the values that give it', () => {
    // The parent is moved, turned and widened after binding, so the child's world pose differs
    // from its own values and the way back has real work to do.
    const items = [
      child,
      { ...parent, transform: { ...parent.transform!, x: -30, rotation: 75, width: 150 } },
    ]
    const resolver = resolverOf(items)
    const world = worldTransformOf(child, resolver)
    expectPlace(worldToLocalTransform(child, world, resolver), { x: 200, y: -20, rotation: 10, width: 40 })
  })

  it('let texts grow in their letters or in their box', () => {
    const text = bound(makeLayer('t', {}, { type: 'text', text: 'Hi' }), parent)
    // Both sides double, so the scale is even and the parent's turn of 30 degrees brings no skew
    // into the text.
    const items = [text, { ...parent, transform: { ...parent.transform!, width: 200, height: 200 } }]
    const { getItem, getKeyframes } = makeContext(items, [])
    const at = (textParentScale: 'scale' | 'reflow') =>
      resolveItemTransform(text, { canvas: { ...CANVAS, textParentScale }, frame: 0, getItem, getKeyframes })
    expect(at('scale').contentScaleX).toBeCloseTo(2)
    expect(at('reflow').contentScaleX).toBeUndefined()
    expect(at('reflow').width).toBeCloseTo(200)
  })

  it('end a loop with the own transform of every layer in it', () => {
    const a = bound(makeLayer('a', { x: 10 }), makeLayer('b', { x: 20 }))
    // Bound to a parent at 300 that really stands at 10: if the binding counted inside the loop,
    // this layer would be pulled away from 20.
    const b = bound(makeLayer('b', { x: 20 }), makeLayer('a', { x: 300 }))
    const items = [a, b, bound(makeLayer('d', { x: 5 }), makeLayer('a', { x: 10 }))]
    // A new session for each order shows that what is remembered from one starting layer does not
    // change the answers for the others. The layer outside the loop hangs on one inside it and
    // still gets its place through its parent.
    for (const order of [
      ['a', 'b', 'd'],
      ['d', 'b', 'a'],
    ]) {
      const session = createEvaluationSession()
      const { getItem, getKeyframes } = makeContext(items, [])
      const xs = order.map(
        (id) =>
          resolveItemTransform(getItem(id)!, {
            canvas: CANVAS,
            frame: 0,
            getItem,
            getKeyframes,
            evaluationSession: session,
          }).x,
      )
      expect(xs).toEqual(order.map((id) => ({ a: 10, b: 20, d: 5 })[id]))
    }
  })

  it('shares parents in a pass but keeps the drag of one layer to its own answer', () => {
    const { getItem, getKeyframes } = makeContext([child, parent], [])
    const request = {
      canvas: CANVAS,
      frame: 0,
      getItem,
      getKeyframes,
      evaluationSession: createEvaluationSession(),
    }
    const before = resolveItemTransform(child, request)
    // Runs in the same session as the calls around it, so a stored preview would show up in the
    // third answer.
    const dragged = resolveItemTransform(child, { ...request, previewTransform: { x: 0 } })
    expect(dragged.x).toBeCloseTo(0)
    expect(resolveItemTransform(child, request)).toEqual(before)
  })
})

describe('rigs', () => {
  const first = makeLayer('p', { x: 100 })
  const second = makeLayer('q', { x: -80, rotation: 40 })

  it.each([0, 0.4, 1])('a parent of weight %d joins without a jump', (weight) => {
    const child = bound(makeLayer('c', { x: 30, y: 60, rotation: 15 }), first)
    // The first parent has moved since binding, so the child is already carried off its own values
    // when the second one joins. The new binding must be made from the weighted pose, or the child
    // would jump for weights above 0.
    const items = [child, { ...first, transform: { ...first.transform!, x: 160, rotation: 20 } }, second]
    const resolver = resolverOf(items)
    const before = worldTransformOf(child, resolver)
    const { local, world } = weightedParentTransform(child, weight, resolver)
    const parentWorld = worldTransformOf(second, resolver)
    const binding = bindTransformParent({
      childLocal: local,
      childWorld: world,
      parentItemId: 'q',
      parentWorld,
    })
    const rig: Rig = { parents: [{ id: 'q', weight, binding }] }
    expectPlace(place([{ ...child, rig }, items[1]!, second], 'c'), before)
  })

  it('follows its keyed weight from one parent to the other, and finds the way back', () => {
    const child = makeLayer('c', { x: 0 })
    // Taken from the child as it stands, at 0. The second parent does not move afterwards, so at
    // full weight it keeps the child at 0, while the first goes from 100 to 200 and carries it to
    // 100.
    const binding = bound(child, second).transformParent!
    const rigged = { ...bound(child, first), rig: { parents: [{ id: 'q', weight: 1, binding }] } }
    const items = [rigged, { ...first, transform: { ...first.transform!, x: 200 } }, second]
    const keyframes = [
      makeKeyframes('c', {
        'rigParent:q:weight': [
          [0, 0],
          [10, 1],
        ],
      }),
    ]
    expect([0, 5, 10].map((frame) => Math.round(place(items, 'c', frame, keyframes).x))).toEqual([100, 50, 0])
    const resolver = resolverOf(items, keyframes, 5)
    // At frame 5 both parents count for half and the world x is 50; the inverse has to use the
    // same blend to get back to 0.
    expectPlace(worldToLocalTransform(rigged, worldTransformOf(rigged, resolver), resolver), { x: 0, y: 0 })
  })
})

describe('chains', () => {
  const points = [0, 100, 200].map((x) => ({ x, y: 0 }))

  it('reach the target to the side of the bend, or straighten', () => {
    for (const [bend, side] of [
      ['clockwise', 1],
      ['counterclockwise', -1],
    ] as const) {
      // Two bones of 100 and a target 120 away put the joint at x 60 and 80 to one side, since 60
      // and 80 give 100. The bend picks the side.
      const solved = solveChainPositions(points, { x: 120, y: 0 }, bend)
      expect(solved[2]!.x).toBeCloseTo(120, 3)
      expect(Math.sign(solved[1]!.y)).toBe(side)
      expect(Math.hypot(solved[1]!.x, solved[1]!.y)).toBeCloseTo(100)
    }
    // The target is beyond the 200 that the bones can span, so they point straight at it and the
    // tip stops at 200.
    expect(solveChainPositions(points, { x: 0, y: 900 }, 'clockwise')[2]).toEqual({ x: 0, y: 200 })
  })

  it('turn the bones so that the tip meets the target', () => {
    const root = makeLayer(
      'r',
      {},
      { rig: { ik: { tipItemId: 't', targetItemId: 'g', bend: 'clockwise', weight: 1 } } },
    )
    // Bound to a plain root without the chain, so the binding records the straight pose and the
    // bend comes in on evaluation alone.
    const elbow = bound(makeLayer('e', { x: 100 }), makeLayer('r'))
    const tip = bound(makeLayer('t', { x: 200 }), makeLayer('e', { x: 100 }))
    const items = [root, elbow, tip, makeLayer('g', { x: 60, y: 90 })]
    expectPlace(place(items, 't'), { x: 60, y: 90 })
    // The keyed weight of 0 wins over the stored 1, which leaves the tip at its unbent place.
    const off = [makeKeyframes('r', { 'rigIk:weight': [[0, 0]] })]
    expectPlace(place(items, 't', 0, off), { x: 200, y: 0 })
  })
})

describe('matrices', () => {
  const transform = {
    x: 3,
    y: 4,
    width: 10,
    height: 20,
    rotation: 0,
    opacity: 1,
    cornerRadius: 2,
  } as ResolvedTransform

  it('come back as sizes and turns, unmirrored', () => {
    // The columns are the box's sides in px: (0, 20) is 20 long and points at 90 degrees, (40, 0)
    // is 40 long. The determinant of -800 marks a mirror, which is dropped. Both sides have
    // doubled, and the corner radius with them.
    const mirrored = decomposeMatrixToTransform(transform, { a: 0, b: 20, c: 40, d: 0, e: 5, f: 6 })
    expectPlace(mirrored, { width: 20, height: 40, rotation: 90, x: 5, y: 6 })
    expect(mirrored).toMatchObject({ skew: 0, cornerRadius: 4 })
  })

  it('draw a layer about its anchor, and none behind the camera', () => {
    const flat = { m11: 0, m12: -1, m21: 1, m22: 0, anchorX: 10, anchorY: 0 }
    // The anchor lies at 5 + 10 = 15 on the canvas and must stay put under the quarter turn: x is
    // 0 * 15 + 15 = 15 and y is 1 * 15 - 15 = 0.
    expect(layerMatrix(flat, 5, 0)).toMatchObject({ a: 0, b: 1, c: -1, d: 0, e: 15, f: -15 })
    const camera = { x: 0, y: 0, distance: 100 }
    const tilted = { m11: 1, m12: 0, m21: 0, m22: 1, rotationY: 60 }
    expect(layerMatrix(tilted, 0, 0, camera)?.a).toBeCloseTo(0.5)
    // Perspective shrinks by 100 / (100 + 100), which halves the height.
    expect(layerMatrix({ ...tilted, dz: 100 }, 0, 0, camera)?.d).toBeCloseTo(0.5)
    // Distance plus depth is 0 here, so the layer has reached the camera and no scale can be
    // given.
    expect(layerMatrix({ ...tilted, dz: -100 }, 0, 0, camera)).toBeNull()
  })
})
