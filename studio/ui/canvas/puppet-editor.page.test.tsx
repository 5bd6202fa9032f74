/*
 * Works the puppet pin editor on a rendered canvas: clicks set pins, a drag bends the mesh and
 * makes keys, Delete takes a pin with its keys, and a press beside the layer ends the editing. The
 * steps share one open project and build on each other, so their order matters.
 */
import { act } from 'react'
import { afterEach, expect, it } from 'vitest'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ShapeItem } from '@/document/records'
import { makeSolid } from '@/render/frame/frame-fixture'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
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

afterEach(async () => {
  await act(() => CanvasEditingStore.getState().stopEditing())
  await removeGizmos()
})

const pinsOf = () => (itemOf('layer') as ShapeItem).puppet?.pins ?? []
const meshOf = () => find('.quobrix-puppet-mesh path').getAttribute('d')

it('sets pins on a layer, bends it by them at the playhead and takes them away with their keys', async () => {
  openTestProject(PROJECT, {
    items: [makeSolid('layer', '#fff', { transform: { width: 320, height: 180 } })],
  })
  await showGizmos()
  await act(() => CanvasEditingStore.getState().startEditing({ kind: 'puppet', itemId: 'layer' }))
  const at = (x: number, y: number) => ({ x: PLAYER.left + x, y: PLAYER.top + y })
  await dragFrom(find('[data-gizmo="puppet"]'), at(120, 90), [[0, 0]])
  await dragFrom(find('[data-gizmo="puppet"]'), at(200, 90), [[0, 0]])
  // The presses lie 80 px apart and the pins half a layer, so the layer is 160 px wide on the
  // screen, half its own 320.
  expect(pinsOf().map(({ x, y }) => [x, y])).toEqual([
    [0.25, 0.5],
    [0.75, 0.5],
  ])
  const atRest = meshOf()
  await drag(find('[data-knob="pin-1"]'), [
    [5, 0],
    [16, 18],
  ])
  // Drag steps count from the press, not from each other: 200 + 16 and 90 + 18.
  expect(middleOf(find('[data-knob="pin-1"]'))).toEqual(at(216, 108))
  expect(meshOf()).not.toBe(atRest)
  const keyed = () => KeyframesStore.getState().getKeyframesForItem('layer')?.properties ?? []
  // 16 of 160 px adds 0.1 to 0.75, and 18 of 90 px adds 0.2 to 0.5.
  expect(keyed().map(({ keyframes }) => Math.round(Number(keyframes[0]!.value) * 100))).toEqual([85, 70])

  await pressKey(find('[data-knob="pin-1"]'), 'Delete')
  expect([pinsOf().length, keyed().flatMap(({ keyframes }) => keyframes)]).toEqual([1, []])
  // This lies beyond the layer's top left corner, so no pin is set and the ground goes away.
  await dragFrom(find('[data-gizmo="puppet"]'), at(10, 10), [[0, 0]])
  expect(findAll('[data-gizmo="puppet"]')).toEqual([])
})
