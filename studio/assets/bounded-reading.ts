/*
 * Bounds the reading of files in two ways. JSON text is scanned for length, depth and number of
 * values before it is parsed, and a breach throws a `ReaderError`. Work in a worker is bounded by
 * time, and its failures come back as an answer with `ok: false`, so callers have to check that
 * field instead of catching.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { askWorker } from '@/base/ask-worker'
import { newReason } from '@/base/text-error'
import { ReaderError, type ReaderErrorCode, type ReadRefusal } from './records'

export interface JsonLimits {
  /** Characters. */
  maxLength: number
  /**
   * `[[1]]` has depth 2.
   */
  maxDepth: number
  /** Arrays, objects, texts and commas. */
  maxValues: number
}

export type WorkerAnswer = { ok: true; value: unknown } | ReadRefusal

/** Stops an export whose model, texture or panorama is missing. */
export class Scene3DAssetError extends Error {
  constructor(role: string, owner: string, assetId: string, problem: string) {
    super(
      `Export stopped: the ${role} of ${owner} (asset ${assetId}) ${problem}. ` +
        'Relink or import it again, then export again.',
    )
    this.name = 'Scene3DAssetError'
  }
}

/** As a function, a refusal fits into an expression. */
export function throwReaderError(code: ReaderErrorCode, reason: string | Reason): never {
  throw new ReaderError(code, reason)
}

/** Counts before it parses, as the parser itself knows no limits. */
export function parseBoundedJson(text: string, limits: JsonLimits): unknown {
  // Comes first, as it also bounds the scan that follows.
  if (text.length > limits.maxLength) throwReaderError('too_large', 'The file is too large.')
  checkJsonNesting(text, limits)
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new ReaderError('malformed', 'The file is not valid JSON.', { cause: error })
  }
}

/** The worker's first answer; it never rejects and leaves the worker running. */
export async function callReaderWorker(
  worker: Worker,
  message: unknown,
  transfer: Transferable[],
  timeoutMs: number,
): Promise<WorkerAnswer> {
  try {
    const signal = AbortSignal.timeout(timeoutMs)
    // The `await` matters: a promise returned without it would reject outside this `try`.
    return { ok: true, value: await askWorker(worker, message, { transfer, signal }) }
  } catch (error) {
    // Timeouts are told apart by name; other failures count as an unreadable file.
    return (error as Error).name === 'TimeoutError'
      ? { ok: false, code: 'timeout', ...newReason('errors.slowReading') }
      : { ok: false, code: 'malformed', ...newReason('errors.unreadable') }
  }
}

/** A worker for one file; the caller's bytes stay usable. */
export async function runReaderWorkerOnce(
  createWorker: () => Worker,
  bytes: Uint8Array,
  timeoutMs: number,
): Promise<WorkerAnswer> {
  const worker = createWorker()
  try {
    // Transferring detaches a buffer, so the worker gets a copy. `slice` also gives it a buffer
    // that holds these bytes alone.
    const copy = bytes.slice()
    // Without the `await`, `finally` would stop the worker before it could answer.
    return await callReaderWorker(worker, copy, [copy.buffer], timeoutMs)
  } finally {
    worker.terminate()
  }
}

/**
 * Counts in one pass without building anything. `{"a":[1,2]}` has 4 values: object, key, array and
 * comma. Plain numbers show up through the commas between them.
 */
function checkJsonNesting(text: string, { maxDepth, maxValues }: JsonLimits): void {
  let depth = 0
  let values = 0
  for (let at = 0; at < text.length; at++) {
    const character = text[at]
    if (character === '[' || character === '{') {
      depth++
      values++
      if (depth > maxDepth) throwReaderError('too_deep', 'The file nests data too deeply.')
    } else if (character === ']' || character === '}') {
      // Stray closers can take the depth below zero; `JSON.parse` refuses such a text afterwards.
      depth--
    } else if (character === ',') {
      values++
    } else if (character === '"') {
      values++
      // Lands on the closing quote, and the loop then steps past it, so it isn't taken for the
      // start of another text.
      at = endOfString(text, at)
    }
    if (values > maxValues) throwReaderError('too_many', 'The file holds too many values.')
  }
}

function endOfString(text: string, start: number): number {
  let at = start + 1
  // A backslash takes the next character with it, so `\"` doesn't end the text. Unclosed text runs
  // to the end, which also ends the caller's loop.
  while (at < text.length && text[at] !== '"') at += text[at] === '\\' ? 2 : 1
  return at
}
