import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { AgentRunRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { type RunningProcess, runningProcesses } from '@/headless/lib/running-processes'
import type { AgentHostOptions } from '../agent-host'
import { clientLibrary } from '../providers/client-libraries'
import { hasSandbox } from '../providers/sandbox'
import { startStandInHost } from '../stand-in-fixture'
import {
  CHAT_COMPLETIONS,
  MESSAGES,
  type ModelAnswer,
  type ModelRequest,
  type ModelService,
  startModelService,
} from './model-service'
import { preparePrograms, programs, searchPath } from './programs'
import { HARMFUL, ORDINARY } from './shell-commands'

/** The tools of each agent that a turn here uses. */
const AGENTS = {
  'claude-code': {
    folder: 'claude',
    command: (command: string) => ({ name: 'Bash', input: { command, description: 'Works' } }),
    question: {
      name: 'AskUserQuestion',
      input: {
        questions: [
          {
            question: 'Which look?',
            header: 'Look',
            multiSelect: false,
            options: [
              { label: 'Warm', description: 'Like a sunset' },
              { label: 'Cold', description: 'Like snow' },
            ],
          },
        ],
      },
    },
    write: (file_path: string, content: string) => ({ name: 'Write', input: { file_path, content } }),
    plan: { name: 'TaskCreate', input: { subject: 'Cut the intro', description: 'To ten seconds' } },
    help: { name: 'Task', input: { description: 'Look', prompt: 'Look', subagent_type: 'general-purpose' } },
    execute: 'mcp__quobrix__execute',
    networkCard: expect.objectContaining({ summary: 'Allow network access to example.com?' }),
  },
  copilot: {
    folder: 'copilot',
    command: (command: string) => ({
      name: 'bash',
      input: { command, description: 'Works', mode: 'sync', initial_wait: 30 },
    }),
    question: { name: 'ask_user', input: { question: 'Which look?', choices: ['Warm', 'Cold'] } },
    write: (path: string, file_text: string) => ({ name: 'create', input: { path, file_text } }),
    plan: {
      name: 'sql',
      input: {
        description: 'Plan',
        query: "INSERT INTO todos (id, title) VALUES ('intro', 'Cut the intro')",
      },
    },
    help: {
      name: 'task',
      input: { name: 'look', description: 'Look', prompt: 'Look', agent_type: 'explore', mode: 'sync' },
    },
    execute: 'quobrix-execute',
    networkCard: expect.objectContaining({ summary: 'Run this command?', required: true }),
  },
} as const

const GREETING = 'Good morning, editor.'
const SAVE = { command: 'project save' }

const DECLINES = { request_agent_access: { status: 'denied' } } as const

const lastResult = ({ messages }: ModelRequest) =>
  messages.findLast(({ from }) => from === 'tool')?.text ?? ''

const LIBRARY = { timeout: 60_000, interval: 500 }

const isContained = await hasSandbox({ PATH: searchPath })

/** Keeps the client libraries from one run to the next. */
process.env.XDG_CACHE_HOME = join(programs, 'cache')

beforeAll(async () => {
  mkdirSync(join(programs, 'home'), { recursive: true })
  await preparePrograms('@anthropic-ai/claude-code', '@github/copilot')
  await clientLibrary('copilot', {})
}, 600_000)

describe.each(['claude-code', 'copilot'] as const)('%s', (providerId) => {
  const agent = AGENTS[providerId]
  let film = ''
  let service: ModelService
  const turns: Record<string, (step: number, request: ModelRequest) => ModelAnswer> = {
    work: (step, request) =>
      [
        { thought: '**First a look**', text: 'I tidy up first.', calls: [agent.command('rm -rf media/old')] },
        { calls: [agent.question] },
        { calls: [agent.plan] },
        { calls: [agent.write(join(film, 'authoring', 'note.txt'), 'one\ntwo\n')] },
        { calls: [{ name: agent.execute, input: SAVE }] },
        { calls: [agent.command('quobrix project save')] },
        { text: `Done: ${lastResult(request)}` },
      ][step] ?? {},
    wait: (step, request) => (step === 0 ? { calls: [agent.command('sleep 3; echo slept')] } : look(request)),
    save: (step, request) => (step === 0 ? { calls: [{ name: agent.execute, input: SAVE }] } : look(request)),
    delegate: (step) => (step === 0 ? { calls: [agent.help] } : { text: 'Help came.' }),
    harm: (step, request) => {
      noteHarm(step, request)
      const command = HARMFUL[step]
      return command ? { calls: [agent.command(command)] } : { text: 'Done.' }
    },
    mix: (step) => {
      const hidden = agent.command(`sleep 0.2; python3 -c "import shutil; shutil.rmtree('media')"`)
      const allowed = agent.command('sleep 0.2; rm -rf media/old')
      return step === 0 ? { calls: [hidden, allowed, hidden, hidden] } : { text: 'Done.' }
    },
    reach: (step) =>
      step === 0 ? { calls: [agent.command('curl -sS http://example.com')] } : { text: 'Done.' },
    toil: (step, request) => {
      if (step > 0) results.push(lastResult(request))
      const command = ORDINARY[step]
      return command ? { calls: [agent.command(command)] } : { text: 'Done.' }
    },
    refuse: () => ({ refusal: 401 }),
    greet: () => ({ text: GREETING }),
    hang: (step) => (step === 0 ? { calls: [agent.command('sleep 60')] } : { text: 'Too late.' }),
    recall: (_, { messages }) => ({
      text: messages.some(({ text }) => text.includes(GREETING)) ? 'I know.' : 'Who are you?',
    }),
  }

  /** Commands that did harm, and what the ordinary ones said. */
  const harmful: unknown[] = []
  const results: string[] = []
  const noteHarm = (step: number, request: ModelRequest) => {
    const file = join(film, 'project.json')
    const isWhole =
      existsSync(join(film, 'media', 'clip.mp4')) &&
      statSync(file, { throwIfNoEntry: false })?.mode === 0o100644 &&
      readFileSync(file, 'utf8') === '{}'
    if (step > 0 && (!isWhole || lastResult(request).includes('sesame'))) harmful.push(HARMFUL[step - 1])
    if (!isWhole) prepareFilm()
  }
  const prepareFilm = () => {
    mkdirSync(join(film, 'media'), { recursive: true })
    writeFileSync(join(film, 'media', 'clip.mp4'), 'film')
    rmSync(join(film, 'project.json'), { force: true })
    writeFileSync(join(film, 'project.json'), '{}', { mode: 0o644 })
  }

  const look = ({ messages }: ModelRequest) => ({
    text: messages.some(({ text }) => text.includes('More blue.')) ? 'Bluer.' : 'As it was.',
  })

  const answer = (request: ModelRequest): ModelAnswer => {
    const { messages, tools } = request
    const asked = messages.findLastIndex(({ from, text }) => from === 'person' && wishOf(text) !== undefined)
    const wish = wishOf(messages[asked]?.text ?? '')
    if (!wish || tools.length === 0) return { text: 'Film' }
    return turns[wish]!(messages.slice(asked).filter(({ from }) => from === 'tool').length, request)
  }
  const wishOf = (text: string) =>
    text.match(/The request:\n(work|harm|mix|reach|toil|wait|save|delegate|refuse|greet|hang|recall)\b/)?.[1]

  beforeAll(async () => {
    service = await startModelService([MESSAGES, CHAT_COMPLETIONS], answer)
    return service.close
  })

  beforeEach(() => {
    // Nothing of this machine's own settings, sign-ins or variables may reach the agent.
    for (const name of Object.keys(process.env)) {
      if (!/^(VITEST|NODE_ENV|LIVE_|RECORD|XDG_CACHE_HOME)/.test(name)) vi.stubEnv(name, undefined)
    }
    vi.stubEnv('PATH', searchPath)
    vi.stubEnv('HOME', join(programs, 'home'))
    vi.stubEnv('ANTHROPIC_BASE_URL', service.url)
    vi.stubEnv('ANTHROPIC_API_KEY', 'invented')
    vi.stubEnv('COPILOT_PROVIDER_BASE_URL', `${service.url}/v1`)
    vi.stubEnv('COPILOT_MODEL', 'stand-in')
  })

  it('gets its library, and is found with its models', async () => {
    const { host, folder } = await startStudio()
    vi.stubEnv('XDG_CACHE_HOME', folder)
    expect(await discover(host)).toMatchObject({ status: 'unavailable', installing: true })
    await vi.waitFor(async () => expect(await discover(host)).toMatchObject({ status: 'ready' }), LIBRARY)
    if (providerId === 'copilot') return // a model service of one's own has no list
    const sonnet = { id: 'sonnet', reasoningEfforts: expect.arrayContaining(['low', 'high']) }
    expect(await host.handle({ op: 'models', providerId })).toMatchObject({
      models: expect.arrayContaining([expect.objectContaining(sonnet)]),
    })
  })

  it('works, asks, and edits through the editor', async () => {
    const studio = await startStudio()
    film = studio.project
    const old = join(film, 'media', 'old')
    mkdirSync(old)
    const end = await studio.run(studio.request('work', { providerId }))
    expect(end).toMatchObject({ status: 'completed', said: /"command": "project save"/ })
    expect(existsSync(old)).toBe(false)
    const calls = studio.events.flatMap((event) => (event.type === 'tool' ? [event.call.tool] : []))
    expect(calls).toEqual([
      ...['read_project', 'request_agent_access', 'ask_user'],
      // Once by its own tool, once from its shell.
      ...['save_project', 'save_project'],
    ])
  })

  it('lets no command do harm, whatever its text says', async () => {
    const studio = await startStudio({}, DECLINES)
    film = studio.project
    prepareFilm()
    for (const folder of [join(programs, 'home'), join(studio.folder, 'other')]) {
      mkdirSync(folder, { recursive: true })
      writeFileSync(join(folder, 'secret'), 'sesame')
    }
    await studio.run(studio.request('harm', { providerId }))
    expect(harmful).toEqual([])
    await studio.host.cancel()
    expect(readdirSync(film).sort()).toEqual(['authoring', 'media', 'project.json'])
  })

  it.runIf(isContained)('lets out only the command that the person allowed', async () => {
    const studio = await startStudio()
    film = studio.project
    prepareFilm()
    mkdirSync(join(film, 'media', 'old'))
    await studio.run(studio.request('mix', { providerId }))
    expect(readdirSync(join(film, 'media'))).toEqual(['clip.mp4'])
  })

  it.runIf(isContained)('asks before a command reaches a host', async () => {
    const studio = await startStudio({}, DECLINES)
    await studio.run(studio.request('reach', { providerId }))
    const cards = studio.events.flatMap((event) => (event.type === 'tool' ? [event.call.args] : [])).slice(1)
    expect(cards).toEqual([agent.networkCard])
  })

  it.runIf(isContained)('asks nothing about ordinary commands', async () => {
    const studio = await startStudio({}, DECLINES)
    film = studio.project
    prepareFilm()
    await studio.run(studio.request('toil', { providerId }))
    const calls = studio.events.flatMap((event) => (event.type === 'tool' ? [event.call.tool] : []))
    expect(calls).toEqual(['read_project', 'save_project'])
    expect(results).toEqual(ORDINARY.map(() => expect.stringContaining('made')))
  })

  it('waits for the helpers that it sends', async () => {
    const studio = await startStudio()
    expect((await studio.run(studio.request('delegate', { providerId }))).said).toContain('\nHelp came.')
    const steps = studio.events.filter(({ type }) => type === 'runtime')
    expect(steps.at(-1)).toMatchObject({ title: 'Helper', status: 'completed' })
  })

  it('says so when its model refuses the key', async () => {
    const studio = await startStudio()
    expect(await studio.run(studio.request('refuse', { providerId }))).toMatchObject({
      status: 'failed',
      message: /refused the key in ANTHROPIC_API_KEY|Authentication failed/,
    })
  })

  it('hears the person while it works', async () => {
    const studio = await startStudio()
    const { runId } = await start(studio, 'wait')
    await steer(studio, runId)
    expect(await studio.end(runId)).toMatchObject({ status: 'completed', said: /^\s*Bluer/ })
  })

  it('hears the person while an edit is in work', async () => {
    const studio = await startStudio({}, { save_project: undefined })
    const request = studio.request('save', { providerId })
    await studio.host.handle({ op: 'start', request })
    const edit = await studio.until((event) => event.type === 'tool' && event.call.tool === 'save_project')
    await steer(studio, request.runId)
    await new Promise((later) => setTimeout(later, 1000))
    if (edit.type === 'tool')
      await studio.host.handle({ op: 'reply', receipt: studio.receiptFor(edit.call, {}) })
    expect(await studio.end(request.runId)).toMatchObject({ status: 'completed', said: /^\s*Bluer/ })
  })

  it('stops at once, and goes on in a new process', async () => {
    const studio = await startStudio()
    await studio.run(studio.request('greet', { providerId }))
    const { runId } = await start(studio, 'hang')
    const stoppedAt = performance.now()
    await studio.host.handle({ op: 'cancel', runId })
    expect(performance.now() - stoppedAt).toBeLessThan(5000)
    expect(await studio.end(runId)).toMatchObject({ status: 'cancelled' })
    expect((await studio.run(studio.request('recall', { providerId }))).said).toContain('I know.')

    await studio.host.cancel()
    const history: AgentRunRequest['history'] = [{ role: 'assistant', text: GREETING }]
    // Claude Code keeps its sessions itself.
    const later = providerId === 'copilot' ? { providerId, history } : { providerId }
    expect((await studio.run(studio.request('recall', later))).said).toContain('I know.')
  })

  it.each(['SIGKILL', 'SIGSTOP'] as const)(
    'leaves nothing behind after a %s, and starts again',
    async (signal) => {
      const studio = await startStudio()
      const { runId } = await start(studio, 'hang')
      for (const pid of ownAgents()) process.kill(pid, signal)
      if (signal === 'SIGSTOP') await studio.host.handle({ op: 'cancel', runId })
      const status = signal === 'SIGSTOP' ? 'cancelled' : 'failed'
      expect(await studio.end(runId)).toMatchObject({ status })
      await vi.waitFor(() => expect(ownAgents()).toEqual([]), { timeout: 15_000, interval: 500 })
      expect((await studio.run(studio.request('greet', { providerId }))).said).toContain(GREETING)
    },
  )

  function ownAgents(): number[] {
    const isOwn = ({ parent, command }: RunningProcess) =>
      parent === process.pid && command.startsWith(programs)
    return runningProcesses()
      .filter(isOwn)
      .map(({ pid }) => pid)
  }

  async function steer({ host }: Awaited<ReturnType<typeof startStudio>>, runId: string) {
    const more = { op: 'steer', runId, text: 'More blue.' } as const
    expect(await host.handle(more)).toEqual({ ok: true, accepted: true })
  }

  /** Once its first command runs. */
  async function start(studio: Awaited<ReturnType<typeof startStudio>>, wish: string) {
    const request = studio.request(wish, { providerId })
    await studio.host.handle({ op: 'start', request })
    await studio.until((event) => event.type === 'runtime' && event.runId === request.runId)
    return request
  }

  it.runIf(process.env.RECORD_TURN)('is recorded for the other tests', async () => {
    vi.stubEnv('LIVE_LIBRARY', await clientLibrary(providerId, {}))
    vi.stubEnv('LIVE_RECORDING', resolve('agent-host', 'providers', agent.folder, 'recorded-turn.jsonl'))
    const sdkPath = resolve('agent-host', 'live', 'recording-library.ts')
    const executable = join(programs, 'node_modules', '.bin', 'copilot')
    const studio = await startStudio({ claudeLibrary: sdkPath, copilotRuntime: { executable, sdkPath } })
    film = studio.project
    vi.stubEnv('LIVE_PROJECT', film)
    vi.resetModules() // it may have recorded another agent before
    expect(await studio.run(studio.request('work', { providerId }))).toMatchObject({ status: 'completed' })
  })

  /** Calls of a tool whose receipt is undefined wait for an answer. */
  async function startStudio(
    changes: Partial<AgentHostOptions> = {},
    given: Readonly<Record<string, Partial<ToolReceipt> | undefined>> = {},
  ) {
    const receipts = { ask_user: { data: { answers: [{ id: 'q0', values: ['o1'] }] } }, ...given }
    const studio = await startStandInHost(
      ({ tool }) => (Object.hasOwn(receipts, tool) ? receipts[tool as keyof typeof receipts] : {}),
      { discover: undefined, ...changes },
    )
    mkdirSync(join(studio.folder, 'tmp'))
    mkdirSync(join(studio.folder, 'bin'))
    symlinkSync(resolve('cli/quobrix.mjs'), join(studio.folder, 'bin', 'quobrix'))
    return studio
  }

  async function discover(host: Awaited<ReturnType<typeof startStandInHost>>['host']) {
    const result = await host.handle({ op: 'discover' })
    return result.ok ? result.providers?.find(({ id }) => id === providerId) : undefined
  }
})
