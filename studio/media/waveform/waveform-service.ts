import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { waitForShared } from '@/base/shared-work'
import { createTurns } from '@/base/turns'
import { currentWorkspaceScope, withScopedLock } from '@/storage/workspace/storage-scope'
import { deleteWaveform, getLegacyWaveform } from '@/storage/workspace/waveform-records'
import type { CachedWaveform } from '../records'
import { decodePeaksOnPage } from './decode-peaks-on-page'
import { decodePeaksInWorker, peakWorker } from './peak-worker'
import {
  generateMultiResolution,
  makeCachedWaveform,
  peakWidth,
  type SoundPeaks,
  WAVEFORM_LEVEL_RATES,
  WAVEFORM_OVERVIEW_RATE,
  WAVEFORM_STORAGE_RATE,
} from './peaks'
import { loadWaveformBins, saveWaveformBins } from './stored-bins'
import { waveformFiles } from './waveform-files'

type OnProgress = (percent: number) => void
type WaveformListener = (waveform: CachedWaveform) => void

/** What runs for a medium. Clearing the medium ends all of it, so that nothing is stored again. */
interface MediumWork {
  /**
   * Joined into the signal of each decoding and checked by each save. Once aborted it stays so,
   * which is why clearMedia drops the whole record and doesn't reuse it.
   */
  ending: AbortController
  /** Callers at the same time share one answer. */
  running: Map<string, Promise<CachedWaveform | null>>
  /**
   * Has its own controller, so that abort can end the whole waveform and leave overviews and
   * ranges running.
   */
  whole: { ending: AbortController; waveform: Promise<CachedWaveform> } | null
}

const MEMORY_BYTES = 96 * 1024 * 1024
const LEVEL_MEMORY_BYTES = 32 * 1024 * 1024
const MAX_RANGE_RATE = 100
const SHORTEST_RANGE_SECONDS = 0.25
const OVERVIEW_LIMIT_MS = 45_000
const RANGE_LIMIT_MS = 20_000

const log = createLogger('WaveformService')

/**
 * Counts the bytes of the peaks alone, which is what the two memory limits above are measured in.
 */
const sizeOf = ({ peaks }: CachedWaveform) => peaks.byteLength
const waveforms = new LruCache<string, CachedWaveform>({ maxBytes: MEMORY_BYTES, sizeOf })
const displayLevels = new LruCache<string, CachedWaveform>({ maxBytes: LEVEL_MEMORY_BYTES, sizeOf })
const workByMedia = new Map<string, MediumWork>()
const listenersByMedia = new Map<string, Set<WaveformListener>>()
/** Addresses whose sound could not be read; nobody waits for a second try. */
const unreadable = new Set<string>()

/**
 * One queue for all media. Only generate joins it; overviews and ranges go to the worker without
 * waiting for a turn.
 */
const inTurn = createTurns()

