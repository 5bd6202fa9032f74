/*
 * Runs tool calls through a real run executor against the editor's document stores and checks both
 * the receipts and what the calls leave on the timeline. Most tests take `call` from `startRun`,
 * which dispatches a tool by name, and some swap in their own handlers with `registerToolHandlers`
 * to steer preparation, validation, commit and the work after it. Edits by the person are imitated
 * by writing to the stores while a call is waiting. The fixture holds clip `a` at 0 to 100 and
 * clip `b` at 100 to 200 on V1, and the expected spans and revisions build on that.
 */
import { receiptSchema } from '@quobrix/agent-core/records'
import { beforeEach, expect, it, vi } from 'vitest'
import { createSequence } from '@/document/compositions/compositions'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { openEditor, startRun } from './editor-fixture'
import { resolveTimeline } from './timelines'
import { registerToolHandlers } from './tool-handlers'

/**
 * Takes `b` from [100, 200] to [150, 250], where nothing is in its way, so a failure in a test
 * that uses it comes from what that test adds.
 */
const moveB = { summary: 'Move b', operations: [{ type: 'move_clip', itemId: 'b', atFrame: 150 }] }

beforeEach(() => openEditor())

// The space in `clip 1` is the point: deleting `a` shifts that clip, and the receipt must still
// pass its schema. Arrays in `toMatchObject` must match in length, so the shifted clip may not be
// listed as changed either.
it('tells of an edit that moves a clip whose id no agent could send', async () => {
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100), makeClip('clip 1', 'V1', 100, 200)] })
  const receipt = await startRun().call('ripple_delete_clips', { itemIds: ['a'] })
  expect(receiptSchema.parse(receipt)).toMatchObject({ status: 'success', changedItemIds: ['a'] })
})

it('edits the timeline as one undo step, with a receipt that tells of it', async () => {
  const { call, asked, executor } = startRun()
  const operations = [
    ...moveB.operations,
    { type: 'add_title', text: 'Hello', trackId: 'V1', atFrame: 300, durationFrames: 30 },
  ]
  // The first call of a run has the ID `call-0`, and that ID doubles as the undo token and as the
  // key for `getEditState`.
  const receipt = await call('edit_timeline', { summary: 'Two edits', operations })
  expect(receiptSchema.parse(receipt)).toMatchObject({ status: 'success', undoToken: 'call-0' })
  // One ID for the moved clip and one for the new title.
  expect(receipt.changedItemIds).toHaveLength(2)
  expect(asked[0]).toMatchObject({ kind: 'edit', summary: 'Two edits' })
  expect(spansOnTrack('V1')).toEqual([
    [0, 100],
    [150, 250],
    [300, 330],
  ])
  expect(executor.getEditState('call-0')).toBe('applied')

  // A single undo step has to take back both operations: the title goes and `b` returns to 100.
  stepEditorHistory('undo')
  expect(spansOnTrack('V1')).toEqual([
    [0, 100],
    [100, 200],
  ])
  expect(executor.getEditState('call-0')).toBe('undone')
})

// Both halves end in the comparison of the items array by identity, so even an equal copy written
// back would fail the test.
it('leaves the document as it was when the person declines or a later operation fails', async () => {
  const { items } = ItemsStore.getState()
  const declined = await startRun({ approve: async () => false }).call('edit_timeline', moveB)
  expect(declined).toMatchObject({ status: 'denied', summary: expect.stringContaining('was not changed') })

  const { call } = startRun()
  // The title would fill 240 to 270. That is free while `b` ends at 200 and taken once `b` ends at
  // 250, so the refusal shows that operations are checked against the result of those before them.
  const taken = { type: 'add_title', text: 'Late', trackId: 'V1', atFrame: 240, durationFrames: 30 }
  const refused = await call('edit_timeline', { ...moveB, operations: [...moveB.operations, taken] })
  expect(refused).toMatchObject({ status: 'invalid', summary: expect.stringContaining('overlaps a clip') })
  expect(ItemsStore.getState().items).toBe(items)
})

