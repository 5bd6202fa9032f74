/*
 * Joins stretches of a medium's sound into a WAV file in a scratch folder and hands it back with
 * its loudness. fitSound picks a new folder for each call, and writeFitted starts a worker that
 * writes the file there and answers with the loudness alone. The page then reads the file itself,
 * and the caller owns it until discard is called.
 */
import { askWorker } from '@/base/ask-worker'
import { newId } from '@/base/ids'
import { resolveMediaSource } from '@/storage/library/media-urls'
import type { StorageScope } from '@/storage/records'
import { SCRATCH_FOLDER } from '@/storage/workspace/paths'
import { currentWorkspaceScope, readScopedFile, removeScopedFile } from '@/storage/workspace/storage-scope'
import { initializeWorkerStorage } from '@/storage/workspace/worker-storage'
import type { LoudnessSummary, MeasuredWav } from '../records'
import type { FittedSoundAnswer, FittedSoundRequest } from './fitted-sound.worker'
import type { LoopSegment } from './joined-sound'

/** A WAV file in private storage, until it is discarded. */
export interface FittedSound extends MeasuredWav {
  discard(): Promise<void>
}

/** Lays stretches of a medium's sound end to end, beside the page; `seconds` is the length of the result. */
export async function fitSound(
  mediaId: string,
  segments: readonly LoopSegment[],
  seconds: number,
  signal?: AbortSignal,
): Promise<FittedSound> {
  const source = await resolveMediaSource(mediaId)
  // Taken once, so that writing, reading and a later discard all use the same workspace.
  const scope = currentWorkspaceScope()
  const folder = `${SCRATCH_FOLDER}/${newId()}`
  const path = `${folder}/sound.wav`
  // What a stopped worker still holds goes with the next clean-up.
  const discard = () => removeScopedFile(scope, folder).catch(() => {})
  try {
    const loudness = await writeFitted({ source, segments, seconds, scopeId: scope.id, path }, scope, signal)
    const file = await readScopedFile(scope, path)
    if (!file) throw new Error('The sound that was cut is gone.')
    return { wav: file.slice(0, file.size, 'audio/wav'), loudness, discard }
  } catch (error) {
    // On failure the caller gets no discard to call, so the folder goes here. Discard swallows its
    // own errors, which lets the first one through.
    await discard()
    throw error
  }
}

async function writeFitted(
  request: FittedSoundRequest,
  scope: StorageScope,
  signal?: AbortSignal,
): Promise<LoudnessSummary> {
  const worker = new Worker(new URL('./fitted-sound.worker.ts', import.meta.url), { type: 'module' })
  try {
    // Must come before the request, as the worker looks up its bound storage when it writes.
    await initializeWorkerStorage(worker, scope)
    const failure = 'The sound could not be cut.'
    const answer = await askWorker<FittedSoundAnswer>(worker, request, { signal, failure })
    if ('error' in answer) throw new Error(answer.error)
    return answer
  } finally {
    // Each call has its own worker, so it ends here after success, failure or an abort.
    worker.terminate()
  }
}
