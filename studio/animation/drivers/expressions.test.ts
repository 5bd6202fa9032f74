/*
 * Tests expressions from their source text to the value a property gets, before the sandbox engine
 * is loaded and after. Some cases run a script on a bare context, others as the expression of
 * layer b2 in a small scene of four layers with a second composition beside it. Once loaded, the
 * engine stays for the rest of the run, so the first test depends on its place. The groups after
 * it load the engine before they begin.
 */
import { beforeAll, describe, expect, it, test } from 'vitest'
import { IDENTITY4, type Matrix4 } from '@/base/matrix4'
import type { ItemKeyframes, Marker, PropertyExpression, TimelineItem } from '@/document/records'
import type { DrivenValue, ExpressionContext, ExpressionRunContext, SceneView } from '../records'
import { buildLayerEvaluationContext, createEvaluationSession } from '../values/evaluate-item'
import { CANVAS, makeContext, makeKeyframes, makeLayer } from '../values/layer-fixture'
import { propertyValueAt } from '../values/property-values'
import {
  evaluateExpression,
  evaluatePropertyExpression,
  expressionRuntimeNeeds,
  loadExpressionEngine,
  runTextSelectorExpression,
  warmExpressions,
} from './expressions'

const expression = (targetProperty: string, source: string): PropertyExpression => ({
  type: 'expression',
  enabled: true,
  targetProperty,
  source,
})
const scripted = (id: string, property: string, source: string): ItemKeyframes =>
  makeKeyframes(id, {}, { expressions: [expression(property, source)] })

/**
 * At frame 45 of 30 a second the time is 1.5 s; the expected numbers of the bare scripts build on
 * that and on the value 10.
 */
const run: ExpressionRunContext = {
  preValue: 10,
  globalFrame: 45,
  fps: 30,
  seed: 'a',
  resolveProperty: () => undefined,
}

/**
 * Runs at 15 frames a second, so at 2 s of the outer composition its own frame is 30 and the
 * rotation of Logo reads 30.
 */
const intro = buildLayerEvaluationContext({
  id: 'c1',
  name: 'Intro',
  canvas: { ...CANVAS, fps: 15 },
  layers: [makeLayer('logo', {}, { label: 'Logo' })],
  entries: [
    makeKeyframes('logo', {
      rotation: [
        [0, 0],
        [45, 45],
      ],
    }),
  ],
})
/**
 * Layers count from 1 in this order, so b2 is number 2. Its start at frame 15 moves its keys as
 * well: frames 0, 15 and 30 of the layer are 15, 30 and 45 of the composition.
 */
const layers = [
  makeLayer('b1', { x: 10, y: 20, rotation: 90 }, { label: 'Ball 1' }),
  makeLayer('b2', { x: 1, y: 2 }, { label: 'Ball 2', from: 15, transformParent: { parentItemId: 'b1' } }),
  makeLayer('t', {}, { type: 'text', label: 'Title', text: 'Hello' }),
  makeLayer('cam', { z: -50 }, { type: 'camera', label: 'Camera', camera: { zoom: 700 } }),
] as TimelineItem[]
const keyframes = [
  makeKeyframes('b1', {
    opacity: [
      [0, 0],
      [60, 1],
    ],
  }),
  makeKeyframes('b2', {
    rotation: [
      [0, 0],
      [15, 30],
      [30, 90],
    ],
  }),
]
const markers = [{ id: 'm', frame: 30, label: 'Drop', color: '' }] as Marker[]

/** Layer 2 of four at 2 seconds; its keys are at 0.5, 1 and 1.5 seconds. */
function sceneAt(globalFrame: number): ExpressionContext {
  return {
    ...makeContext(layers, keyframes, globalFrame),
    markers,
    compositions: {
      root: intro,
      find: (name) => (name === 'Intro' ? intro : { error: `Couldn’t find comp named “${name}”` }),
    },
  }
}
const onBall = (property: string, source: string, frame = 60) =>
  evaluatePropertyExpression('b2', property, source, sceneAt(frame))

// Must run before the groups below, since their beforeAll loads the engine and nothing here
// unloads it. `value * 2 + time` works without it and gives 10 * 2 + 1.5.
test('until the engine is there simple expressions work and the others leave the value', async () => {
  const needs = (source: string) => expressionRuntimeNeeds([scripted('a', 'rotation', source)], [])
  expect(evaluateExpression('value * 2 + time', run)).toEqual({ value: 21.5 })
  expect(evaluateExpression('let a = 1; a', run)).toEqual({
    value: 10,
    error: 'Expressions are still loading',
  })
  expect([needs('wiggle(2, 10)'), needs('loopOut()')]).toEqual([true, false])
  await loadExpressionEngine()
  expect(needs('loopOut()')).toBe(true)
})

