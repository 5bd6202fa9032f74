/*
 * Tests the command service over real sockets, from the request of a client to its answer. `serve`
 * starts a service in a fresh folder, reads its token from the record as a client would, and
 * closes it when the test ends; `ask` sends raw bytes for requests that `sendCommand` would not
 * make. Tests that depend on order hold a command open with a promise and release it themselves.
 * The rest covers what surrounds the queue: wording of failures, idle time, ownership of the
 * folder, and the start of a service by its clients.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { createConnection, createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import type { CommandRequestLine } from '@quobrix/desktop-bridge/command-line'
import { expect, it, onTestFinished, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { failedCommand } from './failed-command'
import { type ServedCommand, serveCommands } from './serve-commands'
import { privateDir, readService, serviceFiles, serviceKey } from './service-files'
import { ensureService } from './service-start'
import { sendCommand } from './socket'
import { idleMs } from './warm-chrome'

/**
 * With its space and slash this could not be a file name as it stands, so `serviceFiles` is tested
 * on such a version too.
 */
const version = 'build 1/2'

async function serve(
  handle: (command: ServedCommand) => Promise<{ exit: number; text: string }>,
  { folder = makeFolder(), idle = 60_000 } = {},
) {
  const onClose = vi.fn(async () => {})
  const service = await serveCommands({ folder, version, handle, idleMs: idle, onClose })
  // A test may close the service itself before this: `close` keeps its first promise and does the
  // work once.
  onTestFinished(service.close)
  // The record is written before the service listens, so it is there by the time `serveCommands`
  // returns.
  const { token } = (await readService(folder, version))!
  const send = (...argv: string[]) => sendCommand(service.socket, { v: 1, token, cwd: '/', argv })
  return { ...service, folder, token, send, onClose }
}

/** What the service answers to these very bytes. */
async function ask(socket: string, request: string): Promise<string> {
  const connection = createConnection(socket)
  // The service may hang up while a long request is still being written; without a listener that
  // error would end the test run.
  connection.on('error', () => {})
  connection.write(request)
  return text(connection)
}

it('runs commands one after another, in their order, and tells what they threw', async () => {
  const log: string[] = []
  const { send } = await serve(async ({ argv: [name], cwd }) => {
    log.push(`${name} begins in ${cwd}`)
    await delay(20)
    log.push(`${name} ends`)
    if (name === 'b') throw new Error('b broke')
    return { exit: 4, text: 'two\nlines\n' }
  })
  // The last line break of an answer is dropped, and the failure of `b` becomes an answer instead
  // of a broken connection.
  expect(await Promise.all([send('a'), send('b')])).toEqual([
    { exit: 4, text: 'two\nlines' },
    { exit: 1, text: 'b broke' },
  ])
  // Both were sent together, yet `b` begins after `a` has ended, in spite of the 20 ms that `a`
  // takes.
  expect(log).toEqual(['a begins in /', 'a ends', 'b begins in /', 'b ends'])
})

// With `/` as the folder of the client, the first line names `/film.mp4`. The second has no path
// in its file name, so it counts as `/exports/film.mp4`, next to the project.
it.each([
  ['engine', 'render', 'film.json', '--out', 'film.mp4'],
  ['render', '--project', 'film.json', '--format', 'mp4', '--file-name=film.mp4'],
])(
  'refuses a film that is still being rendered at once, and renders it again later: %s',
  async (...words) => {
    let finish = () => {}
    const rendered = new Promise<void>((resolve) => {
      finish = resolve
    })
    const handle = vi.fn(async () => {
      await rendered
      return { exit: 0, text: 'done' }
    })
    const { send } = await serve(handle)
    const first = send(...words)
    // Makes sure that the first render is running, not just sent, before the same film is asked
    // for again.
    await vi.waitUntil(() => handle.mock.calls.length === 1)
    // Would hang if the refusal had to queue, since the first render cannot end before `finish` is
    // called.
    const second = await send(...words)
    expect(second).toEqual({
      exit: 4,
      text: expect.stringMatching(/Another command is rendering .*film\.mp4/),
    })
    finish()
    // The service forgets the film before it answers the first client, so a render asked for after
    // that answer is accepted.
    expect([await first, await send(...words)]).toMatchObject([{ exit: 0 }, { exit: 0 }])
    // Two calls for three requests: the refused one never reached the handler.
    expect(handle).toHaveBeenCalledTimes(2)
  },
)

