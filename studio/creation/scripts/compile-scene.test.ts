/*
 * Runs plan scripts end to end: `compile` evaluates a script's source, compiles the plan that
 * comes out and hands back the scene, from which the tests read layers, keyframes, edits and ids.
 * A script that fails to evaluate and a plan that is refused both end as a thrown error, so a
 * refusal is tested as a rejected promise. Canvas, text measurer and assets are fixed here, which
 * lets the expected frames and pixels be worked out by hand.
 */
import { expect, it } from 'vitest'
import type { TextMeasurer } from '@/text/records'
import { compileScenePlan } from './compile-scene'
import { evaluatePlanScript } from './evaluate-script'

/**
 * One second is 30 frames. Layer positions count from the middle, so the canvas edges lie at 960
 * and 540.
 */
const CANVAS = { width: 1920, height: 1080, fps: 30 }

async function compile(source: string) {
  const evaluated = await evaluatePlanScript(source, { canvas: CANVAS, duration: 5 })
  if (!evaluated.ok) throw new Error(evaluated.message)
  // The two lengths have to agree: `duration: 5` for the script is the 150 frames given here at 30
  // fps.
  const compiled = compileScenePlan(evaluated.plan, {
    canvas: CANVAS,
    safe: { left: 0, top: 0, ...CANVAS },
    durationFrames: 150,
    measurer: {
      measure: (text: string) => text.length * 30,
      fontMetrics: () => ({ ascent: 40, descent: 10 }),
    } as unknown as TextMeasurer,
    // Taken and existing ids are empty, so a layer's item id is its node's name and an expectation
    // such as `prop("dot", "y")` can spell it out.
    newId: () => crypto.randomUUID(),
    takenIds: new Set<string>(),
    // Lengthens one short id and echoes other names, so a test can tell a layer of before from a
    // node of the script.
    layerIdOf: (name) => (name === 'c0ffee' ? 'c0ffee00-1111' : name),
    existingIds: {},
    existingCompositionIds: new Map(),
    shaderLibrary: [],
    projectShaders: [],
    // Any asset id gives a picture twice as wide and high as the canvas, so picture pixels halve
    // on screen.
    assetOf: () => ({ kind: 'image', width: 3840, height: 2160, fps: 0, durationSeconds: 0 }),
  })
  // Carries the first issue alone; a test cannot see further ones through this message.
  if (!compiled.ok) throw new Error(compiled.issues[0]!.message)
  return compiled.scene
}

it('zooms to the size it is told, never off the picture, and back', async () => {
  const { keyframes } = await compile(`
    const shot = plate('shot')
    anim.zoom(region(shot, [0, 0, 400, 200]), { at: 0, duration: 1, scale: 2 })
    anim.zoom(region(shot, [1920, 1080, 400, 200]), { at: 2, duration: 1, scale: 3 })
    anim.zoom(shot, { at: 4, duration: 0.5, scale: 1 })`)
  // Gathers a lane over the whole scene, whatever layer the keys sit on, so a script should
  // animate that lane on one layer. Rounding drops what floating-point arithmetic leaves behind.
  const valuesOf = (lane: string) =>
    keyframes.flatMap(({ property, value }) => (property === lane ? [Math.round(Number(value))] : []))
  expect(valuesOf('layerScale')).toEqual([1, 2, 2, 3, 3, 1])
  // The first region's middle lies 860 px left of the canvas middle, so centring it at scale 2
  // would take 1720; the picture overhangs by 960, which is the limit. The second lies 100 px to
  // the right, and 100 × 3 gives -300, within the limit.
  expect(valuesOf('x')).toEqual([0, 960, 960, -300, -300, 0])
  expect(valuesOf('y')).toEqual([0, 540, 540, -150, -150, 0])
})