describe('the language', () => {
  beforeAll(loadExpressionEngine)

  // The loop adds 0, 1 and 2 to the value and reaches 13. In `a[i++] += 5` the key must be worked
  // out once: a[0] is then 6 and i is 1, which makes 106, while a second step of i would give 206.
  // The list [1, 2, 3] minus the shorter [1, 1] keeps 3 as its last entry. With equal limits
  // linear jumps, 5 below the limit and 6 at it, so 5 * 10 + 6 is 56.
  it.each<[source: string, value: number]>([
    ['1; 2', 2],
    ['if (time > 1) { value + 1 } else { 0 }', 11],
    ['for (let i = 0; i < 3; i++) { value += i } value', 13],
    ['sum = 0; [1, 2, 3].forEach((n) => { sum += n }); sum', 6],
    ['[4, 5].map((n, index) => index); [4, 5].map((n) => n * 2)[1]', 10],
    ['a = [1, 1]; i = 0; a[i++] += 5; i * 100 + a[0]', 106],
    ['o = { n: { m: 2 } }; o.n.m *= 3; o["n"].m -= -1; o.n.m', 7],
    ['-(2 + 3) * -value / /* half */ 5', 10],
    ['function half(n) { return n / 2 } half(value)', 5],
    ['length([3, 4]) + length([1, 1], [4, 5])', 10],
    ['clamp(15, 0, 12) + dot([1, 2], [3, 4]) + cross([1, 0], [0, 1])', 24],
    ['(([2, 4, 6] / 2) - [1, 1])[2]', 3],
    ['linear(time, 1, 2, 0, 100)', 50],
    ['linear(1.9, 2, 2, 5, 6) * 10 + linear(2, 2, 2, 5, 6)', 56],
    ['ease(0.25, 0, 16) + easeIn(0.5, 0, 4) + easeOut(0.5, 0, 4)', 6.5],
    ['radiansToDegrees(degreesToRadians(30)) + timeToFrames(2) + framesToTime(60)', 92],
    ['lookAt([0, 0], [5, 5]) + lookAt([0, 0, 0], [-5, 0, 5])[1]', 90],
    ['posterizeTime(1); time * 100 + frame', 130],
    ['time = 2; frame', 60],
    ['(time > 1) * 5', 5],
  ])('%s', (source, value) => {
    const result = evaluateExpression(source, run)
    expect(result.error).toBeUndefined()
    expect(result.value).toBeCloseTo(value, 9)
  })

  // The rows run at 2 s, half a second after the last key of b2. With 0, 30 and 90 at 0.5, 1 and
  // 1.5 s, cycle is back at 1 s and reads 30, offset adds the rise of 90 to make 120, and continue
  // goes on from 90 at 120 a second to 150. loopOutDuration repeats the last quarter second, whose
  // start reads 60. smooth(1, 3, 1) averages 0, 30 and 90 to 40.
  it.each<[property: string, source: string, value: DrivenValue]>([
    ['position', 'thisComp.layer("Ball " + (index - 1)).position + [1, 1]', { x: 11, y: 21 }],
    [
      'position',
      'let ball = thisComp.layer(1); [ball.rotation / 2, ball.transform.position[1]]',
      { x: 45, y: 20 },
    ],
    ['position', '[thisLayer.parent.name.length, thisComp.numLayers]', { x: 6, y: 4 }],
    ['position', 'thisComp.layer("Ball 1").toComp([100, 50])', { x: 10, y: 70 }],
    ['position', 'thisComp.layer("Ball 1").fromComp([10, 70])', { x: 100, y: 50 }],
    ['rotation', 'thisComp.layer("Ball 1").opacity.valueAtTime(1) * 10', 5],
    [
      'rotation',
      'let { opacity } = thisComp.layer(1); opacity.velocityAtTime(1) + opacity.valueAtTime(1)',
      1,
    ],
    ['rotation', 'comp("Intro").layer("Logo").rotation', 30],
    ['rotation', 'prop("b1", "position")[0] + prop("b1", "opacity", 1)', 10.5],
    ['rotation', 'thisComp.activeCamera.cameraOption.zoom + thisComp.layer("Camera").position[2]', 650],
    ['rotation', 'thisComp.layer("Title").text.sourceText.length', 5],
    ['rotation', 'thisComp.marker.nearestKey(0).time + thisComp.marker.key(1).comment.length', 5],
    ['rotation', 'inPoint + outPoint + width + height', 204.33333333333334],
    ['rotation', 'numKeys + key(2).value + nearestKey(10).index', 36],
    ['rotation', 'valueAtTime(0.75) + velocityAtTime(0.75)', 75],
    ['rotation', 'velocity', 0],
    ['rotation', 'smooth(1, 3, 1)', 40],
    ['rotation', 'loopOut()', 30],
    ['rotation', 'loopOut("pingpong", 1)', 30],
    ['rotation', 'loopOut("offset")', 120],
    ['rotation', 'loopOut("continue")', 150],
    ['rotation', 'loopOutDuration("cycle", 0.25)', 60],
    ['rotation', 'posterizeTime(1 / 0.8); value', 90],
  ])('%s: %s', (property, source, value) => {
    const result = onBall(property, source)
    // A failed expression also leaves a value, the unchanged one, so an error is ruled out before
    // the numbers are compared.
    expect(result.error).toBeUndefined()
    if (typeof value === 'number') expect(result.value).toBeCloseTo(value, 6)
    else expect(result.value).toEqual({ x: expect.closeTo(value.x, 6), y: expect.closeTo(value.y, 6) })
  })

  // Code made by the Function constructor runs in the global scope and not in strict mode, so `n =
  // 1` there creates a global. If that outlived the run, the scripts that count would give another
  // number the second time.
  it.each([
    'Function("Math = {}")()',
    'Function("Math.max = null")()',
    'Function("n = typeof n === \'undefined\' ? 1 : n + 1")(); n',
    'Function("this.n = (this.n ?? 0) + 1")(); Function("return this.n ?? 7")()',
    'Object.defineProperty(Function("return this")(), "clamp", { value: 5 }); 1',
    'Function("time = 9")()',
  ])('leaves nothing behind for the others: %s', (script) => {
    const first = evaluateExpression(script, run)
    expect(evaluateExpression(script, run)).toEqual(first)
    expect(evaluateExpression('Math.max(1, clamp(7, 0, 5)) + time', run)).toEqual({ value: 6.5 })
  })

  it('reads effects and sound where they can be read', () => {
    const read = {
      ...run,
      layers,
      itemId: 'b2',
      // Answers with the frame it is asked for, so the sum shows which frames were read: 30 for
      // valueAtTime(1) and 45 for the present make 75.
      effectParam: (id: string, effect: unknown, param: unknown, frame: number) =>
        id === 'b2' && effect === 'Blur' && param === 1 ? frame : 0,
      audioLevel: (id: string | null) => (id === 'b1' ? -6 : -12),
    }
    const source = 'effect("Blur")(1).valueAtTime(1) + effect("Blur").param(1)'
    expect(evaluateExpression(source, read)).toEqual({ value: 75 })
    expect(evaluateExpression('audioLevel() * 10 + audioLevel("Ball 1")', read)).toEqual({ value: -126 })
    expect(evaluateExpression(source, { ...read, effectParam: undefined }).error).toBe(
      'Effects cannot be read here',
    )
  })

  it('sees 3D layers where the scene of their composition has them', () => {
    const camera = {
      eye: [0, 0, -1000],
      rotation: IDENTITY4,
      zoom: 1000,
      centre: { x: 500, y: 500 },
    } as const
    const view: SceneView = {
      camera: { ...camera, eye: [...camera.eye] },
      // Keeps the axes of the identity and moves the layer to x 700; the world begins at the
      // centre of the canvas, at 500, so the layer's origin reads 200.
      placementOf: () => [...IDENTITY4.slice(0, 12), 700, 500, 0, 1] as Matrix4,
      boxSize: () => ({ width: 100, height: 100 }),
    }
    const context = { ...sceneAt(60), scene3dFor: () => ({ at: () => view }) }
    const source = 'thisComp.layer("Camera").toWorld([0, 0, 0])[0]'
    expect(evaluatePropertyExpression('b2', 'rotation', source, context)).toEqual({ value: 200 })
  })

  it('comes to an end where many layers hang on each other', () => {
    const ids = Array.from({ length: 12 }, (_, at) => `l${at}`)
    const others = (id: string) => ids.filter((other) => other !== id)
    // Each of the twelve rotations reads the other eleven. Followed without kept values, the paths
    // that visit no layer twice number more than 11! = 39,916,800.
    const tangle = ids.map((id) =>
      scripted(
        id,
        'rotation',
        others(id)
          .map((other) => `prop("${other}", "rotation")`)
          .join(' + '),
      ),
    )
    const context = makeContext(
      ids.map((id) => makeLayer(id, { rotation: 1 })),
      tangle,
      0,
    )
    const session = createEvaluationSession()
    expect(propertyValueAt('l0', 'rotation', { ...context, session })).toBeTypeOf('number')
  })

  it('loops before the first key as after the last', () => {
    // At 0 s, half a second before the first key, cycle reads what stands half a second before the
    // last key, 30; continue goes back from 0 at 60 a second to -30.
    expect(onBall('rotation', 'loopIn("cycle")', 0).value).toBeCloseTo(30, 6)
    expect(onBall('rotation', 'loopIn("continue")', 0).value).toBeCloseTo(-30, 6)
  })

  // The place (1:3) in the failure of `1 +` counts in the script as written, since that is parsed
  // before anything is wrapped around it. `position = 5` fails because expressionBody declares no
  // variable for a name of the language, so the assignment reaches the language's own.
  it.each([
    ['rotation', '[1, 2]', 'The expression returns [x, y], but this property takes a number'],
    ['position', '5', 'The expression returns a number, but this property takes [x, y]'],
    ['position', '[5]', 'The expression returns one number where [x, y] is needed'],
    ['rotation', 'let a = 1', 'The expression ends without a value'],
    ['rotation', '"5"', 'The expression returns text where a number is needed'],
    ['rotation', '0 / 0', 'The expression does not return a number here'],
    ['rotation', 'key(0)', 'key(0) is out of range: this property has 3 keyframes'],
    ['opacity', 'nearestKey(1)', 'This property has no keyframes'],
    ['rotation', 'loopOut("spin")', 'Unknown loop type "spin"'],
    ['rotation', 'wiggle("a", 1)', 'The frequency must be a number'],
    ['rotation', 'thisComp.layer("Ball 9").rotation', 'Couldn’t find layer “Ball 9”'],
    ['rotation', 'thisComp.layer(0)', 'Layer numbers start at 1'],
    ['rotation', 'comp("Outro")', 'Couldn’t find comp named “Outro”'],
    ['rotation', 'comp(3)', 'comp() takes a composition name'],
    ['rotation', 'effect(true)("Radius")', 'effect() takes an effect name or number'],
    ['rotation', 'prop("zz", "rotation")', 'There is no layer “zz”'],
    ['rotation', 'thisComp.layer("Ball 1").toComp(5)', 'toComp() takes a point [x, y] or [x, y, z]'],
    ['rotation', 'position = 5', 'no setter for property'],
    ['rotation', '1 +', 'Unexpected token (1:3)'],
  ])('%s: %s fails with a sentence', (property, source, error) => {
    const before = onBall(property, 'value').value
    expect(onBall(property, source)).toEqual({ value: before, error })
  })

  it.each(['wiggle(3, 20, 4, 0.7)', 'value * 2 - 3', 'random(5, 9) + value', 'time > 1 ? value : -value'])(
    'gives %s the same value within the sandbox and without',
    (source) => {
      for (const preValue of [10, { x: 3, y: 4 }]) {
        const context = { ...run, preValue }
        // The declaration forces the sandbox, whereas the bare source may be worked out without
        // it; both ways must agree for a number and for a point, chance included.
        const within = evaluateExpression(`let result = ${source}; result`, context)
        expect(evaluateExpression(source, context)).toEqual(within)
      }
    },
  )

  it('draws the same numbers for a layer, a property and a frame alone', () => {
    const draw = (seed: string, globalFrame: number, before = '') =>
      evaluateExpression(`${before}; random(100)`, { ...run, seed, globalFrame }).value
    expect(draw('a', 1)).toBe(draw('a', 1))
    expect(new Set([draw('a', 1), draw('a', 2), draw('b', 1), draw('a', 1, 'seedRandom(5)')]).size).toBe(4)
    const timeless = 'seedRandom(5, true)'
    // With true as its second argument seedRandom gives the same number in frames 1 and 2, yet the
    // seeds a and b still differ.
    expect(draw('a', 1, timeless)).toBe(draw('a', 2, timeless))
    expect(draw('a', 1, timeless)).not.toBe(draw('b', 1, timeless))
  })
})

