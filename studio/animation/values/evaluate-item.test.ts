/*
 * Checks how keys, links, behaviours and expressions turn into the values of a layer at one frame,
 * and how the contexts that serve those values are looked up. Transform cases go through a small
 * helper that resolves the first layer of a list, while other item fields, depth and composition
 * look-ups are asked for directly. Expected numbers follow from linear keys and plain ratios, so
 * they can be worked out by hand. Where an evaluation session is handed in, its caches and
 * recorded errors outlive a single call, and some cases depend on that.
 */
import { describe, expect, it } from 'vitest'
import type { Composition, ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import type { ExpressionContext } from '../records'
import {
  buildEvaluationContext,
  buildLayerEvaluationContext,
  createEvaluationSession,
  evaluateItemAtFrame,
  evaluateLayer3D,
  resolveVectorProperties,
} from './evaluate-item'
import { CANVAS, makeContext, makeKeyframes, makeLayer } from './layer-fixture'

const link = (
  targetProperty: string,
  sourceItemId: string,
  sourceProperty: string,
  timeOffsetFrames = 0,
) => ({
  type: 'link' as const,
  targetProperty,
  sourceItemId,
  sourceProperty,
  timeOffsetFrames,
  enabled: true,
})
const expression = (targetProperty: string, source: string) => ({
  type: 'expression' as const,
  targetProperty,
  source,
  enabled: true,
})

/**
 * Resolves the transform of the first item in the list; the others serve as sources for links. The
 * frame counts on the timeline, and `fields` can bring a session that several calls share.
 */
function transformAt(
  items: readonly TimelineItem[],
  keyframes: readonly ItemKeyframes[],
  frame: number,
  fields: Partial<ExpressionContext> = {},
) {
  const context = { ...makeContext(items, keyframes, frame), ...fields }
  const { x = 0, y = 0, width = 0, height = 0, rotation = 0, opacity = 1 } = items[0]!.transform ?? {}
  // The pivot starts at half the size, so a case that sets only width and height has a centred
  // pivot to begin with.
  const base = { x, y, width, height, rotation, opacity, anchorX: width / 2, anchorY: height / 2 }
  const container = context.getKeyframes(items[0]!.id)
  // Keys count from the start of the clip while the context counts on the timeline, hence the
  // subtraction of `from`.
  return resolveVectorProperties(base, container, frame - items[0]!.from, CANVAS.fps, context)
}

describe('keys', () => {
  it('sizes by percent and keeps the pivot at the centre', () => {
    // Each axis has its own percentage: 400 × 50% = 200 wide and 100 × 200% = 200 high. The pivot
    // has to follow to 200 / 2 = 100 on both axes, or the layer would shift while it grows.
    const scale = { id: 's', frame: 0, value: { x: 50, y: 200 }, easing: 'linear' as const }
    const keyframes = makeKeyframes(
      'a',
      {},
      { vectorProperties: [{ property: 'scale', keyframes: [scale] }] },
    )
    const layer = makeLayer('a', { width: 400, height: 100 })
    expect(transformAt([layer], [keyframes], 0)).toMatchObject({
      width: 200,
      height: 200,
      anchorX: 100,
      anchorY: 100,
    })
  })

  it('puts numbers, colours and switches into the item, wherever they are kept', () => {
    const layer = makeLayer(
      'a',
      {},
      {
        fillColor: '#000000',
        strokeEnabled: true,
        gradientStops: [{ position: 0, color: '#ffffff' }],
        layerStyles: {
          dropShadow: { color: '#000000', opacity: 1, size: 4, spread: 0, distance: 2, angle: 0 },
        },
        pathVertices: [{ position: [0, 0], inHandle: [0, 0], outHandle: [0, 0] }],
      },
    )
    // The key on `x` is there to be ignored: placement is resolved elsewhere, so the item keeps
    // its `x` of 0. At frame 5, halfway between the keys at 0 and 10, `trimPathEnd` is 50, and the
    // switch has held false since frame 3.
    const keyframes = makeKeyframes(
      'a',
      {
        x: [[0, 500]],
        trimPathEnd: [
          [0, 0],
          [10, 100],
        ],
        fillColor: [[0, '#ff0000']],
        'gradientStop:0:position': [[0, 40]],
        dropShadowDistance: [[0, 9]],
        innerShadowSize: [[0, 9]],
        'pathVertex:0:outY': [[0, 0.5]],
      },
      {
        discreteProperties: [{ property: 'strokeEnabled', keyframes: [{ id: 'd', frame: 3, value: false }] }],
      },
    )
    const item = evaluateItemAtFrame(layer, keyframes, 5, 30)
    expect(item).toMatchObject({
      transform: { x: 0 },
      trimPathEnd: 50,
      fillColor: '#ff0000',
      strokeEnabled: false,
      gradientStops: [{ position: 40 }],
      layerStyles: { dropShadow: { distance: 9 } },
      pathVertices: [{ outHandle: [0, 0.5] }],
    })
    // Keys for a style that the layer does not have must not bring that style into being.
    expect(item.layerStyles).not.toHaveProperty('innerShadow')
    // Evaluation writes into copies; the stored stop keeps its position of 0 although the result
    // says 40.
    expect(layer.gradientStops?.[0]?.position).toBe(0)
    // With placement keys alone nothing is written, so the very same object comes back and callers
    // can compare by identity.
    expect(evaluateItemAtFrame(layer, makeKeyframes('a', { x: [[0, 5]] }), 5, 30)).toBe(layer)
  })

  it('keys a crop in pixels of the source', () => {
    // The key is in source pixels but the item stores a share of the source: 500 of 2000 pixels is
    // 0.25.
    const clip = makeLayer('v', {}, { type: 'video', sourceWidth: 2000, sourceHeight: 1000 })
    const item = evaluateItemAtFrame(clip, makeKeyframes('v', { cropLeft: [[0, 500]] }), 0, 30)
    expect(item.crop).toEqual({ left: 0.25 })
  })
})

describe('links', () => {
  it('reads the source as it was before, and does without a lost one', () => {
    const items = [makeLayer('a', { x: 1 }), makeLayer('b')]
    const source = makeKeyframes('b', {
      x: [
        [0, 0],
        [100, 100],
      ],
    })
    // A positive offset looks back in time: at frame 12 the source is read at 12 - 5 = 7, where
    // its `x` is 7. The second link names an item that is not in the list, so `y` keeps its own
    // value of 0.
    const linked = makeKeyframes('a', {}, { propertyLinks: [link('x', 'b', 'x', 5), link('y', 'gone', 'x')] })
    const moved = transformAt(items, [linked, source], 12)
    expect(moved.x).toBeCloseTo(7)
    expect(moved.y).toBe(0)
    // A negative offset looks ahead, 12 + 8 = 20, and a link on the whole vector carries the same
    // value as one on a single axis.
    const whole = makeKeyframes('a', {}, { propertyLinks: [link('position', 'b', 'position', -8)] })
    expect(transformAt(items, [whole, source], 12)).toMatchObject({ x: 20 })
  })

  it('ends a loop with the values from before, whatever is asked first', () => {
    const items = [makeLayer('a', { x: 1 }), makeLayer('b', { x: 2 })]
    const keyframes = [
      makeKeyframes('a', {}, { propertyLinks: [link('x', 'b', 'x')] }),
      makeKeyframes('b', {}, { propertyLinks: [link('x', 'a', 'x')] }),
    ]
    // Both layers are resolved with the same caches, and each result must equal the one from fresh
    // caches. A value cut short inside the loop would otherwise be kept and change the answer for
    // whichever layer is asked second.
    const session = createEvaluationSession()
    const first = transformAt(items, keyframes, 0, { session }).x
    const other = transformAt([...items].reverse(), keyframes, 0, { session }).x
    expect([first, other]).toEqual([
      transformAt(items, keyframes, 0).x,
      transformAt([...items].reverse(), keyframes, 0).x,
    ])
  })
})

describe('expressions', () => {
  const items = [makeLayer('a', { rotation: 10 })]
  const session = createEvaluationSession()

  it('start from keys, link and behaviours, and keep that value when they fail', () => {
    const behaviour = {
      id: 'b',
      type: 'oscillate',
      targetProperty: 'rotation',
      enabled: true,
      amplitude: 5,
      frequency: 1,
    }
    // At frame 0 a phase of 90 degrees puts the sine at its peak, so the behaviour adds 5 to the
    // rotation of 10. The expression receives 15 as `value` and doubles it to 30.
    const container = makeKeyframes(
      'a',
      {},
      {
        behaviours: [{ ...behaviour, phase: 90, wave: 'sine', decay: 0 } as LayerBehaviour],
        expressions: [expression('rotation', 'value * 2')],
      },
    )
    expect(transformAt(items, [container], 0).rotation).toBeCloseTo(30)
    // The source does not parse, so the result stays at the 15 reached before the expression, and
    // the session holds one error for it.
    const broken = { ...container, expressions: [expression('rotation', 'nonsense(')] }
    expect(transformAt(items, [broken], 0, { session }).rotation).toBeCloseTo(15)
    expect([...session.expressionErrors.values()]).toHaveLength(1)
  })
})

describe('3D values', () => {
  it('are zero for a flat layer and driven for one in space', () => {
    const keyframes = makeKeyframes('a', {
      z: [
        [0, 0],
        [10, 100],
      ],
    })
    // Neither the stored depth of 40 nor the keys count while the layer is flat.
    const flat = makeLayer('a', { z: 40 })
    expect(evaluateLayer3D(flat, 5, makeContext([flat], [keyframes])).z).toBe(0)
    const solid = makeLayer('a', { rotationX: 20 }, { threeD: true })
    expect(evaluateLayer3D(solid, 5, makeContext([solid], [keyframes]))).toMatchObject({
      z: 50,
      rotationX: 20,
    })
    // Without a context there are no keys to read, and the tilt comes straight from the stored
    // transform.
    expect(evaluateLayer3D(solid, 5).rotationX).toBe(20)
  })
})

describe('evaluation contexts', () => {
  const composition = (id: string, name: string) =>
    ({
      id,
      name,
      items: [makeLayer(`in-${id}`)],
      tracks: [],
      fps: 25,
      width: 10,
      height: 10,
    }) as unknown as Composition
  // Two of the three share a name on purpose, so that name is ambiguous while their ids still
  // work.
  const compositions = new Map(
    [composition('c1', 'Card'), composition('c2', 'Card'), composition('c3', 'Intro')].map((entry) => [
      entry.id,
      entry,
    ]),
  )
  const lookup = buildEvaluationContext({ fps: 30, items: [makeLayer('a')] }, () => compositions)

  it('finds compositions by a name that is theirs alone, else by id', () => {
    expect(lookup.root).toMatchObject({ id: 'main', canvas: { width: 1920, height: 1080 } })
    expect(lookup.find('Intro')).toMatchObject({ id: 'c3', canvas: { fps: 25 } })
    expect(lookup.find('c1')).toMatchObject({ name: 'Card' })
    expect(lookup.find('Card')).toEqual({
      error: 'Two compositions are named “Card” (c1, c2): rename one, or name it by its ID',
    })
    expect(lookup.find('Nope')).toEqual({ error: 'Couldn’t find comp named “Nope”' })
  })

  // The open composition exists twice, stored and as edited now. Looking it up by name must give
  // the edited items, while the root must come from `mainTimeline` and not from the composition
  // that is open.
  it('shows the open composition as it is now, beside the stored main timeline', () => {
    const open = buildEvaluationContext(
      {
        compositionId: 'c3',
        fps: 25,
        items: [makeLayer('new')],
        mainTimeline: { fps: 30, items: [makeLayer('old')] },
      },
      () => compositions,
    )
    expect(open.root.getItem('old')).toBeDefined()
    const intro = open.find('Intro')
    // A look-up can also return an error object, so the check for `getItem` comes before its use.
    expect('getItem' in intro && intro.getItem('new')).toBeTruthy()
  })

  it('sees through a camera to its last frame', () => {
    const camera = makeLayer('cam', {}, { type: 'camera', from: 10, durationInFrames: 20 })
    const { activeCameraAt } = buildLayerEvaluationContext({
      id: 'x',
      name: 'x',
      canvas: CANVAS,
      layers: [camera],
      entries: [],
    })
    // The clip covers 10 up to but not including 10 + 20 = 30, so 29 is its last frame and 30 has
    // no camera.
    expect([9, 10, 29, 30].map(activeCameraAt)).toEqual([null, 'cam', 'cam', null])
  })
})
