import { reasonOf } from '@/base/text-error'
import { ReaderError, type ReadRefusal } from './records'

/** A reader's own error as it is, any other under the given sentence. */
export function refusalOf(error: unknown, fallback: string): ReadRefusal {
  return error instanceof ReaderError
    ? { ok: false, code: error.code, ...reasonOf(error) }
    : { ok: false, code: 'malformed', ...reasonOf(fallback, 'errors.unreadable') }
}
