import { translate } from '@/base/translate'

/** A page that is reloaded gives its project back a moment after the next one asks for it. */
const WAIT_FOR_RELEASE_MS = 3000

const releases = new Map<string, () => void>()

/** One tab at a time edits a project, or the later save would undo the work of the other. */
export function holdProject(projectId: string): Promise<void> {
  if (releases.has(projectId) || !navigator.locks) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const hold = () => {
      resolve()
      return new Promise<void>((release) => releases.set(projectId, release))
    }
    navigator.locks
      .request(
        `quobrix-open-project:${projectId}`,
        { signal: AbortSignal.timeout(WAIT_FOR_RELEASE_MS) },
        hold,
      )
      .catch(() => reject(new Error(translate('editor.shell.openElsewhere'))))
  })
}

export function releaseProject(projectId: string): void {
  releases.get(projectId)?.()
  releases.delete(projectId)
}
