/*
 * Runs apply_presets calls against a small timeline in the editor fixture and checks both the
 * receipts and the stores behind them. The cases cover applying, skipping, removing and refusing
 * presets. Since the stores are shared by the whole module, the timeline is filled again before
 * each test.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * A text layer of 90 frames, the one item here that a text preset fits. The cast lets it leave out
 * fields of TimelineItem.
 */
const TITLE = {
  id: 'title',
  type: 'text',
  trackId: 'V2',
  from: 0,
  durationInFrames: 90,
  label: 'Title',
  text: 'Good day',
  transform: { x: 0, y: 0, width: 400, height: 100, rotation: 0, opacity: 1 },
} as TimelineItem

beforeAll(registerBuiltInEffects)

// Clips a and b meet at frame 100 on V1, which gives the transition preset its cut.
beforeEach(() => {
  openEditor()
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200), TITLE] })
})

/**
 * Each call starts a run of its own, so a second call in one test depends on the stores and not on
 * the first run.
 */
const present = (...operations: object[]) =>
  startRun().call('apply_presets', { summary: 'Presets', operations })

it('applies a text preset where it fits, skips the rest, styles a cut and takes a preset away again', async () => {
  const receipt = await present(
    { type: 'apply_preset', itemIds: ['title', 'a'], presetId: 'text:waterfall' },
    { type: 'apply_transition_preset', leftItemId: 'a', rightItemId: 'b', presetId: 'transition:whip-push' },
  )
  // Two operations reach three targets: title takes the text preset, clip a is skipped, and the
  // cut gets its transition. Hence 1 applied, 1 on cuts and 1 skipped, while the status is still
  // success.
  expect(receipt).toMatchObject({
    status: 'success',
    summary: 'Presets: 1 applied, 0 removed, 1 on cuts, 1 skipped.',
    data: {
      applied: [{ itemId: 'title', presetId: 'text:waterfall', slot: 'in', animators: 1 }],
      skipped: [{ itemId: 'a', code: 'not_applicable' }],
      transitions: [{ presetId: 'transition:whip-push' }],
    },
  })
  // Both operations together leave one entry to undo.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  expect(TransitionsStore.getState().transitions).toMatchObject([{ presetId: 'transition:whip-push' }])
  // The id is made when the preset is applied, so the test has to take it from the receipt before
  // it can remove that application.
  const { applied } = receipt.data as { applied: { applicationId: string }[] }
  const { applicationId } = applied[0]!
  expect(await present({ type: 'remove_preset', itemId: 'title', applicationId })).toMatchObject({
    data: { removed: 1 },
  })
  // Removing the last animator clears the field itself; an empty list would fail here.
  expect(ItemsStore.getState().itemById.get('title')?.textAnimators).toBeUndefined()
})

it('says why no layer took a preset', async () => {
  // The preset exists but does not suit a text, so this is a no-op with the reason after the fixed
  // first sentence, not an invalid call.
  const receipt = await present({ type: 'apply_preset', itemIds: ['title'], presetId: 'motion:settle-in' })
  expect(receipt).toMatchObject({
    status: 'no-op',
    summary:
      'No layer took the preset. The preset scales the box, which does not scale a text. Choose a text preset.',
  })
})

// Each row holds a name, the fields laid over a plain call, a part of the expected message and the
// field to blame.
it.each<[string, object, string, string]>([
  ['a misspelt name', { presetId: 'text:waterfal' }, 'Did you mean text:waterfall?', 'presetId'],
  [
    'a transition on a layer',
    { presetId: 'transition:whip-push' },
    'apply_transition_preset puts it on a cut.',
    'presetId',
  ],
  [
    'a text option for a motion preset',
    { presetId: 'motion:fade-in', staggerFrames: 2 },
    'staggerFrames times text presets only.',
    'staggerFrames',
  ],
  [
    'unit times off an emphasis',
    { presetId: 'text:waterfall', unitFrames: [1] },
    'unitFrames times emphasis presets only.',
    'unitFrames',
  ],
  [
    'a caret where none types',
    { presetId: 'text:waterfall', caret: { style: 'bar' } },
    'has no typing caret',
    'caret',
  ],
])('refuses %s', async (_, fields, message, field) => {
  const receipt = await present({ type: 'apply_preset', itemIds: ['title'], ...fields })
  expect(receipt.status).toBe('invalid')
  expect(receipt.summary).toContain(message)
  // The pointer leads to the operation by its index and then to the field, such as
  // /operations/0/caret.
  expect(receipt.data).toMatchObject({ errors: [{ pointer: `/operations/0/${field}` }] })
})

it('lists what a layer has when another application is to go', async () => {
  // The message names the layer, the id that was not found and what the layer does have, here
  // nothing.
  const receipt = await present({ type: 'remove_preset', itemId: 'title', applicationId: 'gone' })
  expect(receipt.summary).toBe(
    'title has no preset application gone. It has none. Read inspect_finishing again.',
  )
})
