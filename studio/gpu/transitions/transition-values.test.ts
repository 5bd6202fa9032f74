/*
 * Follows a transition's settings from their check, through values scaled to the canvas, to the
 * packed numbers a look's shader reads. Progress and easing are tested beside them, since a curve
 * that overshoots is allowed for some presentations only. Expected numbers are worked out for
 * small canvases and short transitions, so a changed default or limit shows up here.
 */
import { expect, it } from 'vitest'
import type { CanvasSettings } from '@/animation/records'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import type { EasingConfig, Transition } from '@/document/records'
import type { CompiledShader } from '../records'
import { directionIndexOf } from './look-record'
import { transitionShaders } from './shader-catalogue'
import { checkTransitionEasing, checkTransitionSettings, transitionCurveOf } from './transition-settings'
import {
  shaderTransitionValues,
  transitionProgressAt,
  transitionProgressEasing,
  transitionValuesAt,
} from './transition-values'

/**
 * Both y handles lie above 1, which drives the curve past its end.
 */
const overshooting: EasingConfig = { type: 'cubic-bezier', bezier: { x1: 0.3, y1: 1.8, x2: 0.6, y2: 1.4 } }
/**
 * 960 drawn pixels for 1920 logical ones: lengths are halved.
 */
const halfSize = { width: 960, logicalWidth: 1920, fps: 30 } as CanvasSettings

/**
 * Spreads the packed block into a plain array, so that `toEqual` compares numbers and not array
 * types.
 */
const pack = (id: string, values: Record<string, unknown> = {}, progress = 0.5, direction = 0) => [
  ...transitionShaders.get(id)!.packUniforms(progress, 320, 180, direction, values),
]

it.each([...transitionShaders.keys()])('%s packs its whole block, whatever its settings hold', (id) => {
  const record = transitionShaders.get(id)!
  const keys = [
    'strength',
    'samples',
    'columns',
    'slats',
    'stagger',
    'zoom',
    'color',
    'intensity',
    'maxBlockSize',
  ]
  // Each kind of junk goes into all the keys at once; a look ignores the keys it doesn't know.
  for (const junk of [undefined, Number.NaN, -1e9, 'text', null, []]) {
    const block = pack(id, Object.fromEntries(keys.map((key) => [key, junk])))
    // `uniformSize` counts bytes and a float takes four. A block of another length would no longer
    // match what the shader declares.
    expect(block).toHaveLength(record.uniformSize / 4)
    expect(block.every(Number.isFinite)).toBe(true)
  }
})

it('lists every look as its presentation is listed', () => {
  for (const { id, name, category, hasDirection } of transitionShaders.values()) {
    expect(transitionDefinition(id)).toMatchObject({ label: name, category, hasDirection })
  }
})

it('packs defaults for what is missing, and directions by their place', () => {
  // Slot 3 follows progress, width and height. The comparison is loose because 0.9 has no exact
  // 32-bit float.
  expect(pack('smoothCut')[3]).toBeCloseTo(0.9)
  // An explicit 0 must survive and not be taken for a missing value.
  expect(pack('smoothCut', { strength: 0 })[3]).toBe(0)
  // One sample is raised to the least allowed, two.
  expect(pack('radialBlur', { samples: 1 })[5]).toBe(2)
  expect(pack('wipe', {}, 0.5, directionIndexOf('from-bottom'))).toEqual([0.5, 320, 180, 3])
  expect(directionIndexOf(undefined)).toBe(0)
  // Slot 1 holds the block as a share of the width: 48 of 320 pixels is 0.15 in the middle,
  // shrinking to a single pixel at both ends.
  const blockWidth = (progress: number) => Math.round(pack('pixelate', {}, progress)[1]! * 320)
  expect([0, 0.5, 1].map(blockWidth)).toEqual([1, 48, 1])
})

