/*
 * Drives the editor's agent session from the conversation controller down to the timeline, with a
 * scripted agent in place of a coding agent. Requests pass through a stubbed `quobrixDesktop` to
 * `standIn.host.handle`, and host events come back through the shared `listeners` set, cloned on
 * both ways so that no object is shared. The agent edits as a command line does, over the socket
 * and token it is given. `disk` holds the clips of the last checkpoint, so a test can tell saved
 * edits from unsaved ones. A test awaits `openSession` before it submits, because discovery and
 * history have to be ready first.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { EXIT } from '@quobrix/agent-core/commands/host'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readConversations, writeConversation } from '@/conversation/history/conversation-files'
import type { ConversationEntry, ToolEntry } from '@/conversation/records'
import { until } from '@/conversation/session/agent-host-fixture'
import { createAgentBridgeClient } from '@/conversation/session/bridge-client'
import { createEditorAgentSession } from '@/conversation/session/open-session'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlanStore } from '@/document/core/plan-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { spansOnTrack } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
// Loaded with the first edit otherwise, which then waits for a busy machine.
import '@/executor/edits/edit-timeline'
import { openEditor } from '@/executor/core/editor-fixture'
import { executorPorts } from '@/executor/core/ports'
import type { CommandLineAttachment, ProviderRuntime, RunContext } from '../../agent-host/providers/contract'
import { permitOperation } from '../../agent-host/providers/permit-operation'
import { askProviderQuestions } from '../../agent-host/providers/questions'
import { startStandInHost } from '../../agent-host/stand-in-fixture'
import { run as runCommand } from '../../cli/run'
import { sendCommand } from '../../cli/socket'

// No conversation reaches the disk. The recorded calls of `writeConversation` serve as the saved
// files, from which the test of a dead window takes its conversation.
vi.mock('@/conversation/history/conversation-files', () => ({
  readConversations: vi.fn(async () => []),
  writeConversation: vi.fn(async () => {}),
}))
// Vitest lifts this call above the imports, so `StandInAgent` may be named just inside the
// factory's function, which runs after the class exists. The module's other exports stay real.
vi.mock('../../agent-host/providers/create-runtime', async (original) => ({
  ...(await original<object>()),
  createProviderRuntime: (_: RunContext, __: object, attachment: CommandLineAttachment) =>
    new StandInAgent(attachment),
}))

/** Does what the first word of its request says, through the same ways as a real coding agent. */
class StandInAgent implements ProviderRuntime {
  private readonly steered: string[] = []
  /**
   * Does nothing until a `Listen` run puts the resolver of its own promise here; `steer` then
   * wakes that run.
   */
  private hear = () => {}
  /**
   * Set by `Hang` and not reset, so this agent stays stuck for good. A new instance starts free.
   */
  private isStuck = false

  constructor(private readonly attachment: CommandLineAttachment) {}

  matches = () => true
  close = async () => this.answer()
  /**
   * When stuck this never settles, so a cancel can't rely on the agent's consent.
   */
  interrupt = async () => this.answer().then(() => true)

  async steer(text: string): Promise<boolean> {
    // The text is stored before the run is woken, which reads `steered` as soon as it goes on.
    this.steered.push(text)
    this.hear()
    return true
  }

  async run(run: RunContext): Promise<void> {
    const say = (text: string) => run.emit({ type: 'text', itemId: 'said', mode: 'replace', text })
    run.emit({ type: 'status', status: 'working', message: 'Working' })
    // `Move the second clip` gives `Move`; the other words don't matter here. A first word without
    // a case ends the run with nothing said.
    const [wish] = run.request.prompt.split(/\s/)
    switch (wish) {
      case 'Move':
        say(await this.quobrix(run, 'clip', 'move', '--item-id', 'b', '--at-frame', '150'))
        break
      case 'Break':
        // The edit is finished before the failure, so the test can check that it outlives the
        // agent.
        await this.quobrix(run, 'clip', 'move', '--item-id', 'b', '--at-frame', '150')
        throw new Error('Codex closed its connection.')
      case 'Ask': {
        const options = [{ label: 'Warm' }, { label: 'Cold' }]
        say(JSON.stringify(await askProviderQuestions(run, [{ id: 'look', question: 'Which?', options }])))
        break
      }
      case 'Delete': {
        const fullCommandText = 'git push --force'
        // Without a permission the answer is null or undefined, which becomes a word the test can
        // read in the conversation.
        say((await permitOperation(run, { kind: 'shell', fullCommandText }, 'push')) ?? 'nobody')
        break
      }
      case 'Listen':
        await new Promise<void>((heard) => (this.hear = heard))
        say(this.steered.join())
        break
      case 'Hang':
        // Must be set before `answer` is called, which looks at it once and would otherwise
        // resolve at once.
        this.isStuck = true
        await this.answer()
    }
  }