describe('expressions that read one another', () => {
  beforeAll(loadExpressionEngine)
  // Far more than MOST_NESTED allows in one row, so the trail cannot be read in one go and
  // takeTurn has to postpone.
  const count = 200
  const trail = Array.from({ length: count }, (_, index) => makeLayer(`l${index}`))
  const follow = 'thisComp.layer(index - 1).position + [1, 2]'

  it('follow trails of hundreds of layers from their far end', () => {
    // The first layer has no expression and stays at [0, 0]; each of the 199 others adds [1, 2],
    // so the last one reaches [199, 398].
    const context = makeContext(
      trail,
      trail.slice(1).map(({ id }) => scripted(id, 'position', follow)),
    )
    expect(evaluatePropertyExpression(`l${count - 1}`, 'position', follow, context)).toEqual({
      value: { x: count - 1, y: 2 * (count - 1) },
    })
  })

  it('end loops with the value so far', () => {
    const source = 'let other = thisComp.layer(3 - index); other.rotation + 1'
    const context = makeContext(trail, [
      scripted('l0', 'rotation', source),
      scripted('l1', 'rotation', source),
    ])
    const session = createEvaluationSession()
    // l0 reads l1, which reads l0 again; there the loop ends with the plain 0, so l1 makes 1 and
    // l0 makes 2.
    expect(propertyValueAt('l0', 'rotation', { ...context, session })).toBe(2)
  })
})

