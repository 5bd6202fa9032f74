/*
 * Sorts the URIs in a model into embedded data and paths within its folder, refusing the others,
 * and decodes embedded data to bytes. Paths come out in one normal form, so they can serve as keys
 * for looking up files.
 */
import { decodeBase64 } from '@/base/base64'
import { throwReaderError } from './bounded-reading'
import type { ModelLimits } from './model-limits'

export type ModelUri = { kind: 'data' } | { kind: 'relative'; path: string }

/** Only embedded data and files in the model's own folder may be named. */
export function resolveModelUri(uri: string): ModelUri {
  if (/^data:/i.test(uri)) return { kind: 'data' }
  if (/^([a-z][a-z0-9+.-]*:|[/\\])/i.test(uri)) {
    throwReaderError('external_uri', 'The model points at data outside its files.')
  }
  // The query and fragment are cut before decoding, so an escaped `%23` stays part of a file name.
  // "./tex/a%20b.png?v" gives "tex/a b.png".
  const decoded = decodePercents(uri.split(/[?#]/, 1)[0]!, 'A file name in the model is not valid.')
  const segments = decoded.split(/[/\\]/).filter((segment) => segment !== '' && segment !== '.')
  // Tested on the decoded text, since `%2e%2e` or an escaped leading slash would pass the test
  // above.
  if (segments.length === 0 || segments.includes('..') || /^([a-z]:|[/\\])/i.test(decoded)) {
    throwReaderError('external_uri', 'The model points at data outside its folder.')
  }
  return { kind: 'relative', path: segments.join('/') }
}

export function decodeDataUri(uri: string, limits: ModelLimits): Uint8Array {
  const comma = uri.indexOf(',')
  if (comma < 0) throwReaderError('malformed', 'An embedded file is not valid.')
  const payload = uri.slice(comma + 1)
  const isBase64 = /;base64$/i.test(uri.slice('data:'.length, comma))
  // Judged from the text length before anything is decoded; in base64, 8 characters make at most 6
  // bytes.
  const estimate = isBase64 ? Math.floor((payload.length * 3) / 4) : payload.length
  if (estimate > limits.dataUriBytes) throwReaderError('too_large', 'An embedded file is too large.')
  if (!isBase64) return new TextEncoder().encode(decodePercents(payload, 'An embedded file is not valid.'))
  try {
    return decodeBase64(payload)
  } catch {
    throwReaderError('malformed', 'An embedded file is not valid.')
  }
}

function decodePercents(text: string, refusal: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    throwReaderError('malformed', refusal)
  }
}