// Each refusal comes from another check of the executor, and the receipt status tells which one
// spoke.
it('refuses what was made for another run, project, revision or right', async () => {
  const { call, makeCall, run, controller, executor } = startRun()
  const { scope } = makeCall('seek_to', {})
  const seek = { frame: 5 }
  expect(await call('seek_to', seek, { runId: 'other' })).toMatchObject({ status: 'stale' })
  expect(await call('seek_to', seek, { scope: { ...scope, epoch: 'old' } })).toMatchObject({
    status: 'stale',
  })
  // A foreign `compositionId` does no harm, because the executor overwrites it with the timeline
  // the run is working on.
  expect(await call('seek_to', seek, { scope: { ...scope, compositionId: 'x' } })).toMatchObject({
    status: 'success',
  })
  // A revision named by the caller is kept as it is, so 99 never equals the admitted revision and
  // the edit stops before its handler runs.
  expect(await call('edit_timeline', { ...moveB, expectedRevision: 99 })).toMatchObject({ status: 'stale' })

  const authority = { runId: 'run', scope: executor.current!.scope, signal: controller.signal }
  // A second run on the same editor with the same run ID and scope, so that the missing edit right
  // is the only difference.
  const reader = startRun({ executor, authority: { ...authority, permissions: ['read'] } })
  expect(await reader.call('edit_timeline', moveB)).toMatchObject({ status: 'denied' })

  // Must come last, since every later call of this run would end as cancelled.
  controller.abort()
  expect(await run.dispatch(makeCall('seek_to', seek))).toMatchObject({ status: 'cancelled' })
})

// The approval is given, yet the edit may not be applied: the rename raises the revision while the
// question is open, and the check after the answer comes before the answer itself is looked at.
it('ends as stale when the person edits while they are asked', async () => {
  const approve = async () => {
    ItemsStore.getState()._updateItem('a', { label: 'Renamed' })
    return true
  }
  const receipt = await startRun({ approve }).call('edit_timeline', moveB)
  expect(receipt).toMatchObject({ status: 'stale', summary: expect.stringContaining('Nothing was applied') })
  expect(spansOnTrack('V1')).toEqual([
    [0, 100],
    [100, 200],
  ])
})

it('goes on with long work on a clip while others are edited', async () => {
  const { call } = startRun()
  // Builds a handler whose `validate` renames a clip, which puts the person's edit between the
  // approval and the last check before the commit.
  const track = (edited: string) => async () => ({
    summary: 'Track',
    details: [],
    validate: () => ItemsStore.getState()._updateItem(edited, { label: 'Renamed' }),
    commit: () => ({ summary: 'Tracked.' }),
  })
  // The call names only `b`. Renaming `a` therefore leaves its work valid although the revision
  // moved, while renaming `b` makes it stale.
  const operations = [{ type: 'remove', itemId: 'b' }]
  registerToolHandlers({ edit_stabilization: track('a') })
  expect(await call('edit_stabilization', { operations })).toMatchObject({ summary: 'Tracked.' })
  // Replaces the handler registered above; the run looks it up anew for the next call.
  registerToolHandlers({ edit_stabilization: track('b') })
  expect(await call('edit_stabilization', { operations })).toMatchObject({ status: 'stale' })
})

// Opening another project aborts the editor's signal. The call ends as stale and not as cancelled,
// because the run's own signal, which is checked first, was not aborted.
it('ends with the project', async () => {
  const { executor, call } = startRun()
  CurrentProjectStore.setState({ currentProject: { id: 'other', name: 'Other' } as Project })
  expect(executor.signal.aborted).toBe(true)
  expect(await call('seek_to', { frame: 5 })).toMatchObject({ status: 'stale', revision: 0 })
})

it('answers a repeated call once and refuses its id for another', async () => {
  const { makeCall, run, asked } = startRun()
  const edit = makeCall('edit_timeline', moveB)
  // The second dispatch passes a copy, so the match must rest on the content of the call and not
  // on the object. Both start before either is done, which is why the promise and not the finished
  // receipt has to be remembered.
  const [first, again] = await Promise.all([run.dispatch(edit), run.dispatch({ ...edit })])
  expect(again).toBe(first)
  expect(asked).toHaveLength(1)
  // The same ID with other arguments must not be answered with the first receipt, nor be carried
  // out.
  expect(await run.dispatch({ ...edit, args: {} })).toMatchObject({ status: 'invalid' })
})

