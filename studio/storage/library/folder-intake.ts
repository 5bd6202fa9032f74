/*
 * Imports the media of a folder as a job that survives pauses and restarts. Starting one scans the
 * folder, keeps a source for each entry and writes a record; resuming then works through that
 * record entry by entry, and is also the way to go on after a pause. Each change is written to the
 * workspace before the store shows it. A guard ties the work to its project and is asked again
 * after waiting, so that a late result does not land in another project. The module-level
 * `running` admits one import at a time.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { FolderIntakeEntry, FolderIntakeRecord, MediaMetadata } from '../records'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { fileStateOf } from '../workspace/native-storage'
import { projectPath } from '../workspace/paths'
import { readJson, writeJsonAtomic } from '../workspace/workspace-files'
import { pickMediaFolder } from './file-picker'
import { type FolderScan, type FoundFile, MAX_FOLDER_FILES, scanImportFolder } from './folder-scan'
import { groupWantedSequences } from './image-sequences'
import { type ImportBatch, importedRecords } from './import-batch'
import { importMediaFile } from './import-media'
import { keepIntakeSource, readIntakeSource, releaseIntakeSources } from './intake-sources'
import { MediaLibraryStore } from './media-library-store'
import { createProjectGuard } from './project-guard'

/** What is kept of an entry so that a changed file is never imported unnoticed. */
interface StoredEntry extends FolderIntakeEntry {
  /**
   * In whole milliseconds; together with the size it tells at import time whether the file is
   * still the same.
   */
  lastModified: number
  /**
   * The name under which the source is kept; missing where the entry was skipped or could not be
   * prepared.
   */
  sourceRef?: string
  /** The further stills of an image sequence. */
  frameRefs?: string[]
}

interface StoredIntake extends FolderIntakeRecord {
  entries: StoredEntry[]
}

const GIBIBYTE = 1024 ** 3
/**
 * Both limits are inclusive: a file of exactly 2 GiB is still taken.
 */
const MAX_FILE_BYTES = 2 * GIBIBYTE
const MAX_TOTAL_BYTES = 32 * GIBIBYTE
/** What an entry forgets when it is tried again. */
const NO_REASON = { message: undefined, key: undefined, values: undefined }
/** What may be analysed without asking. */
const AUTOMATIC_ANALYSIS = { items: 10, bytes: 500 * 1024 * 1024, seconds: 300 }

const log = createLogger('FolderIntake')

export const FolderIntakeStore = createStore<{ job: FolderIntakeRecord | null; error: Reason | null }>(
  () => ({ job: null, error: null }),
)

/** One folder at a time. */
let running: { projectId: string; controller: AbortController } | null = null

/** Lets the person pick a folder and imports the media in it; an `AbortError` when they cancel. */
export async function importMediaFolder(
  projectId: string,
  controller: AbortController,
  outer?: EditGuard,
): Promise<FolderIntakeRecord> {
  // Asked before the dialog opens, to spare the person a useless choice. The later steps ask
  // again, because another import may begin while the dialog is open.
  assertNoneRuns()
  const folder = await pickMediaFolder()
  const { guard, dispose } = createProjectGuard(projectId, controller, outer)
  try {
    const scan = await scanImportFolder(folder, { signal: guard.signal })
    await startFolderIntake(projectId, scan, folder.name, guard)
  } finally {
    // This guard covers the scan and the record alone. Resuming makes its own from the same
    // controller, so an abort reaches either stage.
    dispose()
  }
  return resumeFolderIntake(projectId, controller, outer)
}

