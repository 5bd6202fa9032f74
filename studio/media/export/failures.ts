/** Begins the message of what a worker cannot do and the page can. */
export const MAIN_THREAD_REFUSAL = 'WORKER_REQUIRES_MAIN_THREAD:'

export function mainThreadRequired(kind: string): Error {
  return new Error(MAIN_THREAD_REFUSAL + kind)
}

export function isAbortError(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError'
}

/** What the person is told; everything else keeps its own message. */
export function exportFailure(error: unknown): unknown {
  if (!(error instanceof Error) || error.name !== 'QuotaExceededError') return error
  return new Error('There is not enough free space for this export. Free some space and export again.', {
    cause: error,
  })
}
