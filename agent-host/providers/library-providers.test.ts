import { chmodSync, existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { newReason } from '@/base/text-error'
import { scope, startStandInHost } from '../stand-in-fixture'
import { listClaudeModels, loadClaudeLibrary } from './claude/library'
import { ClaudeMessages } from './claude/messages'
import { claudeQueryOptions } from './claude/query-options'
import { forgetClaudeSession } from './claude/sessions'
import { claudeEnvironment, readClaudeSettings } from './claude/settings'
import { clientLibrary, prepareLibrary } from './client-libraries'
import { withCopilotTimeout } from './copilot/calls'
import { discoverCopilot } from './copilot/discovery'
import { CopilotEvents } from './copilot/events'
import { inspectProvider } from './inspect'
import { answers, lost, models, opened } from './playback-library'
import { RefusedAccountError } from './provider-errors'
import { SessionTable } from './session-table'

/**
 * Resolved from the working directory, so the tests have to start in the folder that holds
 * agent-host.
 */
const library = resolve('agent-host', 'providers', 'playback-library.ts')
const { signal } = new AbortController()

/**
 * Each tool the host calls is answered with the partial receipt given under its name, or with an
 * empty one.
 */
const startHost = (given: Partial<Record<string, Partial<ToolReceipt>>> = {}) =>
  startStandInHost(({ tool }) => given[tool] ?? {}, {
    claudeLibrary: library,
    copilotRuntime: { executable: 'copilot', sdkPath: library },
  })

// The library pushes into these very arrays, so they are emptied in place; a new array here would
// not be the one it fills.
beforeEach(() => {
  for (const kept of [answers, models, opened]) kept.length = 0
})

// Both agents must show the same turn. Only the form in which each library wants a refusal and a
// choice differs.
describe.each([
  ['claude-code', { behavior: 'deny' }, { updatedInput: { answers: { 'Which look?': 'Cold' } } }],
  ['copilot', { kind: 'reject' }, { answer: 'Cold', wasFreeform: false }],
] as const)('a recorded turn of %s', (providerId, refusal, choice) => {
  it('shows as text, plan and steps, and asks what it asked', async () => {
    // Option ids count from zero, so "o1" is the second option of the first question: Cold, after
    // Warm. The provider has to turn it back into that label.
    const studio = await startHost({
      request_agent_access: { status: 'denied' },
      ask_user: { data: { answers: [{ id: 'q0', values: ['o1'] }] } },
    })
    const end = await studio.run(studio.request('work', { providerId }))
    expect(end).toMatchObject({ status: 'completed', said: /I tidy up first\.\nDone: / })
    // The answers lie in the order in which the recording asks: first the refused command, then
    // the question.
    expect(answers.slice(0, 2)).toMatchObject([refusal, choice])

    const calls = studio.events.flatMap((event) => (event.type === 'tool' ? [event.call] : []))
    expect(calls[1]?.args).toMatchObject({ command: 'rm -rf media/old', risk: 'destructive' })
    expect(calls[2]?.args).toMatchObject({
      fields: [{ options: [{ label: 'Warm' }, { label: 'Cold' }] }, {}],
    })
    const shown = (type: string) => studio.events.filter((event) => event.type === type)
    expect(shown('plan')).toMatchObject([{ steps: [{ title: 'Cut the intro' }] }])
    // A step is also reported while it runs, so only the completed reports are compared. Not every
    // runtime event has a status, hence the check before reading it.
    const steps = shown('runtime').filter((event) => 'status' in event && event.status === 'completed')
    expect(steps).toMatchObject([
      { title: 'Command', message: 'rm -rf media/old' },
      { title: 'File changes', files: [{ path: '/film/authoring/note.txt', kind: 'create', added: 2 }] },
      { title: 'Command', output: /"command": "project save"/ },
    ])
  })
})

describe('Claude Code', () => {
  it('takes a conversation up again until it is forgotten', async () => {
    const studio = await startHost()
    const configuration = join(studio.folder, 'claude')
    vi.stubEnv('CLAUDE_CONFIG_DIR', configuration)
    // Runs one turn and tells which session its query was asked to resume. The cancel comes before
    // the next turn, which has to open a query of its own for the last entry of opened to say
    // anything new.
    const resumed = async () => {
      const end = await studio.run(studio.request('work', { providerId: 'claude-code' }))
      expect(end.status).toBe('completed')
      await studio.host.cancel()
      return opened.at(-1)?.resume
    }
    // The first turn has nothing to resume. The second gets the id that was stored during the
    // first.
    expect(await resumed()).toBeUndefined()
    const id = await resumed()
    expect(id).toMatch(/^[0-9a-f-]{36}$/)
    // For a lost id the playback reports a missing conversation and throws. The run must still
    // complete, so the provider has to open a second query without resume, and that is the one
    // seen here.
    lost.add(id)
    expect(await resumed()).toBeUndefined()

    const kept = join(configuration, 'projects', 'film')
    // A session leaves a file and a folder, both named by its id. Forgetting the conversation
    // removes both and spares the other session's file in the same place.
    mkdirSync(join(kept, String(id)), { recursive: true })
    for (const name of [`${id}.jsonl`, 'other.jsonl']) writeFileSync(join(kept, name), '')
    expect(await studio.host.handle({ op: 'forget', conversationId: 'talk', scope })).toEqual({ ok: true })
    expect(readdirSync(kept)).toEqual(['other.jsonl'])
    expect(await resumed()).toBeUndefined()
  })

  it('keeps the newest 200 sessions, and deletes only what is named by an id', async () => {
    const { folder } = await startStandInHost()
    const table = new SessionTable(join(folder, 'data', 'sessions.json'))
    // This sets 201 entries, one more than the table holds, so k0 drops out and k1 becomes the
    // oldest. Many are set within one millisecond, so this also tests the order among equal times.
    for (let index = 0; index <= 200; index++) table.set(`k${index}`, `${index}`)
    expect([table.get('k0'), table.get('k1'), table.get('k200')]).toEqual([undefined, '1', '200'])
    // The stored value is a path and not a session id, so forgetting must leave the film folder
    // where it is.
    table.set('talk', '../film')
    mkdirSync(join(folder, 'projects', 'a'), { recursive: true })
    forgetClaudeSession(table, 'talk', folder)
    expect(existsSync(join(folder, 'film'))).toBe(true)
  })

  it('may edit in its own folder, and nowhere the editor writes', () => {
    const workspace = { cwd: '/film', writableRoots: ['/film/authoring'], readableRoots: ['/media'] }
    const request = { runId: 'r', providerId: 'claude-code', scope, prompt: 'p', history: [] } as const
    // The constant request makes its history a readonly tuple, so a fresh array replaces it in
    // each call.
    const options = (approvalMode: 'review' | 'full-access') =>
      claudeQueryOptions(
        { request: { ...request, history: [], approvalMode }, workspace, cwd: '/film', skillPack: '/pack' },
        ['edit'],
      )
    // In Claude Code's rules a path with two leading slashes is absolute. The list of allowed
    // tools must match entry for entry, while the disallowed ones need only contain these two.
    expect(options('review')).toMatchObject({
      permissionMode: 'default',
      skills: ['quobrix:edit'],
      allowedTools: ['Read(//pack/**)', 'Edit(//film/authoring/**)', 'Read(//media/**)', 'WebSearch'],
      disallowedTools: expect.arrayContaining(['Edit(//film/project.json)', 'Edit(//film/conversations/**)']),
    })
    // Matching an object passes over extra properties, so the absence of this one needs a check of
    // its own.
    expect(options('review')).not.toHaveProperty('allowDangerouslySkipPermissions')
    expect(options('full-access')).toMatchObject({ allowedTools: ['Read(//pack/**)'], disallowedTools: [] })
  })

  it('carries over only what a run needs of the person’s settings', async () => {
    const { folder } = await startStandInHost()
    // The hooks and NODE_OPTIONS could make a run execute other code, and neither may be carried
    // over.
    const own = {
      model: 'large',
      hooks: {},
      env: { ANTHROPIC_BASE_URL: 'https://gateway', NODE_OPTIONS: '-r x' },
    }
    writeFileSync(join(folder, 'settings.json'), JSON.stringify(own))
    writeFileSync(join(folder, '.claude.json'), '{"mcpServers": []}')
    const env = {
      CLAUDE_CONFIG_DIR: folder,
      ANTHROPIC_BASE_URL: 'https://other',
      ANTHROPIC_AUTH_TOKEN: 'mine',
    }
    // The env block is not part of the settings handed on, and a list where an object of servers
    // belongs counts as no servers.
    expect(readClaudeSettings(env)).toEqual({ settings: { model: 'large' }, mcpServers: {} })
    const reached = claudeEnvironment('claude', undefined, env)
    // Where both name a variable, the person's settings win over the process: the gateway replaces
    // the other address. The token is named only by the process and stays.
    expect(reached).toMatchObject({ ANTHROPIC_BASE_URL: 'https://gateway', ANTHROPIC_AUTH_TOKEN: 'mine' })
    expect(reached).not.toHaveProperty('NODE_OPTIONS')
  })

  it('lists its models to whoever is signed in', async () => {
    const place = { executable: 'claude', cwd: '/', env: {} }
    const list = async () => listClaudeModels(await loadClaudeLibrary(library), place, signal)
    // The playback reports this variable as the source of its API key, so setting or removing it
    // signs the account in or out.
    vi.stubEnv('ANTHROPIC_API_KEY', 'mine')
    // The playback also offers the effort "?", which must be dropped, since the list has to equal
    // just "high".
    expect(await list()).toMatchObject([{ id: 'large', label: 'Large', reasoningEfforts: ['high'] }])
    vi.stubEnv('ANTHROPIC_API_KEY', undefined)
    await expect(list()).rejects.toThrow('not logged in')
    vi.unstubAllEnvs()
  })

  // Versions are compared number by number: 99 is less than 400, though as text "99" would sort
  // after "400".
  it.each([
    ['2.1.400', { status: 'ready' }],
    ['2.1.99', { status: 'unavailable', detail: { message: /Update it/ } }],
  ])('is found in version %s', async (version, found) => {
    const { folder } = await startStandInHost()
    vi.stubEnv('ANTHROPIC_API_KEY', 'mine')
    const executable = join(folder, 'claude')
    // A small script stands in for the program and prints a version. It runs even with PATH
    // reduced to this folder, because the shell is named by its full path and echo is built into
    // it.
    writeFileSync(executable, `#!/bin/sh\necho '${version} (Claude Code)'`, { mode: 0o700 })
    vi.stubEnv('PATH', folder)
    const places = { dataFolder: folder, copilotProfile: folder, claudeLibrary: library }
    expect(await inspectProvider('claude-code', places, signal)).toMatchObject({ provider: found })
  })

  const result = { type: 'result', subtype: 'success', is_error: false }
  // Each row holds a case, the library's message and the events expected from it, with messages a
  // and b still waiting. A result that names only a ends nothing, because b is unanswered. The
  // error flag counts for more than the subtype "success", but a stop by the person ends without
  // an error.
  it.each([
    ['a message that came late has a turn of its own', { ...result, user_message_uuids: ['a'] }, []],
    ['the last message is answered', { ...result, user_message_uuids: ['a', 'b'] }, [{ type: 'end' }]],
    [
      'the person stopped it',
      { ...result, subtype: 'error_during_execution', is_error: true, terminal_reason: 'aborted_tools' },
      [{ type: 'end' }],
    ],
    [
      'a failure calls itself a success',
      { ...result, is_error: true, result: 'Credit balance is too low' },
      [{ type: 'end', error: new Error('Credit balance is too low') }],
    ],
    [
      'nobody is signed in any more',
      { type: 'system', subtype: 'api_retry', error: 'authentication_failed' },
      [
        {
          type: 'end',
          error: new RefusedAccountError(newReason('errors.agentSignedOut', { agent: 'Claude Code' })),
        },
      ],
    ],
    ['something unknown comes', { type: 'active_goal', goal: 1 }, []],
  ])('when %s', (_, message, told) => {
    const messages = new ClaudeMessages()
    for (const uuid of ['a', 'b']) messages.unanswered.add(uuid)
    expect(messages.read(message)).toEqual(told)
  })
})

describe('Copilot', () => {
  it('sets a model once for as long as it is chosen', async () => {
    const studio = await startHost()
    const choose = (modelId?: string) =>
      studio.run(studio.request('work', { providerId: 'copilot', reasoningEffort: 'high', modelId }))
    // Without a model the run fails before the library is told of one, so this call leaves no
    // entry in models.
    expect(await choose()).toMatchObject({ status: 'failed', message: /^Choose a Copilot model/ })
    // Three runs give two entries: the second run with a finds it already set, and b is a change.
    for (const model of ['a', 'a', 'b']) await choose(model)
    expect(models).toEqual([
      ['a', 'high'],
      ['b', 'high'],
    ])
  })

  // The playback takes /nobody for signed out. For the other home, model b is missing because its
  // policy disables it, and the effort "odd" is left out.
  it.each([
    ['/somebody', { status: 'ready', version: '1.2', models: [{ id: 'a', reasoningEfforts: ['high'] }] }],
    ['/nobody', { status: 'sign-in', models: [] }],
  ])('is found for %s', async (home, found) => {
    const { folder } = await startStandInHost()
    vi.stubEnv('HOME', home)
    const runtime = { executable: 'copilot', sdkPath: library }
    mkdirSync(join(folder, 'tmp'))
    expect(await discoverCopilot(runtime, join(folder, 'copilot'), signal)).toMatchObject(found)
    // Discovery may leave nothing behind in the temporary folder.
    expect(readdirSync(join(folder, 'tmp'))).toEqual([])
  })

  it('is given up when it does not answer', async () => {
    // This promise never settles, so only the time limit can end the wait.
    await expect(withCopilotTimeout(new Promise(() => {}), signal, 5)).rejects.toThrow(
      'did not answer in time',
    )
    // With a signal that is already aborted, its reason is reported and not the call's own error
    // "x".
    const stopped = AbortSignal.abort(new Error('Stopped'))
    await expect(withCopilotTimeout(Promise.reject(new Error('x')), stopped)).rejects.toThrow('Stopped')
  })

  it('says nothing of what its helpers say, and why it failed', () => {
    const events = new CopilotEvents()
    const data = { messageId: 'm', content: 'Found it.' }
    // The agentId marks a message as a helper's, and its text must not appear as the agent's own.
    expect(events.read({ type: 'assistant.message', agentId: 'helper', data })).toEqual([])
    const failure = { type: 'session.error', data: { errorType: 'query', message: 'No quota left.' } }
    expect(events.read(failure)).toEqual([{ type: 'end', error: new Error('No quota left.') }])
  })
})

describe('the libraries that drive agents', () => {
  const npm = (works: boolean) => `#!/bin/sh
${works ? 'mkdir -p node_modules/@github/copilot-sdk/dist && echo > node_modules/@github/copilot-sdk/dist/index.js' : 'echo npm error code ENOTFOUND >&2; exit 1'}`

  it.each([true, false])('are installed when first needed (%s)', async (works) => {
    const { folder } = await startStandInHost()
    writeFileSync(join(folder, 'npm'), npm(works))
    chmodSync(join(folder, 'npm'), 0o700)
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    vi.stubEnv('XDG_CACHE_HOME', folder)
    const prepare = () => prepareLibrary('copilot', {})
    // The first call finds nothing installed and says so without waiting. After a success it
    // returns true; after a failure it throws with npm's own words.
    expect(prepare()).toBe(false)
    if (works) {
      expect(existsSync(await clientLibrary('copilot', {}))).toBe(true)
      expect(prepare()).toBe(true)
    } else {
      await expect(clientLibrary('copilot', {})).rejects.toThrow('could not be fetched with npm')
      expect(prepare).toThrow('code ENOTFOUND')
    }
    // A failed installation must not leave a half-filled folder that would later pass for a
    // package.
    expect(readdirSync(join(folder, 'quobrix', 'packages'))).toHaveLength(works ? 1 : 0)
  })
})
