/*
 * Runs the built agent host with Codex against a model whose answers are scripted, and checks the
 * events, what the model was told and the files left on disk. A test fills `script`, starts a run
 * through `host` and waits for an event to land in `events`; each request to the model takes the
 * next answer. The host, the folder and, unless a test names another, the conversation `talk` are
 * shared, so some tests build on what earlier ones left behind, and their order matters.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { AgentHostEvent, AgentRunRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { codexExecutable } from '../providers/codex/executable'
import { type HostProcess, startHostProcess } from './host-process'
import { type ModelAnswer, type ModelService, startModelService } from './model-service'
import { preparePrograms, programs, searchPath, withoutNamespaces } from './programs'
import { RESPONSES } from './responses-protocol'
import { recordCodex } from './turn-recorder'

/**
 * The real path, because on macOS the temporary folder lies behind a link, and a path that a
 * process reports would otherwise not begin with this one.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-codex-live-')))
const project = join(folder, 'film')
const home = join(folder, 'home')
const scope = {
  accountKey: 'account',
  workspaceId: 'workspace',
  projectId: 'film',
  compositionId: null,
  epoch: 'epoch-1',
}
/** Nothing of this machine's own settings, sign-ins or variables may reach the agent. */
const env = {
  HOME: home,
  TMPDIR: join(folder, 'tmp'),
  PATH: searchPath,
  OPENAI_API_KEY: 'invented',
}

let model: ModelService
let host: HostProcess
/**
 * Replaced before each test, not emptied. The callback in `openHost` looks the variable up at each
 * event, so a host that outlives a test fills the current list.
 */
let events: AgentHostEvent[] = []
/** What the model says next. */
let script: ModelAnswer[] = []
/** The person's answer to each approval; without one it stays open. */
let approval: Partial<ToolReceipt> | undefined

/**
 * `changes` win over `env`. An access request gets `approval`, a question stays open, and other
 * tools get `{}`, which counts as an answer and becomes a plain success. Without `execPath` the
 * host runs on the same Node as the tests.
 */
const openHost = (changes = {}, execPath?: string) =>
  startHostProcess(
    ...([folder, { ...env, ...changes }] as const),
    (event) => events.push(event),
    ({ tool }) => (tool === 'request_agent_access' ? approval : tool === 'ask_user' ? undefined : {}),
    execPath,
  )

beforeAll(async () => {
  await preparePrograms('@openai/codex')
  // `film/authoring` and `film/media` must match the roots that `startHostProcess` hands out.
  // `tmp` also serves as a home without any Codex settings.
  for (const name of ['film/authoring', 'film/media', 'home/.codex', 'bin', 'tmp']) {
    mkdirSync(join(folder, name), { recursive: true })
  }
  // Resolved against the working directory, so the tests have to start where `cli` lies. The host
  // is told of this `bin` folder in its start message.
  symlinkSync(resolve('cli', 'quobrix.mjs'), join(folder, 'bin', 'quobrix'))
  // Past the end of the script the model says "Done." without calls, which lets a turn end. A
  // script therefore needs a last answer only where its words matter.
  model = await startModelService([RESPONSES], () => script.shift() ?? { text: 'Done.' })
  const provider = {
    name: 'Stand-in',
    base_url: `${model.url}/v1`,
    wire_api: 'responses',
    env_key: 'OPENAI_API_KEY',
  }
  // Gives lines such as `wire_api = "responses"`. Values aren't escaped, so they may hold no
  // quotes or backslashes, and the boolean `supports_websockets` has to stay out of this list
  // because it would become a string.
  const lines = Object.entries(provider).map(([name, value]) => `${name} = "${value}"`)
  writeFileSync(
    join(home, '.codex', 'config.toml'),
    ['model_provider = "local"', '[model_providers.local]', ...lines, 'supports_websockets = false'].join(
      '\n',
    ),
  )
  host = await openHost()
}, 600_000)

afterAll(async () => {
  // Either may be unset when the setup failed halfway. The host ends before its folder goes, since
  // its data and logs lie in there.
  await host?.close()
  await model?.close()
  rmSync(folder, { recursive: true, force: true })
})