/** The peaks of media, from memory, storage or a worker. */
export const waveformService = {
  /** Whole waveforms are made one after the other. */
  getWaveform(mediaId: string, src: string, onProgress?: OnProgress): Promise<CachedWaveform> {
    // An overview may be in memory too, but it has a lower rate and doesn't count here.
    const known = wholeInMemory(mediaId)
    if (known) return Promise.resolve(known)
    const work = workOf(mediaId)
    // A later caller joins the promise that is running; its own src and onProgress are not used.
    if (work.whole) return work.whole.waveform
    const ending = new AbortController()
    const signal = AbortSignal.any([ending.signal, work.ending.signal])
    const make = async () => {
      const stored = await loadStored(mediaId, signal)
      if (stored) return stored
      // Only decoding waits for a turn. What is stored was looked up before, so a long queue
      // doesn't hold back a waveform that only needs reading.
      const making = inTurn(() => generate(mediaId, src, signal, onProgress))
      return waitForShared(making, signal)
    }
    const waveform = make().finally(() => {
      // After abort a new request may already have put its own entry here, and the late end of
      // this one must not remove it.
      if (work.whole?.ending === ending) work.whole = null
    })
    work.whole = { ending, waveform }
    return waveform
  },

  /** For a view that may come to show it. */
  prefetch(mediaId: string, src: string): void {
    // Keyed by address, not by medium, and asked only here: a direct getWaveform still tries an
    // unreadable address again.
    if (unreadable.has(src)) return
    waveformService.getWaveform(mediaId, src).catch((error) => {
      // An abort says nothing about the sound, so the address stays open to another prefetch.
      if (isAbortError(error)) return
      unreadable.add(src)
      log.warn(`Could not prepare the waveform of ${mediaId}`, error)
    })
  },

  /** The listener gets each new waveform of the whole medium, a coarse one first when there is one. */
  subscribe(mediaId: string, listener: WaveformListener): () => void {
    const listeners = listenersByMedia.get(mediaId) ?? new Set()
    listenersByMedia.set(mediaId, listeners.add(listener))
    return () => {
      listeners.delete(listener)
      // The map may hold a newer set by now, for instance after dispose, and that one must stay.
      if (listeners.size === 0 && listenersByMedia.get(mediaId) === listeners)
        listenersByMedia.delete(mediaId)
    }
  },

  /** Coarse, to draw a long clip as a whole. */
  async prepareOverviewWaveform(
    mediaId: string,
    src: string,
    onProgress?: OnProgress,
  ): Promise<CachedWaveform> {
    const known = wholeInMemory(mediaId)
    if (known) return known
    const coarsest = WAVEFORM_LEVEL_RATES.length - 1
    const stored = await waveformService.getDisplayLevel(mediaId, coarsest)
    if (stored) return stored
    // Looked up after the await, since clearMedia may have replaced the record meanwhile. A whole
    // waveform may have been started in that time too, and then it serves as the answer.
    const work = workOf(mediaId)
    if (work.whole) return work.whole.waveform
    const overview = share(work, 'overview', async () => {
      const signal = AbortSignal.any([work.ending.signal, AbortSignal.timeout(OVERVIEW_LIMIT_MS)])
      const request = { src, samplesPerSecond: WAVEFORM_OVERVIEW_RATE }
      const sound = await decodePeaksInWorker(request, signal, onProgress)
      // The file now holds an overview only. loadStored tells it from a whole one by the rate of
      // level 0.
      store(mediaId, 'overview', () => saveFile(mediaId, sound))
      return keep(mediaId, sound)
    })
    // The cast holds because the work under this key ends in keep, which never gives null.
    return overview as Promise<CachedWaveform>
  },

  /**
   * What a clip shows of its sound, before the whole waveform is there; its peaks begin at time 0 all the same. Null
   * when that is on its way already, or when this fails.
   */
  async prepareVisibleWaveformRange(
    mediaId: string,
    src: string,
    startSeconds: number,
    endSeconds: number,
    pixelsPerSecond: number,
    onProgress?: OnProgress,
  ): Promise<CachedWaveform | null> {
    const known = wholeInMemory(mediaId)
    if (known) return known
    const work = workOf(mediaId)
    // Subscribers get the whole waveform through adopt when it is done.
    if (work.whole) return null
    // Rounds outward to tenths of a second, so that small scroll steps share one key and one
    // stored range. From 3.27 to 3.31 becomes 3.2 to 3.4, and the shortest length then moves the
    // end to 3.45.
    const start = Math.max(0, Math.floor(startSeconds * 10) / 10)
    const end = Math.max(start + SHORTEST_RANGE_SECONDS, Math.ceil(endSeconds * 10) / 10)
    const sampleRate = Math.min(MAX_RANGE_RATE, WAVEFORM_LEVEL_RATES[levelForZoom(pixelsPerSecond)]!)
    return share(work, `range ${sampleRate} ${start} ${end}`, async () => {
      try {
        const stored = await waveformFiles.getCachedRange(mediaId, sampleRate, start, end)
        // A range goes neither into the waveforms in memory nor to listeners, since it covers only
        // a part of the medium.
        if (stored) return makeCachedWaveform(stored, false)
        const signal = AbortSignal.any([work.ending.signal, AbortSignal.timeout(RANGE_LIMIT_MS)])
        const request = { src, samplesPerSecond: sampleRate, range: { start, end } }
        const sound = await decodePeaksInWorker(request, signal, onProgress)
        store(mediaId, 'range', () =>
          waveformFiles.saveRange(mediaId, { ...sound, startTime: start, endTime: end }),
        )
        return makeCachedWaveform(sound, false)
      } catch (error) {
        // An abort and a passed time limit end here as well, so callers see null and no rejection.
        log.warn(`Visible waveform range generation failed for ${mediaId}`, error)
        return null
      }
    })
  },

  /** One stored resolution, 0 the finest; null when nothing is stored yet. */
  async getDisplayLevel(mediaId: string, level: number): Promise<CachedWaveform | null> {
    // The same key serves displayLevels and the running map; forgetLevels relies on this to clear
    // both.
    const key = levelKey(mediaId, level)
    const known = displayLevels.get(key)
    if (known) return known
    const work = workOf(mediaId)
    return share(work, key, async () => {
      const read = () => waveformFiles.getLevel(mediaId, level)
      // Without a file, ensureFile may bring in the workspace's copy, and only then is a second
      // read worth it.
      const stored = (await read()) ?? ((await ensureFile(mediaId)) ? await read() : null)
      if (!stored || work.ending.signal.aborted) return null
      const { peaks, sampleRate, channels } = stored
      // Worked out from the number of values: 1200 values at a width of 2 and 50 peaks a second
      // last 1200 / 2 / 50 = 12 seconds. A rate of 0 gives 0 and avoids the division.
      const duration = sampleRate > 0 ? peaks.length / peakWidth(channels) / sampleRate : 0
      const waveform = makeCachedWaveform({ peaks, sampleRate, duration, channels }, true)
      // A finer file may have been stored meanwhile.
      if (work.running.has(key)) displayLevels.set(key, waveform)
      return waveform
    })
  },

  /** Ends the making of the whole waveform. */
  abort(mediaId: string): void {
    const work = workByMedia.get(mediaId)
    work?.whole?.ending.abort(abortedError())
    // Cleared at once, without waiting for the rejection, so that the next getWaveform starts anew
    // and doesn't join an aborted promise.
    if (work) work.whole = null
  },

  /** The file has gone or is another one now. */
  async clearMedia(mediaId: string): Promise<void> {
    // The order matters: the abort makes saves that still wait for the lock do nothing, and
    // dropping the record gives later work a fresh signal. The lock then waits for a save in
    // progress, so the deletes also remove what that one wrote.
    workByMedia.get(mediaId)?.ending.abort(abortedError())
    workByMedia.delete(mediaId)
    waveforms.delete(mediaId)
    forgetLevels(mediaId)
    await withMediumLock(mediaId, async () => {
      await waveformFiles.delete(mediaId)
      await deleteWaveform(mediaId).catch((error) =>
        log.debug('Failed to clear waveform from IndexedDB during cache clear:', error),
      )
    })
  },

  dispose(): void {
    // Empties memory and ends the work, but leaves stored files and records where they are.
    for (const { ending } of workByMedia.values()) ending.abort(abortedError())
    workByMedia.clear()
    listenersByMedia.clear()
    unreadable.clear()
    waveforms.clear()
    displayLevels.clear()
    peakWorker.terminate()
  },
}

