import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { CurrentProjectStore } from '@/document/core/project-store'
import { currentWorkspace, subscribeSession, workspaceFileScope } from '@/storage/session'
import {
  currentWorkspaceScope,
  openScopedFolder,
  readScopedFile,
  removeScopedFile,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { withWorkspaceLock } from '@/storage/workspace/workspace-files'
import { RenderQueueStore } from './queue-store'
import {
  restoreRenderQueue,
  type SavedJob,
  type SavedSnapshot,
  savedJobsOf,
  serializeRenderQueue,
  serializeSnapshot,
} from './saved-queue'

const QUEUE_FILE = 'export-queue/queue.json'
/** A file a job. */
const FILMS_FOLDER = 'export-queue/films'
/** A page that is reloaded ends a moment after the next one has begun. */
const WAIT_FOR_ENDED_PAGE_MS = 3000
/** All pages share the list. Each writes its own jobs, and takes over those of pages that have ended. */
const PAGE_ID = newId()

const log = createLogger('RenderQueue')

let saving: Promise<void> = Promise.resolve()
let isKept = false

/** Stores the queue at each change, and brings back what waited in the workspace. */
export function keepRenderQueue(): void {
  RenderQueueStore.subscribe((state, previous) => {
    const outline = ({ jobs, isPaused }: typeof state) =>
      JSON.stringify([isPaused, jobs.map(({ id, status }) => [id, status])])
    if (isKept && outline(state) !== outline(previous)) saveQueue()
  })
  subscribeSession(beginKeeping)
  beginKeeping()
  // A page may have ended since, and with it the list that showed the exports of this project.
  CurrentProjectStore.subscribe(({ currentProject }, { currentProject: earlier }) => {
    if (isKept && currentProject && currentProject.id !== earlier?.id) takeOverEndedPages()
  })
}

function beginKeeping(): void {
  const workspace = currentWorkspace()
  if (isKept || !workspace) return
  isKept = true
  const isOpen = new Promise<void>((end) => workspace.signal.addEventListener('abort', () => end()))
  inTurn('The render queue is not kept', async () => {
    await new Promise<void>((resolve, reject) => {
      const hold = () => {
        resolve()
        return isOpen
      }
      withWorkspaceLock(lockOf(PAGE_ID), hold).catch(reject)
    })
  })
  if (RenderQueueStore.getState().jobs.length > 0) saveQueue()
  takeOverEndedPages()
}

function saveQueue(): void {
  inTurn('The render queue could not be saved', () => withWorkspaceLock('export-queue', writeQueue))
}

/** Only while the queue's lock is held. */
async function writeQueue(): Promise<void> {
  const { jobs } = RenderQueueStore.getState()
  const scope = currentWorkspaceScope()
  const ownIds = new Set(jobs.map(({ id }) => id))
  const others = (await readQueue()).filter(({ id, pageId }) => pageId !== PAGE_ID && !ownIds.has(id))
  const folder = await openScopedFolder(scope, FILMS_FOLDER)
  const unneeded = new Set<string>()
  for await (const name of folder.keys()) unneeded.add(name)
  for (const { id } of others) unneeded.delete(filmFile(id))
  for (const { id, snapshot } of jobs) {
    if (!snapshot || unneeded.delete(filmFile(id))) continue
    // On a full disk the short list may still find room, and tells later which film was lost.
    await writeJson(`${FILMS_FOLDER}/${filmFile(id)}`, serializeSnapshot(snapshot)).catch((error) =>
      log.warn('The film of an export could not be saved', { id, error }),
    )
  }
  await writeJson(QUEUE_FILE, serializeRenderQueue(jobs, PAGE_ID, others))
  for (const name of unneeded) await removeScopedFile(scope, `${FILMS_FOLDER}/${name}`)
}

function takeOverEndedPages(): void {
  const takeOver = async () => {
    const saved = await withWorkspaceLock('export-queue', readQueue)
    const pageIds = new Set(saved.map(({ pageId }) => pageId))
    pageIds.delete(PAGE_ID)
    await Promise.all([...pageIds].map(takeOverOnceEnded))
  }
  takeOver().catch((error) => log.warn('The saved render queue could not be read', error))
}

/** Gives up while the page lives. */
async function takeOverOnceEnded(pageId: string | undefined): Promise<void> {
  const scope = workspaceFileScope()
  const patience = AbortSignal.timeout(WAIT_FOR_ENDED_PAGE_MS)
  const signal = AbortSignal.any([scope.signal, patience])
  const takeOver = () =>
    inTurn('The saved render queue could not be read', () =>
      withWorkspaceLock('export-queue', async () => {
        const known = new Set(RenderQueueStore.getState().jobs.map(({ id }) => id))
        const saved = (await readQueue()).filter((job) => job.pageId === pageId && !known.has(job.id))
        const { jobs, isPaused } = await restoreRenderQueue(saved, readFilm)
        if (jobs.length === 0) return
        RenderQueueStore.setState((state) => ({
          isPaused: isPaused || state.isPaused,
          jobs: [...jobs, ...state.jobs],
        }))
        await writeQueue()
      }),
    )
  await withWorkspaceLock(lockOf(pageId), takeOver, { ...scope, signal }).catch((error) => {
    if (error !== patience.reason) throw error
  })
}

/** One after another, so that no save drops what is being read. */
function inTurn(failure: string, task: () => Promise<void>): Promise<void> {
  saving = saving.then(task).catch((error) => log.warn(failure, error))
  return saving
}

/** With the lock of the queue: a file that is being replaced can't be read. */
async function readQueue(): Promise<SavedJob[]> {
  return savedJobsOf(await readJson(QUEUE_FILE))
}

const lockOf = (pageId: string | undefined) => `export-page:${pageId}`

const filmFile = (jobId: string) => `${jobId}.json`

/** A damaged one keeps no other job from coming back. */
async function readFilm(jobId: string): Promise<SavedSnapshot | null> {
  try {
    return await readJson(`${FILMS_FOLDER}/${filmFile(jobId)}`)
  } catch (error) {
    log.warn('The film of a saved export could not be read', { jobId, error })
    return null
  }
}

async function readJson<Value>(path: string): Promise<Value | null> {
  const file = await readScopedFile(currentWorkspaceScope(), path)
  return file && JSON.parse(await file.text())
}

function writeJson(path: string, value: unknown): Promise<void> {
  return writeScopedFile(currentWorkspaceScope(), path, new Blob([JSON.stringify(value)]))
}
