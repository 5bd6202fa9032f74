/*
 * Measures the project's video and audio files and stores the results in a shot log, or, when a
 * call carries notes, only writes those into shots already logged. A measuring call holds a lock
 * per project while it picks assets, reads the log, reuses or measures a record for each asset,
 * merges the records into the log and sums them up. Shots of a video are also kept per asset as
 * soon as they are measured, apart from the log. Words and descriptions are joined to the shots
 * anew on each such call, so they can change without another measurement.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { workspaceFileScope } from '@/storage/session'
import { keptMeasures } from '@/storage/workspace/kept-measures'
import { readMediaAnalysis } from '@/storage/workspace/visual-captions'
import { withWorkspaceLock } from '@/storage/workspace/workspace-files'
import { getCorrectedTranscript } from '@/text/speech/corrections'
import { refuseInvalid } from '../core/errors'
import type { AssetReadSet, HandlerContext, ShotLog, ShotLogRecord, ShotRecord, ToolResult } from '../records'
import { openAssetReadSet } from './asset-read-set'
import { describeShotLogRecord } from './shot-lines'
import { changeShotLog, readShotLog, SHOT_LOG_PATH } from './shot-log'
import { keepNotes, sharedSeconds } from './shot-notes'
import { understandVideoShots } from './shots'

/** Raise it when stored shots no longer fit. */
const RECORD_VERSION = 1
/**
 * Limits only a call that names no assets; a list of ids is taken whole.
 */
const MAX_ASSETS = 24
/**
 * Limits the answer alone; the log still holds the rest.
 */
const MAX_LINES = 200
const MAX_SKIPPED_TEXT = 200

/**
 * Each asset of a call ends up in exactly one of the three lists. `reused` counts those among
 * `records` that came from the log.
 */
interface Understood {
  records: ShotLogRecord[]
  reused: number
  skipped: MediaMetadata[]
  /** Those that can't be decoded. */
  failed: MediaMetadata[]
}

const logger = createLogger('UnderstandMedia')
/** The log is written once a call; what a stopped one has measured is found by the next. */
const keptShots = keptMeasures<{ version: number; shots: ShotRecord[] }>('shots.json', RECORD_VERSION)

/** Logs what the project's footage and music hold, without pictures. */
export async function understandMedia(
  { args: { assetIds, refresh, notes }, scope }: ToolCall<'understand_media'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  const { projectId } = scope
  signal.throwIfAborted()
  // Notes end the call here: `assetIds` and `refresh` have no effect beside them, and nothing is
  // measured.
  if (notes) {
    await changeShotLog(projectId, (log) => {
      for (const { assetId, shot, text } of notes) shotOf(log, assetId, shot).note = text
    })
    return { summary: `Saved ${counted(notes.length, 'note')} to ${SHOT_LOG_PATH}.` }
  }
  const understand = async () => {
    const library = MediaLibraryStore.getState().mediaItems.filter(({ mimeType }) => kindOf(mimeType))
    // An empty list of ids counts as a choice and stays empty; only a missing one falls back to
    // the library.
    const chosen = assetIds ?? library.slice(0, MAX_ASSETS).map(({ id }) => id)
    const assets = openAssetReadSet(scope, chosen, signal)
    try {
      // This reading of the log serves to decide what can be reused. Measuring may take long, so
      // the write below works on the log that `changeShotLog` hands over, not on this one.
      const understood = await understandAssets(await readShotLog(projectId), assets, refresh)
      const records = await changeShotLog(projectId, (log) => logRecords(log, understood.records), assets)
      // The records returned by `logRecords` replace the measured ones, so that the answer shows
      // the notes too. With 30 library files and no ids, 24 are taken and `leftOut` is 6.
      return resultOf({ ...understood, records, leftOut: assetIds ? 0 : library.length - chosen.length })
    } finally {
      assets.dispose()
    }
  }
  // A second call finds what the first has measured.
  return withWorkspaceLock(
    `understand-media:${projectId}`,
    understand,
    workspaceFileScope(undefined, { signal }),
  )
}

/** Puts fresh records into the log. Notes may have come since they were measured. */
function logRecords(log: ShotLog, records: readonly ShotLogRecord[]): ShotLogRecord[] {
  return records.map((record) => {
    // Audio records have no shots; for them this stays undefined and the spread below adds
    // nothing.
    const shots = record.shots && keepNotes(record.shots, log.assets[record.assetId]?.shots ?? [])
    const logged = { ...record, ...(shots && { shots }) }
    log.assets[record.assetId] = logged
    return logged
  })
}

/**
 * Gives "video" for "video/mp4" and undefined for "image/png", so it serves both as a filter and
 * as the `kind` of a record.
 */
function kindOf(mimeType: string): string | undefined {
  return /^(video|audio)\//.exec(mimeType)?.[1]
}

/**
 * Works through the assets one at a time. `assertCurrent` runs after each wait, before the outcome
 * is used, so a result that came too late is not recorded.
 */
async function understandAssets(
  log: ShotLog,
  { assets, signal, assertCurrent }: AssetReadSet,
  refresh: boolean,
): Promise<Understood> {
  const records: ShotLogRecord[] = []
  const skipped: MediaMetadata[] = []
  const failed: MediaMetadata[] = []
  let reused = 0
  for (const media of assets) {
    const kind = kindOf(media.mimeType)
    if (!kind || MediaLibraryStore.getState().brokenMediaIds.includes(media.id)) {
      skipped.push(media)
      continue
    }
    const known = log.assets[media.id]
    // A record of another version is measured again, as is one that was never logged or any under
    // `refresh`.
    const isCurrent = !refresh && known?.version === RECORD_VERSION
    const record = isCurrent ? known : await measureAsset(media, kind, refresh, signal).catch(unreadable)
    assertCurrent()
    if (!record) {
      failed.push(media)
      continue
    }
    // Shots found in the kept measures don't count as reused, only whole records from the log do.
    if (isCurrent) reused++
    const logged = await withWords(record, signal)
    assertCurrent()
    records.push(logged)
  }
  return { records, reused, skipped, failed }
}

