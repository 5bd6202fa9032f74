/*
 * Serves a medium's sound from memory as decoded windows or as a whole, and keeps a WAV copy of it
 * in the workspace. A window is sought in the whole sound, then in the last window, a running
 * request, the stored bins and at last the decode worker. The maps of running work double as
 * permission: work compares its own entry when it finishes, so deleting or replacing that entry
 * makes a late result go unkept. Addresses of the WAV copy are object URLs, owned here until they
 * are revoked.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { makeWavHeader } from '@/base/wav'
import { getMediaFileById } from '@/storage/library/media-lookup'
import type { MediaMetadata } from '@/storage/records'
import { currentWorkspace } from '@/storage/session'
import { getMedia, updateMedia } from '@/storage/workspace/media-records'
import { previewAudioFile } from '@/storage/workspace/preview-audio-records'
import { currentWorkspaceScope, readScopedFile, removeScopedFile } from '@/storage/workspace/storage-scope'
import { decodeWindowInWorker } from './decode-client'
import type { DecodedWindow } from './decode-messages'
import { assembleSound, withDecodedSound } from './decoded-sound'
import { type BinnedSound, checkedBins, readStoredWindow } from './stored-sound'

/** Decoded sound of a medium; the buffer is the cache's. */
export interface DecodedAudioWindow {
  buffer: AudioBuffer
  /** The media's second at which the buffer begins. */
  startTime: number
  /** It is the whole sound. */
  isComplete: boolean
}

interface WindowRequest {
  start: number
  end: number
  window: Promise<DecodedAudioWindow>
}

/**
 * This is both the budget of the cache and the limit for a single sound. Stereo floats at 48 kHz
 * take 384,000 bytes a second, so about 699 seconds fit.
 */
const MAX_WHOLE_SOUND_BYTES = 256 * 1024 * 1024
const MAX_WINDOW_BYTES = 128 * 1024 * 1024
const COPIED_SAMPLES = 2 ** 18
const WAV_TYPE = 'audio/wav'

const log = createLogger('PreviewAudio')

const wholeSounds = new LruCache<string, AudioBuffer>({ maxBytes: MAX_WHOLE_SOUND_BYTES, sizeOf: bytesOf })
const lastWindows = new LruCache<string, DecodedAudioWindow>({
  maxBytes: MAX_WINDOW_BYTES,
  sizeOf: ({ buffer }) => bytesOf(buffer),
})
/**
 * One entry a medium: a newer request replaces the older, whose promise still serves those who
 * wait for it.
 */
const windowRequests = new Map<string, WindowRequest>()

const conformUrls = new Map<string, string>()
const conformResolves = new Map<string, Promise<string | null>>()
/**
 * A running write stays valid while its promise is the entry here; deletePreviewAudioConform
 * withdraws it by deleting the entry.
 */
const conformWrites = new Map<string, Promise<void>>()

/** Enough sound around a time to start playing there. */
export function getDecodedAudioWindow(
  mediaId: string,
  source: Blob | string,
  options: {
    minReadySeconds?: number
    targetTimeSeconds?: number
    preRollSeconds?: number
    waitTimeoutMs?: number
  } = {},
): Promise<DecodedAudioWindow> {
  const whole = wholeSounds.get(mediaId)
  if (whole) return Promise.resolve({ buffer: whole, startTime: 0, isComplete: true })
  const target = Math.max(0, options.targetTimeSeconds ?? 0)
  // At least one second is asked for: target 10 with the default of 2 gives end 12, and a minimum
  // of 0.2 would give 11.
  const end = target + Math.max(1, options.minReadySeconds ?? 2)
  const last = lastWindows.get(mediaId)
  if (last && last.startTime <= target && last.startTime + last.buffer.duration >= end) {
    return Promise.resolve(last)
  }
  let request = windowRequests.get(mediaId)
  // A running request is shared if it spans the whole stretch. One from 9.75 to 12 serves a target
  // of 10 that needs 12, but not a target of 11 that needs 13.
  if (!request || request.start > target || request.end < end) {
    const start = Math.max(0, target - Math.max(0, options.preRollSeconds ?? 0.25))
    request = requestWindow(mediaId, source, start, end)
  }
  const { waitTimeoutMs } = options
  // The limit ends this caller's wait, not the decoding, which can still fill lastWindows for the
  // next call.
  return waitTimeoutMs === undefined ? request.window : withTimeLimit(request.window, waitTimeoutMs)
}

