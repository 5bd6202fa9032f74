/*
 * Checks which edit operations and history reports the Zod schemas accept, and what parsing adds
 * to them. The accepted rows compare the whole parsed result, while the refused ones look at the
 * issues or only at failure.
 */
import { describe, expect, it } from 'vitest'
import { editHistorySchema, editOperationSchema } from './timeline'

describe('edit operations', () => {
  // Each row pairs an operation with the fields that parsing should add or keep; an empty object
  // means it comes out as it went in. The row for `update_text` shows that blanks around the text
  // survive.
  it.each([
    [{ type: 'set_time_remap', itemId: 'a', keys: [] }, { extrapolation: 'hold' }],
    [{ type: 'set_parent', itemIds: ['a'], parentItemId: null }, { keep: 'world' }],
    [{ type: 'set_track_matte', itemIds: ['a'], matteItemId: 'b' }, { mode: 'alpha' }],
    [
      { type: 'set_rig', itemId: 'a', ik: { targetItemId: 'b' } },
      { ik: { targetItemId: 'b', bones: 2, weight: 1 } },
    ],
    [{ type: 'set_rig', itemId: 'a', follow: [{ itemId: 'b' }] }, { follow: [{ itemId: 'b', weight: 1 }] }],
    [{ type: 'update_text', itemId: 'a', text: ' two ' }, { text: ' two ' }],
    [{ type: 'set_layer_switches', itemIds: ['a'], motionBlur: false }, {}],
    [{ type: 'set_canvas', fps: 30 }, {}],
  ])('%j gets its defaults', (operation, filled) => {
    // `filled` is spread last and replaces nested objects whole, so the `ik` row has to repeat
    // `targetItemId` beside the defaults.
    expect(editOperationSchema.parse(operation)).toEqual({ ...operation, ...filled })
  })

  // A key that is present but undefined does not count as a change, nor does `relayout` by itself.
  it.each([
    [
      { type: 'set_layer_switches', itemIds: ['a'], threeD: undefined },
      'Specify threeD, motionBlur or collapseTransformations.',
    ],
    [
      { type: 'set_canvas', relayout: true },
      'Specify a canvas width, height, backgroundColor, colorSpace, colorBlending, textParentScale or motionBlur.',
    ],
  ])('%j changes nothing', (operation, message) => {
    // The path is empty because the check belongs to the whole object and not to one field.
    expect(editOperationSchema.safeParse(operation).error?.issues).toMatchObject([{ path: [], message }])
  })

  it.each([
    { type: 'set_parent', itemIds: ['a'] },
    { type: 'set_canvas', width: 1921 },
    { type: 'create_sequence', name: '   ' },
    { type: 'set_text_changes', itemId: 'a', changes: [{ frame: 0, text: 'b' }] },
    { type: 'set_speed_ramp', itemId: 'a', keys: [{ frame: 0, speed: 1, easing: 'strong.in' }] },
  ])('%j is refused', (operation) => {
    expect(editOperationSchema.safeParse(operation).success).toBe(false)
  })
})

it('a history belongs to its session', () => {
  const history = {
    revision: 1,
    undo: [],
    redo: [],
    undoCount: 0,
    redoCount: 0,
    canUndo: false,
    canRedo: false,
  }
  expect(editHistorySchema.safeParse({ ...history, sessionOnly: true }).success).toBe(true)
  expect(editHistorySchema.safeParse({ ...history, sessionOnly: false }).success).toBe(false)
})