// The doubled middle value is the point: one key ends the first move, the next starts the second
// from the same value. The `rotationY` row also calls `turntable` on a node that is created after
// it, and the `x` row slides from 300 by 200 to 100.
it.each([
  [
    'counterValue',
    [0, 50, 50, 100],
    'const n = counter(); anim.count(n, { at: 0, to: 50 }); anim.count(n, { at: 3, to: 100 })',
  ],
  [
    'textColor',
    ['#ffffff', '#ff0000', '#ff0000', '#00ff00'],
    "const t = text('a'); for (const to of ['#ff0000', '#00ff00']) anim.color(t, 'textColor', { at: to === '#ff0000' ? 0 : 3, to })",
  ],
  [
    'rotationY',
    [0, 360, 360, 720],
    'for (const at of [0, 2]) turntable("a", { at, duration: 1 }); rect({ id: "a" })',
  ],
  [
    'fontAxis:wght',
    [700, 900, 900, 300],
    `const t = text('a', { fontWeight: 'bold' }); anim.fontAxis(t, 'wght', { at: 0, to: 900 })
     anim.fontAxis(t, 'wght', { at: 3, to: 300 })`,
  ],
  [
    'x',
    [0, 300, 300, 100],
    `const t = rect(); anim.keyframes(t, 'x', [{ at: 0, value: 0 }, { at: 1, value: 300 }])
     anim.slideOut(t, { to: 'left', distance: 200 })`,
  ],
  // From 1000 px away to 500, then the lens halves: the subject keeps its size at 250 px.
  [
    'z',
    [-1000, -500, -500, -250],
    `const cam = camera({ zoom: 1000, position: [0, 0, -1000], pointOfInterest: [0, 0, 0] })
     anim.cameraFlight(cam, { at: 0, duration: 1, position: [0, 0, -500] })
     anim.dollyZoom(cam, { at: 2, duration: 1, zoom: 500 })`,
  ],
])('goes on with %s from where the call before left it', async (lane, values, source) => {
  const { keyframes } = await compile(source)
  expect(keyframes.flatMap(({ property, value }) => (property === lane ? [value] : []))).toEqual(values)
})

it('lets what has no length last to the end of the scene', async () => {
  const { layers } = await compile(`rect({ id: 'ground' }); text('Last', { id: 'late', at: 12 })
    beats([{ id: 'one', duration: 8, build() { text('a', { at: 7 }) } }])`)
  const spans = layers.map(({ node, item }) => [node, item.from, item.durationInFrames])
  // `late` starts at 12 s, frame 360, and its 150 frames push the end of the scene from 150 to
  // 510, which `ground` then fills. The text inside the beat is missing here, as it belongs to the
  // beat's own composition.
  expect(spans).toEqual([
    ['ground', 0, 510],
    ['late', 360, 150],
    ['one', 0, 240],
  ])
})

it('keys a layer at its own start and end, also between two frames', async () => {
  const keysAt = async (first: number, last: number) => {
    // 1.25 s is frame 37.5 and rounds to 38, so the bar runs from 1.27 s to 3.27 s. A key at 3.25
    // s rounds to frame 98, one past the end, and has to land on the last frame, 59.
    const source = `const bar = rect({ name: 'Bar', at: 1.25, duration: 2 })
      anim.keyframes(bar, 'opacity', [{ at: ${first}, value: 0 }, { at: ${last}, value: 1 }])`
    return (await compile(source)).keyframes.map(({ frame }) => frame)
  }
  expect(await keysAt(1.25, 3.25)).toEqual([0, 59])
  await expect(keysAt(1, 3.25)).rejects.toThrow('key 1 at 1 s is outside “Bar” (1.27 s to 3.27 s).')
})

const LOGO = `<svg viewBox="0 0 100 50"><g id="left"><rect width="20" height="50" fill="red"/>
  <g><circle cx="40" cy="25" r="10"/></g></g><path id="bar" d="M60 0H100V50H60Z" fill="#00ff00"/></svg>`