/** Writes down what is to be imported, in place of the project's earlier record, and imports nothing yet. */
export async function startFolderIntake(
  projectId: string,
  scan: FolderScan,
  label: string,
  guard: EditGuard,
): Promise<FolderIntakeRecord> {
  guard.assertCurrent()
  assertNoneRuns()
  if (scan.files.length === 0) throw new TextError(newReason('errors.folderWithoutMedia'))
  if (scan.files.length > MAX_FOLDER_FILES) {
    throw new TextError(newReason('errors.folderFiles', { count: MAX_FOLDER_FILES }))
  }
  // Read before it is overwritten, since it alone names the sources to release afterwards.
  const earlier = await readStoredIntake(projectId)
  const now = Date.now()
  const entries: StoredEntry[] = []
  // Shares the `entries` array, which is still empty here and filled below before the record is
  // written.
  const record: StoredIntake = {
    version: 1,
    id: newId(),
    projectId,
    label,
    phase: 'paused',
    createdAt: now,
    updatedAt: now,
    entries,
    skipped: scan.skipped,
  }
  // Stills are grouped within their folder: `['day1', 's_001.png']` has the name `s_001.png` and
  // the folder `day1`, so equal numbering in `day2` does not mix in.
  const { primary, sequences } = groupWantedSequences(
    scan.files,
    ({ path }) => lastOf(path),
    ({ path }) => path.slice(0, -1).join('/'),
  )
  try {
    for (const found of primary) {
      const entry = await prepareEntry(found, guard)
      entries.push(entry)
      // The sequence begins with the still that the entry itself stands for, so the first is left
      // out. An entry without a source was skipped or failed, and keeps no frames either.
      const frames = entry.sourceRef ? (sequences.get(found) ?? []).slice(1) : []
      for (const [index, frame] of frames.entries()) {
        const name = `${entry.sourceRef}-${index + 1}`
        // Noted before the source is kept, so that a failure in the next line still releases it.
        // The second still of a sequence gets the ending `-1`.
        entry.frameRefs = [...(entry.frameRefs ?? []), name]
        await keepIntakeSource(name, frame.handle, guard)
      }
    }
    // Entries that are skipped or failed do not count towards the total.
    const pending = entries.filter(({ status }) => status === 'pending')
    if (pending.reduce((bytes, { size }) => bytes + size, 0) > MAX_TOTAL_BYTES) {
      throw new TextError(newReason('errors.folderLarge'))
    }
    await writeIntake(record, guard)
  } catch (error) {
    await releaseSources(entries)
    throw error
  }
  // The sources of the earlier record go only after the new one is written; until then it could
  // still be resumed.
  if (earlier) await releaseSources(earlier.entries)
  guard.assertCurrent()
  FolderIntakeStore.setState({ job: record, error: null })
  return record
}

/** Imports what is left, one file after the other. An abort pauses it. */
export async function resumeFolderIntake(
  projectId: string,
  controller: AbortController,
  outer?: EditGuard,
): Promise<FolderIntakeRecord> {
  assertNoneRuns()
  const { guard, dispose, canPublish } = createProjectGuard(projectId, controller, outer)
  // An object of its own, so that the end of this run clears `running` only if it is still this
  // run.
  const run = { projectId, controller }
  running = run
  let record: StoredIntake | null = null
  const update = async (next: StoredIntake) => {
    // Set ahead of the write, so that the `catch` below has the latest state even when writing
    // fails.
    record = { ...next, updatedAt: Date.now() }
    await writeIntake(record, guard)
    FolderIntakeStore.setState({ job: record, error: null })
    return record
  }
  try {
    guard.assertCurrent()
    // As `running` is already set, the record comes back as it was written, without being turned
    // into a paused one.
    const stored = await readStoredIntake(projectId)
    if (!stored) throw new TextError(newReason('errors.intakeGone'))
    let current = await update({ ...stored, phase: 'importing' })
    const batch: ImportBatch = {}
    for (const entry of stored.entries) {
      // Everything else is tried, including what failed before and what was cut off in the middle.
      if (entry.status === 'ready' || entry.status === 'skipped') continue
      current = await update(withEntry(current, { ...entry, ...NO_REASON, status: 'importing' }))
      const outcome = await importEntry(entry, projectId, guard, batch).catch((error: Error) => {
        // After a pause or a change of project this throws and ends the loop. Otherwise the
        // interrupted file would be written down as failed, and the run would go on to the next.
        guard.assertCurrent()
        log.warn(`Could not import ${entry.path.join('/')}`, error)
        return { status: 'failed' as const, ...reasonOf(error, 'errors.importFailed') }
      })
      // The outcome comes last, so that its reason, if it has one, replaces the cleared fields.
      current = await update(withEntry(current, { ...entry, ...NO_REASON, ...outcome }))
    }
    // A failure leaves the job paused, so that it can be resumed to try those files again. Skipped
    // files do not keep it from being complete.
    const hasFailed = current.entries.some(({ status }) => status === 'failed')
    return await update({ ...current, phase: hasFailed ? 'paused' : 'complete' })
  } catch (error) {
    if (record && canPublish()) {
      // A pause is what the person wanted and shows no error, though the promise still rejects for
      // the caller.
      const isPause = guard.signal.aborted
      FolderIntakeStore.setState({
        job: pausedIntake(record),
        error: isPause ? null : reasonOf(error, 'errors.importFailed'),
      })
    }
    throw error
  } finally {
    dispose()
    if (running === run) running = null
  }
}

