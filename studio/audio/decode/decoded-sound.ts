/*
 * Supplies the whole sound of a medium as PCM bins, from storage when it can be read and by
 * decoding otherwise. Callers hand their work to withDecodedSound, which shares a running decode
 * through a map keyed by medium. A decode tries the worker, then this thread, then this thread
 * again with the AC-3 decoder registered. Each try goes through collectSound, which counts and
 * saves the bins and returns a sound that reads them back one at a time. A cancel reaches the
 * decode through the abort signal kept in the same map.
 */
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { registerAc3DecoderOnce } from '@/media/workers/ac3-decoder'
import { mediaSourceOfUrl, mediaSourceOfWorker } from '@/media/workers/media-source'
import { deleteDecodedPreviewAudio } from '@/storage/workspace/preview-audio-records'
import { assembleBinsInWorker, decodeBinsInWorker, hasDecodeWorker } from './decode-client'
import { BIN_SECONDS, type PcmBin, STORAGE_RATE } from './decode-messages'
import { decodeBins } from './decode-sound'
import { joinPcm16 } from './pcm16'
import {
  type BinnedSound,
  checkedBins,
  DamagedSoundError,
  readStoredBin,
  readStoredSound,
  saveBin,
  saveSoundMeta,
} from './stored-sound'

const log = createLogger('PreviewAudio')

/**
 * An entry lives until its decode settles. Failed decodes leave as well, so a later request starts
 * anew.
 */
const decodes = new Map<string, { sound: Promise<BinnedSound>; ending: AbortController }>()

/** Runs the work on a medium's whole sound: the stored one, or a fresh decode when that is missing or damaged. */
export async function withDecodedSound<Result>(
  mediaId: string,
  source: Blob | string,
  work: (sound: BinnedSound) => Promise<Result>,
): Promise<Result> {
  const stored = await readStored(mediaId)
  if (stored) {
    try {
      // Awaited here so that a rejection of the work lands in the catch below. The work can run
      // twice, first on the stored sound and then on a fresh one, so it must be able to start
      // over.
      return await work(stored)
    } catch (error) {
      // Only damage leads to a new decode; other failures of the work go to the caller unchanged.
      if (!(error instanceof DamagedSoundError)) throw error
      log.warn('Cached decoded audio is incomplete/invalid, re-decoding', { mediaId, error })
      await deleteDecodedPreviewAudio(mediaId)
    }
  }
  return work(await decodeOnce(mediaId, source))
}

/** Ends a running decode; settles once nothing is stored of it any more. */
export async function cancelSoundDecode(mediaId: string): Promise<void> {
  const running = decodes.get(mediaId)
  running?.ending.abort()
  // The rejection is swallowed here because those who asked for the sound receive it themselves.
  // Without a running decode this returns at once.
  await running?.sound.catch(() => {})
}

/** Both channels as floats; the worker joins them where there is one. */
export async function assembleSound(
  sound: BinnedSound,
): Promise<[left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]> {
  const bins: PcmBin[] = []
  // Reading stays outside the try below, so that damage reaches withDecodedSound as such and is
  // not taken for a failure of the worker.
  for await (const bin of checkedBins(sound)) bins.push(bin)
  if (hasDecodeWorker()) {
    try {
      return await assembleBinsInWorker(sound.totalFrames, bins)
    } catch (error) {
      if (isAbortError(error)) throw error
      log.warn('Worker bin assembly failed, falling back to main-thread assembly', error)
    }
  }
  return joinPcm16(sound.totalFrames, bins)
}

async function readStored(mediaId: string): Promise<BinnedSound | null> {
  try {
    // Without the await a rejection would pass by the catch. A failed read counts as nothing
    // stored and costs a decode.
    return await readStoredSound(mediaId)
  } catch (error) {
    log.warn('Failed to load persisted decoded audio, will decode', { mediaId, error })
    return null
  }
}

function decodeOnce(mediaId: string, source: Blob | string): Promise<BinnedSound> {
  const running = decodes.get(mediaId)
  // A second caller joins the running decode; the source it brought is not looked at.
  if (running) return running.sound
  const ending = new AbortController()
  // The removal runs in a later microtask, so the entry set below is in place before it can be
  // deleted.
  const sound = decodeSound(mediaId, source, ending.signal).finally(() => decodes.delete(mediaId))
  decodes.set(mediaId, { sound, ending })
  return sound
}

