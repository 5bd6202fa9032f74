/*
 * Runs the scan over small in-memory trees that pose as directory handles. A tree turns into a
 * handle whose entries are made lazily, and a folder named `locked` fails once it is listed. The
 * first test follows one mixed tree through to its files, skipped entries and count; the second
 * goes to the edge of the limits and the errors that end a scan.
 */
import { expect, it } from 'vitest'
import { scanImportFolder } from './folder-scan'

type Tree = { [name: string]: Tree | null }

/** A null is a file. */
function folderOf(tree: Tree, name = 'root'): FileSystemDirectoryHandle {
  async function* values() {
    // A generator body runs at the first step of the loop over it, so the handle itself is made
    // without error and only listing it fails.
    if (name === 'locked') throw new DOMException('Not allowed', 'NotAllowedError')
    for (const [child, entry] of Object.entries(tree)) {
      yield entry ? folderOf(entry, child) : { kind: 'file', name: child }
    }
  }
  return { kind: 'directory', name, values } as FileSystemDirectoryHandle
}

const filesOf = (count: number): Tree =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`${index}.png`, null]))
const scan = (tree: Tree, signal = new AbortController().signal) =>
  scanImportFolder(folderOf(tree), { signal })

it('finds media at every level and tells what it left out', async () => {
  const { files, skipped, visited } = await scan({
    'z.mp4': null,
    'notes.txt': null,
    '.cache': { 'hidden.png': null },
    day: { 'b.wav': null, 'a.PNG': null, locked: {} },
  })
  expect(files.map(({ path }) => path.join('/'))).toEqual(['day/a.PNG', 'day/b.wav', 'z.mp4'])
  expect(skipped.map(({ path, reason }) => [path.join('/'), reason])).toEqual([
    ['.cache', 'hidden'],
    ['notes.txt', 'unsupported'],
    ['day/locked', 'unreadable'],
  ])
  // Four entries at the root and three in `day` make 7; `hidden.png` is not counted, as `.cache`
  // is not opened.
  expect(visited).toBe(7)
})

it('stops where a folder is too much', async () => {
  expect((await scan({ ...filesOf(256), 'a.txt': null })).files).toHaveLength(256)
  await expect(scan(filesOf(257))).rejects.toThrow('up to 256 media files. No files have been imported.')
  let deep: Tree = {}
  // Seventeen rounds nest 17 folders, so the innermost path has 17 names, one above the limit.
  for (let level = 0; level < 17; level++) deep = { deeper: deep }
  await expect(scan(deep)).rejects.toThrow('nested levels')
  await expect(scan({ locked: {} }, AbortSignal.abort())).rejects.toThrow('abort')
  // The same error that only skips `day/locked` must reach the caller when the picked folder
  // itself is unreadable.
  await expect(
    scanImportFolder(folderOf({}, 'locked'), { signal: new AbortController().signal }),
  ).rejects.toThrow('Not allowed')
})
