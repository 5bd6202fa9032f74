/*
 * Keeps waveforms as files: one for the whole medium with its levels, and separate ones for
 * stretches, whose names tell their rate and place. Reading a whole waveform goes through
 * `openWaveform`, which loads the header and level index, and then `readPeaks`, which fetches just
 * the wanted bytes. Stretches are found through a short-lived listing of the folder that saving
 * and deleting also keep up to date. Most reads run inside `absorb` or `readSound`, which turn a
 * failure into a fallback value but let a closed scope throw; `save` and `saveRange` pass failures
 * on.
 */
import { groupBy } from '@/base/group-by'
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { assertStorageSegment, PRIVATE_CACHES, workspaceWaveformPath } from '@/storage/workspace/paths'
import {
  createCacheFileAccess,
  currentWorkspaceScope,
  readScopedFile,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { listWorkspaceEntries, readDirectoryFiles, removeEntry } from '@/storage/workspace/workspace-files'
import { peakWidth, type SoundPeaks, type WaveformLevel } from './peaks'
import {
  encodeRangeFile,
  encodeWaveformFile,
  getRangeFileName,
  HEADER_BYTES,
  LEVEL_ENTRY_BYTES,
  parseRangeFileName,
  RANGE_HEADER_BYTES,
  readHeader,
  readLevelIndex,
  readRangeHeader,
  type WaveformFile,
  type WaveformHeader,
  type WaveformLevelEntry,
} from './waveform-format'

const FOLDER = PRIVATE_CACHES.waveforms
const VALUE_BYTES = Float32Array.BYTES_PER_ELEMENT

/** Then it is read anew, as another tab may have added to it. */
const LISTING_LASTS_MS = 5000

const log = createLogger('WaveformFiles')

/**
 * Shared by all calls. `saveRange` and `delete` change the map inside it in place, so later
 * lookups see their work without reading the folder again; `clearAll` drops it.
 */
let listing: { scopeId: string; since: number; ranges: Promise<Map<string, string[]>> } | null = null

/** Waveforms in private storage, with a copy beside the medium in the workspace. */
export const waveformFiles = {
  /** A finer waveform that is there already stays. */
  async save(mediaId: string, waveform: WaveformFile): Promise<void> {
    // Taken once before the first await, so that both writes belong to the workspace the save
    // began in.
    const scope = currentWorkspaceScope()
    try {
      const stored = await waveformFiles.getMetadata(mediaId)
      // Levels run from finest to coarsest, so the first rate is enough to compare. With 200
      // stored, a waveform at 10 is dropped; with 10 stored, one at 200 replaces it, and so does
      // one at an equal rate. Nothing stored counts as 0.
      const isCoarser = (stored?.levels[0]?.sampleRate ?? 0) > (waveform.levels[0]?.sampleRate ?? 0)
      if (isCoarser) return
      const data = encodeWaveformFile(waveform)
      await writeScopedFile(scope, pathOf(mediaId), data)
      scope.assertCurrent()
      await createCacheFileAccess(scope).write(workspaceWaveformPath(mediaId), data)
      const size = (data.byteLength / 1024).toFixed(1)
      log.debug(`Saved waveform ${mediaId}: ${waveform.levels.length} levels, ${size}KB`)
    } catch (error) {
      log.error(`Failed to save waveform ${mediaId}:`, error)
      throw error
    }
  },

  /** `peaks` begin at time 0; only those of the stretch are kept. */
  async saveRange(
    mediaId: string,
    sound: SoundPeaks & { startTime: number; endTime: number },
  ): Promise<void> {
    const { peaks, sampleRate, channels, startTime, endTime } = sound
    if (sampleRate <= 0 || endTime <= startTime || peaks.length === 0) return
    const width = peakWidth(channels)
    // Rounded outwards to whole moments: 1.234 to 1.5 s at 100 a second gives start 123 and end
    // 150, hence 27 moments and a name ending in `.range.100-123-27.bin`. The end also stops at
    // the peaks there are.
    const start = Math.max(0, Math.floor(startTime * sampleRate))
    const end = Math.min(Math.floor(peaks.length / width), Math.ceil(endTime * sampleRate))
    if (end <= start) return
    const stretch = peaks.subarray(start * width, end * width)
    const name = getRangeFileName(assertStorageSegment(mediaId), sampleRate, start, end - start)
    const scope = currentWorkspaceScope()
    await writeScopedFile(scope, `${FOLDER}/${name}`, encodeRangeFile({ ...sound, peaks: stretch }, start))
    const ranges = await listRanges(scope)
    // The listing may have been read before this file was written, so the name is added by hand.
    // The set keeps it from standing there twice when the folder was read afterwards.
    ranges.set(mediaId, [...new Set(ranges.get(mediaId)).add(name)])
  },

  /** Brings the copy in the workspace back into private storage; false when there is none. */
  async hydrateFromWorkspace(mediaId: string): Promise<boolean> {
    const scope = currentWorkspaceScope()
    const hydrate = async () => {
      const copy = await createCacheFileAccess(scope).read(workspaceWaveformPath(mediaId))
      // An empty copy counts as none, so it does not overwrite the private file.
      if (!copy?.size) return false
      await writeScopedFile(scope, pathOf(mediaId), copy)
      log.debug(`Hydrated waveform ${mediaId} from workspace`)
      return true
    }
    return absorb(scope, false, hydrate, (error) =>
      log.warn(`hydrateFromWorkspace(${mediaId}) failed`, error),
    )
  },

  async getMetadata(
    mediaId: string,
  ): Promise<{ header: WaveformHeader; levels: WaveformLevelEntry[] } | null> {
    const scope = currentWorkspaceScope()
    // A cut-off index gives null here too, but unlike `getLevel` this leaves the file in place.
    return absorb(scope, null, async () => (await openWaveform(scope, mediaId)) ?? null)
  },

  /** A damaged file goes, so that it is made anew. */
  getLevel(mediaId: string, level: number): Promise<(WaveformLevel & { channels: number }) | null> {
    return readSound(mediaId, `Failed to get waveform level ${level} for ${mediaId}:`, async (waveform) => {
      if (level >= waveform.header.levelCount) return null
      const { sampleRate, sampleCount } = waveform.levels[level]!
      const peaks = await readPeaks(waveform, level, 0, sampleCount)
      return { sampleRate, peaks, channels: waveform.header.channels }
    })
  },

  getLevelRange(
    mediaId: string,
    level: number,
    startSeconds: number,
    endSeconds: number,
  ): Promise<(WaveformLevel & { startSample: number }) | null> {
    return readSound(mediaId, `Failed to get waveform range for ${mediaId}:`, async (waveform) => {
      if (level >= waveform.header.levelCount) return null
      const { sampleRate, sampleCount } = waveform.levels[level]!
      const startSample = Math.max(0, Math.floor(startSeconds * sampleRate))
      // At 50 moments a second, 1 to 2 s gives start 50 and count 50. The peaks are not padded to
      // time 0, so the caller needs `startSample` to place them. A stretch that begins past the
      // last moment gives null.
      const count = Math.min(sampleCount, Math.ceil(endSeconds * sampleRate)) - startSample
      if (count <= 0) return null
      return { sampleRate, startSample, peaks: await readPeaks(waveform, level, startSample, count) }
    })
  },

  async getAllLevels(mediaId: string): Promise<WaveformFile | null> {
    const scope = currentWorkspaceScope()
    return absorb(scope, null, async () => {
      const waveform = await openWaveform(scope, mediaId)
      if (!waveform) return null
      const levels = waveform.levels.map(async ({ sampleRate, sampleCount }, level) => ({
        sampleRate,
        peaks: await readPeaks(waveform, level, 0, sampleCount),
      }))
      const { duration, channels } = waveform.header
      // The levels are read side by side, and one that fails makes the whole result null.
      return { duration, channels, levels: await Promise.all(levels) }
    })
  },

  /** A stored stretch that covers the wanted one; its peaks begin at time 0. */
  async getCachedRange(
    mediaId: string,
    sampleRate: number,
    startSeconds: number,
    endSeconds: number,
  ): Promise<SoundPeaks | null> {
    const scope = currentWorkspaceScope()
    return absorb(scope, null, async () => {
      const start = Math.floor(startSeconds * sampleRate)
      for (const name of (await listRanges(scope)).get(mediaId) ?? []) {
        const range = parseRangeFileName(name)!
        // The name alone rules out another rate or a later beginning without opening the file.
        // Whether the stretch reaches far enough is judged in `readRange`, which needs the
        // duration from the header.
        if (range.sampleRate !== sampleRate || range.startSample > start) continue
        const sound = await readRange(scope, name, endSeconds)
        if (sound) return sound
      }
      return null
    })
  },

  /** The waveform, its stretches and the copy in the workspace. */
  async delete(mediaId: string): Promise<void> {
    const scope = currentWorkspaceScope()
    await absorb(scope, undefined, async () => {
      const root = await scope.getRoot()
      const ranges = await listRanges(scope)
      const names = [`${assertStorageSegment(mediaId)}.bin`, ...(ranges.get(mediaId) ?? [])]
      // Taken from the listing before the files go, so that a lookup meanwhile is not offered
      // their names.
      ranges.delete(mediaId)
      // One removal that fails does not stop the others.
      await Promise.allSettled(names.map((name) => removeEntry(root, [FOLDER, name])))
    })
    // Outside `absorb`: it runs even when clearing private storage failed, and its own failure
    // reaches the caller.
    await createCacheFileAccess(scope).remove(workspaceWaveformPath(mediaId))
  },

  async getStorageUsage(): Promise<{ count: number; totalBytes: number }> {
    const scope = currentWorkspaceScope()
    return absorb(scope, { count: 0, totalBytes: 0 }, async () => {
      const files = await readDirectoryFiles(await scope.getRoot(), [FOLDER])
      // Stretches end in `.bin` as well, so a medium with a whole waveform and two stretches
      // counts as three.
      const sizes = files.flatMap(({ name, blob }) => (name.endsWith('.bin') ? [blob.size] : []))
      return { count: sizes.length, totalBytes: sizes.reduce((total, size) => total + size, 0) }
    })
  },

  async clearAll(): Promise<void> {
    const scope = currentWorkspaceScope()
    const clear = async () => {
      const root = await scope.getRoot()
      const files = await listWorkspaceEntries(root, [FOLDER])
      listing = null
      for (const { name } of files) {
        // Checked before each removal, so that clearing stops once the scope has closed.
        scope.assertCurrent()
        await removeEntry(root, [FOLDER, name])
        // Stretches have no copy in the workspace. For a whole waveform the name without its
        // ending is the media id, as `clip.bin` gives `clip`.
        if (!name.endsWith('.bin') || parseRangeFileName(name)) continue
        await createCacheFileAccess(scope).remove(workspaceWaveformPath(name.slice(0, -'.bin'.length)))
      }
      log.debug(`Cleared ${files.length} waveforms from OPFS`)
    }
    await absorb(scope, undefined, clear, (error) => log.error('Failed to clear waveforms:', error))
  },
}

/** The names of stored stretches by medium. The files of thousands of media lie in one folder. */
function listRanges(scope: StorageScope): Promise<Map<string, string[]>> {
  const isFresh = listing?.scopeId === scope.id && performance.now() - listing.since < LISTING_LASTS_MS
  if (listing && isFresh) return listing.ranges
  const list = async () => {
    const files = await listWorkspaceEntries(await scope.getRoot(), [FOLDER])
    const names = files.map(({ name }) => name).filter(parseRangeFileName)
    return groupBy(names, (name) => parseRangeFileName(name)!.mediaId)
  }
  // The promise is stored at once rather than its result, so calls that come while the folder is
  // being read share that one reading.
  listing = { scopeId: scope.id, since: performance.now(), ranges: list() }
  return listing.ranges
}

interface OpenWaveform {
  file: File
  header: WaveformHeader
  levels: WaveformLevelEntry[]
}

function pathOf(mediaId: string): string {
  return `${FOLDER}/${assertStorageSegment(mediaId)}.bin`
}

/** Undefined when there is none. Throws a `RangeError` when its index is cut off. */
async function openWaveform(scope: StorageScope, mediaId: string): Promise<OpenWaveform | undefined> {
  const file = await readScopedFile(scope, pathOf(mediaId))
  const header = file && readHeader(await file.slice(0, HEADER_BYTES).arrayBuffer())
  if (!header) return undefined
  const { levelCount } = header
  // Reads the header and index without the peaks: with three levels, 48 + 3 * 12 = 84 bytes. A
  // shorter file gives a shorter buffer, on which `readLevelIndex` throws.
  const index = await file.slice(0, HEADER_BYTES + LEVEL_ENTRY_BYTES * levelCount).arrayBuffer()
  scope.assertCurrent()
  return { file, header, levels: Array.from({ length: levelCount }, (_, at) => readLevelIndex(index, at)) }
}

async function readPeaks(
  { file, header, levels }: OpenWaveform,
  level: number,
  start: number,
  count: number,
): Promise<Float32Array<ArrayBuffer>> {
  const frameBytes = peakWidth(header.channels) * VALUE_BYTES
  // `start` and `count` are moments, not values. With two values a moment, moment 50 lies 50 * 8 =
  // 400 bytes after the level's offset.
  const from = levels[level]!.offset + start * frameBytes
  const to = from + count * frameBytes
  // Slicing a file past its end gives fewer bytes without an error. The check turns that into the
  // `RangeError` that `readSound` takes for damage.
  if (to > file.size) throw new RangeError('The waveform file ends too early')
  return new Float32Array(await file.slice(from, to).arrayBuffer())
}

/** Null when it ends before the wanted time, unless the medium does too. */
async function readRange(scope: StorageScope, name: string, endSeconds: number): Promise<SoundPeaks | null> {
  const file = await readScopedFile(scope, `${FOLDER}/${name}`)
  const bytes = await file?.arrayBuffer()
  const header = bytes && readRangeHeader(bytes)
  if (!header) return null
  const { duration, channels, sampleRate, startSample, sampleCount } = header
  const end = startSample + sampleCount
  const width = peakWidth(channels)
  const isWhole = bytes.byteLength === RANGE_HEADER_BYTES + sampleCount * width * VALUE_BYTES
  // One moment short is accepted: for a wanted end of 13 s at 100 a second, the stretch must reach
  // at least moment 1299. A file whose length does not fit its header is refused.
  if (!isWhole || end < Math.min(endSeconds, duration) * sampleRate - 1) return null
  // Zeros fill the time before the stretch, so that an index still equals time times rate. Those
  // zeros are not measured silence.
  const peaks = new Float32Array(end * width)
  peaks.set(new Float32Array(bytes, RANGE_HEADER_BYTES), startSample * width)
  return { peaks, duration, channels, sampleRate }
}

async function readSound<Result>(
  mediaId: string,
  failure: string,
  read: (waveform: OpenWaveform) => Promise<Result | null>,
): Promise<Result | null> {
  const scope = currentWorkspaceScope()
  try {
    const waveform = await openWaveform(scope, mediaId)
    const result = waveform ? await read(waveform) : null
    scope.assertCurrent()
    return result
  } catch (error) {
    scope.assertCurrent()
    // A `RangeError` stands for a file that is too short, and the medium's stretches and workspace
    // copy go with it. After another error the files stay. The scope is checked first, so nothing
    // is deleted once it has closed.
    if (!(error instanceof RangeError)) {
      log.error(failure, error)
      return null
    }
    await waveformFiles
      .delete(mediaId)
      .catch((reason) => log.warn(`Failed to delete corrupted waveform cache for ${mediaId}`, reason))
    return null
  }
}

/** A failure leaves the fallback, unless the scope has closed. */
async function absorb<Result>(
  scope: StorageScope,
  fallback: Result,
  work: () => Promise<Result>,
  report?: (error: unknown) => void,
): Promise<Result> {
  try {
    // Awaited inside the `try`, as a returned promise would reject past the `catch`. When the
    // check after it throws, the one in the `catch` throws again, and so a closed scope reaches
    // the caller instead of the fallback.
    const result = await work()
    scope.assertCurrent()
    return result
  } catch (error) {
    scope.assertCurrent()
    report?.(error)
    return fallback
  }
}
