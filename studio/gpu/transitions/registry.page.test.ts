/*
 * Draws the canvas looks of the shared registry with real 2D contexts and checks single pixels,
 * then checks the registry's own bookkeeping and the choice between GPU, canvas, composition and
 * cut. The looks to test are read from the registry while the module loads, so a newly registered
 * canvas look is tested without being named here. Tests that add or remove entries use a registry
 * of their own, which leaves the shared one as it was.
 */
import { expect, it, vi } from 'vitest'
import type { CanvasSettings } from '@/animation/records'
import type { Transition } from '@/document/records'
import { pixelAt, TEST_SIZE, testCanvas } from '../pixels-fixture'
import { drawCanvasTransition, resolveTransitionRoute } from './draw-transition'
import { TransitionRegistry, transitionRegistry } from './registry'
import { shaderTransitionKey } from './shader-transitions'

const { width, height } = TEST_SIZE
const red = testCanvas('#c02000')
const blue = testCanvas('#0040c0')
/**
 * Gathered outside the tests because `it.each` needs its list while the tests are being declared.
 */
const drawnOnCanvas = transitionRegistry
  .getIds()
  .filter((id) => transitionRegistry.getRenderer(id)?.renderCanvas !== undefined)

const CORNERS = [
  [0, 0],
  [width - 1, 0],
  [0, height - 1],
  [width - 1, height - 1],
  [width / 2, height / 2],
] as const

it.each(drawnOnCanvas.filter((id) => id !== 'chromatic'))(
  '%s shows the one clip alone first and the other last, and leaves the context as it was',
  (id) => {
    // The clips cover different strips, so a trace of the wrong one shows: the top right corner is
    // covered only in `landscape`, the bottom left only in `portrait`.
    const portrait = testCanvas((context) => context.drawImage(red, 0, 0, width / 4, height))
    const landscape = testCanvas((context) => context.drawImage(blue, 0, 0, width, height / 4))
    for (const [progress, shown] of [
      [0, portrait],
      [1, landscape],
    ] as const) {
      const canvas = testCanvas((context) => {
        transitionRegistry.getRenderer(id)!.renderCanvas!(context, portrait, landscape, progress)
        // Checked within the callback, right after drawing, while the look's own context is still
        // at hand.
        expect([context.globalAlpha, context.globalCompositeOperation]).toEqual([1, 'source-over'])
        expect(context.getTransform().isIdentity).toBe(true)
      })
      for (const [x, y] of CORNERS) {
        const expected = pixelAt(shown, x, y)
        const near = pixelAt(canvas, x, y).every(
          (value, channel) => Math.abs(value - expected[channel]!) <= 1,
        )
        // Progress and place stand on both sides so that a failure tells where it happened.
        expect([progress, x, y, near]).toEqual([progress, x, y, true])
      }
    }
  },
)

it('opens wipes and shapes where they should be open', () => {
  const isOpen = (id: string, progress: number, [x, y]: readonly [number, number], direction?: string) => {
    const canvas = testCanvas((context) =>
      transitionRegistry.getRenderer(id)!.renderCanvas!(context, red, blue, progress, direction),
    )
    // Red above blue means that the outgoing clip still shows there; green tells nothing and is
    // skipped.
    const [redPart, , bluePart] = pixelAt(canvas, Math.floor(x * width), Math.floor(y * height))
    return bluePart > redPart
  }
  // Each row holds a place that must be open and one that must still be closed. A clock wipe at
  // 0.25, for example, has swept the top right quarter, so (0.75, 0.25) is open and (0.75, 0.75)
  // is not.
  for (const [id, progress, open, closed, direction] of [
    ['clockWipe', 0.25, [0.75, 0.25], [0.75, 0.75]],
    ['bandWipe', 0.17, [0.1, 0.05], [0.95, 0.15]],
    ['venetianBlindWipe', 0.5, [0.5, 0.18], [0.5, 0.12]],
    ['centerWipe', 0.5, [0.5, 0.5], [0.1, 0.5]],
    ['edgeWipe', 0.5, [0.5, 0.9], [0.5, 0.1], 'from-bottom'],
    ['irisCross', 0.1, [0.5, 0.5], [0.1, 0.1]],
    ['irisTriangle', 0.4, [0.5, 0.2], [0.1, 0.2]],
    ['shapeTriangleRight', 0.3, [0.95, 0.1], [0.05, 0.1]],
  ] as const) {
    expect([id, isOpen(id, progress, open, direction), isOpen(id, progress, closed, direction)]).toEqual([
      id,
      true,
      false,
    ])
  }
})

