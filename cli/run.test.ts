/*
 * Checks where `run` and `cli` send a command line: to the open app, to a headless run, or back
 * with a refusal. `runHeadless` is mocked, so its calls show what would have run and with which
 * engine options. The app is a real socket server that sends the request back as its answer. The
 * environment is passed in by the tests, which keeps the one of the machine out of the choice.
 */
import { createServer } from 'node:net'
import { join } from 'node:path'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { cli, run } from './run'
import { runHeadless } from './run-headless'
import './run-here'
import { answerCommand, requestLine } from './socket'

vi.mock('./run-headless')

/**
 * Exit 0 here against 75 from the app below tells which of the two answered.
 */
const runs = vi.mocked(runHeadless).mockResolvedValue({ exit: 0, text: 'headless' })
const nobody = { XDG_CONFIG_HOME: '/nowhere' }

// Forgets the calls but keeps the resolved answer, which the checks for exactly one call rely on.
afterEach(() => void runs.mockClear())

/** An open app that answers with the request that it got. */
async function openApp() {
  const socket = join(makeFolder(), 'app.sock')
  const server = createServer(async (connection) => {
    answerCommand(connection, { exit: 75, text: (await requestLine(connection))! })
  })
  await new Promise<void>((listening) => server.listen(socket, listening))
  onTestFinished(() => void server.close())
  return { QUOBRIX_SOCKET: socket, QUOBRIX_TOKEN: 'token' }
}

// `--sequence` belongs to the command and stays; `--workspace lib` is for the engine and is cut
// out of `argv`.
it('sends commands to the open app, without the options of the engine', async () => {
  const app = await openApp()
  const { exit, text } = await run(['clip', 'trim', '--sequence', 'Teaser', '--workspace', 'lib'], app)
  const argv = ['clip', 'trim', '--sequence', 'Teaser']
  expect([exit, JSON.parse(text)]).toEqual([75, { v: 1, token: 'token', cwd: process.cwd(), argv }])
  expect(runs).not.toHaveBeenCalled()
})

// The columns are the words, the extra environment, and the command and options that must reach
// `runHeadless`. The engine line keeps `--project` among its words, so its options stay empty.
it.each([
  [['clip', 'list', '--project', 'a.json'], {}, ['clip', 'list'], { project: 'a.json' }],
  [['clip', 'list'], { QUOBRIX_PROJECT: 'b.json' }, ['clip', 'list'], { project: 'b.json' }],
  [['search', 'trim'], {}, ['search', 'trim'], {}],
  [['engine', 'look', '--project', 'a.json'], {}, ['engine', 'look', '--project', 'a.json'], {}],
])('runs %j with %j on its own even when the app is open', async (argv, env, command, engine) => {
  await run(argv, { ...(await openApp()), ...env })
  expect(runs).toHaveBeenCalledExactlyOnceWith(command, engine)
})

it('says what to do without an app and a project', async () => {
  const gone = { QUOBRIX_SOCKET: '/nowhere/app.sock', QUOBRIX_TOKEN: 't' }
  expect(await run(['clip', 'list'], nobody)).toMatchObject({
    exit: 3,
    text: expect.stringContaining('pass --project'),
  })
  const closed = { exit: 3, text: 'Quobrix is not open, or no project is open in it.' }
  expect(await run(['clip', 'list'], gone)).toEqual(closed)
  // The two environments take different ways to the same hint: without an app `run` looks the word
  // up itself, with a dead socket it does so after the failed connection.
  for (const env of [nobody, gone]) {
    const mistyped = { exit: 2, text: expect.stringContaining('Did you mean: look?') }
    expect(await run(['lok'], env)).toEqual(mistyped)
    const inOwnWords = { exit: 2, text: expect.stringMatching(/Did you mean: audio set/) }
    expect(await run(['louder'], env)).toEqual(inOwnWords)
  }
  // `toolbelt` goes straight to the real `runHere`, which is why the mock sees no call.
  expect(await run(['toolbelt', 'check'], nobody)).toMatchObject({ exit: 1 })
  expect(runs).not.toHaveBeenCalled()
})

it('checks the files of a scene without the app, but within a run leaves them to it', async () => {
  const check = ['check', 'scene.json']
  await run(check, nobody)
  expect(runs).toHaveBeenCalledExactlyOnceWith(check, {})
  // The token in the app's environment marks a run, so `check` is sent on instead of reading files
  // here.
  expect((await run(check, await openApp())).text).toContain('"argv":["check","scene.json"]')
})

it.each(['studio', 'mcp', '--install'])('starts nothing when asked about %s', async (mode) => {
  await cli([mode, '--help'], nobody)
  expect(runs).toHaveBeenCalledExactlyOnceWith(['--help'], {})
})

it('tells its version as the first word only', async () => {
  expect((await cli(['--version'], nobody))?.text).toMatch(/^quobrix checkout-[0-9a-z]+ \(catalog 2\.41\)$/)
  // Behind another word `--version` is an ordinary part of the command, which then lacks a
  // project.
  expect(await cli(['clip', '--version'], nobody)).toMatchObject({ exit: 3 })
})
