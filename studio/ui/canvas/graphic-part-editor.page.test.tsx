/*
 * Drives the part editor and the window of an effect through real pointer and key events, then
 * checks what was stored. The first test puts part boxes into the cache itself, as no scene is
 * drawn to tell them. Distances are in px of the screen, and the shown canvas is half its size, so
 * expected values are worked back through that factor and the scale of the scene.
 */
import { act } from 'react'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { SelectionStore } from '@/document/core/selection-store'
import type { GraphicItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { makeSolid } from '@/render/frame/frame-fixture'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { CanvasEditingStore } from './canvas-editing-store'
import {
  drag,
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
  await act(() => CanvasEditingStore.getState().stopEditing())
  await removeGizmos()
})

const graphic = makeSolid('graphic', '', {
  type: 'graphic',
  values: {},
  sourceWidth: 160,
  sourceHeight: 90,
  scene: { projectId: 'film', revision: 'a', width: 160, height: 90, fps: 30, durationFrames: 300 },
  transform: { x: 0, y: 0, width: 640, height: 360 },
})
const partsOf = () => (itemOf('graphic') as GraphicItem).parts
const doubleClick = (element: Element) =>
  act(() => element.dispatchEvent(new MouseEvent('dblclick', { bubbles: true })))

it('moves, turns and rewords the parts of a graphic where the scene has them', async () => {
  openTestProject(PROJECT, { items: [graphic] })
  await showGizmos()
  await doubleClick(find('[data-item-id="graphic"]'))
  // The key joins the item's id and the scene's revision, and '0' is the frame of the scene as
  // text. The editor finds no boxes if either differs.
  await act(() =>
    partBoxCache.set('graphic:a', '0', [
      { id: 'card', x: 0, y: 0, width: 160, height: 90 },
      { id: 'title', x: 40, y: 20, width: 40, height: 10, text: 'Dusk' },
    ]),
  )
  const title = find('[data-part="title"]')
  // The middle of the title is (60, 25) in the scene. The layer shows the scene four times as
  // large, (240, 100), and the screen halves that to (120, 50).
  expect(middleOf(title)).toEqual({ x: PLAYER.left + 120, y: PLAYER.top + 50 })
  await drag(title, [
    [4, 0],
    [20, -10],
  ])
  // 20 px of the screen are 40 of the canvas and 10 of the scene.
  expect(partsOf()).toEqual({ title: { x: 10, y: -5 } })
  expect(middleOf(title)).toEqual({ x: PLAYER.left + 140, y: PLAYER.top + 40 })

  const turn = find('[data-gizmo="graphic-part-gizmo"] [data-handle="rotate"]')
  const { x, y } = middleOf(turn)
  const centre = middleOf(title)
  // Brings the handle from straight above the middle to the same distance right of it, a quarter
  // turn clockwise.
  await drag(turn, [[centre.x - x + (centre.y - y), centre.y - y]])
  expect(partsOf()!.title!.rotation).toBe(90)

  await doubleClick(title)
  const field = find<HTMLInputElement>('input')
  expect([field.value, document.activeElement]).toEqual(['Dusk', field])
  field.value = 'Dawn'
  await pressKey(field, 'Enter')
  expect(partsOf()!.title!.text).toBe('Dawn')
  await doubleClick(title)
  find<HTMLInputElement>('input').value = 'Noon'
  await pressKey(find('input'), 'Escape')
  expect(partsOf()!.title!.text).toBe('Dawn')
  // The move, the turn and 'Dawn' are one step each; the words given up with Escape add none.
  expect(HistoryStore.getState().undoStack).toHaveLength(3)

  await pressKey(title, 'Escape')
  expect(findAll('[data-part]')).toEqual([])
})

it('drags the window of an effect', async () => {
  const params = {
    shape: 'rectangle',
    centerX: 0.5,
    centerY: 0.5,
    sizeX: 0.5,
    sizeY: 0.5,
    rotation: 0,
    feather: 0.1,
  }
  const effects = [{ id: 'fx', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-power-window', params } }]
  openTestProject(PROJECT, {
    items: [makeSolid('shape', '#fff', { effects, transform: { width: 600, height: 300 } })],
  })
  SelectionStore.getState().selectItems(['shape'])
  await showGizmos()
  await drag(find('[data-knob="window-east"]'), [
    [5, 0],
    [32, 0],
  ])
  await drag(find('[data-knob="window-center"]'), [[0, 18]])
  // Fractions of the frame, not of the 600 px layer: 32 of 320 px is 0.1, and the opposite side
  // moves as well, so sizeX gains 0.2.
  expect(itemOf('shape').effects![0]!.effect.params).toEqual({ ...params, sizeX: 0.7, centerY: 0.6 })
  expect(HistoryStore.getState().undoStack).toHaveLength(2)
  await drag(find('[data-knob="window-center"]'), [[0, 900]])
  expect(itemOf('shape').effects![0]!.effect.params.centerY).toBe(1)
})
