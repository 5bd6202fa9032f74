/** What the person is told; everything else keeps its own message. */
export function exportFailure(error: unknown): unknown {
  if (!(error instanceof Error) || error.name !== 'QuotaExceededError') return error
  return new Error('There is not enough free space for this export. Free some space and export again.', {
    cause: error,
  })
}
