/*
 * Works the path's knobs by pointer, double click and arrow keys on a test project, and checks the
 * stored keys, the preview on the way and the number of undo steps.
 */
import { act } from 'react'
import { afterEach, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ItemKeyframes } from '@/document/records'
import { makeKeys, makeSolid } from '@/render/frame/frame-fixture'
import { openTestProject } from '@/render/preview/open-project-fixture'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { drag, find, findAll, middleOf, PROJECT, pressKey, removeGizmos, showGizmos } from './gizmo-fixture'

afterEach(removeGizmos)

/**
 * Read from the store at each call, since an edit puts a new container in place of the old.
 */
const keysNow = () => KeyframesStore.getState().getKeyframesForItem('layer')!
const positionsNow = () => keysNow().vectorProperties![0]!.keyframes

async function showLayer(keyframes: ItemKeyframes) {
  const transform = { width: 40, height: 40 }
  openTestProject(PROJECT, { items: [makeSolid('layer', '#fff', { transform })], keyframes: [keyframes] })
  SelectionStore.getState().selectItems(['layer'])
  await showGizmos()
}

/**
 * Keys at x 0, 100 and 200 on one height: a straight path without tangents.
 */
const alongTheTop = {
  itemId: 'layer',
  properties: [],
  vectorProperties: [
    {
      property: 'position',
      keyframes: [0, 20, 40].map((frame) => ({
        id: `at${frame}`,
        frame,
        value: { x: 5 * frame, y: -100 },
        easing: 'linear',
      })),
    },
  ],
} as ItemKeyframes

it('moves keys and bends the path between them, and the layer with it', async () => {
  await showLayer(alongTheTop)
  const shown: (number | undefined)[] = []
  const stop = PreviewOverrideStore.subscribe(({ preview }) => shown.push(preview.layer?.transform?.x))
  await drag(find('[data-knob="key-0"]'), [
    [5, 5],
    [-10, 20],
  ])
  stop()
  // Offsets count from the press, and one screen px is two of the canvas: -10 and 20 make -20 and
  // 40, so y goes from -100 to -60.
  expect(positionsNow()[0]!.value).toEqual({ x: -20, y: -60 })
  // The preview follows each move and is gone at the end, as there was none before.
  expect(shown).toEqual([10, -20, -20, undefined])

  await act(() => find('[data-knob="key-20"]').dispatchEvent(new MouseEvent('dblclick', { bubbles: true })))
  expect(positionsNow()[1]!.spatial!.tangentMode).toBe('smooth')
  const before = positionsNow()[1]!.spatial!
  const opposite = middleOf(find('[data-knob="in-20"]'))
  await drag(find('[data-knob="out-20"]'), [[0, 15]])
  expect(positionsNow()[1]!.spatial!.outTangent!.y).toBeCloseTo(before.outTangent!.y + 30, 2)
  // Smooth tangents mirror each other: one pulled down by 15 lifts the other by 15.
  expect(middleOf(find('[data-knob="in-20"]')).y).toBeCloseTo(opposite.y - 15, 1)
  await drag(find('[data-knob="out-20"]'), [[0, 15]], { altKey: true })
  // With Alt held the opposite tangent stays where the pull before had left it.
  expect(middleOf(find('[data-knob="in-20"]')).y).toBeCloseTo(opposite.y - 15, 1)
  // One step each for the moved key, the double click and the two pulled tangents; moves within a
  // drag add none.
  expect(HistoryStore.getState().undoStack).toHaveLength(4)
})

it('moves keys of single coordinates by the arrows, and shows none for a layer that rests', async () => {
  await showLayer(
    makeKeys('layer', {
      x: [
        [0, 0],
        [30, 90],
      ],
    }),
  )
  await pressKey(find('[data-knob="key-30"]'), 'ArrowLeft', { shiftKey: true })
  // An arrow with Shift goes 10 px: 90 becomes 80, and the key at 0 stays.
  expect(keysNow().properties[0]!.keyframes.map(({ value }) => value)).toEqual([0, 80])
  await act(() => KeyframesStore.getState()._removeKeyframesForItems(['layer']))
  expect(findAll('[data-gizmo="motion-path"], .quobrix-knob')).toEqual([])
})