  private answer(): Promise<void> {
    return this.isStuck ? new Promise(() => {}) : Promise.resolve()
  }

  /**
   * A command that needs the person exits with `EXIT.waiting` and a JSON text whose `waiting`
   * names what to wait for. Each further `wait` may end the same way, so this repeats until there
   * is a final exit, and a run pauses here while a card is open.
   */
  private async quobrix(run: RunContext, ...argv: string[]): Promise<string> {
    const { cwd } = run
    const { socket, token } = this.attachment
    const { exit, text } = await sendCommand(socket, { v: 1, token, cwd, argv })
    return exit === EXIT.waiting ? this.quobrix(run, 'wait', JSON.parse(text).waiting) : text
  }
}

let standIn: Awaited<ReturnType<typeof startStandInHost>>
/** Ends the window without a word to the agent host. */
let killWindow: () => void
/**
 * Belongs to the window's side of the bridge: the host emits into it, and `killWindow` empties it
 * while the host lives on.
 */
const listeners = new Set<(event: AgentHostEvent) => void>()
/** The clips as they were last saved. */
let disk: TimelineItem[]

beforeEach(async () => {
  standIn = await startStandInHost(undefined, {
    emit: (event) => listeners.forEach((hear) => void hear(structuredClone(event))),
  })
  openWindow()
  // Fixed prices keep plan totals predictable. The narration `Boats` has 5 characters, 5 × 0.01 =
  // 0.05, which is below the minimum of 1 and fits the 1 credit expected of the plan further down.
  executorPorts.planPrices = async () => ({
    tts: { minimum: 1, perCharacter: 0.01 },
    avatar: { '480p': { perSecond: 1 }, '720p': { perSecond: 2 } },
  })
  openEditor()
  PlanStore.getState().hydrate(null)
})

// The stores live as long as the module, so a project or plan left in them would reach the next
// test.
afterEach(() => {
  CurrentProjectStore.setState({ currentProject: null })
  PlanStore.setState({ projectId: null, plan: null })
  vi.unstubAllGlobals()
})

/**
 * Each window has its own `isAlive`, so opening another one doesn't revive a dead one, whose
 * requests stay unanswered.
 */
function openWindow(): void {
  let isAlive = true
  vi.stubGlobal('quobrixDesktop', {
    // A dead window gets a promise that never settles instead of a rejection, as a rejection would
    // let its session handle the failure and tidy up.
    agents: (request) => (isAlive ? standIn.host.handle(structuredClone(request)) : new Promise(() => {})),
    onAgentEvent(hear) {
      listeners.add(hear)
      return () => void listeners.delete(hear)
    },
  } as Partial<DesktopBridge>)
  killWindow = () => {
    isAlive = false
    listeners.clear()
  }
}

/**
 * Resolves when the session can take a request. The returned helpers read the store anew on each
 * call, so they follow the conversation as it grows.
 */
async function openSession() {
  const { conversation } = createEditorAgentSession(createAgentBridgeClient()!, {
    async checkpoint() {
      // Keeps the array itself, not a copy. `expect(disk).toBe(...)` therefore holds just as long
      // as the store still has the very array that was saved.
      disk = ItemsStore.getState().items
    },
  })
  const { store, controller } = conversation
  await until(() =>
    expect(store.getState()).toMatchObject({ discovery: 'ready', historyBusy: false, providerId: 'codex' }),
  )
  // Undefined unless the last entry is a message of the assistant, so a tool entry or an error at
  // the end can't pass for an answer.
  const said = () => {
    const last = store.getState().entries.at(-1)
    return last?.kind === 'message' && last.role === 'assistant' ? last.text : undefined
  }
  // Holds at once when the phase is idle already, so it belongs after a submit.
  const settled = () => until(() => expect(store.getState().phase).toBe('idle'))
  // Questions and permissions both show up as a tool entry in `approval`. With several open, the
  // earliest is returned.
  const waiting = async () => {
    const isOpen = (entry: ConversationEntry): entry is ToolEntry =>
      entry.kind === 'tool' && entry.status === 'approval'
    const findCard = () => store.getState().entries.find(isOpen)
    await until(() => expect(findCard()).toBeDefined())
    return findCard()!
  }
  return { store, controller, said, settled, waiting }
}

