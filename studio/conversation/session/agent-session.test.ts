import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { spansOnTrack } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
// Loaded with the first edit otherwise, which then waits for a busy machine.
import '@/executor/edits/edit-timeline'
import { openEditor } from '@/executor/core/editor-fixture'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { draftsOf } from '../drafts'
import { readConversations, writeConversation } from '../history/conversation-files'
import type { ToolEntry } from '../records'
import { StandInHost, until } from './agent-host-fixture'
import { createAgentBridgeClient } from './bridge-client'
import { agentEditingLock } from './editing-lock'
import { createEditorAgentSession } from './open-session'

// Vitest lifts this call above the imports, so the session already gets these mocks when it loads.
// By default a project has no saved conversations and a write succeeds.
vi.mock('../history/conversation-files', () => ({
  readConversations: vi.fn(async () => []),
  writeConversation: vi.fn(async () => {}),
}))

/**
 * Clip b lies at frames 100 to 200 in the fixture. Moved to 150 it keeps its length of 100 frames,
 * so a successful edit shows as [150, 250] and an edit that was held back as [100, 200].
 */
const moveB = { summary: 'Move b', operations: [{ type: 'move_clip', itemId: 'b', atFrame: 150 }] }

let host: StandInHost
const checkpoint = vi.fn(async () => {})

beforeEach(() => {
  host = new StandInHost()
  // Has to come before a session opens, because createAgentBridgeClient looks for the bridge when
  // it is called and returns null without one.
  vi.stubGlobal('quobrixDesktop', host.bridge)
  // Clears the count for toHaveBeenCalledOnce and the rejection that the "could not be saved" test
  // sets, which would otherwise reach the tests after it.
  checkpoint.mockReset()
  openEditor()
})

afterEach(() => {
  // A session ends with its project. Closing it here keeps the session of a finished test from
  // reacting to the project that the next test opens.
  CurrentProjectStore.setState({ currentProject: null })
  vi.unstubAllGlobals()
})

async function openSession() {
  const { conversation } = createEditorAgentSession(createAgentBridgeClient()!, { checkpoint })
  const { store, controller } = conversation
  // Discovery and the reading of the history go on after the session is created. A test that
  // submitted earlier would meet a session without a provider.
  await until(() =>
    expect(store.getState()).toMatchObject({ discovery: 'ready', historyBusy: false, providerId: 'codex' }),
  )
  // A function and not a value, because entries change during a test. It finds the first tool
  // entry, and the result is undefined until a tool has been called.
  const toolEntry = () => store.getState().entries.find((entry): entry is ToolEntry => entry.kind === 'tool')!
  return { store, controller, toolEntry }
}

it('carries a request through: prompt, reviewed edit, answer and undo', async () => {
  const { store, controller, toolEntry } = await openSession()
  // Review mode is what brings up the card: in the automatic modes an edit approves itself.
  controller.applyMode('ask', 'review')
  controller.submit('Move the second clip')
  const run = await host.started()
  expect(run).toMatchObject({ providerId: 'codex', approvalMode: 'review', entrySurface: 'editor' })
  expect(run.prompt).toBe('Move the second clip')
  expect(store.getState()).toMatchObject({ conversationTitle: 'Move the second clip', draft: '' })

  host.emit({ type: 'status', runId: run.runId, status: 'working', message: 'Reading the project' })
  host.callTool(run, 'edit_timeline', moveB)
  await until(() => expect(store.getState().phase).toBe('approval'))
  expect(toolEntry()).toMatchObject({
    summary: 'Move b',
    approvalKind: 'edit',
    approval: { autoCovers: true },
  })
  expect(host.attentions.at(-1)).toEqual({
    state: 'needs-you',
    title: 'Quobrix needs you',
    body: 'Move b. The request is waiting.',
  })
  // While the card waits nothing has been applied, and the person can still edit, as the lock is
  // open.
  expect(agentEditingLock.locked).toBe(false)
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])

  controller.approve('call', true)
  // Read without an await in between: the lock must be taken within approve itself, or the person
  // could change the film before the edit begins.
  expect(agentEditingLock.locked).toBe(true)
  // The undo token is the id of the call, which links this entry to its step in the editor's
  // history.
  expect(await host.replied()).toMatchObject({ status: 'success', undoToken: 'call' })
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
  expect(checkpoint).toHaveBeenCalledOnce()

  // Both pieces carry the same itemId and the mode append, so they must grow one entry, "Done, it
  // is later.", and not make two.
  const said = { type: 'text', runId: run.runId, itemId: 'm', mode: 'append' } as const
  host.emit({ ...said, text: 'Done, ' })
  host.emit({ ...said, text: 'it is later.' })
  host.emit({ type: 'complete', runId: run.runId, status: 'completed' })
  expect(store.getState()).toMatchObject({ phase: 'idle', error: null })
  expect(store.getState().entries.at(-1)).toMatchObject({ role: 'assistant', text: 'Done, it is later.' })
  expect(host.attentions.at(-1)).toMatchObject({ state: 'finished', body: 'Move the second clip' })
  expect(agentEditingLock.locked).toBe(false)

  // The undo comes from the editor, not from the chat. The tool entry must notice it all the same.
  stepEditorHistory('undo')
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])
  expect(toolEntry()).toMatchObject({ undone: true, editState: 'undone' })
  // The next run tells the agent what became of its edit. Without the outcome it would go on as if
  // clip b still lay at 150.
  controller.submit('And now?')
  expect(await host.started(2)).toMatchObject({
    history: [{ role: 'user' }, { role: 'assistant', text: 'Done, it is later.' }],
    outcomes: [{ tool: 'edit_timeline', undone: true }],
  })
})