/**
 * The whole sound in stereo; what was decoded is stored for the next start. Rejects for a sound that is too long to be
 * held in memory, once it is stored: windows of it come from there.
 */
export async function loadDecodedPreviewAudio(mediaId: string, source: Blob | string): Promise<AudioBuffer> {
  const known = wholeSounds.get(mediaId)
  if (known) return known
  const buffer = await withDecodedSound(mediaId, source, async (sound) => {
    const { sampleRate, totalFrames: frames } = sound
    // Tested before the bins are joined, so that a long sound never takes the memory. Two channels
    // of 4 bytes let 33,554,432 frames pass; null carries the refusal out of the callback, and the
    // error is thrown after it.
    if (frames * 2 * Float32Array.BYTES_PER_ELEMENT > MAX_WHOLE_SOUND_BYTES) return null
    const [left, right] = await assembleSound(sound)
    return toAudioBuffer({ startTime: 0, frames, sampleRate, left, right })
  })
  if (!buffer) throw new Error(`The sound of media ${mediaId} is too long to be held in memory`)
  wholeSounds.set(mediaId, buffer)
  return buffer
}

/** Stores a WAV copy that every browser plays, unless there is one. */
export function startBackgroundAudioConform(mediaId: string, source: Blob | string): Promise<void> {
  const running = conformWrites.get(mediaId)
  if (running) return running
  // Compares promises, not mere presence, so a newer write for the same medium ends this one too.
  // `writing` is assigned further down; that works because write() awaits getMedia before anything
  // calls this.
  const assertWanted = () => {
    if (conformWrites.get(mediaId) !== writing) throw new DOMException('The copy was removed', 'AbortError')
  }
  const write = async () => {
    const media = await getMedia(mediaId)
    // Both the date and the file must be there: a date whose file is gone leads to a new copy.
    if (!media || (media.previewAudioConformedAt && (await previewAudioFile.exists(mediaId)))) return
    await withDecodedSound(mediaId, source, (sound) =>
      previewAudioFile.write(mediaId, () => wavOfSound(sound, assertWanted)),
    )
    // A removal may come after the last bin was checked. Without this test the record would then
    // tell of a copy that was deleted; the date is set last so that it stands for a finished file.
    assertWanted()
    await updateMedia(mediaId, { previewAudioMimeType: WAV_TYPE, previewAudioConformedAt: Date.now() })
  }
  const writing = write()
    .catch((error) => {
      // An abort is the expected end after a removal, so it isn't logged, but the caller still
      // gets the rejection.
      if (!isAbortError(error)) log.warn('Failed to persist preview audio conform asset', { mediaId, error })
      throw error
    })
    .finally(() => {
      // After a removal a newer write may hold this key, and its entry must stay.
      if (conformWrites.get(mediaId) === writing) conformWrites.delete(mediaId)
    })
  conformWrites.set(mediaId, writing)
  return writing
}

/** The copy's address, null while there is none. */
export function resolvePreviewAudioUrl(mediaId: string): Promise<string | null> {
  const known = conformUrls.get(mediaId)
  if (known) return Promise.resolve(known)
  const running = conformResolves.get(mediaId)
  if (running) return running
  // If forgetUrl ran during the read, the entry is gone or belongs to another promise, and the
  // answer is null instead of a URL for a removed copy. A failed read is logged and answered with
  // null as well.
  const resolving: Promise<string | null> = readConform(mediaId)
    .then((copy) => (copy && conformResolves.get(mediaId) === resolving ? keepUrl(mediaId, copy) : null))
    .catch((error) => {
      log.warn('Failed to resolve preview audio conform asset', { mediaId, error })
      return null
    })
    .finally(() => {
      if (conformResolves.get(mediaId) === resolving) conformResolves.delete(mediaId)
    })
  conformResolves.set(mediaId, resolving)
  return resolving
}