it('fulfils a wish on the timeline in one undo step, which is saved before the agent hears of it', async () => {
  const { store, controller, said, settled } = await openSession()
  controller.submit('Move the second clip')
  await settled()
  expect(JSON.parse(said()!)).toMatchObject({ ok: true, command: 'clip move', changed: ['b'] })
  // The clip keeps its 100 frames: from 100–200 to 150–250.
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
  expect(disk).toBe(ItemsStore.getState().items)
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  expect(store.getState()).toMatchObject({ error: null })
  stepEditorHistory('undo')
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])
})

it('waits for the person with a question and with what can’t be undone, whatever was allowed before', async () => {
  const { store, controller, said, settled, waiting } = await openSession()
  controller.submit('Ask me')
  const question = await waiting()
  // The person's side names things by position: `q0` is the first question and `o1` its second
  // option. The agent gets them back under its own id `look` and the label `Cold`.
  controller.answer(question.id, [{ id: 'q0', values: ['o1'] }])
  await settled()
  expect(said()).toBe('{"look":"Cold"}')

  // Allowing the whole program would cover an ordinary command; the forced push still has to raise
  // a card.
  store.setState({ allowedPrograms: ['git'] })
  controller.submit('Delete the branch')
  const card = await waiting()
  expect(card).toMatchObject({ approval: { risk: 'destructive', reason: 'Rewrites history on a remote' } })
  controller.approve(card.call.callId, false)
  await settled()
  expect(said()).toBe('nobody')
})

it('tells the working agent what a message points at that is written meanwhile', async () => {
  const { store, controller, said, settled } = await openSession()
  SelectionStore.setState({ selectedItemIds: ['a'] })
  controller.submit('Listen to me')
  await until(() => expect(store.getState().phase).toBe('working'))
  // Clip `b` is selected just while the second message is submitted, and `a` again right after.
  // Finding `b` in the text shows that the selection is taken at the submit and not when the agent
  // hears it.
  SelectionStore.setState({ selectedItemIds: ['b'] })
  controller.submit('Make this longer')
  SelectionStore.setState({ selectedItemIds: ['a'] })
  await settled()
  expect(said()).toMatch(/^Make this longer\n.*clips: video b/s)
})

it('stops an agent that answers nothing, and works on with a new one', async () => {
  const { store, controller, settled } = await openSession()
  controller.submit('Hang there')
  await until(() => expect(store.getState().phase).toBe('working'))
  // No polling follows: once the cancel resolves, the session has to be idle, although the agent's
  // own `interrupt` never returns.
  await controller.cancel()
  expect(store.getState()).toMatchObject({ phase: 'idle', status: /^Stopped\. Completed edits are kept/ })
  controller.submit('Move the second clip')
  await settled()
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
})

it('keeps what an agent did that died, and lets another one continue', async () => {
  const { store, controller, settled } = await openSession()
  controller.submit('Break down')
  await settled()
  expect(store.getState()).toMatchObject({
    error: { message: 'Codex closed its connection.' },
    canContinue: true,
  })
  expect(disk).toBe(ItemsStore.getState().items)
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
  controller.continueAfterFailure()
  await settled()
  expect(store.getState()).toMatchObject({ error: null, canContinue: false })
})

it('asks for each edit in Plan mode until the person has approved the plan', async () => {
  const { store, controller, settled, waiting } = await openSession()
  controller.setRunMode('plan')
  controller.submit('Move the second clip')
  const card = await waiting()
  // The clip must not have moved while the card is open, or the question would come too late.
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])
  const plan = { id: 'plan', version: 2, approval: { version: 2, at: 0 } } as ProjectPlan
  controller.approve(card.call.callId, false)
  await settled()
  // The approval names the plan's current version, 2. Setting it changes the mode by itself and at
  // once, as the next line reads the mode without waiting.
  PlanStore.setState({ projectId: 'film', plan })
  expect(store.getState().approvalMode).toBe('auto-edit')
  controller.submit('Move the second clip')
  await settled()
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
})

