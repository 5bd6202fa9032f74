import { expect, it } from 'vitest'
import type { TextMeasurer } from '@/text/records'
import { compileScenePlan } from './compile-scene'
import { evaluatePlanScript } from './evaluate-script'

const CANVAS = { width: 1920, height: 1080, fps: 30 }

async function compile(source: string) {
  const evaluated = await evaluatePlanScript(source, { canvas: CANVAS, duration: 5 })
  if (!evaluated.ok) throw new Error(evaluated.message)
  const compiled = compileScenePlan(evaluated.plan, {
    canvas: CANVAS,
    safe: { left: 0, top: 0, ...CANVAS },
    durationFrames: 150,
    measurer: {} as TextMeasurer,
    newId: () => crypto.randomUUID(),
    takenIds: new Set<string>(),
    existingIds: {},
    existingCompositionIds: new Map(),
    shaderLibrary: [],
    projectShaders: [],
    assetOf: () => ({ kind: 'image', width: 3840, height: 2160, fps: 0, durationSeconds: 0 }),
  })
  if (!compiled.ok) throw new Error(compiled.issues[0]!.message)
  return compiled.scene
}

it('zooms to the size it is told, never off the picture, and back', async () => {
  const { keyframes } = await compile(`
    const shot = plate('shot')
    anim.zoom(region(shot, [0, 0, 400, 200]), { at: 0, duration: 1, scale: 2 })
    anim.zoom(region(shot, [1920, 1080, 400, 200]), { at: 2, duration: 1, scale: 3 })
    anim.zoom(shot, { at: 4, duration: 0.5, scale: 1 })`)
  const valuesOf = (lane: string) =>
    keyframes.flatMap(({ property, value }) => (property === lane ? [Math.round(Number(value))] : []))
  expect(valuesOf('layerScale')).toEqual([1, 2, 2, 3, 3, 1])
  expect(valuesOf('x')).toEqual([0, 960, 960, -300, -300, 0])
  expect(valuesOf('y')).toEqual([0, 540, 540, -150, -150, 0])
})

const LOGO = `<svg viewBox="0 0 100 50"><g id="left"><rect width="20" height="50" fill="red"/>
  <g><circle cx="40" cy="25" r="10"/></g></g><path id="bar" d="M60 0H100V50H60Z" fill="#00ff00"/></svg>`

it('builds a logo out of its groups and parts, flat and solid', async () => {
  const { layers, itemIds } = await compile(`
    const drawing = ${JSON.stringify(LOGO)}
    svg(drawing, { id: 'logo', width: 400, x: 100, role: 'ui' })
    turntable(logo3d(drawing, { id: 'solid', height: 100, material: { metal: 1 } }), { at: 0 })`)
  expect(Object.keys(itemIds).slice(0, 6)).toEqual([
    ...['logo', 'logo.g1', 'logo.1', 'logo.g2', 'logo.2', 'logo.3'],
  ])
  const layerOf = (name: string) => layers.find(({ node }) => node === name)
  expect(layerOf('logo.2')!.parent).toBe('logo.g2')
  expect(layerOf('logo.3')).toMatchObject({
    parent: 'logo',
    item: { label: 'bar', fillColor: '#00ff00', ui: true, transform: { x: 220, width: 160, height: 200 } },
  })
  expect(layerOf('solid.1')).toMatchObject({
    inParentPlane: true,
    item: { threeD: true, extrusion: { depth: 40 }, material: { metal: 1 } },
  })
  expect(layerOf('solid.g2')!.item.threeD).toBe(true)
  expect(layerOf('solid.3')!.item).toMatchObject({ transform: { z: -1 }, extrusion: { depth: 42 } })
  await expect(compile("svg('<svg><path d=', { id: 'broken' })")).rejects.toThrow('broken')
})

it('turns a group with all that lies flat in it', async () => {
  const { layers } = await compile(`
    turntable(group([rect()], { id: 'card' }), { at: 0 })
    turntable(group([rect({ z: 50 })], { id: 'deep' }), { at: 0 })`)
  const isWhole = (name: string) => layers.find(({ node }) => node === name)?.item.groupStyle?.compositeAsOne
  expect([isWhole('card'), isWhole('deep')]).toEqual([true, undefined])
})
