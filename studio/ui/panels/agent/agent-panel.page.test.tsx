import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draftsOf } from '@/conversation/drafts'
import { StandInHost } from '@/conversation/session/agent-host-fixture'
import { AgentSessionStore } from '@/conversation/session/agent-session-store'
import { createAgentBridgeClient } from '@/conversation/session/bridge-client'
import { createEditorAgentSession } from '@/conversation/session/open-session'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project, TextItem } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { EditorAgentSessionProvider } from '@/ui/shell/editor/agent-session-provider'
import { EditorReadiness } from '@/ui/shell/editor/readiness'
import { TextRangeStore } from '../text/text-range'
import { AgentPanel } from './agent-panel'
import { attachAsset, clearAttachments } from './attachments'

const METADATA = { width: 320, height: 180, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }
/**
 * Clip b starts at frame 100 in the setup, so 150 after applying and 100 after undoing can be told
 * apart.
 */
const MOVE_B = { summary: 'Move b', operations: [{ type: 'move_clip', itemId: 'b', atFrame: 150 }] }

/**
 * Both are replaced before each test; the helpers below read them when called, so they work on the
 * current ones.
 */
let host: StandInHost
let root: Root

/**
 * The exact match matters because names overlap: "Stop" is also the beginning of "Stop and send
 * now", and "Continue" is contained in "Approve and continue".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const request = () => page.getByRole('textbox', { name: 'Message to the assistant' })
const thread = () => page.getByRole('log', { name: 'Conversation messages' })
/**
 * Narrows a search to the cards that still need an answer, since the same words may also stand
 * elsewhere in the thread.
 */
const waiting = () => page.getByRole('region', { name: 'Waiting for you' })

beforeEach(async () => {
  for (const level of ['info', 'warn', 'error', 'log'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  host = new StandInHost()
  // Has to be in place before the bridge client is created further down; the teardown takes it
  // away with the other stubbed globals.
  vi.stubGlobal('quobrixDesktop', host.bridge)
  localStorage.clear()
  // Written after the clear, which would wipe it, and before the translation starts, because the
  // tests look for English words.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await openTestWorkspace()
  CurrentProjectStore.setState({
    currentProject: { id: 'panel-film', name: 'Film', metadata: METADATA } as Project,
  })
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200)] })
  // The id has to agree with the current project above and with the drafts below.
  EditorReadiness.setState({ projectId: 'panel-film', ready: true })
  // Drafts are kept by project id outside the panel, so without this reset the words typed in one
  // test could appear in the next.
  draftsOf('panel-film').setState({ message: null, cards: {}, script: [] })
  // The checkpoint resolves at once and stores nothing, so an edit in these tests does not wait
  // for a save.
  const session = createEditorAgentSession(createAgentBridgeClient()!, { checkpoint: async () => {} })
  AgentSessionStore.getState().setSession(session)
  const element = document.body.appendChild(document.createElement('div'))
  // The fixed height makes long texts outgrow the panel, which the tests about what is in view
  // depend on.
  element.style.cssText = 'width: 300px; height: 640px; background: var(--surface-1)'
  root = createRoot(element)
  root.render(
    <EditorAgentSessionProvider>
      <AgentPanel surface="editor" />
    </EditorAgentSessionProvider>,
  )
  // Rendering goes on after render() returns; waiting for the greeting keeps a test from typing
  // before the conversation is there.
  await expect.element(page.getByText('What do you want to create today?')).toBeVisible()
})

afterEach(() => {
  // Unmounting comes first, so that effects clean up while their elements are still in the page.
  root.unmount()
  document.body.replaceChildren()
  CurrentProjectStore.setState({ currentProject: null })
  vi.unstubAllGlobals()
})

/** The run that the written request starts. */
async function send(text: string) {
  await userEvent.type(request(), text)
  await userEvent.keyboard('{Enter}')
  const run = await host.started()
  const { runId } = run
  // Reports work at once, so a test that calls this goes on with a run in progress; it stays so
  // until a test completes or stops it.
  host.emit({ type: 'status', runId, status: 'working', message: 'Reading the project' })
  return run
}

