import { newReason, TextError } from '@/base/text-error'

/** A page that is reloaded gives its project back a moment after the next one asks for it. */
const WAIT_FOR_RELEASE_MS = 3000

const releases = new Map<string, () => void>()

/** One tab at a time edits a project, or the later save would undo the work of the other. */
export function holdProject(projectId: string): Promise<void> {
  if (releases.has(projectId)) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const hold = () => {
      resolve()
      return new Promise<void>((release) => releases.set(projectId, release))
    }
    withProjectHeld(projectId, hold).catch(reject)
  })
}

export function releaseProject(projectId: string): void {
  releases.get(projectId)?.()
  releases.delete(projectId)
}

/** Refuses when another tab keeps the project longer than `waitMs`. */
export async function withProjectHeld<T>(
  projectId: string,
  task: () => Promise<T>,
  waitMs = WAIT_FOR_RELEASE_MS,
): Promise<T> {
  if (!navigator.locks) return task()
  const signal = AbortSignal.timeout(waitMs)
  try {
    return (await navigator.locks.request(`quobrix-open-project:${projectId}`, { signal }, task)) as T
  } catch (error) {
    throw error === signal.reason ? new TextError(newReason('errors.openElsewhere')) : error
  }
}
