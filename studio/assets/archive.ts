import { unzipSync } from 'fflate'
import { newReason } from '@/base/text-error'
import { ReaderError } from './records'

export interface ArchiveLimits {
  maxEntries: number
  maxEntryBytes: number
  /** Of all entries together. */
  maxTotalBytes: number
}

const MIB = 1024 * 1024

const ARCHIVE_LIMITS: ArchiveLimits = {
  maxEntries: 512,
  maxEntryBytes: 64 * MIB,
  maxTotalBytes: 128 * MIB,
}

/** The files of a ZIP by name; the names are as foreign as the bytes. */
export function readBoundedArchive(
  bytes: Uint8Array,
  limits: ArchiveLimits = ARCHIVE_LIMITS,
): Map<string, Uint8Array> {
  let entries = 0
  let total = 0
  let problem: ReaderError | undefined
  let files: Record<string, Uint8Array>
  try {
    files = unzipSync(bytes, {
      // Asked before an entry is inflated, into a buffer of the size that it declares.
      filter({ originalSize, size, compression }) {
        if (problem) return false
        // A stored entry is copied by its size in the archive, whatever else it declares.
        const entryBytes = compression === 0 ? Math.max(size, originalSize) : originalSize
        entries++
        total += entryBytes
        if (entries > limits.maxEntries) {
          problem = new ReaderError('too_many', 'The archive holds too many files.')
        } else if (entryBytes > limits.maxEntryBytes || total > limits.maxTotalBytes) {
          problem = new ReaderError('too_large', 'The archive expands too far.')
        }
        return !problem
      },
    })
  } catch {
    throw new ReaderError('malformed', newReason('errors.archiveDamaged'))
  }
  if (problem) throw problem
  return new Map(Object.entries(files))
}