/**
 * Turns a failure into null, so one bad file lands in `failed` and the others go on. An abort is
 * thrown again; otherwise stopping the call would look like a broken file.
 */
function unreadable(error: unknown): null {
  if (isAbortError(error)) throw error
  logger.warn('A file could not be understood', error)
  return null
}

async function measureAsset(
  media: MediaMetadata,
  kind: string,
  refresh: boolean,
  signal: AbortSignal,
): Promise<ShotLogRecord> {
  const { id, fileName, duration } = media
  const record = { version: RECORD_VERSION, assetId: id, file: fileName, kind, duration }
  if (kind === 'video') {
    // Reached when the log has no current record, for example after a call that stopped before its
    // write. `refresh` passes over the kept shots and replaces them below.
    const kept = refresh ? null : await keptShots.get(id)
    if (kept) return { ...record, shots: kept.shots }
    const shots = await understandVideoShots(media, signal)
    await keptShots.put(id, { version: RECORD_VERSION, shots })
    return { ...record, shots }
  }
  // Music is summed up by tempo, sections and the number of downbeats, which stands for the bars.
  const { tempo, downbeats, sections } = await readAudioAnalysis(id, signal)
  const { bpm, confidence } = tempo
  return { ...record, music: { bpm, confidence, bars: downbeats.length, sections } }
}

/** What was said and described since goes with the shots, also with those measured earlier. */
async function withWords(record: ShotLogRecord, signal: AbortSignal): Promise<ShotLogRecord> {
  if (!record.shots) return record
  // A transcript or analysis that fails to load only leaves its part out; the shots remain useful
  // without it.
  const unlessAborted = (error: unknown) => {
    if (isAbortError(error)) throw error
    return null
  }
  const transcript = await getCorrectedTranscript(record.assetId, signal).catch(unlessAborted)
  const analysis = await readMediaAnalysis(record.assetId, signal).catch(unlessAborted)
  // A segment without single words stands in as one long word, placed by its own start.
  const spoken = transcript?.segments.flatMap(({ words, ...segment }) => words ?? [segment]) ?? []
  return {
    ...record,
    shots: record.shots.map(({ words: _, description: _description, ...shot }) => {
      // The end is exclusive, so a word that starts right on a cut goes to the later shot alone.
      // With shots 0–4 and 4–9, a word at 4.0 belongs to the second.
      const isInside = (time: number) => time >= shot.start && time < shot.end
      const words = spoken.filter(({ start }) => isInside(start)).map(({ text }) => text.trim())
      // The scene that shares the most time wins. For a shot of 2–6 s, a scene of 0–3 shares 1 s
      // and one of 3–10 shares 4 − 1 = 3 s, so the second describes it.
      const [scene] = (analysis?.scenes ?? [])
        .filter((seen) => sharedSeconds(seen, shot) > 0)
        .sort((one, other) => sharedSeconds(other, shot) - sharedSeconds(one, shot))
      // The old words and description were dropped while unpacking the shot; without that, text
      // since removed from the transcript would linger.
      return {
        ...shot,
        ...(words.length > 0 && { words: words.join(' ') }),
        ...(scene && { description: scene.description }),
      }
    }),
  }
}

function resultOf({
  records,
  reused,
  skipped,
  failed,
  leftOut,
}: Understood & { leftOut: number }): ToolResult {
  const lines = records.flatMap(describeShotLogRecord)
  const shots = records.flatMap((record) => record.shots ?? [])
  const summary = [
    `Logged ${counted(shots.length, 'shot')} in ${counted(records.length, 'asset')} (${reused} reused) to ${SHOT_LOG_PATH}.`,
    ...(leftOut > 0 ? [`${leftOut} more assets were left out; name them with --asset-ids.`] : []),
    ...(skipped.length > 0 ? [`Skipped (not video or audio, or missing): ${namesOf(skipped)}.`] : []),
    ...(failed.length > 0 ? [`Could not be read: ${namesOf(failed)}.`] : []),
    ...(shots.some(({ description, note }) => !description && !note)
      ? ['To see shots without a description: look sheet --target shots.']
      : []),
  ]
  // With 260 lines, `lines` carries the first 200 and `more` speaks of the other 60.
  return {
    summary: summary.join(' '),
    data: {
      log: SHOT_LOG_PATH,
      lines: lines.slice(0, MAX_LINES),
      ...(lines.length > MAX_LINES && { more: `${lines.length - MAX_LINES} more lines in ${SHOT_LOG_PATH}` }),
      assets: records.map(({ assetId, file, kind, shots: own }) => ({
        assetId,
        file,
        kind,
        ...(own && { shots: own.length }),
      })),
    },
  }
}

/**
 * File names come from outside, so each goes through `outsideText` before the joined list is cut.
 */
function namesOf(assets: readonly MediaMetadata[]): string {
  return cutText(assets.map(({ fileName }) => outsideText(fileName)).join(', '), MAX_SKIPPED_TEXT)
}

/**
 * Returns the shot object inside the log, not a copy: the caller sets `note` on it to change the
 * log.
 */
function shotOf(log: ShotLog, assetId: string, number: number): ShotRecord {
  const shot = log.assets[assetId]?.shots?.find(({ n }) => n === number)
  return shot ?? refuseInvalid(`Asset ${assetId} has no shot ${number} in the log. Understand it first.`)
}
