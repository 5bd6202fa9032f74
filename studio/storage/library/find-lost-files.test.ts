/*
 * Runs the matching of lost media against a table of small made-up disks, without real files or
 * hashing. Each row gives the media, the files and the pairs expected, written as the index of a
 * medium to the index of its file. Rows without a pair are as telling as the others: they show
 * where the matching has to leave a medium open.
 */
import { expect, it } from 'vitest'
import type { FileOnDisk } from '../workspace/file-search'
import { type LostMedium, matchLostFiles } from './find-lost-files'

/**
 * A multiple of 2000, so it begins a time step: `NOON + 500` and `NOON + 1900` still fall into the
 * same step as `NOON`.
 */
const NOON = 1_800_000_000_000

/** `[name, size, time, content]`; the content of a medium is what its hash tells, where it is known. */
type Facts = [name: string, size: number, time: number, content?: string]

// The columns are the label, the media, the files on disk, the pairs found, and the namesakes
// where a row expects some.
it.each<[string, Facts[], Facts[], Record<number, number>, Record<number, number>?]>([
  [
    'clips of two cards that share their names',
    [
      ['C0001.mp4', 10, NOON],
      ['C0001.mp4', 20, NOON + 60_000],
    ],
    [
      ['C0001.mp4', 20, NOON + 60_000],
      ['c0001.MP4', 10, NOON],
    ],
    { 0: 1, 1: 0 },
  ],
  [
    'one of two cards',
    [
      ['C0001.mp4', 10, NOON],
      ['C0001.mp4', 20, NOON],
    ],
    [['C0001.mp4', 20, NOON]],
    { 1: 0 },
  ],
  [
    'clips of two cards from the same second',
    [
      ['C0001.mp4', 10, NOON],
      ['C0001.mp4', 10, NOON + 500],
    ],
    [
      ['C0001.mp4', 10, NOON + 500],
      ['C0001.mp4', 10, NOON],
    ],
    { 0: 1, 1: 0 },
  ],
  ['a disk that counts in two seconds', [['a.mp4', 10, NOON + 1900]], [['b.mp4', 10, NOON]], { 0: 0 }],
  [
    'a file that lost its time',
    [['a.mp4', 10, NOON]],
    [
      ['a.mp4', 10, 0],
      ['b.mp4', 10, 0],
    ],
    { 0: 0 },
  ],
  ['accents written apart', [['Zürich.mp4', 10, NOON]], [['Zu\u0308rich.mp4', 10, 0]], { 0: 0 }],
  [
    'two copies of a film',
    [['a.mp4', 10, NOON]],
    [
      ['a.mp4', 10, NOON],
      ['a.mp4', 10, NOON],
    ],
    { 0: 0 },
  ],
  [
    'takes of equal length, one of which it may be',
    [['a.wav', 10, NOON]],
    [
      ['a.wav', 10, 0],
      ['a.wav', 10, 1],
    ],
    {},
  ],
  [
    'takes of equal length whose content is known',
    [
      ['a.wav', 10, NOON, 'one'],
      ['b.wav', 10, NOON, 'two'],
    ],
    [
      ['b.wav', 10, 0, 'one'],
      ['x.wav', 10, 0, 'two'],
      ['a.wav', 10, 0, 'three'],
    ],
    { 0: 0, 1: 1 },
  ],
  ['another cut under the old name', [['a.mp4', 10, NOON]], [['a.mp4', 11, NOON]], {}, { 0: 0 }],
  [
    'a name that two media had',
    [
      ['a.mp4', 10, NOON],
      ['a.mp4', 20, NOON],
    ],
    [['a.mp4', 11, NOON]],
    {},
  ],
])('finds %s', async (_case, media, disk, found, namesakes = {}) => {
  // The index serves as id, so a result can be compared with the numbers in the table.
  const lost = media.map(
    ([fileName, fileSize, fileLastModified, contentHash], at): LostMedium => ({
      id: String(at),
      fileName,
      fileSize,
      fileLastModified,
      contentHash,
    }),
  )
  // Each file gets a handle object of its own, which tells even two copies with equal facts apart.
  const files = disk.map(
    ([name, size, lastModified]): FileOnDisk => ({
      handle: { name } as FileSystemFileHandle,
      size,
      lastModified,
    }),
  )
  // The fourth fact stands in for the hash of a file; files without one all give the empty string.
  const matches = await matchLostFiles(lost, files, async (file) => disk[files.indexOf(file)]?.[3] ?? '')
  const placesOf = (pairs: typeof matches.found) =>
    Object.fromEntries(
      pairs.map(({ mediaId, handle }) => [mediaId, files.findIndex((file) => file.handle === handle)]),
    )
  // Both results are compared in every row, so a namesake that slips in among the found ones fails
  // the test.
  expect([placesOf(matches.found), placesOf(matches.namesakes)]).toEqual([found, namesakes])
})