/** The WAV copy itself, made first when it is missing. */
export async function conformedAudio(mediaId: string): Promise<Blob> {
  const stored = await readConform(mediaId)
  if (stored) return stored
  const file = await getMediaFileById(mediaId)
  if (!file) throw new Error(`The file of media ${mediaId} cannot be read`)
  await startBackgroundAudioConform(mediaId, file)
  // The write hands back no data and also ends quietly when the medium has no record, so the copy
  // is read again and may still be missing.
  const made = await readConform(mediaId)
  if (!made) throw new Error(`The sound of media ${mediaId} could not be conformed`)
  return made
}

/** Removes the copy and, when asked, the fields of the medium that tell of it. */
export async function deletePreviewAudioConform(
  media: string | MediaMetadata,
  options: { clearMetadata?: boolean } = {},
): Promise<void> {
  const mediaId = typeof media === 'string' ? media : media.id
  // Withdrawn before the first await, so that a running write meets the change at its next check
  // and cannot set the date afterwards.
  conformWrites.delete(mediaId)
  forgetUrl(mediaId)
  // The record is needed for the legacy path, which has to be read before the fields are cleared
  // below.
  const record = typeof media === 'string' ? await getMedia(mediaId) : media
  await previewAudioFile.remove(mediaId)
  const legacyPath = record?.previewAudioOpfsPath
  if (legacyPath) {
    await removeScopedFile(currentWorkspaceScope(), legacyPath).catch((error) => {
      log.debug('Legacy OPFS preview audio conform asset was already absent or unreadable', {
        mediaId,
        error,
      })
    })
  }
  if (!options.clearMetadata) return
  await updateMedia(mediaId, {
    previewAudioOpfsPath: undefined,
    previewAudioMimeType: undefined,
    previewAudioConformedAt: undefined,
  }).catch((error) => log.warn('Failed to clear preview audio conform metadata', { mediaId, error }))
}

/** Drops what is held in memory of a medium. */
export function releasePreviewAudio(mediaId: string): void {
  wholeSounds.delete(mediaId)
  lastWindows.delete(mediaId)
  // A decode that is under way still answers its callers, but without its entry it no longer puts
  // the window back into lastWindows.
  windowRequests.delete(mediaId)
  forgetUrl(mediaId)
}

/**
 * Running WAV writes go on, as their entries in conformWrites are left alone.
 */
export function resetPreviewAudio(): void {
  wholeSounds.clear()
  lastWindows.clear()
  windowRequests.clear()
  for (const mediaId of [...conformUrls.keys()]) forgetUrl(mediaId)
}

function requestWindow(mediaId: string, source: Blob | string, start: number, end: number): WindowRequest {
  const window = readWindow(mediaId, source, start, end)
    .then(async (decoded) => {
      const result = {
        buffer: await toAudioBuffer(decoded),
        startTime: decoded.startTime,
        isComplete: false,
      }
      // A request that was replaced or released must not overwrite the window of a newer one.
      // `request` is set by the time this callback runs, since promise callbacks wait for the
      // current code to end.
      if (windowRequests.get(mediaId) === request) lastWindows.set(mediaId, result)
      return result
    })
    .finally(() => {
      if (windowRequests.get(mediaId) === request) windowRequests.delete(mediaId)
    })
  const request: WindowRequest = { start, end, window }
  windowRequests.set(mediaId, request)
  return request
}

/**
 * Tries the cheapest way first: stored bins, then a targeted decode, then a sequential one.
 * Trouble with the stored bins is logged and costs no more than a decode; a failure of the last
 * way reaches the caller.
 */
async function readWindow(
  mediaId: string,
  source: Blob | string,
  startTime: number,
  end: number,
): Promise<DecodedWindow> {
  if (currentWorkspace()) {
    try {
      const stored = await readStoredWindow(mediaId, startTime, end)
      if (stored) return stored
    } catch (error) {
      log.warn('Failed to load persisted decoded audio bins, will decode the window', { mediaId, error })
    }
  }
  const place = { startTime, durationSeconds: end - startTime }
  try {
    return await decodeWindowInWorker(mediaId, source, { ...place, mode: 'targeted' })
  } catch (targetedError) {
    // An abort means that nobody wants the window, so the slower retry is skipped.
    if (isAbortError(targetedError)) throw targetedError
    log.warn('Targeted preview audio window decode failed, retrying sequentially', { mediaId, targetedError })
    try {
      return await decodeWindowInWorker(mediaId, source, { ...place, mode: 'sequential' })
    } catch (error) {
      log.warn('Sequential preview audio window decode failed', { mediaId, targetedError, error })
      throw error
    }
  }
}