it('goes on with the conversation that the project was left with', async () => {
  const { store, controller } = await openSession()
  controller.submit('Make it shorter')
  const run = await host.started()
  host.callTool(run, 'ask_user', { title: 'By?', fields: [{ id: 'by', type: 'text', label: 'By' }] })
  await until(() => expect(store.getState().phase).toBe('approval'))
  // Closes the project while the card is still open, which makes the session write its
  // conversation with the request and the unanswered question, hence two entries.
  CurrentProjectStore.setState({ currentProject: null })
  // The mock adds later calls to this same array, so the wait below sees the write once it
  // happens.
  const written = vi.mocked(writeConversation).mock.calls
  await until(() => expect(written.at(-1)?.[0].entries).toHaveLength(2))

  const [saved] = written.at(-1)!
  // Feeds back just what was written, for one read. The question returns as a history entry, which
  // can no longer be answered.
  vi.mocked(readConversations).mockResolvedValueOnce([saved])
  openEditor()
  const { store: next } = await openSession()
  expect(next.getState()).toMatchObject({
    conversationId: saved.id,
    conversationTitle: 'Make it shorter',
    entries: [{ role: 'user' }, { kind: 'history', tool: 'ask_user' }],
  })
})

it('stops an agent that works for another project', async () => {
  const { store, controller } = await openSession()
  controller.submit('Edit')
  const run = await host.started()
  // The call has the id of the current run but the scope of another project. The session must
  // cancel the run and send no reply, and the edit must not land in the open film.
  host.callTool({ ...run, scope: { ...run.scope, projectId: 'other' } }, 'edit_timeline', moveB)
  await until(() => expect(store.getState().phase).toBe('idle'))
  expect(host.sent('cancel')).toMatchObject([{ runId: run.runId }])
  expect(host.sent('reply')).toEqual([])
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])
})

it('ends with its project', async () => {
  const { store, controller } = await openSession()
  controller.submit('Edit')
  const run = await host.started()
  // Another project takes the place of the first without a close in between. The run must be gone
  // by the next line, with no wait.
  CurrentProjectStore.setState({ currentProject: { id: 'next', name: 'Next' } as Project })
  expect(store.getState()).toMatchObject({ phase: 'idle', runId: null })
  expect(host.sent('cancel')).toMatchObject([{ runId: run.runId }])
  // A null scope takes the project away from the command line too.
  expect(host.sent('attach').at(-1)).toMatchObject({ scope: null })
})

it('takes back an open card when the person stops the agent', async () => {
  const { store, controller, toolEntry } = await openSession()
  controller.applyMode('ask', 'review')
  controller.submit('Edit')
  const run = await host.started()
  host.callTool(run, 'edit_timeline', moveB)
  await until(() => expect(store.getState().phase).toBe('approval'))
  // The host refuses the cancel. The session must still come to rest, and its state line tells the
  // person to refresh the agent.
  host.answers.cancel = { ok: false, message: 'gone' }
  await controller.cancel()
  expect(store.getState()).toMatchObject({
    phase: 'idle',
    status: { message: expect.stringContaining('Refresh the agent') },
  })
  expect(toolEntry()).toMatchObject({ status: 'cancelled', approval: undefined })
  // A late yes to a card that was taken back must not apply the edit.
  controller.approve('call', true)
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])
})

it('lets a waiting edit go when the person switches to Auto', async () => {
  const { store, controller } = await openSession()
  controller.applyMode('ask', 'review')
  controller.submit('Edit')
  const run = await host.started()
  host.callTool(run, 'edit_timeline', moveB)
  await until(() => expect(store.getState().phase).toBe('approval'))
  // Nobody approves the card here. The change of mode alone must check the waiting request again
  // and let it through.
  controller.applyMode('auto', 'auto-edit')
  expect(await host.replied()).toMatchObject({ status: 'success' })
})