it('eases progress, and lets only slides pass their ends', () => {
  const at = (presentation: string, frame: number, easing?: EasingConfig) =>
    transitionProgressAt({ presentation, timing: 'linear', easing } as Transition, frame, 20)
  // The transition lasts 20 frames, so frame 5 is a quarter of the way.
  expect([0, 5, 10, 20].map((frame) => at('wipe', frame))).toEqual([0, 0.25, 0.5, 1])
  // At frame 18 of 20 the same curve is past its end: the slide keeps the excess, the wipe is held
  // at 1.
  expect(at('slide', 18, overshooting)).toBeGreaterThan(1)
  expect(at('wipe', 18, overshooting)).toBe(1)
  expect([0, 0.5, 1].map(transitionProgressEasing)).toEqual([0, 0.5, 1])
})

it('gives lengths in pixels of the drawn canvas and colours as numbers', () => {
  const valuesOf = (presentation: string, properties?: Transition['properties']) =>
    transitionValuesAt({ transition: { presentation, properties } as Transition }, 0, halfSize)
  // The block size isn't given, so its default arrives halved, 15 drawn pixels for 30 authored
  // ones. The intensity is no length and stays 2.
  expect(valuesOf('glitch', { intensity: 2 })).toEqual({ intensity: 2, blockSize: 15 })
  expect(valuesOf('dipToColorDissolve', { color: '#ff0000' })).toEqual({ color: [1, 0, 0] })
  // 4 px and 400 px are the limits of the authored size.
  expect(pack('glitch', valuesOf('glitch', { blockSize: 1 }))[4]).toBe(2)
  // 3840 drawn pixels for 1920 logical ones double every length: 900 is limited to 400 first and
  // then becomes 800. Limiting after the scaling would give 400.
  const doubled = { ...halfSize, width: 3840 } as CanvasSettings
  const largest = { presentation: 'iris', properties: { edgeSoftness: 900 } } as unknown as Transition
  expect(pack('iris', transitionValuesAt({ transition: largest }, 0, doubled))[3]).toBe(800)

  const shader = {
    params: { width: { unit: 'px', default: 40 }, speed: { default: 2 } },
  } as unknown as CompiledShader
  // The width falls back to its default of 40 and is halved to 20, while the speed has no unit and
  // keeps the given 3. Frame 45 at 30 fps is 1.5 seconds in, and 0.5 seconds after the start at
  // frame 30.
  const at = { frame: 45, fps: 30, transitionStart: 30, scale: 0.5 }
  expect(shaderTransitionValues(shader, { speed: 3 }, at)).toEqual({
    width: 20,
    speed: 3,
    lengthScale: 0.5,
    fxFps: 30,
    fxTime: 1.5,
    fxLayerTime: 0.5,
  })
})

it('accepts the settings and curves that a presentation takes', () => {
  expect(checkTransitionSettings({ slats: 12 }, 'blinds')).toEqual({ properties: { slats: 12 } })
  expect(checkTransitionSettings({ color: '#A0b1c2' }, 'dipToColorDissolve')).toHaveProperty('properties')
  // The string '12' is refused although its number would fit: nothing is converted. An unknown
  // setting gets the list of valid ones, or a note that there are none.
  for (const [presentation, properties, problem] of [
    ['blinds', { slats: 99 }, '"slats" is a number from 1 to 40.'],
    ['blinds', { slats: '12' }, '"slats" is a number from 1 to 40.'],
    ['dipToColorDissolve', { color: 'red' }, '"color" is a color: write it as #rrggbb.'],
    ['blinds', { zoom: 2 }, 'Blinds has no setting "zoom"; it has slats, stagger.'],
    ['wipe', { zoom: 2 }, 'Wipe has no setting "zoom"; it has no settings.'],
  ] as const) {
    expect(checkTransitionSettings(properties, presentation)).toEqual({ problem })
  }
  expect(checkTransitionEasing(overshooting, 'slide')).toBeNull()
  expect(checkTransitionEasing(overshooting, 'wipe')).toContain("Wipe can't overshoot")
  // An ease-in bends between 0 and 1 without leaving them, so even a wipe takes it.
  expect(checkTransitionEasing({ type: 'ease-in' }, 'wipe')).toBeNull()
  expect(transitionCurveOf(overshooting)).toEqual(overshooting)
  // A bezier type without its handles and an unknown type both end as null.
  expect(transitionCurveOf({ type: 'cubic-bezier' })).toBeNull()
  expect(transitionCurveOf({ type: 'wobbly' })).toBeNull()
})