/** The coarsest stored level that still has a peak for each pixel. */
function levelForZoom(pixelsPerSecond: number): number {
  // The rates run from fine to coarse, so the last one that is high enough is the cheapest. With
  // rates of 200, 50 and 10, a zoom of 30 gives index 1; a zoom of 500 finds none, and -1 is
  // raised to 0.
  return Math.max(
    0,
    WAVEFORM_LEVEL_RATES.findLastIndex((rate) => rate >= pixelsPerSecond),
  )
}

async function generate(
  mediaId: string,
  src: string,
  signal: AbortSignal,
  onProgress?: OnProgress,
): Promise<CachedWaveform> {
  const request = { src, samplesPerSecond: WAVEFORM_STORAGE_RATE }
  const sound = await decodePeaksInWorker(request, signal, onProgress).catch((error) => {
    // An abort must not start the slower decoding on the page; other failures do.
    if (isAbortError(error)) throw error
    log.warn(`Waveform worker failed for ${mediaId}, falling back to AudioContext`, error)
    return decodePeaksOnPage(src, WAVEFORM_STORAGE_RATE, signal, onProgress)
  })
  // Decoding may finish although the medium was cleared or aborted meanwhile; nothing may be kept
  // or saved then.
  signal.throwIfAborted()
  // Neither save is awaited, so the caller has its waveform even when storage is slow or fails.
  store(mediaId, 'file', () => saveFile(mediaId, sound))
  store(mediaId, 'bins', (life) => saveWaveformBins(mediaId, sound, life))
  onProgress?.(100)
  return keep(mediaId, sound)
}

/** From the records of the workspace, else the private file, else what an earlier version stored. */
async function loadStored(mediaId: string, signal: AbortSignal): Promise<CachedWaveform | null> {
  // A source that fails is logged and counts as empty, so the search goes on to the next one. The
  // signal is checked after each wait, before anything reaches memory.
  const bins = await loadWaveformBins(mediaId).catch((error) => {
    log.warn(`Failed to load binned waveform from IndexedDB: ${mediaId}`, error)
    return null
  })
  signal.throwIfAborted()
  // Outdated bins end the search: the file and the legacy record are not asked, and getWaveform
  // decodes again.
  if (bins === 'outdated') return null
  if (bins) return keep(mediaId, bins)

  const level = await waveformService.getDisplayLevel(mediaId, 0).catch((error) => {
    log.warn('Failed to load waveform from OPFS:', error)
    return null
  })
  signal.throwIfAborted()
  // The file may hold just an overview, whose finest level has a lower rate; the search then goes
  // on.
  if (level?.sampleRate === WAVEFORM_STORAGE_RATE) return adopt(mediaId, level)

  const legacy = await loadLegacy(mediaId).catch((error) => {
    log.warn(`Failed to load legacy waveform from IndexedDB: ${mediaId}`, error)
    return null
  })
  signal.throwIfAborted()
  if (!legacy) return null
  // Stored again as a file with all levels, which getDisplayLevel can read.
  store(mediaId, 'file', () => saveFile(mediaId, legacy))
  return keep(mediaId, legacy)
}

