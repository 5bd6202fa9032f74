/*
 * Exercises the editors that work by hand on the picture: liquify strokes, mesh points, pinned
 * corners and a sketched motion. Each test opens a project with one layer, shows the gizmos,
 * starts an editing mode and then drags or presses keys. What counts is the stored result, the
 * number of undo steps and whether the editing ends. The player shows the canvas at half size, 320
 * px of the screen for 640 of the canvas.
 */
import { act } from 'react'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { EffectValues } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { parseLiquifyStrokes } from '@/effects/distort/liquify'
import { makeSolid } from '@/render/frame/frame-fixture'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasEditingStore } from './canvas-editing-store'
import {
  drag,
  dragFrom,
  find,
  findAll,
  middleOf,
  PLAYER,
  PROJECT,
  pressKey,
  removeGizmos,
  showGizmos,
} from './gizmo-fixture'

beforeAll(registerBuiltInEffects)
afterEach(async () => {
  await act(() => {
    // The stores outlive a test, so playback is put back to frame 0; the motion sketch expects its
    // first key there.
    PlaybackStore.setState({ isPlaying: false, currentFrame: 0 })
    CanvasEditingStore.getState().stopEditing()
  })
  await removeGizmos()
})

const params = () => itemOf('layer').effects![0]!.effect.params
const steps = () => HistoryStore.getState().undoStack.length

async function openEffect(gpuEffectType: string, own: EffectValues = {}) {
  const effect = { type: 'gpu-effect' as const, gpuEffectType, params: own }
  const transform = { x: 0, y: 0, width: 100, height: 100 }
  openTestProject(PROJECT, {
    items: [makeSolid('layer', '#ff0000', { transform, effects: [{ id: 'e', enabled: true, effect }] })],
  })
  await showGizmos()
  await act(() =>
    CanvasEditingStore.getState().startEditing({ kind: 'effect', itemId: 'layer', effectId: 'e' }),
  )
}

it('paints strokes in fractions of the frame, each as one undo step', async () => {
  await openEffect('gpu-liquify', { brushSize: 72, brushPressure: 80 })
  const middle = { x: PLAYER.left + PLAYER.width / 2, y: PLAYER.top + PLAYER.height / 2 }
  const ground = find('[data-gizmo="liquify"]')
  await dragFrom(ground, middle, [
    [16, 0],
    [32, 18],
  ])
  await dragFrom(ground, middle, [[0, 18]])
  const parsed = parseLiquifyStrokes(params().strokes)
  // 16 of 320 px across is 0.05, and 18 of 180 px down is 0.1, each added to the middle at 0.5.
  expect('painting' in parsed && parsed.painting).toMatchObject({
    strokes: [
      {
        tool: 'warp',
        size: 0.1,
        pressure: 80,
        points: [
          [0.5, 0.5],
          [0.55, 0.5],
          [0.6, 0.6],
        ],
      },
      { tool: 'warp' },
    ],
  })
  expect(steps()).toBe(2)
  // Once a stroke is stored, its preview must be gone, or it would go on covering the stored
  // effect.
  expect(PreviewOverrideStore.getState().preview).toEqual({})
})

it('moves a point of a mesh by the pointer and the arrow keys, and leaves with Escape', async () => {
  await openEffect('gpu-mesh-warp')
  // Seven rows of seven, counted from 0, so mesh33 is the one in the middle.
  expect(findAll('.quobrix-knob')).toHaveLength(49)
  await drag(find('[data-knob="mesh33"]'), [[32, -18]])
  await pressKey(find('[data-knob="mesh33"]'), 'ArrowLeft', { shiftKey: true })
  // The drag takes the point from (0.5, 0.5) to (0.6, 0.4). The arrow with Shift goes back 10 px
  // of the canvas, 10 / 640 = 0.0156, which leaves 0.5844.
  expect(params()).toEqual({ mesh33X: 0.5844, mesh33Y: 0.4 })
  expect(steps()).toBe(2)
  await pressKey(find('[data-knob="mesh33"]'), 'Escape')
  expect(find('[data-gizmo="selectable-item"]').dataset.itemId).toBe('layer')
})