test('a request is written, followed, approved, undone and stopped', async () => {
  // With Ask chosen, the edit below stops at a card and changes the film only after the click on
  // "Apply edit".
  await button('Run mode: Auto').click()
  await page.getByRole('radio', { name: 'Ask' }).click()
  const run = await send('Move the second clip')
  const { runId } = run
  await expect.element(request()).toHaveValue('')
  await expect.element(page.getByText('Reading the project')).toBeVisible()

  host.emit({ type: 'text', runId, itemId: 'm', text: 'I will **move', mode: 'append' })
  host.emit({ type: 'text', runId, itemId: 'm', text: ' it** now.', mode: 'append' })
  await expect.element(thread().getByText('I will move it now.')).toBeVisible()

  host.callTool(run, 'edit_timeline', MOVE_B)
  await expect.element(waiting().getByText('Move b')).toBeVisible()
  await button('Apply edit').click()
  // Waiting for the reply first makes sure that the edit is finished before the clip's start is
  // read.
  expect(await host.replied()).toMatchObject({ status: 'success' })
  expect(ItemsStore.getState().itemById.get('b')?.from).toBe(150)
  // The person goes on writing where they were.
  await expect.element(request()).toHaveFocus()

  // The name goes on after these words, hence the pattern. Showing the clips selects b, and that
  // selection then appears as what the next message points at.
  await page.getByRole('button', { name: /^Show clips/ }).click()
  expect(SelectionStore.getState().selectedItemIds).toEqual(['b'])
  await expect.element(page.getByRole('list', { name: 'What this message points at' })).toBeVisible()
  await page.getByRole('button', { name: /^Undo/ }).click()
  expect(ItemsStore.getState().itemById.get('b')?.from).toBe(100)
  await expect.element(page.getByText('Undone')).toBeVisible()

  // No completion was emitted, so the run is still going here even though its edit was applied and
  // undone.
  await button('Stop').click()
  await expect.element(page.getByText('Stopped. Completed edits are kept and can be undone.')).toBeVisible()
  expect(host.sent('cancel')).toHaveLength(1)
})

test('a card says which clip it means, and a step that failed says why', async () => {
  await button('Run mode: Auto').click()
  await page.getByRole('radio', { name: 'Ask' }).click()
  // The tool call carries only the id b; the card has to look up this label to name the clip.
  ItemsStore.getState()._updateItem('b', { label: 'Interview' })
  const run = await send('Drop the interview')
  const operations = [{ type: 'delete_clips', itemIds: ['b'] }]
  host.callTool(run, 'edit_timeline', { summary: 'Delete clips', operations })
  await expect.element(waiting().getByText('Interview')).toBeVisible()
  await waiting()
    .getByRole('button', { name: /^Show clips/ })
    .click()
  expect(SelectionStore.getState().selectedItemIds).toEqual(['b'])
  await button('Decline').click()
  // Declining left b in the film, so "gone" is the one id that cannot be found and the reason the
  // step fails.
  const reorder = { itemIds: ['b', 'gone'] }
  host.callTool(run, 'reorder_clips', reorder, 'second')
  await expect.element(thread().getByText(/no longer exists/)).toBeVisible()
})

test('a question is answered with the keyboard, and a wrong answer says what is missing', async () => {
  const run = await send('Add a title')
  const options = [
    { id: 'short', label: 'Short', recommended: true },
    { id: 'long', label: 'Long' },
  ]
  // The text field is optional and already filled with "Hello", so it is part of the answer
  // although the test never types there.
  host.callTool(run, 'ask_user', {
    title: 'How should it read?',
    fields: [
      { id: 'kind', type: 'single', label: 'Length', options },
      { id: 'words', type: 'text', label: 'Words', required: false, initialValue: 'Hello' },
    ],
  })
  await expect.element(waiting().getByText('How should it read?')).toBeVisible()
  // Nothing is chosen yet: a recommended option is not taken as the answer, and the alert names
  // the field by its label.
  await button('Continue').click()
  await expect.element(waiting().getByRole('alert')).toHaveTextContent('Choose Length.')
  await waiting().getByRole('radio', { name: /Short/ }).click()
  // The click puts the focus on Short and the arrow moves the choice to Long. The reply must
  // therefore hold "long"; it would be "short" if the key did nothing.
  await userEvent.keyboard('{ArrowDown}')
  await button('Continue').click()
  expect(await host.replied()).toMatchObject({
    data: {
      answers: [
        { id: 'kind', values: ['long'] },
        { id: 'words', text: 'Hello' },
      ],
    },
  })
  // The host receives ids, while the thread shows the labels of the field and the option.
  await expect.element(thread().getByText('Length: Long')).toBeVisible()
})