/**
 * Only signals the run, which stops at its next check. Until it has wound up, `running` stays set
 * and a new import is refused.
 */
export function pauseFolderIntake(projectId: string): void {
  if (running?.projectId === projectId) running.controller.abort()
}

export async function readFolderIntake(
  projectId: string,
  guard?: EditGuard,
): Promise<FolderIntakeRecord | null> {
  guard?.assertCurrent()
  const record = await readStoredIntake(projectId)
  // The project may have changed while the file was being read.
  guard?.assertCurrent()
  return record
}

/**
 * `total` counts entries, so a film made of stills is one. `skipped` adds the files that the scan
 * left out, which are not in `total`.
 */
export function summarizeFolderIntake({ entries, skipped }: FolderIntakeRecord): {
  total: number
  ready: number
  failed: number
  skipped: number
  duplicate: number
  bytes: number
} {
  const count = (status: FolderIntakeEntry['status']) =>
    entries.filter((entry) => entry.status === status).length
  return {
    total: entries.length,
    ready: count('ready'),
    failed: count('failed'),
    skipped: skipped.length + count('skipped'),
    duplicate: entries.filter(({ duplicate }) => duplicate).length,
    bytes: entries.reduce((bytes, { size }) => bytes + size, 0),
  }
}

/** The pictures among imported media, and whether they are few enough to be analysed unasked. */
export function analysisBatchOf(media: readonly MediaMetadata[]): {
  assetIds: string[]
  bytes: number
  durationSeconds: number
  automatic: boolean
} {
  const isVideo = ({ mimeType }: MediaMetadata) => mimeType.startsWith('video/')
  const visual = media.filter((item) => isVideo(item) || item.mimeType.startsWith('image/'))
  const bytes = visual.reduce((sum, { fileSize }) => sum + fileSize, 0)
  const durationSeconds = visual.reduce((sum, { duration }) => sum + Math.max(0, duration), 0)
  // A size or a film length that is not known counts as 0 in the sums, so it must rule out the
  // automatic analysis. Pictures need no duration.
  const isMeasured = visual.every((item) => item.fileSize > 0 && (!isVideo(item) || item.duration > 0))
  // The limits are inclusive: ten items may pass, eleven need asking. The check for an empty list
  // is needed because `every` holds for it.
  return {
    assetIds: visual.map(({ id }) => id),
    bytes,
    durationSeconds,
    automatic:
      isMeasured &&
      visual.length > 0 &&
      visual.length <= AUTOMATIC_ANALYSIS.items &&
      bytes <= AUTOMATIC_ANALYSIS.bytes &&
      durationSeconds <= AUTOMATIC_ANALYSIS.seconds,
  }
}

/**
 * Problems with the file end up in the entry, so one bad file does not stop the folder; only a
 * guard that no longer holds makes this throw.
 */