it('covers the frame in blocks to its edge, and shows the next clip alone within the iris', () => {
  const drawnAt = (id: string, x: number) =>
    pixelAt(
      testCanvas((context) => transitionRegistry.getRenderer(id)!.renderCanvas!(context, red, blue, 0.5)),
      x,
      height / 2,
    )
  // Opaque in the last column too: blocks that stop short of the edge would leave it clear.
  expect(drawnAt('pixelate', width - 1)[3]).toBe(255)
  const [redPart, , bluePart] = drawnAt('iris', width / 2)
  // The incoming blue holds no red, so any red here would come from the outgoing clip.
  expect([redPart, bluePart]).toEqual([0, pixelAt(blue)[2]])
})

it('keeps the place of an entry that is registered again, and says so', () => {
  // Keeps the expected warning out of the test output and records it for the check below.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const registry = new TransitionRegistry()
  const definition = transitionRegistry.getDefinition('wipe')!
  const renderer = { gpuTransitionId: 'wipe' }
  registry.register('first', definition, {})
  registry.register('second', definition, {})
  registry.register('first', definition, renderer)
  expect(registry.getIds()).toEqual(['first', 'second'])
  expect(registry.getRenderer('first')).toBe(renderer)
  expect(warn.mock.calls).toEqual([['[TransitionRegistry] Transition "first" is being overwritten']])
  // The second removal finds nothing and says so; "second" is the one entry left.
  expect([registry.unregister('first'), registry.unregister('first'), registry.size]).toEqual([
    true,
    false,
    1,
  ])
  warn.mockRestore()
})

it('draws on a canvas without a GPU, and cuts in the middle where nothing can draw', () => {
  const settings = { width, height, logicalWidth: width, logicalHeight: height, fps: 30 } as CanvasSettings
  const middleOf = (presentation: string, progress: number) => {
    const transition = { presentation } as Transition
    return pixelAt(
      testCanvas((context) =>
        drawCanvasTransition(context, { transition, progress }, red, blue, settings, null, 0),
      ),
    )
  }
  // Half of (192, 32, 0) and half of (0, 64, 192) make (96, 48, 96).
  expect(middleOf('dissolve', 0.5)).toEqual([96, 48, 96, 255])
  // The cut falls at exactly 0.5, which already belongs to the incoming clip.
  expect([middleOf('unheard-of', 0.49), middleOf('unheard-of', 0.5)]).toEqual([pixelAt(red), pixelAt(blue)])
})

it('tells by which route a transition draws', () => {
  const withGpu = { gpuAvailable: true, hasGpuTransition: (id: string) => id !== shaderTransitionKey('gone') }
  // Claims to have every shader, so only the absent GPU can turn the route away from it.
  const without = { gpuAvailable: false, hasGpuTransition: () => true }
  const shader = (shaderId: string) => ({ presentation: 'shader', shaderId }) as Transition
  expect(resolveTransitionRoute('glitch', withGpu)).toBe('gpu')
  expect(resolveTransitionRoute('glitch', without)).toBe('canvas')
  expect(resolveTransitionRoute('none', withGpu)).toBe('canvas')
  // The stub says yes to this id as well, so an unregistered presentation has to be turned down on
  // other grounds.
  expect(resolveTransitionRoute('unheard-of', withGpu)).toBe('cut')
  expect(resolveTransitionRoute('shader', withGpu, shader('mine'))).toBe('gpu')
  expect(resolveTransitionRoute('shader', withGpu, shader('gone'))).toBe('cut')
  // Where `glitch` falls back to the canvas, a project's shader has nothing to fall back to and
  // cuts.
  expect(resolveTransitionRoute('shader', without, shader('mine'))).toBe('cut')
  expect(resolveTransitionRoute('composition', without, { compositionId: 'c' } as Transition)).toBe(
    'composition',
  )
})