describe('the sandbox of expressions', () => {
  beforeAll(loadExpressionEngine)

  it('keeps more expressions apart than it holds compiled', () => {
    const values = () =>
      Array.from({ length: 300 }, (_, at) => evaluateExpression(`let a = ${at}; a`, run).value)
    // Each script gives a number of its own, so one taken for another would show; the second round
    // asks for all of them again.
    expect(values()).toEqual(Array.from({ length: 300 }, (_, at) => at))
    expect(values()).toEqual(Array.from({ length: 300 }, (_, at) => at))
  })

  it('goes on after an endless loop, and lets that one rest', () => {
    const endless = () => evaluateExpression('while (true);', run)
    // The first call runs until it is cut off; the next hundred get a different sentence, and an
    // ordinary script still works afterwards.
    expect(endless()).toEqual({ value: 10, error: 'This takes too long to run' })
    for (let frame = 0; frame < 100; frame++) expect(endless().error).toBe('The expression takes too long')
    expect(evaluateExpression('let a = 1; a', run)).toEqual({ value: 1 })
  })

  it.each([
    'Array.prototype.map = () => [7]',
    'Math.sin = () => 7',
    'Object.prototype.x = 7',
    'thisComp.layer = () => 7',
    'wiggle = () => 7',
    'Function("return this")().time = 7',
  ])('lets no expression change the others: %s', (source) => {
    onBall('rotation', source)
    const probe = '[1].map((n) => n)[0] + Math.sin(0) + thisComp.layer(1).rotation + time + ("x" in {})'
    // The sum is 1 + 0 + 90 + 2 + 0: the mapped entry, the sine, the rotation of Ball 1, the time,
    // and a false that counts as 0.
    expect(onBall('rotation', probe)).toEqual({ value: 93 })
  })

  it('warms new expressions once, within its budget', async () => {
    const list = [
      { source: 'let w = wiggle(1, 2); w', vector: true },
      { source: 'let w = wiggle(1, 2); w', vector: false },
    ]
    // The same source counts twice, once with vector and once without; the second call finds both
    // done, and a budget below 0 lets none start.
    expect(await warmExpressions(list, 1000)).toBe(2)
    expect(await warmExpressions(list, 1000)).toBe(0)
    expect(await warmExpressions([{ source: 'let never = 1; never', vector: false }], -1)).toBe(0)
  })
})

