/*
 * Tests the reading, writing, removing and locking of workspace files in real browser folders.
 * Writes are broken at successive steps, raced against each other and met by other writers, and
 * then the folder is checked for whole content and leftovers. Some tests run a second time with
 * file moves or the browser's locks taken away, so that the other way of working is covered too.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { breakWriteAtStep, makeTestFolder } from './private-folder-fixture'
import { isOutdated } from './replace-file'
import {
  CorruptJsonError,
  listWorkspaceEntries,
  readDirectoryFiles,
  readJson,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

const PATH = ['projects', 'a', 'project.json']

// Undoes the spies, but not `refuseMoves`, which changes the prototype by hand and has to be
// restored by the test.
afterEach(() => {
  vi.restoreAllMocks()
})

const OLD = { text: 'old' }
const NEW = { text: 'new' }

// `way` says how the write breaks, `moves` whether files can be moved, and `old` what was stored
// before; null means no file at all.
it.each([
  { way: 'fail', moves: true, old: OLD },
  { way: 'fail', moves: false, old: OLD },
  { way: 'fail', moves: false, old: null },
  { way: 'die', moves: true, old: OLD },
  { way: 'die', moves: true, old: null },
  { way: 'die', moves: false, old: OLD },
] as const)('leaves the old file or the new one wherever a write breaks: %o', async ({ way, moves, old }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Breaks step 0, then 1 and so on, each in a new folder. The loop has no limit of its own: it
  // ends with the first step number that the write never reaches.
  for (let step = 0; ; step++) {
    const root = await makeTestFolder()
    // Stored before the fault is set, so that only the second write is broken.
    if (old) await writeJsonAtomic(root, PATH, old)
    const restoreMove = moves ? () => {} : refuseMoves()
    const fault = breakWriteAtStep(step, way)
    const outcome = await fault.outcomeOf(writeJsonAtomic(root, PATH, NEW))
    // The fault and the refused moves must be gone before the result is read.
    fault.restore()
    restoreMove()
    const stored = await readJson(root, PATH)
    if (!fault.wasReached()) {
      expect([outcome, stored]).toEqual(['done', NEW])
      // At least steps 0 to 3 must have been broken, or the loop would have proved next to
      // nothing.
      expect(step).toBeGreaterThan(3)
      return
    }
    // Without an old file, null is the old state, and `readJson` answers it for a missing file.
    expect([old, NEW]).toContainEqual(stored)
    // A write that died could not tidy up, so leftovers are accepted here and only the content
    // counts.
    if (way === 'die') continue
    expect(outcome).toBe('failed')
    // A write that failed must remove its helper files: one entry stays if there was an old file,
    // none otherwise.
    expect(await listWorkspaceEntries(root, PATH.slice(0, -1))).toHaveLength(old ? 1 : 0)
  }
})

it('ends two writes of one file with a whole version of either', async () => {
  const root = await makeTestFolder()
  // The lengths differ widely, so that a mixture would show: a short text over a long one would
  // leave a tail that is no JSON.
  const long = { text: 'a'.repeat(200_000) }
  const short = { text: 'b' }
  for (let round = 0; round < 5; round++) {
    await Promise.all([writeJsonAtomic(root, PATH, long), writeJsonAtomic(root, PATH, short)])
    expect([long, short]).toContainEqual(await readJson(root, PATH))
  }
  expect(await listWorkspaceEntries(root, PATH.slice(0, -1))).toHaveLength(1)
})

it.each([true, false])('replaces a file only while nobody else has written it: moves %s', async (moves) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const restoreMove = moves ? () => {} : refuseMoves()
  const root = await makeTestFolder()
  // `basis` is what the caller believes is stored: null for no file, otherwise the answer of an
  // earlier write.
  const write = (text: string, basis?: string | null) =>
    writeWorkspaceFile(root, ['a.txt'], new Blob([text]), undefined, basis)
  const read = async () => (await readWorkspaceFile(root, ['a.txt']))?.text()
  const first = await write('first', null)
  // The file exists by now, so a basis of null no longer holds.
  expect(isOutdated(await write('again', null).catch((error) => error))).toBe(true)
  await write('second', first)
  // `first` was replaced by the second write, so it is outdated as well.
  expect(isOutdated(await write('other', first).catch((error) => error))).toBe(true)
  expect(await read()).toBe('second')
  expect(await listWorkspaceEntries(root, [])).toHaveLength(1)
  restoreMove()
})

it('waits while another program writes the file, and then leaves it alone', async () => {
  const root = await makeTestFolder()
  const basis = await writeWorkspaceFile(root, ['a.txt'], new Blob(['old']))
  // An open writable stands for the other program, and it is opened only after `basis` was taken.
  const other = await (await root.getFileHandle('a.txt')).createWritable()
  const waiting = writeWorkspaceFile(root, ['a.txt'], new Blob(['new']), undefined, basis)
  // Lets the waiting write meet the open file before the other program finishes.
  await pause(50)
  await other.write('by another program')
  await other.close()
  const outcome = await waiting.catch((error) => error)
  expect(isOutdated(outcome)).toBe(true)
  expect(await (await readWorkspaceFile(root, ['a.txt']))!.text()).toBe('by another program')
})

it('waits in a picked folder for the lock of a command, and holds it while it writes itself', async () => {
  vi.spyOn(FileSystemDirectoryHandle.prototype, 'resolve').mockResolvedValue(null) // not the browser's own
  const root = await makeTestFolder()
  const names = async () => (await listWorkspaceEntries(root, [])).map(({ name }) => name)
  const lock = await (await root.getFileHandle('a.txt.lock', { create: true })).createWritable()
  await lock.write('4711')
  await lock.close()
  const waiting = writeWorkspaceFile(root, ['a.txt'], new Blob(['new']), undefined, null)
  await pause(100)
  // As long as the lock file is there, the target must not appear.
  expect(await names()).not.toContain('a.txt')
  await root.removeEntry('a.txt.lock')
  await waiting
  // One name is left, so the write has also removed any lock of its own.
  expect(await names()).toEqual(['a.txt'])
})

it('tells missing, empty, damaged and oversized files apart', async () => {
  const root = await makeTestFolder()
  expect(await readJson(root, ['no', 'folder', 'file.json'])).toBeNull()
  expect(await readDirectoryFiles(root, ['nowhere'])).toEqual([])
  // `{"b":1}` without indentation has 7 bytes, which is the answer. The limit of 6 below is
  // therefore one too few.
  expect(await writeJsonAtomic(root, ['a.json'], { b: 1 }, undefined, 0)).toBe(7)
  // A file in the place of a folder counts as missing, not as an error.
  expect(await readJson(root, ['a.json', 'below-a-file.json'])).toBeNull()
  await expect(readJson(root, ['a.json'], { maxBytes: 6 })).rejects.toThrow('exceeds the permitted read size')

  await writeWorkspaceFile(root, ['sub', 'empty.json'], new Blob([]))
  // An empty file reads as null, whereas broken JSON throws an error that names the path.
  expect(await readJson(root, ['sub', 'empty.json'])).toBeNull()
  await writeWorkspaceFile(root, ['sub', 'bad.json'], new TextEncoder().encode('{"a":'))
  const damage = await readJson(root, ['sub', 'bad.json']).catch((error) => error)
  expect(damage).toBeInstanceOf(CorruptJsonError)
  expect(damage).toMatchObject({ path: 'sub/bad.json', cause: expect.any(SyntaxError) })
})

it('never follows a name out of its folder', async () => {
  const root = await makeTestFolder()
  // Parent, self, empty, both slashes, a colon and a null character. They are tried in the middle
  // of a path and at its end.
  for (const name of ['..', '.', '', 'a/b', 'a\\b', 'a:b', 'a\u0000b']) {
    await expect(writeJsonAtomic(root, ['projects', name, 'x.json'], 1)).rejects.toThrow(
      'Invalid OPFS path segment',
    )
    await expect(readWorkspaceFile(root, [name])).rejects.toThrow('Invalid OPFS path segment')
    await expect(removeEntry(root, [name], { recursive: true })).rejects.toThrow('Invalid OPFS path segment')
  }
})

it('runs tasks of one name in turn, past a failure, and abandons the wait when the scope closes', async () => {
  for (const hasLocks of [true, false]) {
    // The second round hides the browser's locks, and the same order must hold without them.
    if (!hasLocks) vi.spyOn(navigator, 'locks', 'get').mockReturnValue(undefined as unknown as LockManager)
    const closing = new AbortController()
    const scope = {
      lockKey: crypto.randomUUID(),
      signal: closing.signal,
      assertCurrent: () => closing.signal.throwIfAborted(),
    }
    const order: string[] = []
    const first = withWorkspaceLock(
      'name',
      async () => {
        // Long enough for the second task to overtake if it did not wait its turn.
        await pause(30)
        order.push('first')
        throw new Error('broken')
      },
      scope,
    )
    const second = withWorkspaceLock('name', async () => order.push('second'), scope)
    await expect(first).rejects.toThrow('broken')
    await second
    expect(order).toEqual(['first', 'second'])

    let started = () => {}
    const isHeld = new Promise<void>((resolve) => {
      started = resolve
    })
    const hold = () => {
      started()
      return pause(50)
    }
    const holder = withWorkspaceLock('name', hold, scope)
    // The holder must be inside its task before the next one queues; otherwise the abort might hit
    // the holder instead.
    await isHeld
    const waiting = withWorkspaceLock('name', async () => order.push('never'), scope)
    closing.abort(new Error('closed'))
    await expect(waiting).rejects.toThrow('closed')
    // Closing the scope ends the waiting, not the task that is already running.
    await holder
    expect(order).not.toContain('never')
  }
})

/**
 * Makes moves reject as unsupported, so that the writer has to manage without them. The answer
 * puts the original back.
 */
function refuseMoves(): () => void {
  const prototype = FileSystemFileHandle.prototype as unknown as { move: unknown }
  const original = prototype.move
  prototype.move = async () => {
    throw new DOMException('no move here', 'NotSupportedError')
  }
  return () => {
    prototype.move = original
  }
}

function pause(milliseconds: number): Promise<string> {
  return new Promise((resolve) => setTimeout(() => resolve('waiting'), milliseconds))
}
