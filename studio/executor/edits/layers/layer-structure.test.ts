/*
 * Runs layer, group, rig and canvas operations through the edit_timeline tool against a small
 * timeline and checks the stored result. The first table holds edits that must succeed, leave one
 * undo entry and be fully reversed by one undo. The second holds edits that must be refused with a
 * given message and leave no history. Both tables use the items built before each test, so
 * changing that fixture can affect cases in either.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * Only x and width vary, which is enough to tell the boxes apart.
 */
const box = (x: number, width = 100) => ({ x, y: 0, width, height: 100, rotation: 0, opacity: 1 })

/**
 * All three references are the same box, because the tests using it care about who follows whom
 * and not about offsets.
 */
const bond = (parentItemId: string) => ({
  transformParent: {
    parentItemId,
    childLocalReference: box(0),
    childWorldReference: box(0),
    parentReference: box(0),
  },
})

/**
 * Every layer gets a track of its own, so the layers can all span frames 0 to 100 without
 * overlapping. The cast lets a case supply just the fields it needs.
 */
const layer = (id: string, type: string, fields: object = {}) =>
  ({
    id,
    type,
    trackId: `V ${id}`,
    from: 0,
    durationInFrames: 100,
    label: id,
    transform: box(0),
    ...fields,
  }) as unknown as TimelineItem

// The editor is opened anew for each test, which is what allows exact counts on the undo stack.
beforeEach(() => {
  openEditor()
  // The cases depend on these relations: a and piece share an origin, hand follows arm, arm
  // follows group, and group is composited as one. The target is a null, which draws nothing, and
  // sound is there to be refused as a group member.
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { originId: 'a' }),
      makeClip('piece', 'V1', 100, 200, { originId: 'a' }),
      layer('shape', 'shape', { shapeType: 'rectangle', transform: box(300) }),
      layer('group', 'controller', {
        controllerKind: 'group',
        blendMode: 'screen',
        groupStyle: { fillColor: '#ffffff', compositeAsOne: true },
      }),
      layer('arm', 'shape', { shapeType: 'ellipse', ...bond('group') }),
      layer('hand', 'shape', { shapeType: 'ellipse', transform: box(50), ...bond('arm') }),
      layer('target', 'controller', { controllerKind: 'null' }),
      layer('drawing', 'graphic', { scene: { controls: [] }, values: {} }),
      makeClip('sound', 'A1', 0, 100),
    ],
  })
})