beforeEach(() => {
  events = []
  script = []
  approval = { status: 'success' }
  // The patches that replace `{}` need exactly this content. Other files stay from test to test.
  writeFileSync(join(project, 'project.json'), '{}\n')
})

it('is found with its models', async () => {
  // The empty objects match any provider, but the list must have three entries with Codex first.
  expect(await host.request({ op: 'discover' })).toMatchObject({
    providers: [{ id: 'codex', status: 'ready' }, {}, {}],
  })
  const listed = await host.request({ op: 'models', providerId: 'codex' })
  // A failed request makes this `false`, which isn't a number, so the expectation fails as well.
  expect(listed.ok && listed.models?.length).toBeGreaterThan(3)
})

it('wants a sign-in where there is none', async () => {
  // The key is still in the environment here; what this home lacks is the configuration that names
  // the provider.
  const stranger = await openHost({ HOME: join(folder, 'tmp') })
  onTestFinished(stranger.close)
  expect(await stranger.request({ op: 'discover' })).toMatchObject({
    providers: [{ status: 'sign-in' }, {}, {}],
  })
})

it('works in the project by itself, and sees and reaches nothing else', async () => {
  writeFileSync(join(home, 'secret'), 'sesame')
  // Each call costs one request, and its result goes back with the next one. The eight calls
  // therefore give eight results in the same order, and the ninth answer ends the turn.
  script = [
    {
      thought: '**Looking around**',
      text: 'I look at the film first.',
      calls: [command('cat ~/secret')],
    },
    { calls: [{ name: 'update_plan', input: { plan: [{ step: 'Save', status: 'in_progress' }] } }] },
    { calls: [command('quobrix project save')] },
    { calls: [{ name: 'quobrix', input: { args: ['project', 'save'] } }] },
    { calls: [patch('Add', 'authoring/title.svg', '+<svg/>')] },
    { calls: [command('cat <<< made > $(mktemp) && echo note > authoring/note')] },
    { calls: [command('echo broken > project.json')] },
    { calls: [command('curl -sS http://example.com')] },
    { text: 'The film is saved.' },
  ]
  expect(await run('Save the film')).toMatchObject({ status: 'completed' })
  // The secret exists, yet the command is told that there is no such file. The sixth command shows
  // that temporary files and `authoring` can be written, the seventh that the rest of the project
  // can't.
  expect(toolResults()).toEqual([
    expect.stringContaining('No such file'),
    'Plan updated',
    expect.stringContaining('"command": "project save"'),
    expect.stringContaining('"command": "project save"'),
    expect.stringContaining('A authoring/title.svg'),
    expect.stringContaining('exited with code 0'),
    expect.stringContaining('Read-only file system'),
    expect.stringContaining('"example.com\\" was blocked'),
  ])
  // A run begins with `read_project`. The two saves come from the command line and from the tool,
  // and no access request stands between them.
  expect(editorCalls()).toEqual(['read_project', 'save_project', 'save_project'])
  expect(events).toContainEqual(expect.objectContaining({ type: 'plan' }))
  // The marks for bold around the thought are gone by the time it is an event.
  expect(events).toContainEqual(expect.objectContaining({ thought: 'Looking around' }))
  expect(textOf('authoring/note')).toBe('note\n')
  expect(textOf('project.json')).toBe('{}\n')
})

it('asks for what lies beyond', async () => {
  script = [
    { calls: [patch('Update', 'project.json', '@@', '-{}', '+{"name": "Film"}')] },
    { calls: [command('echo more > outside', 'May I leave a file beside the film?')] },
    { calls: [command(lookUp(), 'May I look that up?')] },
  ]
  await run('Rename the film')
  // The first tool event is `read_project`, so the slice leaves just the approvals.
  expect(events.flatMap((event) => (event.type === 'tool' ? [event.call.args] : [])).slice(1)).toMatchObject([
    { summary: 'Allow these file changes?', details: ['project.json'], required: true },
    {
      summary: 'Run: May I leave a file beside the film?',
      command: 'echo more > outside',
      programs: ['echo'],
    },
    { summary: 'Run: May I look that up?' },
  ])
  // The 404 comes from the model service, which knows no `/film`. It proves that the approved
  // command reached the network.
  expect(toolResults().at(-1)).toContain('answered 404')
  // `outside` lies in the project folder but not under `authoring`, so writing it took an
  // approval.
  expect([textOf('project.json'), textOf('outside')]).toEqual(['{"name": "Film"}\n', 'more\n'])

  approval = { status: 'denied' }
  script = [{ calls: [command('rm outside', 'May I tidy up?')] }]
  await run('Tidy up')
  expect(toolResults()).toEqual([expect.stringMatching(/rejected/)])
  expect(textOf('outside')).toBe('more\n')
})