describe('a script for the units of a text', () => {
  beforeAll(loadExpressionEngine)
  const amounts = (source: string, selectorValues = [10, 20, 30]) =>
    runTextSelectorExpression('t', source, { selectorValues, globalFrame: 30, fps: 30, seed: 0 })

  // Frame 30 is 1 s and textIndex starts at 1, so the first unit gets 1 / 3 * 300 + 10 + 1 = 111.
  // Of a list the first number counts. One unit without a number, here the third, fails the whole
  // run.
  it.each([
    ['textIndex / textTotal * 300 + selectorValue + time', { values: [111, 221, 331] }],
    ['[textIndex * 2, 5]', { values: [2, 4, 6] }],
    ['textIndex < 3 ? 1 : 0 / 0', { error: 'The expression does not return a number here' }],
    ['textIndex.', { error: 'Unexpected token (1:10)' }],
  ])('%s', (source, answer) => {
    expect(amounts(source)).toEqual(answer)
  })

  it('runs for at most 4096 of them, each with chance of its own', () => {
    const answer = amounts('random(100)', new Array(5000).fill(0))
    // As many distinct values as units show that no two of them drew the same number.
    expect('values' in answer && [answer.values.length, new Set(answer.values).size]).toEqual([4096, 4096])
    expect(amounts('1', [])).toEqual({ values: [] })
  })
})