async function decodeSound(
  mediaId: string,
  source: Blob | string,
  signal: AbortSignal,
): Promise<BinnedSound> {
  if (hasDecodeWorker()) {
    try {
      return await collectSound(mediaId, (onBin) => decodeBinsInWorker(mediaId, source, signal, onBin))
    } catch (error) {
      // A cancelled decode must not start again on this thread.
      if (isAbortError(error)) throw error
      log.warn('Worker audio decode failed, falling back to main-thread decode', { mediaId, error })
    }
  }
  log.info('Decoding audio for preview', { mediaId, source: kindOfSource(source) })
  // Each try gets its own collectSound, so frames counted before a failure are not counted twice.
  const decodeHere = () => collectSound(mediaId, (onBin) => decodeBinsHere(mediaId, source, signal, onBin))
  try {
    return await decodeHere()
  } catch (failure) {
    if (isAbortError(failure)) throw failure
    // A file may hold AC-3 without telling.
    await registerAc3DecoderOnce()
    // When the retry fails too, the caller gets the first failure.
    return decodeHere().catch(() => {
      throw failure
    })
  }
}

type OnBin = (bin: PcmBin, isStored: boolean) => void

/** Stores the bins as they come; those that cannot be stored stay in memory. */
async function collectSound(
  mediaId: string,
  decode: (onBin: OnBin) => Promise<unknown>,
): Promise<BinnedSound> {
  // Holds each bin from its arrival until its save succeeds, so a failed save leaves the bin
  // readable from memory.
  const unstored = new Map<number, PcmBin>()
  const saving: Promise<void>[] = []
  let totalFrames = 0
  let binCount = 0
  await decode((bin, isStored) => {
    totalFrames += bin.frames
    binCount++
    // Bins that are already stored only add to the counts.
    if (isStored) return
    unstored.set(bin.binIndex, bin)
    // Saves run while decoding goes on. Their failures are handled here, so the Promise.all below
    // does not reject.
    saving.push(
      saveBin(mediaId, bin).then(
        () => void unstored.delete(bin.binIndex),
        (error) =>
          log.warn('Failed to persist decoded audio bin', { mediaId, binIndex: bin.binIndex, error }),
      ),
    )
  })
  await Promise.all(saving)
  if (totalFrames === 0) throw new Error(`Audio decode produced no output for media ${mediaId}`)
  const sound: BinnedSound = {
    mediaId,
    sampleRate: STORAGE_RATE,
    totalFrames,
    binCount,
    readBin: async (index) => unstored.get(index) ?? readStoredBin(mediaId, index),
  }
  log.info('Audio decoded for preview', { mediaId, duration: totalFrames / STORAGE_RATE, bins: binCount })
  // The record of the whole sound is written only when no bin is left in memory. It is not
  // awaited, so the sound can be used before it is stored.
  if (unstored.size === 0) {
    saveSoundMeta(sound).catch((error) =>
      log.warn('Failed to persist bins to workspace cache', { mediaId, error }),
    )
  }
  return sound
}

async function decodeBinsHere(
  mediaId: string,
  source: Blob | string,
  signal: AbortSignal,
  onBin: OnBin,
): Promise<void> {
  const opened = source instanceof Blob ? mediaSourceOfWorker(source) : mediaSourceOfUrl(source)
  const format = { binSeconds: BIN_SECONDS, sampleRate: STORAGE_RATE }
  for await (const bin of decodeBins(opened, mediaId, format)) {
    // The signal is looked at once per bin: a cancel takes effect when the next bin arrives, and
    // that bin is dropped.
    if (signal.aborted) throw new DOMException('Audio decode cancelled', 'AbortError')
    onBin(bin, false)
  }
}

/** Addresses may hold tokens, so they stay out of the log. */
function kindOfSource(source: Blob | string): string {
  return source instanceof Blob
    ? `[blob:${source.type} size=${source.size}]`
    : source.slice(0, source.indexOf(':'))
}