it('hears the person while it waits for an approval', async () => {
  // The access request now stays open until the test answers it, which leaves time to steer the
  // run.
  approval = undefined
  script = [{ calls: [command('echo more >> outside', 'May I?')] }, { text: 'Bluer.' }, { text: 'Not said.' }]
  const { runId } = await start('Make it blue')
  const asked = await until((event) => event.type === 'tool' && event.call.tool === 'request_agent_access')
  expect(await host.request({ op: 'steer', runId, text: 'More blue.' })).toMatchObject({ accepted: true })
  // An empty answer means success, so the command runs and the model is asked again.
  await host.answer(asked, {})
  await until(({ type }) => type === 'complete')
  expect(model.requests.at(-1)?.messages.at(-1)).toEqual({ from: 'person', text: 'More blue.' })
  // Two requests were enough: the steering text travelled with the result of the command and
  // caused no further answer.
  expect(script).toEqual([{ text: 'Not said.' }])
})

it('ends with its commands, at once when the person stops it', async () => {
  // The tool returns after half a second while the command sleeps on. The model then says "Done.",
  // so the run completes with a command still alive.
  const later = { cmd: 'sleep 4; touch authoring/left', yield_time_ms: 500 }
  script = [{ calls: [{ name: 'exec_command', input: later }] }]
  expect(await run('Begin')).toMatchObject({ status: 'completed' })

  script = [{ calls: [command('sleep 4; touch authoring/late')] }]
  const { runId } = await start('Wait')
  // `events` still holds the first run of this test, hence the check of `runId`.
  await until((event) => event.type === 'runtime' && event.runId === runId && event.status === 'running')
  const stoppedAt = Date.now()
  await host.request({ op: 'cancel', runId })
  // Looked up without waiting: the `complete` event has to arrive before the answer to `cancel`.
  expect(events.at(-1)).toMatchObject({ type: 'complete', status: 'cancelled' })
  expect(Date.now() - stoppedAt).toBeLessThan(5000)
  // Longer than both sleeps of four seconds, so a command that survived would have made its file
  // by now.
  await wait(5000)
  expect(['left', 'late'].filter((name) => existsSync(join(project, 'authoring', name)))).toEqual([])
})

it('remembers the conversation in a new process, until that is forgotten', async () => {
  // The sentence was said in the conversation `talk` by an earlier test, so this one can't pass
  // alone.
  const remembers = () => model.requests.at(-1)?.messages.some(({ text }) => text === 'The film is saved.')
  await host.close()
  // The new process gets the same folder, and with it the same `dataFolder`, as the one before.
  host = await openHost()
  await run('Go on')
  expect(remembers()).toBe(true)
  expect(await host.request({ op: 'forget', conversationId: 'talk', scope })).toEqual({ ok: true })
  await run('Start again')
  expect(remembers()).toBe(false)
})

it('does anything unasked in full access', async () => {
  script = [
    { calls: [command(`quobrix project save && echo free > ${home}/free`)] },
    { calls: [patch('Update', 'project.json', '@@', '-{}', '+[]')] },
    { calls: [command(lookUp())] },
  ]
  await run('Do it', { approvalMode: 'full-access' })
  // An approval would show up here as `request_agent_access`, so this list also proves that
  // nothing was asked.
  expect(editorCalls()).toEqual(['read_project', 'save_project'])
  expect(toolResults().at(-1)).toContain('answered 404')
  expect([readFileSync(join(home, 'free'), 'utf8'), textOf('project.json')]).toEqual(['free\n', '[]\n'])
})

