const FULL_DISK = 'There is not enough free space for this export. Free some space and export again.'

/** What the person is told; everything else keeps its own message. */
export function exportFailure(error: unknown): unknown {
  if (!(error instanceof Error) || error.name !== 'QuotaExceededError') return error
  return new Error(FULL_DISK, { cause: error })
}

/** By its message, all that comes out of a worker. */
export function isDiskFull(error: unknown): boolean {
  return error instanceof Error && error.message === FULL_DISK
}