it('lets a read see the edits that were sent before it', async () => {
  const { call } = startRun()
  // The calls are sent together without waiting for the edit. The snapshot still shows `b` at
  // frame 150 with a length of 100, as a read is queued behind the changes sent before it.
  const [, snapshot] = await Promise.all([call('edit_timeline', moveB), call('read_project_snapshot', {})])
  expect(snapshot.data).toMatchObject({ text: expect.stringContaining('[150+100]') })
})

it('reads again while the timeline moves, three times at most', async () => {
  const { call } = startRun()
  // How many of the coming reads still change the timeline while they run.
  let moves = 0
  const read = vi.fn(async () => {
    // The label contains the counter, so each rename is a real change.
    if (moves-- > 0) ItemsStore.getState()._updateItem('a', { label: `Take ${moves}` })
    return { summary: `${moves}` }
  })
  registerToolHandlers({ list_clips: read })
  // The first read renames `a` and is repeated; the second finds the counter at 0, changes nothing
  // and is returned. That makes two calls of the handler.
  moves = 1
  expect(await call('list_clips', {})).toMatchObject({ status: 'success' })
  expect(read).toHaveBeenCalledTimes(2)
  // More moves than the executor has patience for: three further reads each see a change, so the
  // handler has been called 2 + 3 = 5 times when the call gives up.
  moves = 9
  expect(await call('list_clips', {})).toMatchObject({ status: 'stale' })
  expect(read).toHaveBeenCalledTimes(5)
})

it('shares pictures only after a yes, twelve times a request', async () => {
  const { call } = startRun()
  const images = [{ id: 'x', mimeType: 'image/png', width: 1, height: 1, data: 'x', alt: 'x' } as const]
  const frame = { frame: 0 }
  // Returns pictures without asking for approval. This ends as an error and does not use up the
  // allowance, which is why twelve successes can still follow.
  registerToolHandlers({ read_timeline_frame: async () => ({ summary: 'Unasked', images: [...images] }) })
  expect(await call('read_timeline_frame', frame)).toMatchObject({ status: 'error' })
  registerToolHandlers({
    async read_timeline_frame(_, context) {
      await context.approve({ summary: 'Share', details: [] })
      return { summary: 'Shared', images: [...images] }
    },
  })
  for (let reads = 0; reads < 12; reads++) {
    expect(await call('read_timeline_frame', frame)).toMatchObject({ status: 'success' })
  }
  // The thirteenth read with pictures is refused, with the reason and the limit as data and not
  // only in words.
  expect(await call('read_timeline_frame', frame)).toMatchObject({
    status: 'invalid',
    data: { blocked: { reason: 'limit', limit: 12 } },
  })
})

it('refuses reads of an old revision, but places sounds on the timeline as it is', async () => {
  const { call } = startRun()
  registerToolHandlers({
    read_scopes: async ({ args }) => ({ summary: 'Read.', data: { revision: args.expectedRevision } }),
    // Calls `assertCurrent` itself, so the success below also proves that the check inside a
    // handler lets an old revision pass for this tool.
    place_audio: async (_, context) => {
      context.assertCurrent()
      return { summary: 'Place', details: [], commit: () => ({ summary: 'Placed.' }) }
    },
  })
  await call('edit_timeline', moveB)
  // The edit has raised the revision to 1, so a read that insists on 0 is refused. The next call
  // names none and gets 1 filled in, which the handler hands back.
  expect(await call('read_scopes', { frame: 0, expectedRevision: 0 })).toMatchObject({ status: 'stale' })
  expect(await call('read_scopes', { frame: 0 })).toMatchObject({ data: { revision: 1 } })
  const sounds = { target: { type: 'existing', trackId: 'A1' }, clips: [{ assetId: 'hit', atFrame: 0 }] }
  expect(await call('place_audio', { expectedRevision: 0, ...sounds })).toMatchObject({ status: 'success' })
})

it('tells of work that was saved, also when the person edits meanwhile', async () => {
  // With `isLasting` the check after `validate` is skipped, so the commit goes through although
  // `validate` has just renamed a clip. Without it the same plan is stale.
  const plan = (isLasting?: true) => async () => ({
    summary: 'Save',
    details: [],
    isLasting,
    commit: () => ({ summary: 'Saved.' }),
    // The flag in the label keeps the two renames different, so the second one changes the clip
    // too.
    validate: () => ItemsStore.getState()._updateItem('a', { label: `Renamed ${isLasting}` }),
  })
  registerToolHandlers({ link_clips: plan(true), unlink_clips: plan() })
  const { call } = startRun()
  expect(await call('link_clips', { itemIds: ['a', 'b'] })).toMatchObject({ summary: 'Saved.' })
  expect(await call('unlink_clips', { itemIds: ['a', 'b'] })).toMatchObject({ status: 'stale' })
})