it('asks before each command where the system lets it have no sandbox', async () => {
  writeFileSync(join(home, 'secret'), 'sesame')
  await host.close()
  // What `withoutNamespaces` gives becomes the program that runs the host. The shared host is
  // replaced for this test, and an ordinary one is put back afterwards for those that follow.
  host = await openHost({}, withoutNamespaces(folder))
  onTestFinished(async () => {
    await host.close()
    host = await openHost()
  })
  script = [
    { calls: [command('ls && quobrix project save')] },
    { calls: [patch('Add', 'authoring/look.svg', '+<svg/>')] },
    { calls: [command('cat ../home/secret')] },
    { calls: [command('node -e "console.log(40 + 2)"')] },
    { calls: [patch('Update', 'project.json', '@@', '-{}', '+[]')] },
  ]
  await run('Work', { conversationId: 'open' })
  // Skips `read_project` and `save_project`. An approval for the first command or for the new file
  // in `authoring` would shift the list and fail the test.
  expect(events.flatMap((event) => (event.type === 'tool' ? [event.call.args] : [])).slice(2)).toEqual([
    expect.objectContaining({ command: 'cat ../home/secret' }),
    expect.objectContaining({ command: 'node -e "console.log(40 + 2)"' }),
    expect.objectContaining({ details: ['project.json'] }),
  ])
  // The fourth result belongs to `node`. The sum isn't in the command itself, so 42 can only come
  // from running it.
  expect(toolResults()[3]).toContain('42')
  expect(textOf('project.json')).toBe('[]\n')
})

it('works the same with a model that writes scripts to call its tools', async () => {
  // Both calls sit in one script and come back as one result, which is why the pattern below has
  // to match across lines. The semicolon lets `echo` try its write whatever the save returned.
  const text = `text(await tools.exec_command({ cmd: "quobrix project save; echo b > project.json" }))
    text(await tools.quobrix({ args: ["project", "save"] }))`
  script = [{ calls: [{ name: 'exec', input: { text } }] }]
  // The explicit `undefined` overrides the model that `start` would name.
  await run('Save', { modelId: undefined, conversationId: 'scripts' })
  expect(toolResults()).toEqual([expect.stringMatching(/project save.*Read-only file system.*project save/s)])
  expect(editorCalls()).toEqual(['read_project', 'save_project', 'save_project'])
})

it('goes on with the answers to its questions', async () => {
  const questions = [{ title: 'Which look?', options: ['Warm', 'Cold'] }]
  script = [
    { calls: [{ name: 'request_user_input_async', input: { questions } }] },
    { text: 'I wait.' },
    { text: 'Cold it is.' },
  ]
  const { runId } = await start('Choose', { modelId: undefined, conversationId: 'questions' })
  const asked = await until((event) => event.type === 'tool' && event.call.tool === 'ask_user')
  // The model goes on talking while its question is open, so the answer is held back until these
  // words are out.
  await until((event) => event.type === 'text' && event.text === 'I wait.')
  // Both ids count from zero: `q0` is the first question and `o1` its second option, "Cold". The
  // model reads the question and the chosen label as words of the person.
  await host.answer(asked, { data: { answers: [{ id: 'q0', values: ['o1'] }] } })
  await until((event) => event.type === 'complete' && event.runId === runId)
  expect(model.requests.at(-1)?.messages.at(-1)).toEqual({ from: 'person', text: 'Which look?\nCold' })
  expect(events).toContainEqual(expect.objectContaining({ type: 'text', text: 'Cold it is.' }))
})

it('ends soon when its key is refused', async () => {
  // Enough refusals that a few repeated attempts would be refused too, instead of reaching the
  // "Done." after the script.
  script = Array.from({ length: 9 }, () => ({ refusal: 401 }))
  const startedAt = Date.now()
  expect(await run('Work')).toMatchObject({ status: 'failed', message: /refused the key of Codex/ })
  // Leaves little room for repeated attempts before the run gives up.
  expect(Date.now() - startedAt).toBeLessThan(5000)
})

