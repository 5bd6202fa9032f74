import { CliError } from './cli-error'

const FULL = 'the disk is full. Free some space, or name a file on another disk'

const UNWRITTEN: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EROFS: 'its disk can only be read. Name a file on another disk',
  EACCES: 'you may not write there. Name a file in a folder of your own',
  EPERM: 'the system does not allow it. Name a file in a folder of your own',
  ENOTDIR: 'a part of the path is no folder. Name a file in a folder',
}
/** On a disk that can only be read, Node misses a folder that it was to make. */
const NO_FOLDER = 'its folder could not be made. Name a file in a folder that is there'

const UNREAD: Readonly<Record<string, string>> = {
  EACCES: 'you may not read it',
  EPERM: 'the system does not allow it',
  EISDIR: 'it is a folder',
}

/** What keeps a named file from being read, for the person; other failures come back as they are. */
export function readFailure(error: unknown, file: string): unknown {
  const reason = UNREAD[(error as NodeJS.ErrnoException).code ?? '']
  return reason ? new CliError('invalid_input', `${file} could not be read: ${reason}.`) : error
}

/** What kept a file from being written, for the person; other failures come back as they are. */
export function writeFailure(error: unknown, file: string): unknown {
  // The browser's library tells the code in its message alone.
  const { code, syscall, message = '' } = (error ?? {}) as NodeJS.ErrnoException
  const reason =
    code === 'ENOENT' && syscall === 'mkdir'
      ? NO_FOLDER
      : UNWRITTEN[code ?? /\b(E[A-Z]+): /.exec(message)?.[1] ?? '']
  return reason ? new CliError('invalid_input', `${file} could not be written: ${reason}.`) : error
}

/** Takes a step towards writing the file. */
export function towards<T>(file: string, step: () => T): T {
  try {
    return step()
  } catch (error) {
    throw writeFailure(error, file)
  }
}