it('checks what follows an edit against the timeline that the edit left', async () => {
  registerToolHandlers({
    link_clips: async () => ({
      summary: 'Link',
      details: [],
      commit() {
        ItemsStore.getState()._updateItem('a', { label: 'Linked' })
        return { summary: 'Linked.' }
      },
      async afterCommit(_, guard) {
        // Would throw if the guard still expected the revision from before the commit. The
        // executor would swallow that and answer `Linked.`, so the summary below tells the two
        // cases apart.
        guard.assertCurrent()
        return { summary: 'Linked and measured.' }
      },
    }),
  })
  const receipt = await startRun().call('link_clips', { itemIds: ['a', 'b'] })
  expect(receipt.summary).toBe('Linked and measured.')
})

// Arguments are parsed before any timeline is entered, so a call that is wrong anyway does not
// move the person's view.
it('stays on the timeline when the arguments for another one are wrong', async () => {
  const { call, executor } = startRun()
  const visitTimeline = vi.spyOn(executor, 'visitTimeline')
  // Lets the name resolve without such a timeline existing, so the refusal can only come from the
  // arguments.
  vi.spyOn(executor, 'resolveTimeline').mockReturnValue('other')
  const receipt = await call('edit_timeline', { operations: [] }, { sequence: 'Other' })
  expect(receipt).toMatchObject({ status: 'invalid' })
  expect(visitTimeline).not.toHaveBeenCalled()
})

// Follows the breadcrumbs through a series of calls. The steps build on one another: each starts
// from the timeline where the one before it ended.
it('brings the person back from a timeline that a call names, unless it was to show them something', async () => {
  createCompoundClip('Opening', ['a'])
  createSequence('Teaser', false)
  const trail = () => CompositionNavigationStore.getState().breadcrumbs.map(({ label }) => label)
  const { call } = startRun()
  const inside = await call('inspect_clips', { itemIds: ['a'] }, { sequence: 'Opening' })
  expect(inside).toMatchObject({ status: 'success' })
  expect(trail()).toEqual(['Main timeline'])

  // The person now stands inside a nested timeline. Two reads that visit another one side by side
  // must bring back the whole trail, not just the main timeline.
  CompositionNavigationStore.getState().enterComposition(resolveTimeline('Opening')!)
  const there = { sequence: 'Teaser' }
  const both = [call('list_tracks', {}, there), call('list_markers', {}, there)]
  expect((await Promise.all(both)).map(({ status }) => status)).toEqual(['success', 'success'])
  expect(trail()).toEqual(['Main timeline', 'Opening'])
  const edits = [{ itemIds: ['a'], set: { opacity: 0.5 } }]
  await call('edit_properties', { summary: 'Fade', edits }, { sequence: 'Opening' })
  // Leaves the timeline that was edited, so the undo has to reach an edit made elsewhere without
  // moving the person there.
  CompositionNavigationStore.getState().switchToSequence(null)
  const { undo } = (await call('get_edit_history', { limit: 1 })).data as { undo: { entryId: string }[] }
  expect(await call('undo_edit', { entryId: undo[0]!.entryId })).toMatchObject({ summary: 'Undid: Fade' })
  expect(trail()).toEqual(['Main timeline'])

  // A navigating tool is the exception: with a named timeline it stays there.
  expect(await call('seek_to', { frame: 0 }, there)).toMatchObject({ status: 'success' })
  expect(trail()).toEqual(['Teaser'])

  // Deletes the very timeline the person is looking at. The call visits the main timeline, and
  // afterwards there is no `Teaser` to go back to, so the trail must end on the main one.
  const deletion = { summary: 'Delete it', operations: [{ type: 'delete_sequence', sequenceId: 'Teaser' }] }
  const receipt = await startRun().call('edit_timeline', deletion, { sequence: 'main' })
  expect(receipt).toMatchObject({ status: 'success' })
  expect(trail()).toEqual(['Main timeline'])
})

