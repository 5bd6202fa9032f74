import { receiptSchema } from '@quobrix/agent-core/records'
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { createTextItem } from '@/document/core/new-items'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { flushSessionSavers } from '@/storage/session-switch'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { conversationToolHandlers } from '../agent-tools'
import { writeConversation } from '../history/conversation-files'
import { StandInHost, until } from './agent-host-fixture'
import { createAgentBridgeClient } from './bridge-client'
import { createEditorAgentSession } from './open-session'

/**
 * Lives across the tests, so messages recorded in an earlier one are still there in a later one.
 */
const host = new StandInHost()
const metadata = { width: 320, height: 180, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }

beforeEach(async () => {
  // The handlers must be registered before a session carries out tool calls.
  registerToolHandlers(conversationToolHandlers)
  await openTestWorkspace()
  vi.stubGlobal('quobrixDesktop', host.bridge)
  CurrentProjectStore.setState({ currentProject: { id: 'session-film', name: 'Film', metadata } as Project })
})

afterEach(() => {
  CurrentProjectStore.setState({ currentProject: null })
  vi.unstubAllGlobals()
})

it('shows the agent what the person points at, as it is drawn', async () => {
  const canvas = { canvasWidth: 320, canvasHeight: 180 }
  const title = createTextItem({ ...canvas, trackId: 'V1', from: 0, durationInFrames: 60, text: 'Hello' })
  fillTimeline({ items: [title] })
  SelectionStore.getState().selectItems([title.id])
  const { store, controller } = createEditorAgentSession(createAgentBridgeClient()!).conversation
  // Both conditions matter: `submit` only keeps the prompt as a pending draft while discovery or
  // history is unsettled.
  await until(() => expect(store.getState()).toMatchObject({ discovery: 'ready', historyBusy: false }))
  controller.submit('Make this larger')
  const run = await host.started()
  // The selection reaches the agent as text in the prompt, before it has called any tool.
  expect(run.prompt).toContain(`clips: text ${title.id}`)

  host.callTool(run, 'read_timeline_frame', { frame: 10, maxSize: 320 }, 'picture')
  const picture = receiptSchema.parse(await host.replied())
  expect(picture).toMatchObject({ status: 'success', images: [{ width: 320, height: 180 }] })

  host.callTool(run, 'read_pointed_targets', {}, 'targets')
  // The number counts replies of this host: the picture was the first, so this waits for the
  // second, and the project below is the third.
  expect(await host.replied(2)).toMatchObject({ data: { targets: [{ itemIds: [title.id] }] } })
  host.callTool(run, 'read_project', {}, 'project')
  expect(await host.replied(3)).toMatchObject({
    data: { capabilityManifest: { version: 1 }, clips: [{ text: 'Hello' }] },
  })
})

it('keeps and sends what the person writes while the last conversation loads', async () => {
  await writeConversation({
    version: 1,
    id: 'talk',
    projectId: 'session-film',
    title: 'Talk',
    createdAt: 0,
    updatedAt: 1,
    draft: 'An old thought',
    interrupted: false,
    providerId: 'codex',
    modelId: null,
    effort: null,
    entries: [{ id: 'm', kind: 'message', role: 'user', text: 'Hello' }],
  })
  const open = () => createEditorAgentSession(createAgentBridgeClient()!).conversation
  const { store } = open()
  // Typed before the saved conversation has loaded. Loading must bring in its id and entries
  // without putting "An old thought" over the newer draft.
  store.setState({ draft: 'Make a film' })
  await until(() => expect(store.getState()).toMatchObject({ historyChecked: true }))
  expect(store.getState()).toMatchObject({ conversationId: 'talk', draft: 'Make a film' })

  // Taken first so that the wait below is for one more start than there has been so far.
  const startedBefore = host.sent('start').length
  const hasty = open()
  // Sent without waiting for readiness, so it passes through the pending start.
  hasty.controller.submit('Cut the film')
  expect(await host.started(startedBefore + 1)).toMatchObject({
    prompt: expect.stringContaining('Cut the film'),
  })
  // The prompt went out as part of the loaded conversation, and the empty draft shows that neither
  // it nor the saved draft was left behind.
  expect(hasty.store.getState()).toMatchObject({ conversationId: 'talk', draft: '' })
})

it('keeps a first message that was never sent, and what was typed after the last save', async () => {
  // A project id of its own keeps the conversations of the other tests out.
  CurrentProjectStore.setState({ currentProject: { id: 'unsent', name: 'Film', metadata } as Project })
  const open = async () => {
    const { store } = createEditorAgentSession(createAgentBridgeClient()!).conversation
    await until(() => expect(store.getState()).toMatchObject({ historyChecked: true }))
    return store
  }
  const first = await open()
  // No message exists yet, so this checks that a draft alone is enough to be kept.
  first.setState({ draft: 'Make a film' })
  const second = await open()
  expect(second.getState()).toMatchObject({ draft: 'Make a film', entries: [] })
  second.setState({ entries: [{ id: 'm', kind: 'message', role: 'user', text: 'Hello' }], draft: 'Cut' })
  await flushSessionSavers()
  // Changed after the flush, so the third session must find a draft newer than the one just saved,
  // together with the saved entry.
  second.setState({ draft: 'Cut it' })
  const third = await open()
  expect(third.getState()).toMatchObject({ draft: 'Cut it', entries: [{ text: 'Hello' }] })
})

it('tells once which programs would spare the person questions about commands', async () => {
  const told: Notice[] = []
  installNoticePresenter((notice) => told.push(notice))
  localStorage.clear()
  // A separate host, so that the changed answer to discovery does not reach the other tests.
  const agents = new StandInHost()
  agents.answers.discover = { ok: true, providers: [{ ...readyAgent('copilot'), lacksSandbox: true }] }
  vi.stubGlobal('quobrixDesktop', agents.bridge)
  const { store, controller } = createEditorAgentSession(createAgentBridgeClient()!).conversation
  await until(() => expect(store.getState()).toMatchObject({ discovery: 'ready', historyBusy: false }))
  controller.submit('Test it')
  const run = await agents.started()
  for (const callId of ['first', 'second']) {
    const command = { summary: 'Run this command?', details: ['npm test'], command: 'npm test' }
    agents.callTool(run, 'request_agent_access', command, callId)
    // The card has to be open before it is approved, since approving one that is not open has no
    // effect.
    await until(() => expect(store.getState().phase).toBe('approval'))
    controller.approve(callId, true)
  }
  // Two commands were approved in one run, yet the list holds exactly one notice.
  expect(told).toMatchObject([{ kind: 'info', isLasting: true }])
})