it('brings the answers of a card to the agent, but none given in another project', async () => {
  const { store, controller } = await openSession()
  controller.submit('Make a film')
  const run = await host.started()
  const card = { title: 'How long?', fields: [{ id: 'how', type: 'text', label: 'Length' }] }
  host.callTool(run, 'ask_user', card)
  await until(() => expect(store.getState().phase).toBe('approval'))
  // Answers are addressed by run id and call id, joined by a colon. An empty list leaves the field
  // Length open, which throws and keeps the card.
  expect(() => controller.answer(`${run.runId}:call`, [])).toThrow('Complete Length.')
  // An id of another run is turned down with false, and the card stays open for the right answer
  // on the next line.
  expect(controller.answer('other:call', null)).toBe(false)
  expect(controller.answer(`${run.runId}:call`, [{ id: 'how', text: '30 s' }])).toBe(true)
  expect(await host.replied()).toMatchObject({ data: { answers: [{ id: 'how', text: '30 s' }] } })
  // The chat shows the answer as the person's own words, made of the label and the text: "Length:
  // 30 s".
  expect(store.getState().entries.at(-1)).toMatchObject({ role: 'user', text: 'Length: 30 s' })
})

it('tells the agent not to repeat an edit that could not be saved', async () => {
  const { store, controller } = await openSession()
  // The edit itself succeeds and only the saving after it fails. The reply has to say both, since
  // an agent that took it for a failed edit would move the clip again.
  checkpoint.mockRejectedValue(new Error('disk full'))
  controller.submit('Edit')
  host.callTool(await host.started(), 'edit_timeline', moveB)
  expect((await host.replied()).summary).toMatch(/^Move b The edit was applied, .* Do not repeat the edit\.$/)
  expect(store.getState().error?.message).toContain('could not be saved')
})

it('hands over what is written meanwhile, or sends it next', async () => {
  const { store, controller } = await openSession()
  controller.submit('First')
  const run = await host.started()
  // First the agent accepts the text during its run, so "Second" is marked as sent.
  host.answers.steer = { ok: true, accepted: true }
  host.emit({ type: 'status', runId: run.runId, status: 'working', message: 'Working' })
  controller.submit('Second')
  await until(() => expect(store.getState().entries.at(-1)).toMatchObject({ pending: 'sent' }))
  // The request succeeds but the agent does not take the text. "Third" must then wait and become
  // the prompt of the next run.
  host.answers.steer = { ok: true, accepted: false }
  controller.submit('Third')
  await until(() => expect(host.sent('steer')).toHaveLength(2))
  host.emit({ type: 'complete', runId: run.runId, status: 'completed' })
  expect(await host.started(2)).toMatchObject({ prompt: 'Third' })

  controller.submit('Fourth')
  // After a failed run the waiting text is not sent on its own. "Fourth" goes back to the draft,
  // and the person decides whether to continue.
  host.emit({ type: 'complete', runId: store.getState().runId!, status: 'failed', message: 'Lost.' })
  expect(store.getState()).toMatchObject({
    phase: 'idle',
    error: { message: 'Lost.' },
    draft: 'Fourth',
    canContinue: true,
  })
  expect(host.sent('discover')).toHaveLength(2)
})

it('keeps what the person is writing while the request of a button waits for the agent', async () => {
  const { store, controller } = await openSession()
  const kept = () => draftsOf('film').getState().message?.text
  // Setting discovery back to loading holds the request up, so there is a time in which it
  // occupies the draft.
  store.setState({ draft: 'Half a thought', discovery: 'loading' })
  controller.submitBesideDraft('Build it')
  expect(store.getState()).toMatchObject({ draft: 'Build it', pendingStart: true })
  // The stored draft holds both texts, first the person's and then the request, so neither is lost
  // if the project closes during the wait.
  expect(kept()).toBe('Half a thought\n\nBuild it')
  store.setState({ discovery: 'ready' })
  expect((await host.started()).prompt).toBe('Build it')
  expect(store.getState().draft).toBe('Half a thought')
  // A run is under way now, so the request need not wait in the draft and the person's text stays
  // where it is.
  controller.submitBesideDraft('Make it shorter')
  expect(store.getState().draft).toBe('Half a thought')
  expect(kept()).toBe('Half a thought')
})

it('gives a request of home back when it failed before it did anything', async () => {
  const { store, controller } = await openSession()
  // The context makes this a request of home: the run starts with the entry surface "home" and the
  // context goes into its prompt.
  store.setState({ requestContext: 'Platform: reels' })
  controller.submit('A film')
  // The first try only asks for consent and keeps the draft. The run starts with the second, which
  // brings the consent along.
  expect(store.getState()).toMatchObject({ consent: expect.any(Object), draft: 'A film', phase: 'idle' })
  controller.submit('A film', { consent: true })
  const run = await host.started()
  expect(run).toMatchObject({ entrySurface: 'home', prompt: expect.stringContaining('Platform: reels') })
  // The run fails without any text or tool call, so the draft and its context can both be put back
  // for another try.
  host.emit({ type: 'complete', runId: run.runId, status: 'failed' })
  expect(store.getState()).toMatchObject({ draft: 'A film', requestContext: 'Platform: reels' })
})

