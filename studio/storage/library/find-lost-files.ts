/*
 * Pairs lost media with files on disk, first by walking the chosen places and then by comparing
 * traits. The matching runs through passes from the surest sign to the weakest, and all of them
 * draw on the same two sets of open media and open files. A pair leaves both sets at once, so the
 * order of the passes decides who gets a contested file. What is still open at the end may be
 * offered as a namesake, which is a question to the person and not a match.
 */
import { groupBy } from '@/base/group-by'
import { nameKey } from '@/base/names'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot } from '../session'
import type { FileOnDisk } from '../workspace/file-search'
import { mapWithConcurrency } from '../workspace/map-with-concurrency'
import { walkFolders } from '../workspace/walk-folders'
import { computeContentHash } from './import-file'

export type LostMedium = Pick<
  MediaMetadata,
  'id' | 'fileName' | 'fileSize' | 'fileLastModified' | 'contentHash'
>

export interface RecoveredFile extends FileOnDisk {
  mediaId: string
}

export interface FoundFiles {
  found: RecoveredFile[]
  /** Have the name of what was lost and nothing else of it: the person has to say whether they are meant. */
  namesakes: RecoveredFile[]
}

/** Some disks count in steps of two seconds. */
const TIME_STEP_MS = 2000
const HASHES_AT_ONCE = 4

/** A medium or a file by what both have. */
interface Traits<Source> {
  source: Source
  size: number
  name: string
  time: number
}

/** Looks for the files of media in these files, and in all that lies below these folders. */
export async function findLostFiles(
  lost: readonly LostMedium[],
  places: readonly FileSystemHandle[],
): Promise<FoundFiles> {
  // A match needs the size and a namesake needs the name with another size, so the search is given
  // both.
  const sizes = new Set(lost.map(({ fileSize }) => fileSize))
  const names = new Set(lost.map(({ fileName }) => nameKey(fileName)))
  const search = { root: currentWorkspaceRoot(), places, sizes, names }
  // With single files alone their number is known beforehand; a folder may hold any number.
  const hasFolder = places.some(({ kind }) => kind === 'directory')
  const files = await walkFolders('searchFiles', search, hasFolder ? undefined : places.length)
  return matchLostFiles(lost, files, async ({ handle }) => computeContentHash(await handle.getFile()))
}

/**
 * A file has the size of its medium. What else they have in common decides, the surest first: name and time, the
 * content, the time, the name. Each file serves once, and what several fit equally well is left open.
 */
export async function matchLostFiles(
  lost: readonly LostMedium[],
  files: readonly FileOnDisk[],
  hashOf: (file: FileOnDisk) => Promise<string>,
): Promise<FoundFiles> {
  const openMedia = new Set(lost.map(traitsOfMedium))
  const openFiles = new Set(files.map(traitsOfFile))
  const found: RecoveredFile[] = []
  // Deleting from a set while a loop runs over it is well defined in JavaScript, so the passes can
  // call this for the medium at hand.
  const match = (medium: Traits<LostMedium>, file: Traits<FileOnDisk>) => {
    openMedia.delete(medium)
    openFiles.delete(file)
    found.push({ mediaId: medium.source.id, ...file.source })
  }

  // Exact times go first. With media at 0 and 500 ms and files listed at 500 and 0 ms, the looser
  // pass below would give the first medium the wrong file. Of identical copies, `shift` takes the
  // first and leaves the next for another medium.
  const equalFiles = groupBy(openFiles, allTraits)
  for (const medium of openMedia) {
    const file = equalFiles.get(allTraits(medium))?.shift()
    if (file) match(medium, file)
  }

  const namedFiles = new TimeTable(openFiles, sizeAndName)
  for (const medium of openMedia) {
    const [file] = namedFiles.near(medium)
    if (!file) continue
    // The table is a snapshot that `match` does not touch, so without this a second medium could
    // be given the same file.
    namedFiles.remove(file)
    match(medium, file)
  }

  const hashed = [...openMedia].filter(({ source }) => source.contentHash)
  const hashedSizes = new Set(hashed.map(({ size }) => size))
  // Hashing reads file contents, so it is limited to files as large as some medium whose hash is
  // known.
  const unsure = [...openFiles].filter(({ size }) => hashedSizes.has(size))
  const hashes = await mapWithConcurrency(unsure, HASHES_AT_ONCE, ({ source }) => hashOf(source))
  const filesByHash = groupBy(unsure.keys(), (at) => hashes[at])
  for (const medium of hashed) {
    const at = filesByHash.get(medium.source.contentHash)?.shift()
    // The content is known and no open file has it, so the medium is withdrawn before time or name
    // could give it a different file. The test is for `undefined` because `at` may be 0.
    if (at === undefined) openMedia.delete(medium)
    else match(medium, unsure[at]!)
  }

  const timedFiles = new TimeTable(openFiles, ({ size }) => String(size))
  const timedMedia = new TimeTable(openMedia, ({ size }) => String(size))
  for (const medium of openMedia) {
    const [file, otherFile] = timedFiles.near(medium)
    // Two files near the time leave the medium open, as nothing tells which it was.
    if (!file || otherFile) continue
    // The medium itself is among those near the file, so a second one is a rival. As a match needs
    // both sides to be alone, no file can be matched twice here, and the tables need no removal.
    const [, otherMedium] = timedMedia.near(file)
    if (!otherMedium) match(medium, file)
  }

  const filesOfName = groupBy(openFiles, sizeAndName)
  for (const [key, [medium, otherMedium]] of groupBy(openMedia, sizeAndName)) {
    // Counts only what the earlier passes left open: two files of one size and name decide
    // nothing.
    const [file, otherFile] = filesOfName.get(key) ?? []
    if (medium && file && !otherMedium && !otherFile) match(medium, file)
  }

  return { found, namesakes: findNamesakes(lost, files, found) }
}