async function prepareEntry({ path, handle }: FoundFile, guard: EditGuard): Promise<StoredEntry> {
  const id = newId()
  const entry: StoredEntry = { id, name: handle.name, path, size: 0, lastModified: 0, status: 'pending' }
  try {
    const { size, lastModified } = await fileStateOf(handle)
    // Written into the entry itself, so that a failure further down still reports the size.
    Object.assign(entry, { size, lastModified: Math.trunc(lastModified) })
    if (size > MAX_FILE_BYTES) {
      return { ...entry, status: 'skipped', ...newReason('errors.largeForFolder') }
    }
    const sourceRef = `intake-${id}`
    await keepIntakeSource(sourceRef, handle, guard)
    return { ...entry, sourceRef }
  } catch (error) {
    guard.assertCurrent()
    return { ...entry, status: 'failed', ...reasonOf(error, 'errors.notOpened') }
  }
}

async function importEntry(
  { sourceRef, frameRefs, size, lastModified }: StoredEntry,
  projectId: string,
  guard: EditGuard,
  batch: ImportBatch,
): Promise<Partial<StoredEntry>> {
  const first = await readIntakeSource(sourceRef)
  // The time is cut to whole milliseconds just as when it was stored; otherwise a fraction would
  // look like a change.
  if (first.size !== size || Math.trunc(first.lastModified) !== lastModified) {
    throw new TextError(newReason('errors.sourceChanged'))
  }
  // `Promise.all` keeps the order of the names, and with it the order of the frames.
  const others = await Promise.all((frameRefs ?? []).map(readIntakeSource))
  guard.assertCurrent()
  const sequenceFrames = others.length > 0 ? [first, ...others] : undefined
  const imported = await importMediaFile(first, projectId, { guard, batch, sequenceFrames })
  // The import may have outlasted the project, and the library store below is that of the project
  // now open.
  guard.assertCurrent()
  const { id, isDuplicate = false, hasUnsupportedCodec } = imported
  for (const record of importedRecords(imported)) MediaLibraryStore.getState().prependMediaItem(record)
  // An entry can be ready and still carry a reason, here the note about a codec that is not
  // supported.
  return {
    status: 'ready',
    assetId: id,
    duplicate: isDuplicate,
    ...(hasUnsupportedCodec && newReason('errors.codecNote')),
  }
}

function assertNoneRuns(): void {
  if (running) throw new TextError(newReason('errors.pauseFirst'))
}

/** A record that was left in the middle counts as paused. */
async function readStoredIntake(projectId: string): Promise<StoredIntake | null> {
  const record = (await readJson(currentWorkspaceRoot(), intakePath(projectId))) as StoredIntake | null
  // Anything but a record of this version counts as no record at all.
  if (record?.version !== 1 || !Array.isArray(record.entries)) return null
  // While the project's import runs, its importing state is true and stays. With no run behind it,
  // it is left over from an interruption.
  return running?.projectId === projectId ? record : pausedIntake(record)
}

async function writeIntake(record: StoredIntake, guard: EditGuard): Promise<void> {
  const root = currentWorkspaceRoot()
  await writeJsonAtomic(root, intakePath(record.projectId), record, workspaceFileScope(root, guard))
  guard.assertCurrent()
}

function intakePath(projectId: string): string[] {
  return projectPath(projectId, 'folder-intake.json')
}

/**
 * The entry that was under way goes back to pending and is imported from the start; entries
 * already settled keep their status.
 */
function pausedIntake(record: StoredIntake): StoredIntake {
  if (record.phase !== 'importing') return record
  const entries = record.entries.map((entry) =>
    entry.status === 'importing' ? { ...entry, status: 'pending' as const } : entry,
  )
  return { ...record, phase: 'paused', entries }
}

/**
 * Makes a new record and leaves the old one as it is, since the store may already have handed it
 * out.
 */
function withEntry(record: StoredIntake, entry: StoredEntry): StoredIntake {
  return { ...record, entries: record.entries.map((other) => (other.id === entry.id ? entry : other)) }
}

/**
 * A failure is only logged, so that it neither hides the error being handled by the caller nor
 * undoes a record already written.
 */
async function releaseSources(entries: readonly StoredEntry[]): Promise<void> {
  const names = entries.flatMap(({ sourceRef, frameRefs = [] }) =>
    sourceRef ? [sourceRef, ...frameRefs] : [],
  )
  await releaseIntakeSources(names).catch((error) =>
    log.warn('Could not release the files of a folder', error),
  )
}
