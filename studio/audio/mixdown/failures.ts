/**
 * Provides the error for a file without a sound track, and a check that throws an `AbortError`
 * once a signal is aborted.
 */
export class NoSoundTrackError extends Error {
  override name = 'NoSoundTrackError'

  constructor() {
    super('The file has no sound track.')
  }
}

export function assertNotCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new DOMException('Audio processing cancelled', 'AbortError')
}