/**
 * Counts names over all media and files, matched ones included: if two media were called `a.mp4`,
 * a single `a.mp4` on disk is offered for neither. For a lone medium of 10 bytes, a lone file of
 * 11 bytes under its name is offered.
 */
function findNamesakes(
  lost: readonly LostMedium[],
  files: readonly FileOnDisk[],
  found: readonly RecoveredFile[],
): RecoveredFile[] {
  // Ids are strings and handles are objects, so both fit into one set without clashing.
  const matched = new Set<unknown>(found.flatMap(({ mediaId, handle }) => [mediaId, handle]))
  const filesByName = groupBy(files, ({ handle }) => nameKey(handle.name))
  return Array.from(groupBy(lost, ({ fileName }) => nameKey(fileName))).flatMap(
    ([name, [medium, otherMedium]]) => {
      const [file, otherFile] = filesByName.get(name) ?? []
      if (!medium || !file || otherMedium || otherFile || file.size === medium.fileSize) return []
      const isOpen = !matched.has(medium.id) && !matched.has(file.handle)
      return isOpen ? { mediaId: medium.id, ...file } : []
    },
  )
}

function traitsOfMedium(medium: LostMedium): Traits<LostMedium> {
  // An unknown time becomes `NaN`, which is near to nothing; such a medium can still be matched by
  // content or name.
  const { fileName, fileSize, fileLastModified = Number.NaN } = medium
  return { source: medium, size: fileSize, name: nameKey(fileName), time: fileLastModified }
}

function traitsOfFile(file: FileOnDisk): Traits<FileOnDisk> {
  const { handle, size, lastModified } = file
  return { source: file, size, name: nameKey(handle.name), time: lastModified }
}

function sizeAndName({ size, name }: Traits<unknown>): string {
  return `${size} ${name}`
}

function allTraits(entry: Traits<unknown>): string {
  return `${sizeAndName(entry)} ${entry.time}`
}

/** Finds what has the same key and about the same time, however many have the one or the other. */
class TimeTable<Source> {
  private readonly steps: Map<string, Traits<Source>[]>

  constructor(
    entries: Iterable<Traits<Source>>,
    private readonly keyOf: (entry: Traits<unknown>) => string,
  ) {
    this.steps = groupBy(entries, (entry) => this.stepOf(entry))
  }

  /**
   * Times at most 2000 ms apart lie in the same step or in neighbouring ones: 1999 is in step 0
   * and 2000 in step 1. Neighbours can also be too far apart, such as 0 and 3999, hence the check
   * of the difference. The entry's own step comes first, so the first result is not necessarily
   * the nearest in time.
   */
  *near(entry: Traits<unknown>): Generator<Traits<Source>, undefined> {
    for (const later of [0, -1, 1]) {
      for (const other of this.steps.get(this.stepOf(entry, later)) ?? []) {
        if (Math.abs(other.time - entry.time) <= TIME_STEP_MS) yield other
      }
    }
  }

  /**
   * Expects an object that is in this table, since it is looked up by identity.
   */
  remove(entry: Traits<Source>): void {
    const step = this.steps.get(this.stepOf(entry))!
    step.splice(step.indexOf(entry), 1)
  }

  private stepOf(entry: Traits<unknown>, later = 0): string {
    return `${this.keyOf(entry)} ${Math.floor(entry.time / TIME_STEP_MS) + later}`
  }
}