it('answers only those who know its token, in a folder that only the user can open', async () => {
  const handle = vi.fn(async () => ({ exit: 0, text: 'done' }))
  const { socket, token, folder } = await serve(handle)
  const refused = /^\{"exit":3\}\nThe render service did not recognise this command line\.\n$/
  // As long as a real token, 24 bytes being 32 characters in base64url, so it is the content that
  // gets it refused.
  expect(await ask(socket, `${JSON.stringify({ token: 'x'.repeat(32), argv: [] })}\n`)).toMatch(refused)
  expect(await ask(socket, `${JSON.stringify({ token, argv: 'look' })}\n`)).toMatch(refused)
  // Valid JSON without any fields has to be refused like a wrong token, not throw.
  expect(await ask(socket, 'null\n')).toMatch(refused)
  expect(await ask(socket, 'look\n')).toMatch(/^\{"exit":2\}\n/)
  // No line break ever comes, so the service must give up on the size instead of waiting for the
  // end of the line.
  expect(await ask(socket, 'x'.repeat(4_300_000))).toMatch(/^\{"exit":2\}\n/)
  expect(handle).not.toHaveBeenCalled()
  // The mask drops the bits for the file type, which leaves the permissions.
  const modes = [folder, socket, serviceFiles(folder, version).record].map(
    (file) => statSync(file).mode & 0o777,
  )
  expect(modes).toEqual([0o700, 0o600, 0o600])
})

it('stops a command whose client has gone, and leaves out those that still wait', async () => {
  const started: string[] = []
  const { socket, token, send } = await serve(async ({ argv: [name], signal }) => {
    started.push(name!)
    // Ends by the abort alone, so a service that missed the client's going would be stuck here and
    // never reach `next`.
    if (name === 'long') await new Promise((aborted) => signal.addEventListener('abort', aborted))
    return { exit: 0, text: '' }
  })
  const clients = ['long', 'waiting'].map((name) => {
    const connection = createConnection(socket)
    connection.write(`${JSON.stringify({ token, argv: [name] })}\n`)
    return connection
  })
  await vi.waitUntil(() => started.length > 0)
  clients[1]!.destroy()
  // Gives the service time to notice that the waiting client has gone. If `long` ended sooner,
  // `waiting` might still be run.
  await delay(50)
  clients[0]!.destroy()
  // Its answer proves that the queue has passed the place of `waiting`, so `started` is complete.
  await send('next')
  expect(started).toEqual(['long', 'next'])
})

it('tells clients that they wait, and what the running command says meanwhile', async () => {
  // Client and service share this process, and the client writes to stderr what it is told while
  // it waits.
  const shown = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  onTestFinished(() => shown.mockRestore())
  const { send } = await serve(async ({ argv: [name], tell }) => {
    tell(`${name} 50 %`)
    await delay(30)
    // Looks like a line told in between, but is the answer itself and must arrive unchanged.
    return { exit: 0, text: '{"tell":"kept"}' }
  })
  const answers = await Promise.all([send('a'), send('b')])
  expect(answers).toEqual(Array(2).fill({ exit: 0, text: '{"tell":"kept"}' }))
  const lines = shown.mock.calls.map(([line]) => line)
  // Sorted because the notice to `b` and the progress of `a` may come in either order. `a` gets no
  // notice, as nothing was running before it.
  expect(lines.sort()).toEqual([
    '  Another command is running; this one begins when it has ended.\n',
    '  a 50 %\n',
    '  b 50 %\n',
  ])
})

