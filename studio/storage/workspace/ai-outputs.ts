/*
 * Stores results of AI services as JSON records, one file for each medium and kind, in the current
 * workspace. Reads and writes by id work out the path and pass it to the `At` functions, which
 * other paths can use directly. A failed write is logged and wrapped, but the end of a session or
 * guard reaches the caller as its own error.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type { AiOutput, SceneDetection } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { aiOutputPath } from './paths'
import { CorruptJsonError, readJson, removeEntry, writeJsonAtomic } from './workspace-files'

export interface AiOutputContent<Data> {
  service: string
  model: string
  params?: Record<string, unknown>
  data: Data
  guard?: EditGuard
}

const log = createLogger('AiOutputs')

export async function readAiOutput<Data>(mediaId: string, kind: string): Promise<AiOutput<Data> | null> {
  return readAiOutputAt<Data>(aiOutputPath(mediaId, kind))
}

export async function writeAiOutput<Data>(
  mediaId: string,
  kind: string,
  output: AiOutputContent<Data>,
): Promise<AiOutput<Data>> {
  return writeAiOutputAt(aiOutputPath(mediaId, kind), { kind, mediaId, ...output })
}

export async function deleteAiOutput(mediaId: string, kind: string): Promise<void> {
  await removeEntry(currentWorkspaceRoot(), aiOutputPath(mediaId, kind))
}

export async function saveScenes(
  mediaId: string,
  scenes: SceneDetection,
  options: { service: string; model: string; guard?: EditGuard },
): Promise<SceneDetection> {
  // Null instead of undefined, because JSON leaves undefined fields out.
  const { method, detectorVersion, sampleIntervalMs = null, verificationModel = null } = scenes
  const params = { method, detectorVersion, sampleIntervalMs, verificationModel }
  try {
    // `filter` makes a new array, so the sort doesn't reorder the caller's cuts. Times of 5, NaN,
    // -1 and 2 are stored as 2, 5.
    const cuts = scenes.cuts
      .filter(({ timeSec }) => Number.isFinite(timeSec) && timeSec >= 0)
      .sort((one, other) => one.timeSec - other.timeSec)
    await writeAiOutput(mediaId, 'scenes', { ...options, params, data: { ...params, cuts } })
    return scenes
  } catch (error) {
    // Asked first: when the guard has ended, its error is thrown instead of a general failure to
    // save.
    options.guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.error(`saveScenes(${mediaId}) failed`, error)
    throw new Error(`Failed to save scenes: ${mediaId}`, { cause: error })
  }
}

/**
 * The cast checks nothing, so a caller gets whatever shape the file holds.
 */
export async function readAiOutputAt<Data>(path: readonly string[]): Promise<AiOutput<Data> | null> {
  return (await readJson(currentWorkspaceRoot(), path)) as AiOutput<Data> | null
}

/** Keeps the time at which the first record of the file was made. */
export async function writeAiOutputAt<Data>(
  path: readonly string[],
  output: AiOutputContent<Data> & { kind: string; mediaId: string },
): Promise<AiOutput<Data>> {
  const { kind, mediaId, service, model, params = {}, data, guard } = output
  try {
    // A record first made at 1000 and written again at 5000 keeps `createdAt` 1000 and gets
    // `updatedAt` 5000. A damaged one counts as absent and both become 5000; other read errors
    // stop the write, so the earlier time isn't lost.
    const earlier = await readAiOutputAt<Data>(path).catch(ignoreDamage)
    const now = Date.now()
    const record: AiOutput<Data> = {
      schemaVersion: 1,
      kind,
      mediaId,
      service,
      model,
      params,
      createdAt: earlier?.createdAt ?? now,
      updatedAt: now,
      data,
    }
    await writeJsonAtomic(currentWorkspaceRoot(), path, record, guard)
    return record
  } catch (error) {
    guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.error(`writeAiOutputAt(${path.join('/')}, ${kind}) failed`, error)
    throw new Error(`Failed to save AI output ${kind}`, { cause: error })
  }
}

/** A damaged record is replaced, not kept. */
function ignoreDamage(error: unknown): null {
  if (error instanceof CorruptJsonError) return null
  throw error
}