it('counts an agent’s edit as one revision, and every setting of the project', async () => {
  const { call, executor } = startRun()
  // Gives the values 0, 0.5 and 1. Three keyframes in one call still count as one revision.
  const keyframes = [0, 10, 20].map((frame) => ({ frame, value: frame / 20, easing: 'linear' }))
  const operations = [{ type: 'set_keyframes', itemId: 'a', property: 'opacity', keyframes }]
  expect(await call('finish_timeline', { summary: 'Fade in', operations })).toMatchObject({ revision: 1 })
  const { currentProject } = CurrentProjectStore.getState()
  // Each pass starts from the project read above, so it replaces the previous change. With 1 for
  // the edit, 3 for these settings and 1 for the shaders, the revision ends at 5.
  for (const change of [{ textParentScale: 'reflow' }, { loudness: 'web' }, { scene3d: {} }] as const) {
    const metadata = { ...currentProject!.metadata, ...change } as Project['metadata']
    CurrentProjectStore.setState({ currentProject: { ...currentProject!, metadata } })
  }
  ShadersStore.getState().setShaders([])
  expect(executor.current?.revision).toBe(5)
})

it('keeps an edit whatever becomes of the work after it', async () => {
  // Both the work after the commit and the release of the plan throw. Neither may turn the receipt
  // of an edit that is already in the document into a failure.
  const dispose = vi.fn(() => {
    throw new Error('gone')
  })
  registerToolHandlers({
    link_clips: async () => ({
      summary: 'Link',
      details: [],
      dispose,
      commit: () => ({ summary: 'Linked.' }),
      afterCommit: async () => {
        throw new Error('late')
      },
    }),
  })
  const receipt = await startRun().call('link_clips', { itemIds: ['a', 'b'] })
  expect(receipt).toMatchObject({ status: 'success', summary: 'Linked.' })
  expect(dispose).toHaveBeenCalledOnce()
})

it('tells what is wrong with arguments, and which tools are missing', async () => {
  const { call } = startRun()
  const wrong = await call('seek_to', { frames: 5 })
  expect(wrong).toMatchObject({
    status: 'invalid',
    summary: expect.stringMatching(/^Invalid seek_to arguments: .*Nothing was executed\.$/),
    data: { errors: expect.arrayContaining([expect.objectContaining({ code: 'unknown_field' })]) },
  })
  // The field is unknown inside an operation though known one level up. A hint must not propose
  // the very name that was just refused.
  const { summary } = await call('edit_timeline', {
    summary: 'Move',
    operations: [{ ...moveB.operations[0], summary: 'Move' }],
  })
  expect(summary).not.toContain('did you mean `summary`')
  expect(await call('read_project', {}, { sequence: 'Main timeline' })).toMatchObject({ status: 'success' })
  // The last clip ends at 200, so 201 lies beyond the timeline.
  expect(await call('seek_to', { frame: 201 })).toMatchObject({ status: 'invalid' })
  // Registering `undefined` takes the handler away, as for a build that lacks the tool.
  registerToolHandlers({ read_scopes: undefined })
  expect(await call('read_scopes', { frame: 0 })).toMatchObject({
    summary: expect.stringContaining('does not come with this version'),
  })
  // Neither of the refused seeks moved the playhead.
  expect(PlaybackStore.getState().currentFrame).toBe(0)
})

it('asks the person in a card and tells when the timeline changed meanwhile', async () => {
  const card = { title: 'Length?', fields: [{ id: 'how', type: 'text', label: 'How long' }] }
  // Edits the timeline before answering. Unlike an approval, the answer is still delivered, with a
  // note added, and it grants no permission.
  const askUser = async () => {
    ItemsStore.getState()._updateItem('a', { label: 'Renamed' })
    return [{ id: 'how', text: '30 s' }]
  }
  expect(await startRun({ askUser }).call('ask_user', card)).toMatchObject({
    summary: 'How long: 30 s The timeline changed while the user answered; read it before editing.',
    data: { answers: [{ id: 'how', text: '30 s' }], permissionGranted: false },
  })
  expect(await startRun({ askUser: async () => null }).call('ask_user', card)).toMatchObject({
    status: 'denied',
  })
})