it('goes on after the window died at work: edits, conversation and request are still there', async () => {
  const lost = await openSession()
  lost.controller.submit('Move the second clip')
  await lost.settled()
  lost.controller.submit('Hang there')
  await until(() => expect(lost.store.getState().phase).toBe('working'))
  // This is the mock's live array, so `at(-1)` sees saves that happen later.
  const written = vi.mocked(writeConversation).mock.calls
  // Waits for the save that marks the request as interrupted. It is made while the agent still
  // hangs, since a dying window has no chance to write.
  await until(() => expect(written.at(-1)?.[0].interrupted).toBe(true))

  killWindow()
  const saved = structuredClone(written.at(-1)![0])
  // Just the next read finds the saved conversation; later ones get the empty list again.
  vi.mocked(readConversations).mockResolvedValueOnce([saved])
  openWindow()
  // Going to another project and back, and then setting the clips from `disk`, stands for a fresh
  // start that knows what was saved and nothing else.
  openEditor('other')
  openEditor()
  ItemsStore.getState().setItems(disk)
  const { store, controller, settled } = await openSession()
  expect(spansOnTrack('V1')[1]).toEqual([150, 250])
  expect(store.getState()).toMatchObject({
    conversationId: saved.id,
    canContinue: true,
    error: { message: 'Restored. The interrupted request was not restarted.' },
  })
  controller.continueAfterFailure()
  await settled()
  expect(store.getState().error).toBeNull()
})

it('lets a terminal read and edit the project that is open in the window', async () => {
  const { store, controller, waiting } = await openSession()
  const { socket, token } = JSON.parse(readFileSync(join(standIn.folder, 'cli', 'attach.json'), 'utf8'))
  // Splits at each space, so no argument may contain one; that is why the scenes below are written
  // without any. Output that isn't a JSON object comes back under `text`.
  const quobrix = async (line: string): Promise<object> => {
    const { exit, text } = await runCommand(line.split(' '), { QUOBRIX_SOCKET: socket, QUOBRIX_TOKEN: token })
    if (exit === EXIT.waiting) return quobrix(`wait ${JSON.parse(text).waiting}`)
    return { exit, ...(text.startsWith('{') ? JSON.parse(text) : { text }) }
  }
  expect(await quobrix('project read')).toMatchObject({ exit: 0, data: { layerCount: 2 } })
  expect(await quobrix('plan read')).toMatchObject({ exit: 0, data: { plan: null } })
  const scenes = '[{"beat":"Open","narration":"Boats","visual":{"kind":"footage","description":"boat"}}]'
  await quobrix(`plan propose --title Film --brief {"goal":"Sell"} --scenes ${scenes}`)
  expect(await quobrix('plan read')).toMatchObject({ data: { title: 'Film', totals: { credits: 1 } } })
  expect(await quobrix('clip move --item-id b --at-frame 150')).toMatchObject({ exit: 0, changed: ['b'] })
  expect(disk).toBe(ItemsStore.getState().items)
  expect(await quobrix('undo')).toMatchObject({ exit: 0 })
  expect(spansOnTrack('V1')[1]).toEqual([100, 200])

  store.setState({ approvalMode: 'review' })
  // Both commands are under way before either is approved. An approved card has to leave
  // `approval` before the next turn of the loop, or the same one would be found twice.
  const both = [300, 500].map((frame) => quobrix(`clip move --item-id b --at-frame ${frame}`))
  for (const _ of both) {
    const card = await waiting()
    controller.approve(card.call.callId, true)
  }
  expect(await Promise.all(both)).toMatchObject([{ exit: 0 }, { exit: 0 }])

  const edit = quobrix('clip move --item-id b --at-frame 150')
  // The command must be held at its card when the project closes. It then ends with exit 1 and a
  // plain sentence instead of waiting for an approval that can't come.
  await until(() => expect(store.getState().phase).toBe('approval'))
  CurrentProjectStore.setState({ currentProject: null })
  expect(await edit).toEqual({
    exit: 1,
    text: 'The project was closed before the command had finished. Check what it did.',
  })
})