it('pulls a corner of a pinned picture to the pointer, also where the layer was resized since', async () => {
  const rest = { x: 0, y: 0 }
  // The offsets were made for a box of 50 × 50, half the size the layer has now, so each counts
  // double on the canvas.
  const cornerPin = {
    topLeft: { x: 10, y: 0 },
    ...{ topRight: rest, bottomRight: rest, bottomLeft: rest },
    ...{ referenceWidth: 50, referenceHeight: 50 },
  }
  const transform = { x: 0, y: 0, width: 100, height: 100 }
  openTestProject(PROJECT, { items: [makeSolid('layer', '#ff0000', { transform, cornerPin })] })
  await showGizmos()
  await act(() => CanvasEditingStore.getState().startEditing({ kind: 'cornerPin', itemId: 'layer' }))
  const centre = { x: PLAYER.left + PLAYER.width / 2, y: PLAYER.top + PLAYER.height / 2 }
  // The layer's corner lies 50 px of the canvas left of and above the centre. The offset of 10
  // counts as 20, which leaves (-30, -50), or (-15, -25) on the screen.
  expect(middleOf(find('[data-knob="topLeft"]'))).toEqual({ x: centre.x - 15, y: centre.y - 25 })
  await drag(find('[data-knob="bottomRight"]'), [[20, 10]])
  // The two factors cancel out: 20 px of the screen are 40 of the canvas and 20 of the reference
  // box.
  expect(itemOf('layer').cornerPin).toEqual({ ...cornerPin, bottomRight: { x: 20, y: 10 } })
  expect(steps()).toBe(1)
  await pressKey(find('[data-knob="topLeft"]'), 'Enter')
  expect(CanvasEditingStore.getState().editing).toBeNull()
})

it('records the way of a layer that is dragged while the film plays', async () => {
  openTestProject(PROJECT, {
    items: [makeSolid('layer', '#ff0000', { transform: { x: 10, y: 0, width: 40, height: 40 } })],
  })
  await showGizmos()
  await act(() => CanvasEditingStore.getState().startEditing({ kind: 'motionSketch', itemId: 'layer' }))
  const played: boolean[] = []
  // Notes the playing state at each change of the store, frames included, so just the first and
  // the last entry tell anything.
  const stop = PlaybackStore.subscribe(({ isPlaying }) => played.push(isPlaying))
  // Stands in for the clock of the player: a frame for each step of the hand.
  let clock = requestAnimationFrame(function tick() {
    const { isPlaying, currentFrame, setCurrentFrame } = PlaybackStore.getState()
    if (isPlaying) setCurrentFrame(currentFrame + 1)
    clock = requestAnimationFrame(tick)
  })
  await drag(
    find('[data-gizmo="motion-sketch"]'),
    Array.from({ length: 12 }, (_, at) => [at * 5, at < 6 ? 0 : (at - 5) * 8]),
  )
  // The tick asks for itself again without end, so it has to be cancelled before the test goes on.
  cancelAnimationFrame(clock)
  stop()
  const [lane] = KeyframesStore.getState().getKeyframesForItem('layer')!.vectorProperties!
  expect(lane!.keyframes[0]).toMatchObject({ frame: 0, value: { x: 10, y: 0 } })
  // 55 and 48 px of the screen are 110 and 96 of the canvas, added to the start at (10, 0).
  expect(lane!.keyframes.at(-1)!.value).toEqual({ x: 120, y: 96 })
  // The press starts the film and the release stops it, and the whole path is one undo step.
  expect([played[0], played.at(-1), steps()]).toEqual([true, false, 1])
  expect(CanvasEditingStore.getState().editing).toBeNull()
})