/**
 * Reads the store on each call, so a reader that runs after the edit sees the new item and not the
 * old one.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)
const edit = (...operations: object[]) => startRun().call('edit_timeline', { summary: 'Edit', operations })

// Each row gives a name, an operation, a reader and the expected value. The reader is a function
// because the result exists only after the edit. In the rig row, hand has arm and then group above
// it, so two bones put the chain on group with hand as its tip. An undefined inside an expected
// list asserts that the value is gone.
it.each<[string, object, () => unknown, unknown]>([
  [
    'turns switches',
    { type: 'set_layer_switches', itemIds: ['shape', 'a'], threeD: true },
    () => item('a'),
    { threeD: true },
  ],
  [
    'masks by an ellipse',
    {
      type: 'set_masks',
      itemId: 'shape',
      masks: [{ path: { shape: 'ellipse', x: 0.25, width: 0.5 }, feather: 4 }],
    },
    () => item('shape')?.masks,
    [{ mode: 'add', feather: 4, path: { length: 4 } }],
  ],
  [
    'shows a layer through another',
    { type: 'set_track_matte', itemIds: ['a'], matteItemId: 'shape', mode: 'luma' },
    () => item('a')?.trackMatte,
    { itemId: 'shape', mode: 'luma' },
  ],
  [
    'paints a shape with a drawing',
    { type: 'set_html_paint', itemIds: ['shape'], graphicItemId: 'drawing' },
    () => item('shape'),
    { htmlPaint: { itemId: 'drawing' } },
  ],
  [
    'boxes layers in',
    { type: 'group_clips', itemIds: ['a', 'shape'], style: { padding: 10, fillColor: '#000000' } },
    () => item(item('shape')?.transformParent?.parentItemId ?? ''),
    { groupStyle: { padding: [10, 10, 10, 10], fillColor: '#000000' } },
  ],
  [
    'dissolves a group around its layers',
    { type: 'ungroup', itemIds: ['group'] },
    () => [item('group'), item('arm')?.transformParent],
    [undefined, undefined],
  ],
  [
    'stops blending a group that is no longer one picture',
    { type: 'set_group_style', itemId: 'group', style: { compositeAsOne: false, strokeWidth: 3 } },
    () => [item('group')?.blendMode, item('group')?.groupStyle],
    [undefined, { fillColor: '#ffffff', strokeWidth: 3 }],
  ],
  [
    'binds a layer where it stands',
    { type: 'set_parent', itemIds: ['shape'], parentItemId: 'target' },
    () => item('shape')?.transformParent?.parentItemId,
    'target',
  ],
  [
    'turns two bones for a target and follows another layer by half',
    {
      type: 'set_rig',
      itemId: 'hand',
      ik: { targetItemId: 'target', bones: 2 },
      follow: [{ itemId: 'shape', weight: 0.5 }],
    },
    () => [item('group')?.rig?.ik, item('hand')?.rig?.parents],
    [{ tipItemId: 'hand', targetItemId: 'target' }, [{ weight: 0.5 }]],
  ],
  [
    'constrains one side',
    { type: 'set_constraints', itemIds: ['shape'], horizontal: 'right' },
    () => item('shape')?.constraints,
    { horizontal: 'right' },
  ],
  [
    'resizes the canvas',
    { type: 'set_canvas', width: 1080, height: 1920, relayout: true },
    () => CurrentProjectStore.getState().currentProject?.metadata,
    { width: 1080, height: 1920, fps: 30 },
  ],
])('%s, as one undo step', async (_, operation, read, expected) => {
  // Taken before the edit, as the state that undo has to bring back.
  const { items } = ItemsStore.getState()
  expect(await edit(operation)).toMatchObject({ status: 'success' })
  // Objects are matched in part, so a row names only the fields it is about, while plain values
  // must be identical.
  if (typeof expected === 'object') expect(read()).toMatchObject(expected as object)
  else expect(read()).toBe(expected)
  // Operations such as grouping change several items, and this proves they land in the history as
  // a single entry.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toEqual(items)
})

// Each row names the refused situation, the operation and a piece of the expected message. The
// bone case works because arm has only group above it, so any chain longer than one bone runs out
// of parents.
it.each<[string, object, string]>([
  [
    'a layer that would follow its own follower',
    { type: 'set_parent', itemIds: ['group'], parentItemId: 'hand' },
    'hand already depends on group, so group cannot follow it.',
  ],
  [
    'more bones than there are parents',
    { type: 'set_rig', itemId: 'arm', ik: { targetItemId: 'target' } },
    'arm has 1 parent above it, so IK can turn at most 1 bone.',
  ],
  [
    'a matte cut from the same clip',
    { type: 'set_track_matte', itemIds: ['a'], matteItemId: 'piece' },
    'piece is a piece of the same clip as a, so it cannot be its matte.',
  ],
  [
    'a matte that draws the layer',
    { type: 'set_track_matte', itemIds: ['hand'], matteItemId: 'group' },
    'group leads back to hand',
  ],
  [
    'a matte without a picture',
    { type: 'set_track_matte', itemIds: ['a'], matteItemId: 'target' },
    'target draws nothing',
  ],
  [
    'a sound in a group',
    { type: 'group_clips', itemIds: ['a', 'sound'] },
    'Only visual layers can join a group.',
  ],
  ['another frame rate under clips', { type: 'set_canvas', fps: 60 }, 'The frame rate stays at 30 fps'],
])('refuses %s', async (_, operation, message) => {
  // A refusal comes back as a receipt with a status, so the call is awaited normally and not
  // expected to throw.
  const receipt = await edit(operation)
  expect(receipt.status).toBe('invalid')
  // Some rows give just the beginning of the message, so this looks for a part and not the whole.
  expect(receipt.summary).toContain(message)
  expect(HistoryStore.getState().undoStack).toEqual([])
})