it('refuses a request that is too long', async () => {
  const { store, controller } = await openSession()
  controller.submit('x'.repeat(16_001))
  expect(store.getState()).toMatchObject({
    phase: 'idle',
    error: { message: 'Keep this request under 16,000 characters.' },
  })
  // The limit itself still passes: 16,000 characters start a run, 16,001 do not.
  controller.submit('x'.repeat(16_000))
  expect((await host.started()).prompt).toHaveLength(16_000)
})

it('answers a command of the terminal beside any run', async () => {
  await openSession()
  // Uses the scope that the session attached with, so the call belongs to the open project.
  const { scope } = host.sent('attach')[0]!
  const call: CapabilityCall = {
    version: 1,
    runId: 'attached',
    callId: 'cli',
    scope: scope!,
    tool: 'edit_timeline',
    args: moveB,
  }
  host.emit({ type: 'attach-call', runId: 'attached', call })
  expect(await host.replied()).toMatchObject({ runId: 'attached', status: 'success' })
  // It is no conversation until the person says something.
  vi.mocked(writeConversation).mockClear()
  CurrentProjectStore.setState({ currentProject: null })
  // Gives a write that the closing might have set off the time to happen; without it the check
  // would pass too early.
  await new Promise((later) => setTimeout(later))
  expect(writeConversation).not.toHaveBeenCalled()
})

it('lets commands through while others wait for the person or for long work', async () => {
  const { store, controller } = await openSession()
  controller.applyMode('ask', 'review')
  const { scope } = host.sent('attach')[0]!
  const send = (callId: string, tool: ToolName, args: CapabilityCall['args']) => {
    const call: CapabilityCall = { version: 1, runId: 'attached', callId, scope: scope!, tool, args }
    host.emit({ type: 'attach-call', runId: 'attached', call })
  }
  // This promise never settles, so the stock search stays in work for the whole test and would
  // block the edit if calls ran strictly one after another.
  registerToolHandlers({ search_stock: () => new Promise(() => {}) })
  send('stock', 'search_stock', { kind: 'video', query: 'boat' })
  send('move', 'edit_timeline', moveB)
  await until(() => expect(store.getState().phase).toBe('approval'))

  // The yes holds for the film as it is then.
  ItemsStore.getState()._updateItem('a', { label: 'Renamed' })
  controller.approve('move', true)
  expect(await host.replied()).toMatchObject({ callId: 'move', status: 'success' })
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
})

it('leaves the agent its own session of a conversation that ends', async () => {
  const { controller } = await openSession()
  controller.submit('Hello')
  const { runId } = await host.started()
  host.emit({ type: 'complete', runId, status: 'completed' })
  controller.clear()
  // Clearing the chat sends a cancel for its run but no forget, so the agent keeps what it knows
  // of the conversation.
  expect([host.sent('cancel'), host.sent('forget')]).toMatchObject([[{ runId }], []])
})

it('calls an edit without words of the agent after what it did', async () => {
  const { controller, toolEntry } = await openSession()
  controller.applyMode('auto', 'auto-edit')
  controller.submit('One more track')
  // No summary goes with these operations, unlike in moveB, so the title has to come from the
  // operation itself.
  const operations = [{ type: 'add', kind: 'audio', name: 'Effects' }]
  host.callTool(await host.started(), 'edit_tracks', { operations })
  await host.replied()
  expect(toolEntry()).toMatchObject({ title: 'Add an audio track “Effects”' })
})

// The data alone is 512,000 characters, which takes the receipt over its limit. The second summary
// already fills its 2,000 characters, so it must be shortened for the note to fit at its end.
it.each([
  ['an edit', { summary: 'Done.', data: { text: 'x'.repeat(512_000) } }, /^Done\. The result was too large/],
  ['a long summary', { summary: 's'.repeat(2000), data: 'x'.repeat(512_000) }, /Ask for less of it\.$/],
])('sends the receipt of %s without what is too large', async (_, fields, summary) => {
  const call = { version: 1, runId: 'run', callId: 'call', tool: 'list_clips', revision: 1 } as const
  const receipt = { ...call, status: 'success', changedItemIds: ['b'], ...fields } as const
  // Under as const the list is readonly, so a plain one takes its place for the call. No session
  // is needed, as only the client is under test.
  await createAgentBridgeClient()!.reply({ ...receipt, changedItemIds: ['b'] })
  const sent = await host.replied()
  expect(sent).toMatchObject({ status: 'success', changedItemIds: ['b'], summary })
  expect(sent).not.toHaveProperty('data')
})
