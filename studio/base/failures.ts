/** Begins the message of what a worker cannot do and the page can. */
export const MAIN_THREAD_REFUSAL = 'WORKER_REQUIRES_MAIN_THREAD:'

export function mainThreadRequired(kind: string): Error {
  return new Error(MAIN_THREAD_REFUSAL + kind)
}

export function isAbortError(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError'
}

export function isDiskFull(error: unknown): error is Error {
  return error instanceof Error && error.name === 'QuotaExceededError'
}

/** Ends the whole render, whatever it may leave out. */
export function isFatal(error: unknown): boolean {
  return isAbortError(error) || (error instanceof Error && error.message.startsWith(MAIN_THREAD_REFUSAL))
}