it('builds a logo out of its groups and parts, flat and solid', async () => {
  const { layers, itemIds } = await compile(`
    const drawing = ${JSON.stringify(LOGO)}
    svg(drawing, { id: 'logo', width: 400, x: 100, role: 'ui' })
    turntable(logo3d(drawing, { id: 'solid', height: 100, material: { metal: 1 } }), { at: 0 })`)
  // Groups and drawn parts are counted apart, `g1` and `g2` beside `1` to `3`, in the order of the
  // drawing. The slice stops before the layers of `solid`.
  expect(Object.keys(itemIds).slice(0, 6)).toEqual([
    ...['logo', 'logo.g1', 'logo.1', 'logo.g2', 'logo.2', 'logo.3'],
  ])
  const layerOf = (name: string) => layers.find(({ node }) => node === name)
  expect(layerOf('logo.2')!.parent).toBe('logo.g2')
  // At 400 px wide the drawing is scaled by 4. The bar spans 60 to 100, so its middle is 30 right
  // of the drawing's: 30 × 4 + 100 = 220.
  expect(layerOf('logo.3')).toMatchObject({
    parent: 'logo',
    item: { label: 'bar', fillColor: '#00ff00', ui: true, transform: { x: 220, width: 160, height: 200 } },
  })
  expect(layerOf('solid.1')).toMatchObject({
    inParentPlane: true,
    item: { threeD: true, extrusion: { depth: 40 }, material: { metal: 1 } },
  })
  expect(layerOf('solid.g2')!.item.threeD).toBe(true)
  // Parts of one solid differ in depth: the first is 40 deep, this one 42 and set at z -1.
  expect(layerOf('solid.3')!.item).toMatchObject({ transform: { z: -1 }, extrusion: { depth: 42 } })
  await expect(compile("svg('<svg><path d=', { id: 'broken' })")).rejects.toThrow('broken')
  // Text in a drawing is reported in `leftOut` while the rest still compiles; a drawing that
  // cannot be read is refused.
  const map = '<svg><rect width="9" height="9"/><text>North</text></svg>'
  const { leftOut } = await compile(`svg(${JSON.stringify(map)}, { id: 'map' })`)
  expect(leftOut).toEqual([expect.stringContaining('“map”: svg() leaves out text')])
})

it('turns a group with all that lies flat in it', async () => {
  const { layers } = await compile(`
    turntable(group([rect()], { id: 'card' }), { at: 0 })
    turntable(group([rect({ z: 50 })], { id: 'deep' }), { at: 0 })`)
  const isWhole = (name: string) => layers.find(({ node }) => node === name)?.item.groupStyle?.compositeAsOne
  // `deep` holds a layer at z 50, so drawing the group as one flat picture would lose that depth.
  expect([isWhole('card'), isWhole('deep')]).toEqual([true, undefined])
})

it('finds layers that were there before by the short ids that reads print', async () => {
  const { edits, expressions, behaviours } = await compile(`
    edit('c0ffee', { opacity: 0.5 })
    const dot = ellipse({ id: 'dot' })
    anim.behaviour(dot, { type: 'look-at', targetProperty: 'rotation', sourceItemId: 'c0ffee' })
    anim.expression(dot, 'x', 'prop("c0ffee", "x") + prop("dot", "y")')`)
  expect(edits).toMatchObject([{ itemId: 'c0ffee00-1111' }])
  // Both references go through the same lookup: the short id is lengthened, while `dot`, a node of
  // this script, keeps its own id.
  expect(expressions).toMatchObject([{ source: 'prop("c0ffee00-1111", "x") + prop("dot", "y")' }])
  expect(behaviours).toMatchObject([{ behaviour: { sourceItemId: 'c0ffee00-1111' } }])
})

it('gives a behaviour all that it leaves out, and refuses what none has', async () => {
  const move = (behaviour: string) => compile(`anim.behaviour(rect({ id: 'box' }), ${behaviour})`)
  expect((await move('{ type: "wiggle", targetProperty: "rotation" }')).behaviours).toMatchObject([
    { behaviour: { amplitude: 20, frequency: 2, seed: 0 } },
  ])
  // An unknown field is refused with a near name instead of being dropped, which would leave the
  // default amplitude in place unnoticed.
  await expect(move('{ type: "wiggle", targetProperty: "rotation", amplitud: 3 }')).rejects.toThrow(
    'did you mean `amplitude`?',
  )
})
