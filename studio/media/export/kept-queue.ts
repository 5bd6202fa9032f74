import { createLogger } from '@/base/logger'
import { currentWorkspace, subscribeSession } from '@/storage/session'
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
  type SavedSnapshot,
  serializeRenderQueue,
  serializeSnapshot,
} from './saved-queue'

const QUEUE_FILE = 'export-queue/queue.json'
/** A file a job. */
const FILMS_FOLDER = 'export-queue/films'

const log = createLogger('RenderQueue')

let saving: Promise<void> = Promise.resolve()
let hasAsked = false
/** One page at a time reads and writes the saved queue, so that none takes another's exports for cut off. */
let isKeeper = false

/** Stores the queue at each change, and brings back what waited in the workspace. */
export function keepRenderQueue(): void {
  RenderQueueStore.subscribe((state, previous) => {
    const outline = ({ jobs, isPaused }: typeof state) =>
      JSON.stringify([isPaused, jobs.map(({ id, status }) => [id, status])])
    if (isKeeper && outline(state) !== outline(previous)) saveQueue()
  })
  subscribeSession(restoreQueue)
  restoreQueue()
}

function saveQueue(): void {
  saving = saving.then(async () => {
    const { jobs } = RenderQueueStore.getState()
    const scope = currentWorkspaceScope()
    const folder = await openScopedFolder(scope, FILMS_FOLDER)
    const unneeded = new Set<string>()
    for await (const name of folder.keys()) unneeded.add(name)
    for (const { id, snapshot } of jobs) {
      if (!snapshot || unneeded.delete(filmFile(id))) continue
      // On a full disk the short list may still find room, and tells later which film was lost.
      await writeJson(`${FILMS_FOLDER}/${filmFile(id)}`, serializeSnapshot(snapshot)).catch((error) =>
        log.warn('The film of an export could not be saved', { id, error }),
      )
    }
    await writeJson(QUEUE_FILE, serializeRenderQueue(jobs))
    for (const name of unneeded) await removeScopedFile(scope, `${FILMS_FOLDER}/${name}`)
  })
  saving = saving.catch((error) => log.warn('The render queue could not be saved', error))
}

function restoreQueue(): void {
  const workspace = currentWorkspace()
  if (hasAsked || !workspace) return
  hasAsked = true
  const keepQueue = async () => {
    isKeeper = true
    // A save in between would drop what is not read yet.
    saving = saving.then(async () => {
      const { jobs, isPaused } = await restoreRenderQueue(await readJson(QUEUE_FILE), readFilm)
      if (jobs.length > 0) {
        RenderQueueStore.setState((state) => ({ isPaused, jobs: [...jobs, ...state.jobs] }))
      }
    })
    saving = saving.catch((error) => log.warn('The saved render queue could not be read', error))
    if (RenderQueueStore.getState().jobs.length > 0) saveQueue()
    await new Promise((resolve) => workspace.signal.addEventListener('abort', resolve))
  }
  withWorkspaceLock('export-queue', keepQueue).catch((error) =>
    log.warn('The render queue is not kept any more', error),
  )
}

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