it('sends clients that can leave away from long work, but for films', async () => {
  let finish = () => {}
  const ended = new Promise<void>((resolve) => {
    finish = resolve
  })
  const { socket, token, send } = await serve(async ({ argv }) => {
    if (argv[0] === 'long') await ended
    return { exit: 0, text: argv[0]! }
  })
  // `mayLeave` says that the client can run the command by itself, so the service may turn it
  // away.
  const ask = (...argv: string[]) => sendCommand(socket, { v: 1, token, cwd: '/', argv, mayLeave: true })
  const long = send('long')
  const film = ask('engine', 'render', 'a.json', '--out', 'a.mp4')
  // Comes about 1500 ms after `long` began. The film sent before it stays in the queue, because
  // renders wait however long it takes.
  expect(await ask('look')).toMatchObject({ busy: true })
  // The word `renders` in a path does not make a film: for the engine the verb counts, and for
  // other commands the name.
  expect(await ask('engine', 'source', 'renders/a.json')).toMatchObject({ busy: true })
  expect(await ask('look', '--project', 'renders/a.json')).toMatchObject({ busy: true })
  finish()
  // With `long` released, the film gets its turn and a new `look` is run instead of being sent
  // away.
  expect(await Promise.all([long, film, ask('look')])).toEqual([
    { exit: 0, text: 'long' },
    { exit: 0, text: 'engine' },
    { exit: 0, text: 'look' },
  ])
})

it('answers from a folder whose path is longer than that of a socket may be', async () => {
  // Systems limit the path of a Unix socket to little more than 100 bytes, which this folder alone
  // exceeds.
  const folder = join(makeFolder(), 'x'.repeat(120))
  const { socket, send, close } = await serve(async () => ({ exit: 0, text: 'done' }), { folder })
  // The socket then lies outside the test's folder, so its own folder has to be removed
  // separately.
  onTestFinished(() => rmSync(dirname(socket), { recursive: true, force: true }))
  expect(await send('look')).toEqual({ exit: 0, text: 'done' })
  await close()
  expect(existsSync(socket)).toBe(false)
})

// Engine commands fail with JSON and exit 7, others with the bare message and exit 1.
it.each([
  [
    ['engine', 'render', 'a.json', '--out', 'a.mp4'],
    { exit: 7, text: /"command": "render",.*"message": "broke"/s },
  ],
  [['look'], { exit: 1, text: /^broke$/ }],
])('words a failure as the command answers: %s', (argv, { exit, text: wording }) => {
  expect(failedCommand(argv, new Error('broke'))).toEqual({ exit, text: expect.stringMatching(wording) })
})

it('closes when nobody has asked for a while, and takes its files along', async () => {
  const { folder, socket, send, onClose } = await serve(async () => ({ exit: 0, text: '' }), { idle: 80 })
  await send('look')
  // `onClose` is called after the files are removed, so they can be checked as soon as it has
  // been.
  await vi.waitUntil(() => onClose.mock.calls.length === 1)
  expect([existsSync(socket), await readService(folder, version)]).toEqual([false, undefined])
})

// The setting is in seconds, the result in milliseconds. Zero, negative, unreadable and unset
// values fall back to 600000 ms, ten minutes.
it.each([
  ['1.5', 1500],
  ['0', 600_000],
  ['-5', 600_000],
  ['abc', 600_000],
  [undefined, 600_000],
])('waits for work as long as %s says', (QUOBRIX_RENDER_SERVICE_IDLE, expected) => {
  expect(idleMs({ QUOBRIX_RENDER_SERVICE_IDLE })).toBe(expected)
})