test('an answer that is being typed shows on each card of its question, and outlives it', async () => {
  const run = await send('Make a film')
  const field = (id: string, label: string) => ({ id, label, type: 'text' })
  const fields = [field('who', 'Who is it for?'), field('tone', 'Tone')]
  host.callTool(run, 'ask_user', { title: 'Before I begin', fields })
  await userEvent.fill(waiting().getByRole('textbox', { name: 'Who is it for?' }), 'Fishermen')
  // The new key makes React discard the first panel and mount another, so the typed answer can
  // only survive if it is kept outside the component.
  root.render(
    <EditorAgentSessionProvider>
      <AgentPanel key="planner" surface="planner" />
    </EditorAgentSessionProvider>,
  )
  await expect.element(waiting().getByRole('textbox', { name: 'Who is it for?' })).toHaveValue('Fishermen')
  // Stopping ends the question. The typed answer moves to the request field behind its label, and
  // Tone, which was left empty, adds nothing.
  await button('Stop').click()
  await expect.element(request()).toHaveValue('Who is it for? Fishermen')
})

test('a request of the home screen that still waits shows its settings as such', async () => {
  const { store } = AgentSessionStore.getState().session!.conversation
  // A draft holds the words, a blank line and then one setting per line; the field shows only the
  // words.
  store.setState({ draft: 'A teaser\n\n@length: 30 seconds [30]\n@plan' })
  await expect.element(request()).toHaveValue('A teaser')
  await userEvent.type(request(), ' of it ')
  await button('Leave Plan out of this message').click()
  // Only the plan line is gone. The space typed after "it" stays, so editing the settings does not
  // trim the words.
  expect(store.getState().draft).toBe('A teaser of it \n\n@length: 30 seconds [30]')
  await userEvent.type(request(), '{Enter}')
  expect((await host.started()).prompt).toBe('A teaser of it \n\n@length: 30 seconds [30]')
})

test('a long document is read from its beginning, and stands in the conversation as the person left it', async () => {
  const run = await send('Write the script')
  // Sixty lines are higher than the panel, so the title can only be in view if the card is shown
  // from its beginning.
  const content = 'The harbour wakes.\n'.repeat(60)
  const document = { type: 'document', content }
  host.callTool(run, 'ask_user', {
    title: 'Is this the script?',
    fields: [
      { ...document, id: 'script', label: 'Script' },
      { ...document, id: 'terms', label: 'Terms', editable: false },
    ],
  })
  const title = waiting().getByText('Is this the script?')
  await expect.element(title).toBeInViewport()
  // Filling replaces the whole script. The terms cannot be edited, so the thread reports them as
  // approved instead of quoting them.
  await userEvent.fill(waiting().getByRole('textbox', { name: 'Script' }), 'Boats leave.')
  await button('Approve and continue').click()
  await expect.element(thread().getByText('Script: Boats leave. Terms: approved as written')).toBeVisible()
})

test('the newest words stay in view, whatever changes above and below them', async () => {
  const long = 'Gulls fly over the harbour and look at the boats.\n\n'.repeat(30)
  const run = await send('Tell me more')
  // Appends to the message with the given id; a and b are two messages with the tool call between
  // them.
  const say = (itemId: string, text: string) =>
    host.emit({ type: 'text', runId: run.runId, itemId, text, mode: 'append' })
  say('a', long)
  host.callTool(run, 'edit_timeline', MOVE_B)
  say('b', `${long}The boats leave.`)
  await expect.element(thread().getByText('The boats leave.')).toBeInViewport()
  // The failure brings up an alert outside the thread, and the last words must still be in view
  // after that.
  host.emit({
    type: 'complete',
    runId: run.runId,
    status: 'failed',
    message: 'The agent lost its connection.',
  })
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(thread().getByText('The boats leave.')).toBeInViewport()
  thread().element().scrollIntoView() // the person reads on above
  await userEvent.type(request(), 'And now?')
  await userEvent.keyboard('{Enter}')
  // Sending brings the person's own new message into view, even after they had moved away from the
  // end.
  await expect.element(thread().getByText('And now?')).toBeInViewport()
})

