/*
 * Plays whole requests through an `AgentHost` and looks at what comes out: the end of the run, the
 * events the editor got, and the files left on disk. A test may pass a function that answers the
 * editor's tool calls, and the word given to `studio.request` picks what the agent does.
 * `studio.run` waits for the end; tests that act in the middle of a run use `host.handle` and
 * `until` instead. The later groups cover a stop by the person and command lines sent over the
 * socket, which need a token and, to work on a project, an attached scope.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CommandRequestLine } from '@quobrix/desktop-bridge/command-line'
import { describe, expect, it, vi } from 'vitest'
import { sendCommand } from '../cli/socket'
import { scope, startStandInHost } from './stand-in-fixture'

describe('a run', () => {
  it('edits through the editor’s own calls and asks before it destroys something', async () => {
    // Any status but `success` counts as a refusal in the host's `approveNative`, so this denial
    // reaches the agent as `decline`.
    const studio = await startStandInHost(({ tool }) =>
      tool === 'request_agent_access' ? { status: 'denied' } : {},
    )
    const end = await studio.run(studio.request('edit'))
    expect(end).toMatchObject({ status: 'completed' })
    expect(end.said).toContain('"command": "project save"')

    const calls = studio.events.flatMap((event) => (event.type === 'tool' ? [event.call] : []))
    // The order is part of the check: the project is read first, and the save comes after the
    // question about the command.
    expect(calls.map(({ tool }) => tool)).toEqual(['read_project', 'request_agent_access', 'save_project'])
    expect(calls[1]?.args).toMatchObject({ command: 'rm -rf media', risk: 'destructive', programs: ['rm'] })
    const activities = studio.events.filter(({ type }) => type === 'runtime')
    // The array has to match in length too, so a third activity would fail this.
    expect(activities).toMatchObject([
      { status: 'running', title: 'Command', message: 'ls media' },
      { status: 'completed', output: 'decline' },
    ])
  })

  it('serves the next request of its conversation with the same agent', async () => {
    const studio = await startStandInHost()
    const first = await studio.run(studio.request('pid'))
    const second = await studio.run(studio.request('pid'))
    // Equal text means that the same process answered both times. The changed approval mode below
    // must lead to another process.
    expect(second.said).toBe(first.said)
    const other = await studio.run(studio.request('pid', { approvalMode: 'full-access' }))
    expect(other.said).not.toBe(first.said)
  })

  it('puts the agent’s questions on the editor’s card, but none for a secret', async () => {
    // The editor answers with ids. The agent gets the label back under its own key, so `q0` and
    // `o1` become `look` and `Cold`.
    const answers = [{ id: 'q0', values: ['o1'] }]
    const studio = await startStandInHost(({ tool }) => (tool === 'ask_user' ? { data: { answers } } : {}))
    const { said } = await studio.run(studio.request('question'))
    expect(JSON.parse(said)).toEqual({ answers: { key: { answers: [] }, look: { answers: ['Cold'] } } })
    // The card has exactly one field. The question for a secret is left out, and the agent gets an
    // empty list for it.
    const card = await studio.until((event) => event.type === 'tool' && event.call.tool === 'ask_user')
    expect(card).toMatchObject({
      call: { args: { title: 'Question from your agent', fields: [{ label: 'Look' }] } },
    })
  })

  it('ends before the agent starts when the editor has other tools', async () => {
    const studio = await startStandInHost(() => ({ data: { capabilityManifest: {} } }))
    const end = await studio.run(studio.request('pid'))
    expect(end).toMatchObject({
      status: 'failed',
      message: /different tool versions.*no model request was sent/,
    })
  })

  it.each([
    [['stale', 'stale'], 'failed'],
    [['stale', 'success'], 'completed'],
  ] as const)('reads a project that is %j', async (statuses, status) => {
    // A copy, because `shift` uses it up: each read of the project takes the next status. One
    // stale read is made up for by a good one, two in a row end the run.
    const left = [...statuses]
    const studio = await startStandInHost(({ tool }) =>
      tool === 'read_project' ? { status: left.shift() } : {},
    )
    expect(await studio.run(studio.request('pid'))).toMatchObject({ status })
  })

  it('fails when its agent dies, and the next one gets a new agent', async () => {
    const studio = await startStandInHost()
    expect(await studio.run(studio.request('break'))).toMatchObject({
      status: 'failed',
      message: 'Codex closed its connection.',
    })
    // A run that fails closes the kept agent, so this request can't end up at the dead one.
    expect(await studio.run(studio.request('pid'))).toMatchObject({ status: 'completed' })
  })

  it('ends when its agent no longer waits for an edit', async () => {
    // With `undefined` the editor leaves the save unanswered, so the call is still open when the
    // agent walks away from it.
    const studio = await startStandInHost(({ tool }) => (tool === 'save_project' ? undefined : {}))
    expect(await studio.run(studio.request('leave'))).toMatchObject({
      status: 'failed',
      message: /^Codex CLI stopped waiting for "Save project"/,
    })
  })

  it('stops when its workspace closes', async () => {
    const studio = await startStandInHost()
    const request = studio.request('hang')
    // `studio.run` would wait for an end that this agent doesn't reach by itself.
    await studio.host.handle({ op: 'start', request })
    // The workspace must close while the agent is at work, not while the run is still being
    // prepared.
    await studio.until((event) => event.type === 'timing' && event.stage === 'submitted')
    studio.closeWorkspace()
    expect(await studio.end(request.runId)).toMatchObject({
      status: 'cancelled',
      message: /^The project closed/,
    })
  })

  it('leaves a log and a line in the index', async () => {
    const studio = await startStandInHost()
    // The three editor tools counted in the index are the read, the request for access and the
    // save.
    await studio.run(studio.request('edit'))
    // Without an id this shuts the host down, which also waits for the `done` of the last run.
    await studio.host.cancel()
    const folder = join(studio.folder, 'logs', 'agent-runs')
    // Nobody waits for the log but this test. The index is written last.
    await vi.waitFor(() =>
      expect(JSON.parse(readFileSync(join(folder, 'runs.jsonl'), 'utf8'))).toMatchObject({
        status: 'completed',
        editorTools: 3,
        nativeTools: 1,
      }),
    )
    // The folder holds `runs.jsonl` as well; the first entry is taken for the folder with the log
    // of the run.
    const [day] = readdirSync(folder)
    const [name] = readdirSync(join(folder, day!))
    expect(name).toMatch(/^\d+-run-0\.jsonl$/)
    expect(readFileSync(join(folder, day!, name!), 'utf8')).toContain(
      '"event":"tool.result","tool":"save_project"',
    )
  })
})

describe('the person’s stop', () => {
  it('answers what is open, keeps the agent and says no more than the end', async () => {
    // The save stays open, so that the stop has a call to answer.
    const studio = await startStandInHost(({ tool }) => (tool === 'save_project' ? undefined : {}))
    const before = await studio.run(studio.request('pid'))
    const request = studio.request('edit')
    await studio.host.handle({ op: 'start', request })
    const asked = await studio.until((event) => event.type === 'tool' && event.call.tool === 'save_project')
    const { runId } = request
    expect(await studio.host.handle({ op: 'steer', runId, text: 'Faster' })).toEqual({
      ok: true,
      accepted: true,
    })

    // Only what the stop itself emits is compared. `cancel` waits for the run's `done`, so the
    // `complete` is already there when it answers.
    const seen = studio.events.length
    expect(await studio.host.handle({ op: 'cancel', runId })).toEqual({ ok: true })
    expect(studio.events.slice(seen)).toMatchObject([
      { type: 'revoked' },
      {
        type: 'complete',
        status: 'cancelled',
        message: 'Stopped. Completed edits are kept and can be undone.',
      },
    ])
    // The check of the type is for the compiler; `until` has already picked a tool event.
    const late = asked.type === 'tool' ? studio.receiptFor(asked.call, {}) : undefined
    // The editor may reply after the stop. A receipt for a run that has ended is dropped without
    // an error.
    expect(await studio.host.handle({ op: 'reply', receipt: late! })).toEqual({ ok: true })
    // The agent ended its turn when interrupted, so its process outlives the stop and gives the
    // same text as before.
    expect((await studio.run(studio.request('pid'))).said).toBe(before.said)
  })
})

describe('the command line of the open app', () => {
  const askApp = (studio: { folder: string }, argv: string[], cwd = studio.folder) => {
    // The app leaves its socket and token in this file, where a command line finds them.
    const { socket, token } = JSON.parse(readFileSync(join(studio.folder, 'cli', 'attach.json'), 'utf8'))
    return sendCommand(socket, { v: 1, token, cwd, argv })
  }

  it('works on the open project, and says when there is none', async () => {
    const studio = await startStandInHost()
    expect(await askApp(studio, ['project', 'save'])).toEqual({
      exit: 3,
      text: 'No project is open in Quobrix. Open one and try again.',
    })
    await studio.host.handle({ op: 'attach', scope })
    // A sequence this long doesn't pass the schema of the event, so the call fails before the
    // editor hears of it.
    const unreadable = await askApp(studio, ['project', 'save', '--sequence', 'x'.repeat(201)])
    expect(unreadable).toMatchObject({ exit: 1, text: /could not receive/ })
    writeFileSync(join(studio.folder, 'steps.json'), '{"command": "project save"}')
    // The path after `@` is relative to `cwd`, which is the studio's folder here.
    const { exit, text } = await askApp(studio, ['execute', '@steps.json'])
    expect(exit).toBe(0)
    expect(JSON.parse(text)).toMatchObject({ ok: true, command: 'project save' })
    // One event for three command lines: the one without a project and the unreadable one emitted
    // nothing.
    expect(studio.events).toMatchObject([{ type: 'attach-call', runId: 'attached', call: { scope } }])
  })

  it('refuses a wrong token', async () => {
    const studio = await startStandInHost()
    const request: CommandRequestLine = { v: 1, token: 'guessed', cwd: '/', argv: ['project', 'save'] }
    expect(await sendCommand(studio.socket, request)).toMatchObject({ exit: 3, text: /did not recognise/ })
  })

  it('reads no file for an agent that lies outside its project', async () => {
    const studio = await startStandInHost()
    // The agent runs a command line itself and says what it got. With its token, files are limited
    // to the folders of its run.
    const { said } = await studio.run(studio.request('spy'))
    expect(said).toMatch(/^\{"exit":1\}\n.*lies outside the project’s folders\./)
  })
})
