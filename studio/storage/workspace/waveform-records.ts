/*
 * Keeps the waveform of a medium in its cache folder. A record with peaks becomes two files of one
 * name: the raw peaks in `.bin` and the remaining fields in `.json`; the `meta` record is JSON
 * alone. Peaks are written before their JSON and read after it, so a pair whose second write never
 * happened counts as missing.
 */
import { createLogger } from '@/base/logger'
import type { LegacyWaveformRecord, WaveformBinRecord, WaveformMetaRecord, WaveformRecord } from '../records'
import { currentWorkspaceRoot } from '../session'
import { parseBinId, readBytes } from './binary-records'
import { mediaPath } from './paths'
import { readJson, removeEntry, writeJsonAtomic, writeWorkspaceFile } from './workspace-files'

const log = createLogger('WaveformRecords')

/** Save the `meta` record last: it announces a whole set. */
export async function saveWaveformRecord(record: WaveformRecord): Promise<void> {
  const root = currentWorkspaceRoot()
  const { mediaId } = record
  try {
    if (record.kind === 'meta') {
      await writeJsonAtomic(root, waveformPath(mediaId, 'meta.json'), record)
      return
    }
    // Bin 3 becomes `bin-3.bin` and `bin-3.json`.
    const name = record.kind === 'bin' ? `bin-${record.binIndex}` : 'legacy'
    const { peaks, ...facts } = record
    await writeWorkspaceFile(root, waveformPath(mediaId, `${name}.bin`), peaks)
    await writeJsonAtomic(root, waveformPath(mediaId, `${name}.json`), facts)
  } catch (error) {
    log.error(`saveWaveformRecord(${record.id}) failed`, error)
    throw error
  }
}

/** Removes all records of the medium. */
export async function deleteWaveform(mediaId: string): Promise<void> {
  // Without further names the path is the waveform folder itself, hence the recursive removal.
  await removeEntry(currentWorkspaceRoot(), waveformPath(mediaId), { recursive: true })
}

export async function getWaveformMeta(mediaId: string): Promise<WaveformMetaRecord | null> {
  const path = waveformPath(mediaId, 'meta.json')
  return (await readJson(currentWorkspaceRoot(), path)) as WaveformMetaRecord | null
}

/** The first `count` bins in order; the list ends at the first that is missing. */
export async function getWaveformBins(mediaId: string, count: number): Promise<WaveformBinRecord[]> {
  const bins = await Promise.all(Array.from({ length: count }, (_, index) => readBin(mediaId, index)))
  // The bins are read at once, so later ones may exist behind a gap. With bins 0 and 2 there and 1
  // missing, the answer is bin 0 alone.
  const missing = bins.indexOf(null)
  return (missing < 0 ? bins : bins.slice(0, missing)) as WaveformBinRecord[]
}

export async function getWaveformRecord(id: string): Promise<WaveformRecord | null> {
  // An id that is not a bin's is taken as a medium's id: its `meta` record is preferred, then the
  // legacy one.
  const bin = parseBinId(id)
  if (bin) return readBin(bin.mediaId, bin.binIndex)
  return (await getWaveformMeta(id)) ?? getLegacyWaveform(id)
}

export async function getLegacyWaveform(mediaId: string): Promise<LegacyWaveformRecord | null> {
  return (await readWithPeaks(mediaId, 'legacy')) as LegacyWaveformRecord | null
}

async function readBin(mediaId: string, binIndex: number): Promise<WaveformBinRecord | null> {
  return (await readWithPeaks(mediaId, `bin-${binIndex}`)) as WaveformBinRecord | null
}

async function readWithPeaks(mediaId: string, name: string): Promise<object | null> {
  const root = currentWorkspaceRoot()
  const facts = await readJson(root, waveformPath(mediaId, `${name}.json`))
  // Without the JSON the peaks are not even read. If either file is missing, the whole record is
  // null.
  const peaks = facts && (await readBytes(root, waveformPath(mediaId, `${name}.bin`)))
  return peaks ? { ...(facts as object), peaks } : null
}

function waveformPath(mediaId: string, ...names: string[]): string[] {
  return mediaPath(mediaId, 'cache', 'waveform', ...names)
}