async function readConform(mediaId: string): Promise<Blob | null> {
  const media = await getMedia(mediaId)
  if (!media?.previewAudioConformedAt && !media?.previewAudioOpfsPath) return null
  const type = media.previewAudioMimeType ?? WAV_TYPE
  const file = await previewAudioFile.read(mediaId)
  // Slicing the full length gives a blob of the same bytes that carries the recorded type.
  if (file) return file.slice(0, file.size, type)
  // Adopting writes the old file to the place read above, so later reads find it there.
  return media.previewAudioOpfsPath ? adoptLegacyCopy(mediaId, media.previewAudioOpfsPath, type) : null
}

/** Older media have their copy in the browser's private storage. */
async function adoptLegacyCopy(mediaId: string, path: string, type: string): Promise<Blob | null> {
  try {
    const file = await readScopedFile(currentWorkspaceScope(), path)
    if (!file) return null
    await previewAudioFile.write(mediaId, file)
    return file.slice(0, file.size, type)
  } catch (error) {
    log.warn('Failed to resolve preview audio conform asset from legacy OPFS', { mediaId, path, error })
    return null
  }
}

function keepUrl(mediaId: string, copy: Blob): string {
  const url = URL.createObjectURL(copy)
  conformUrls.set(mediaId, url)
  return url
}

/**
 * Dropping the running resolve along with the URL keeps it from registering an address afterwards.
 * A revoked URL can no longer be loaded, so players have to ask for a new one.
 */
function forgetUrl(mediaId: string): void {
  conformResolves.delete(mediaId)
  const url = conformUrls.get(mediaId)
  if (url) URL.revokeObjectURL(url)
  conformUrls.delete(mediaId)
}

/** Bin by bin, as the sound of a long film has gigabytes. */
async function* wavOfSound(sound: BinnedSound, assertWanted: () => void): AsyncGenerator<BufferSource> {
  // The header states the length before any sample is read. It holds because checkedBins throws
  // unless the bins add up to totalFrames.
  yield makeWavHeader(2, sound.totalFrames, sound.sampleRate)
  for await (const bin of checkedBins(sound)) {
    assertWanted()
    const left = new Int16Array(bin.left)
    const right = new Int16Array(bin.right)
    // WAV interleaves the channels: left 1, 2 and right 3, 4 become 1, 3, 2, 4.
    const samples = new Int16Array(bin.frames * 2)
    for (let i = 0; i < bin.frames; i++) {
      samples[2 * i] = left[i]!
      samples[2 * i + 1] = right[i]!
    }
    yield samples
  }
}

/** In pieces, so that a long sound doesn't hold the page. */
async function toAudioBuffer({ frames, sampleRate, left, right }: DecodedWindow): Promise<AudioBuffer> {
  // Needs at least one frame, as the browser refuses an AudioBuffer of length 0.
  const buffer = new AudioBuffer({ length: frames, numberOfChannels: 2, sampleRate })
  // A minute at 48 kHz has 2,880,000 samples and takes 11 pieces with 10 pauses; a sound of up to
  // 262,144 samples is copied without a pause. For the last piece subarray cuts the end to what is
  // there.
  for (let start = 0; start < frames; start += COPIED_SAMPLES) {
    if (start > 0) await yieldToBrowserEventLoop()
    const end = start + COPIED_SAMPLES
    buffer.copyToChannel(left.subarray(start, end), 0, start)
    buffer.copyToChannel(right.subarray(start, end), 1, start)
  }
  return buffer
}

function bytesOf(buffer: AudioBuffer): number {
  return buffer.length * buffer.numberOfChannels * Float32Array.BYTES_PER_ELEMENT
}

/**
 * The race also handles a late rejection of `work`, so it doesn't surface as unhandled, and the
 * timer is cleared whichever side wins.
 */
async function withTimeLimit<T>(work: Promise<T>, milliseconds: number): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The decoded sound did not come in time')), milliseconds)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}
