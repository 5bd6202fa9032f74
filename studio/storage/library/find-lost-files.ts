import { groupBy } from '@/base/group-by'
import { nameKey } from '@/base/names'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot } from '../session'
import type { FileOnDisk } from '../workspace/file-search'
import { walkFolders } from '../workspace/walk-folders'
import { computeContentHash } from './import-file'

export type LostMedium = Pick<
  MediaMetadata,
  'id' | 'fileName' | 'fileSize' | 'fileLastModified' | 'contentHash'
>

export interface FoundFile {
  mediaId: string
  handle: FileSystemFileHandle
}

export interface FoundFiles {
  found: FoundFile[]
  /** Have the name of what was lost and nothing else of it: the person has to say whether they are meant. */
  namesakes: FoundFile[]
}

/** Some disks count in steps of two seconds. */
const TIME_STEP_MS = 2000

/** What a file and a medium of the same size have in common, the surest first. */
const EVIDENCE = ['name and time', 'content', 'time', 'name'] as const

type Evidence = (typeof EVIDENCE)[number]

/** Looks for the files of media in these files, and in all that lies below these folders. */
export async function findLostFiles(
  lost: readonly LostMedium[],
  places: readonly FileSystemHandle[],
): Promise<FoundFiles> {
  const sizes = new Set(lost.map(({ fileSize }) => fileSize))
  const names = new Set(lost.map(({ fileName }) => nameKey(fileName)))
  const search = { root: currentWorkspaceRoot(), places, sizes, names }
  const hasFolder = places.some(({ kind }) => kind === 'directory')
  const files = await walkFolders('searchFiles', search, hasFolder ? undefined : places.length)
  return matchLostFiles(lost, files, async ({ handle }) => computeContentHash(await handle.getFile()))
}

/** Each file serves once. What several files or media fit equally well is left open. */
export async function matchLostFiles(
  lost: readonly LostMedium[],
  files: readonly FileOnDisk[],
  hashOf: (file: FileOnDisk) => Promise<string>,
): Promise<FoundFiles> {
  const filesBySize = groupBy(files, ({ size }) => size)
  const hashes = new Map<FileOnDisk, Promise<string>>()
  const pairs: { medium: LostMedium; file: FileOnDisk; evidence: Evidence }[] = []
  for (const medium of lost) {
    for (const file of filesBySize.get(medium.fileSize) ?? []) {
      const evidence = await compare(medium, file, () => {
        const hash = hashes.get(file) ?? hashOf(file)
        hashes.set(file, hash)
        return hash
      })
      if (evidence) pairs.push({ medium, file, evidence })
    }
  }

  const matched = new Map<LostMedium, FileOnDisk>()
  const used = new Set<FileOnDisk>()
  for (const evidence of EVIDENCE) {
    const isSure = evidence === 'content' || evidence === 'name and time'
    const open = pairs.filter(
      (pair) => pair.evidence === evidence && !matched.has(pair.medium) && !used.has(pair.file),
    )
    const rivals = countEach(open.flatMap(({ medium, file }) => [medium, file]))
    for (const { medium, file } of open) {
      const isOnly = rivals.get(medium) === 1 && rivals.get(file) === 1
      if (matched.has(medium) || used.has(file) || !(isSure || isOnly)) continue
      matched.set(medium, file)
      used.add(file)
    }
  }

  const filesByName = groupBy(files, ({ handle }) => nameKey(handle.name))
  const bearers = countEach(lost.map(({ fileName }) => nameKey(fileName)))
  const namesakes = lost.flatMap((medium) => {
    const name = nameKey(medium.fileName)
    const [file, ...others] = filesByName.get(name) ?? []
    const isClear = file && others.length === 0 && bearers.get(name) === 1 && file.size !== medium.fileSize
    return isClear && !matched.has(medium) && !used.has(file)
      ? { mediaId: medium.id, handle: file.handle }
      : []
  })
  const found = Array.from(matched, ([{ id }, { handle }]) => ({ mediaId: id, handle }))
  return { found, namesakes }
}

async function compare(
  { fileName, fileLastModified, contentHash }: LostMedium,
  { handle, lastModified }: FileOnDisk,
  readHash: () => Promise<string>,
): Promise<Evidence | null> {
  const hasName = nameKey(fileName) === nameKey(handle.name)
  const hasTime = fileLastModified !== undefined && Math.abs(lastModified - fileLastModified) <= TIME_STEP_MS
  if (hasName && hasTime) return 'name and time'
  if (contentHash) return (await readHash()) === contentHash ? 'content' : null
  return hasTime ? 'time' : hasName ? 'name' : null
}

function countEach<Value>(values: readonly Value[]): Map<Value, number> {
  const counts = new Map<Value, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return counts
}
