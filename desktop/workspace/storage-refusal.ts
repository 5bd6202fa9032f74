import type { NativeStorageFailure } from '@quobrix/desktop-bridge/native-storage'

/** Reaches the page under its name, without a path of the disk. */
export class StorageError extends Error implements NativeStorageFailure {
  constructor(
    override readonly name: string,
    message: string,
  ) {
    super(message)
  }
}

/** The same for every check, so that nobody learns from it what lies outside. */
export function refusal(): StorageError {
  return new StorageError('NotAllowedError', 'This folder is not open to this account.')
}

export function storageErrorOf(error: unknown): StorageError {
  if (error instanceof StorageError) return error
  const known = FAILURES[(error as NodeJS.ErrnoException | null)?.code ?? '']
  return known ? new StorageError(...known) : new StorageError('OperationError', 'The disk did not answer.')
}

export function isMissingFile(error: unknown): boolean {
  return storageErrorOf(error).name === 'NotFoundError'
}

const MISSING = ['NotFoundError', 'The file or folder was not found.'] as const
const DENIED = ['NotAllowedError', 'The system does not allow this.'] as const
const FULL = ['QuotaExceededError', 'The disk is full.'] as const
const OTHER_KIND = ['TypeMismatchError', 'A file was expected, or a folder.'] as const

const FAILURES: Partial<Record<string, readonly [name: string, message: string]>> = {
  ENOENT: MISSING,
  ENOTDIR: MISSING,
  EISDIR: OTHER_KIND,
  EACCES: DENIED,
  EPERM: DENIED,
  EROFS: ['NotAllowedError', 'This disk can only be read.'],
  ENOSPC: FULL,
  EDQUOT: FULL,
  EFBIG: FULL,
  ENOTEMPTY: ['InvalidModificationError', 'The folder is not empty.'],
  EXDEV: ['NotSupportedError', 'A file cannot be moved to another disk.'],
}
