/*
 * Turns whatever a disk operation throws into an error with a fixed name and reason, chosen by the
 * system code of the original. An error that is a StorageError already passes unchanged, so a
 * refusal keeps its name however often callers convert it on the way up.
 */
import type { NativeStorageFailure } from '@quobrix/desktop-bridge/native-storage'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, TextError } from '@/base/text-error'

/** Reaches the page under its name, without a path of the disk. */
export class StorageError extends TextError implements NativeStorageFailure {
  constructor(
    override readonly name: string,
    reason: Reason,
  ) {
    super(reason)
  }
}

/** The same for every check, so that nobody learns from it what lies outside. */
export function refusal(): StorageError {
  return new StorageError('NotAllowedError', newReason('errors.accessDenied'))
}

export function storageErrorOf(error: unknown): StorageError {
  if (error instanceof StorageError) return error
  // A thrown value without a code, even null, is looked up under '' and ends as SILENT, as does a
  // code that the table lacks: EMFILE becomes 'OperationError'.
  const [name, reason] = FAILURES[(error as NodeJS.ErrnoException | null)?.code ?? ''] ?? SILENT
  return new StorageError(name, reason)
}

/**
 * Judges by the translated name, so ENOTDIR counts as missing just as ENOENT does, whether the
 * error comes raw or converted.
 */
export function isMissingFile(error: unknown): boolean {
  return storageErrorOf(error).name === 'NotFoundError'
}

type Failure = readonly [name: string, reason: Reason]

const MISSING: Failure = ['NotFoundError', newReason('errors.fileMissing')]
const DENIED: Failure = ['NotAllowedError', newReason('errors.systemDenied')]
const FULL: Failure = ['QuotaExceededError', newReason('errors.diskFull')]
const OTHER_KIND: Failure = ['TypeMismatchError', newReason('errors.otherEntry')]
const SILENT: Failure = ['OperationError', newReason('errors.diskSilent')]

const FAILURES: Partial<Record<string, Failure>> = {
  ENOENT: MISSING,
  ENOTDIR: MISSING,
  EISDIR: OTHER_KIND,
  EACCES: DENIED,
  EPERM: DENIED,
  EROFS: ['NotAllowedError', newReason('errors.diskReadOnly')],
  ENOSPC: FULL,
  EDQUOT: FULL,
  EFBIG: FULL,
  ENOTEMPTY: ['InvalidModificationError', newReason('errors.folderFilled')],
  EXDEV: ['NotSupportedError', newReason('errors.otherDisk')],
}
