const FULL = 'the disk is full. Free some space, or name a file on another disk'

const REASONS: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EROFS: 'its disk can only be read. Name a file on another disk',
  EACCES: 'you may not write there. Name a file in a folder of your own',
  EPERM: 'the system does not allow it. Name a file in a folder of your own',
}

/** What kept a file from being written, for the person; other failures come back as they are. */
export function writeFailure(error: unknown, file: string): unknown {
  // The browser's library tells the code in its message alone.
  const { code, message = '' } = (error ?? {}) as NodeJS.ErrnoException
  const reason = REASONS[code ?? /\b(E[A-Z]+): /.exec(message)?.[1] ?? '']
  return reason ? new Error(`${file} could not be written: ${reason}.`, { cause: error }) : error
}

/** Takes a step towards writing the file. */
export function towards<T>(file: string, step: () => T): T {
  try {
    return step()
  } catch (error) {
    throw writeFailure(error, file)
  }
}