/** Always mono. */
async function loadLegacy(mediaId: string): Promise<SoundPeaks | null> {
  const record = await getLegacyWaveform(mediaId)
  if (!record) return null
  const { sampleRate, duration } = record
  // Peaks at another rate can't stand for a whole waveform here, so such a record is deleted and
  // the sound is decoded again.
  if (sampleRate === WAVEFORM_STORAGE_RATE) {
    return { peaks: new Float32Array(record.peaks), sampleRate, duration, channels: 1 }
  }
  log.debug(`Stale legacy waveform sample rate for ${mediaId}; clearing ${sampleRate}Hz cache`)
  await deleteWaveform(mediaId)
  return null
}

function keep(mediaId: string, sound: SoundPeaks): CachedWaveform {
  return adopt(mediaId, makeCachedWaveform(sound, true))
}

/** A coarse waveform that comes late never takes the place of a finer one. */
function adopt(mediaId: string, waveform: CachedWaveform): CachedWaveform {
  const known = waveforms.get(mediaId)
  // The caller gets the finer one too, and listeners hear nothing. At equal rates the newcomer
  // replaces the old.
  if (known && known.sampleRate > waveform.sampleRate) return known
  waveforms.set(mediaId, waveform)
  for (const listener of listenersByMedia.get(mediaId) ?? []) listener(waveform)
  return waveform
}

function wholeInMemory(mediaId: string): CachedWaveform | null {
  const known = waveforms.get(mediaId)
  // The storage rate is the only mark that tells a whole waveform from an overview.
  return known?.sampleRate === WAVEFORM_STORAGE_RATE ? known : null
}

async function saveFile(mediaId: string, sound: SoundPeaks): Promise<void> {
  const { peaks, sampleRate, duration, channels } = sound
  const levels = generateMultiResolution(peaks, sampleRate, duration, channels)
  await waveformFiles.save(mediaId, { duration, channels, levels })
  // Only after the save: levels forgotten earlier could be read again from the old file and kept.
  forgetLevels(mediaId)
}

/** In the background, one after the other for a medium; nothing once the medium is cleared. */
function store(mediaId: string, what: string, save: (life: AbortSignal) => Promise<void>): void {
  // Taken now, not once the lock is held: after clearMedia, workOf would give a new record whose
  // signal isn't aborted, and the old peaks would be stored again.
  const { signal } = workOf(mediaId).ending
  withMediumLock(mediaId, async () => {
    if (!signal.aborted) await save(signal)
  }).catch((error) => {
    if (!isAbortError(error)) log.warn(`Failed to persist waveform ${what} for ${mediaId}`, error)
  })
}

/** True once there is a file, if need be the workspace's copy. */
async function ensureFile(mediaId: string): Promise<boolean> {
  let isThere = false
  await withMediumLock(mediaId, async () => {
    // Under the lock, so that the copy can't cross a save or a delete of the same medium.
    isThere =
      (await waveformFiles.getMetadata(mediaId)) !== null ||
      (await waveformFiles.hydrateFromWorkspace(mediaId))
  })
  return isThere
}

async function withMediumLock(mediaId: string, task: () => Promise<void>): Promise<void> {
  await withScopedLock(currentWorkspaceScope(), `waveform:${mediaId}`, task)
}

function forgetLevels(mediaId: string): void {
  WAVEFORM_LEVEL_RATES.forEach((_, level) => {
    const key = levelKey(mediaId, level)
    displayLevels.delete(key)
    // Reads still running began with the old file, so later callers must not join them.
    workByMedia.get(mediaId)?.running.delete(key)
  })
}

function levelKey(mediaId: string, level: number): string {
  return `${mediaId}:${level}`
}

function workOf(mediaId: string): MediumWork {
  // A record is made on first use and stays until clearMedia or dispose, even when nothing runs.
  const known = workByMedia.get(mediaId)
  if (known) return known
  const work: MediumWork = { ending: new AbortController(), running: new Map(), whole: null }
  workByMedia.set(mediaId, work)
  return work
}

function share(
  { running }: MediumWork,
  key: string,
  make: () => Promise<CachedWaveform | null>,
): Promise<CachedWaveform | null> {
  const known = running.get(key)
  if (known) return known
  const made = make().finally(() => {
    // forgetLevels may have removed this entry and a newer run taken the key. Failures are removed
    // as well, so the next call tries again.
    if (running.get(key) === made) running.delete(key)
  })
  running.set(key, made)
  return made
}

function abortedError(): DOMException {
  // Carries the name the platform gives its own aborts, so that it can be told from a real
  // failure.
  return new DOMException('The waveform is no longer needed', 'AbortError')
}