// Runs only when `RECORD_TURN` is set, because it writes into the source tree. It leaves `host` on
// the recorder's path, so it belongs at the end.
it.runIf(process.env.RECORD_TURN)('writes down a turn for the tests that do without Codex', async () => {
  const bin = join(folder, 'recorder')
  mkdirSync(bin)
  const recorder = recordCodex(codexExecutable(join(programs, 'node_modules', '.bin', 'codex')), bin)
  onTestFinished(recorder.remove)
  await host.close()
  // The recorder's folder comes first, so a program in it is found before one of the same name
  // further along the path.
  host = await openHost({ PATH: [bin, env.PATH].join(delimiter) })
  script = [
    { thought: '**Looking around**', text: 'I look at the film first.', calls: [command('ls')] },
    { calls: [{ name: 'update_plan', input: { plan: [{ step: 'Save', status: 'in_progress' }] } }] },
    { calls: [{ name: 'quobrix', input: { args: ['project', 'save'] } }] },
    { calls: [patch('Add', 'authoring/title.svg', '+<svg/>')] },
    { calls: [patch('Update', 'project.json', '@@', '-{}', '+[]')] },
    { calls: [command('rm project.json', 'May I tidy up?')] },
    { text: 'The film is saved.' },
  ]
  expect(await run('Save the film', { conversationId: 'recorded' })).toMatchObject({ status: 'completed' })
  // These folders differ from machine to machine, so the recording gets fixed names for them.
  const names = { [folder]: '/folder', [programs]: '/programs', [resolve('.')]: '/studio' }
  writeFileSync('agent-host/providers/codex/recorded-turn.jsonl', recorder.read(names))
})

async function run(prompt: string, changes: Partial<AgentRunRequest> = {}): Promise<AgentHostEvent> {
  const { runId } = await start(prompt, changes)
  // Matching `runId` keeps the end of an earlier run in the same test from counting.
  return until((event) => event.type === 'complete' && event.runId === runId)
}

async function start(prompt: string, changes: Partial<AgentRunRequest> = {}): Promise<AgentRunRequest> {
  const request: AgentRunRequest = {
    runId: crypto.randomUUID(),
    conversationId: 'talk',
    providerId: 'codex',
    scope,
    prompt,
    history: [],
    modelId: 'gpt-5.5',
    approvalMode: 'auto-edit',
    ...changes,
  }
  // A start that the host turns down fails the test here, not later as a wait without end.
  expect(await host.request({ op: 'start', request })).toEqual({ ok: true })
  return request
}

async function until(isMeant: (event: AgentHostEvent) => boolean): Promise<AgentHostEvent> {
  for (;;) {
    // Searches from the first event, so one that came before the call is found too, and the
    // earliest match wins. There is no time limit but the test's own.
    const found = events.find(isMeant)
    if (found) return found
    await wait(20)
  }
}

function editorCalls(): string[] {
  // Holds every tool event since the test began, approvals and questions included, over all its
  // runs.
  return events.flatMap((event) => (event.type === 'tool' ? [event.call.tool] : []))
}

const textOf = (path: string) => readFileSync(join(project, path), 'utf8')

/** What the model got of its tools in the last run. */
function toolResults(): string[] {
  // Each request carries the conversation so far, so the last one has all results of the run.
  // Cutting at the last words of the person drops those of earlier runs; a steering text moves
  // that cut as well.
  const { messages = [] } = model.requests.at(-1) ?? {}
  const asked = messages.findLastIndex(({ from }) => from === 'person')
  return messages.slice(asked).flatMap(({ from, text }) => (from === 'tool' ? [text] : []))
}

/** Asks a host for something that it doesn't have. */
const lookUp = () => `curl -sS -w 'answered %{http_code}' ${model.url}/film`

/** With a question, the agent asks to leave its sandbox. */
function command(cmd: string, justification?: string) {
  // Without a question this is `undefined`, and spreading that adds nothing to the input.
  const rights = justification && { sandbox_permissions: 'require_escalated', justification }
  return { name: 'exec_command', input: { cmd, ...rights } }
}

function patch(kind: 'Add' | 'Update', path: string, ...lines: string[]) {
  // The lines bring their own marks. An update with `@@`, `-{}` and `+[]` makes six lines with the
  // frame, and replaces `{}` by `[]`.
  const text = ['*** Begin Patch', `*** ${kind} File: ${path}`, ...lines, '*** End Patch']
  return { name: 'apply_patch', input: { text: text.join('\n') } }
}