test('what is written while the agent works waits for it, or comes back', async () => {
  // The host answers but does not take the message into the running work, so the message has to
  // wait in the panel.
  host.answers.steer = { ok: true, accepted: false }
  const run = await send('Cut the pauses')
  await userEvent.type(request(), 'Keep the laugh')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Waiting to send')).toBeVisible()
  // Editing moves the waiting text back into the request field; the Enter that follows makes it
  // wait again.
  await button('Edit').click()
  await expect.element(request()).toHaveValue('Keep the laugh')
  await userEvent.keyboard('{Enter}')
  // Cancels the first run and starts a second one with the waiting text, so started(2) waits for
  // that second start and the cancel carries the first run's id.
  await button('Stop and send now').click()
  expect(await host.started(2)).toMatchObject({ prompt: 'Keep the laugh' })
  expect(host.sent('cancel')).toMatchObject([{ runId: run.runId }])
})

test('a failed request tells why and may go on', async () => {
  const { runId } = await send('Grade it')
  host.emit({ type: 'complete', runId, status: 'failed', message: 'The agent lost its connection.' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('The agent lost its connection.')
  // Nothing is typed here: the button writes the prompt of the second run itself.
  await button('Continue').click()
  expect((await host.started(2)).prompt).toContain('Continue the last request')
})

test('a pasted picture goes along, and the chosen model takes the request', async () => {
  const reasoningEfforts = ['low', 'high']
  const model = { id: 'deep', label: 'Deep', description: '', isDefault: false, reasoningEfforts }
  // Set before the picker is opened, so that Deep is among the models to choose from.
  host.answers.models = { ok: true, models: [model] }
  await page.getByRole('button', { name: 'Choose an agent: Codex CLI' }).click()
  await page.getByRole('button', { name: 'Deep', exact: true }).click()
  await page.getByRole('button', { name: 'High', exact: true }).click()
  await userEvent.keyboard('{Escape}')

  const media = { id: 'sky', fileName: 'sky.png', mimeType: 'image/png' } as MediaMetadata
  // Replaces the import, so the one-letter file below never has to be a real picture; whatever is
  // pasted comes back as asset sky.
  MediaLibraryStore.setState({ importMediaFromFile: async () => [media], mediaById: { sky: media } })
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['x'], 'sky.png', { type: 'image/png' }))
  // React listens at the root, so the event has to bubble to arrive there, and it must be
  // cancelable for a handler to prevent the browser's own paste.
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  request().element().dispatchEvent(paste)
  await expect.element(page.getByRole('list', { name: 'Attached media' })).toHaveTextContent('sky.png')

  const run = await send('Use this sky')
  expect(run).toMatchObject({ modelId: 'deep', reasoningEffort: 'high' })
  // The words come first, then a blank line and one line with the file name and the asset id.
  expect(run.prompt).toBe('Use this sky\n\nAttached image: sky.png [asset sky]')
  await expect.element(thread().getByText('sky.png')).toBeVisible()
  expect(page.getByRole('list', { name: 'Attached media' }).query()).toBeNull()
})

test('attachments alone stay when no agent takes them', async () => {
  const media = { id: 'sky', fileName: 'sky.png', mimeType: 'image/png' } as MediaMetadata
  attachAsset(media)
  // Without providers no run can start, so the click must leave the attachment in place and send
  // nothing to the host.
  AgentSessionStore.getState().session!.conversation.store.setState({ providers: [] })
  await button('Send').click()
  await expect.element(page.getByText('Choose an available agent before sending.')).toBeVisible()
  await expect.element(page.getByRole('list', { name: 'Attached media' })).toHaveTextContent('sky.png')
  expect(host.sent('start')).toEqual([])
  // Attachments are held outside the panel and the teardown does not reset them, so the test
  // removes its own.
  clearAttachments()
})

test('marked letters of a title are what the message means', async () => {
  const title = { ...makeClip('title', 'V1', 0, 100), type: 'text', text: 'Summer sale' } as TextItem
  fillTimeline({ items: [title] })
  SelectionStore.getState().selectItems(['title'])
  // The end is exclusive: in "Summer sale" the s of "sale" is at 7 and the text ends at 11.
  TextRangeStore.setState({ range: { itemId: 'title', start: 7, end: 11 } })
  const pointed = page.getByRole('list', { name: 'What this message points at' })
  await expect.element(pointed.getByText('sale', { exact: true })).toBeVisible()
  // Keeping the selection fixes what the message points at, so clearing the selection afterwards
  // must not remove "sale" from the list.
  await button('Point at something').click()
  await page.getByRole('menuitem', { name: 'Keep the selection' }).click()
  SelectionStore.getState().clearSelection()
  await expect.element(pointed.getByText('sale', { exact: true })).toBeVisible()
  const { prompt } = await send('Make this red')
  expect(prompt).toContain('characters 7–11 "sale"')
})
