/** Begins the message of what a worker cannot do and the page can. */
const MAIN_THREAD_REFUSAL = 'WORKER_REQUIRES_MAIN_THREAD:'

export class NoSoundTrackError extends Error {
  override name = 'NoSoundTrackError'

  constructor() {
    super('The file has no sound track.')
  }
}

export function mainThreadRequired(kind: string): Error {
  return new Error(MAIN_THREAD_REFUSAL + kind)
}

export function assertNotCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new DOMException('Audio processing cancelled', 'AbortError')
}

/** Ends the whole mix, whatever it may leave out. */
export function isFatal(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  return error.name === 'AbortError' || error.message.startsWith(MAIN_THREAD_REFUSAL)
}