it('tells a request that never left from one that got no answer', async () => {
  const socket = join(makeFolder(), 'app.sock')
  const request: CommandRequestLine = { v: 1, token: '', cwd: '/', argv: [] }
  expect(await sendCommand(socket, request, 'Nobody.')).toEqual({
    exit: 3,
    text: 'Nobody.',
    unreachable: true,
  })
  // Takes the request and hangs up. The command may have begun by then, so the answer is marked
  // `unanswered` and not `unreachable`.
  const server = createServer((connection) => connection.on('data', () => connection.destroy()))
  await new Promise<void>((listening) => server.listen(socket, listening))
  onTestFinished(() => void server.close())
  const unanswered = { exit: 1, text: 'The connection closed without an answer.', unanswered: true }
  expect(await sendCommand(socket, request)).toEqual(unanswered)
})

it('trusts no folder that somebody else could have put there', async () => {
  const { folder } = await serve(async () => ({ exit: 0, text: '' }))
  const link = join(makeFolder(), 'link')
  // The link leads to a folder of the same user and is refused all the same.
  symlinkSync(folder, link)
  const refusal = 'belongs to another user'
  expect(() => privateDir(link)).toThrow(refusal)
  await expect(readService(link, version)).rejects.toThrow(refusal)

  // Pretends to be another user, since really changing the owner of a folder takes special rights.
  const user = vi.spyOn(process, 'getuid').mockReturnValue(statSync(folder).uid + 1)
  onTestFinished(() => user.mockRestore())
  expect(() => privateDir(folder)).toThrow(refusal)
  await expect(readService(folder, version)).rejects.toThrow(refusal)
})

it('is started once for clients that come together', async () => {
  const folder = makeFolder()
  const start = vi.fn(() => {
    // Not awaited: `start` has to return a process at once, and `ensureService` finds the service
    // by its record.
    void serve(async () => ({ exit: 0, text: '' }), { folder })
    // Null for both codes is how Node shows a process that is still running.
    return { exitCode: null, signalCode: null, pid: 1, kill() {} } as ChildProcess
  })
  const clients = Array.from({ length: 3 }, () => ensureService({ folder, version, start }))
  const records = await Promise.all(clients)
  expect(start).toHaveBeenCalledOnce()
  // One token among three records means that all clients found the same service.
  expect(new Set(records.map(({ token }) => token)).size).toBe(1)
  expect(existsSync(serviceFiles(folder, version).lock)).toBe(false)
})

it('says where its log is when it does not start', async () => {
  const folder = makeFolder()
  const place = { folder, version }
  const failing = () => spawn(process.execPath, ['-e', 'process.exit(1)'])
  await expect(ensureService({ ...place, start: failing })).rejects.toThrow(
    /stopped while starting; its log is .*\.log/,
  )
  // Stays alive without ever leaving a record, so it is the limit of 300 ms that ends the wait.
  const sleeping = () => spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60000)'])
  await expect(ensureService({ ...place, start: sleeping, timeoutMs: 300 })).rejects.toThrow(
    'did not start within',
  )
})

it('takes the place of a dead one', async () => {
  const folder = makeFolder()
  const { record, socket } = serviceFiles(folder, version)
  // A process number that should belong to nobody, as after a service that was killed and left its
  // files.
  writeFileSync(record, JSON.stringify({ pid: 999_999_999, socket, token: '', version }))
  // A file in this place would make listening fail, so the new service has to remove it first.
  writeFileSync(socket, '')
  expect(await readService(folder, version)).toBeUndefined()
  const { send } = await serve(async () => ({ exit: 0, text: 'done' }), { folder })
  expect(await send('look')).toEqual({ exit: 0, text: 'done' })
})

// The key depends on the chosen browser and not on `PATH`, so three settings give three keys while
// an empty environment shares the first.
it('is shared by those alone who want the same browser', () => {
  const settings = [{ PATH: '/bin' }, { QUOBRIX_CHROME: '/a' }, { QUOBRIX_CHROME: '/b' }]
  const [plain, chosen, other] = settings.map((env) => serviceKey(env))
  expect(serviceKey({})).toBe(plain)
  expect(new Set([plain, chosen, other]).size).toBe(3)
})
