/*
 * Makes a mono Opus file in an Ogg container from the primary audio track of a medium, whole or
 * cut to a range. extractTranscriptionAudio limits the window, moves it onto the timestamps of the
 * file, chooses memory or a workspace file as the target and converts into it. The scope is
 * checked again between the slow steps, so that an ended workspace or signal stops the work. After
 * success the caller owns the result and must dispose of it; after a failure the output is
 * discarded here before the error goes on.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  type InputAudioTrack,
  OggOutputFormat,
  Output,
  Quality,
  StreamTarget,
} from 'mediabunny'
import { mediaLengthOf, mediaStartOf } from '@/assets/media-start'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { SourceRange, StorageScope } from '@/storage/records'
import { removeUnfinishedFile } from '@/storage/workspace/replace-file'
import {
  currentWorkspaceScope,
  jobScope,
  openScopedFolder,
  scopedWritableStream,
} from '@/storage/workspace/storage-scope'

/** A small file with the speech of a medium. */
export interface SpeechAudio {
  blob: Blob
  durationSeconds: number
  /** Of the medium, when only a range of it was asked for. */
  sourceStartSeconds?: number
  /** The sound goes on behind it. */
  truncated: boolean
  /**
   * Deletes the file behind the blob when the sound was written to disk, so call it only once the
   * blob is no longer read. For sound in memory it does nothing.
   */
  dispose(): Promise<void>
}

interface SoundTiming {
  firstTimestamp: number
  sampleRate: number
}

interface SpeechWindow extends SourceRange {
  truncated: boolean
}

interface SpeechOutput {
  target: BufferTarget | StreamTarget
  /** Null when nothing was written. */
  complete(): Promise<Blob | null>
  discard(): Promise<void>
}

const OGG_TYPE = 'audio/ogg'
const SAMPLE_RATE = 48_000
const QUALITY = new Quality({ bitrate: 32_000 })
/** With what the container adds. */
const BYTES_PER_SECOND = 4_200
/**
 * At 4,200 bytes a second this is reached after about 1,997 seconds, so sound over some 33 minutes
 * goes to a file.
 */
const MOST_BYTES_IN_MEMORY = 8 * 1024 ** 2
const CHUNK_BYTES = 1024 ** 2
/** What the caption service takes in one request. */
const LONGEST_SECONDS = 4 * 3600
const FOLDER = 'speech-audio'
/** The sample at the start must not be lost to rounding. */
const START_SLACK_SECONDS = 1e-6

const NO_TRACK = newReason('errors.noSpeechTrack')

const log = createLogger('SpeechAudio')

/** Mono Opus, cut to what is asked for. It ends with the workspace and with the signal. */
export async function extractTranscriptionAudio(
  file: Blob,
  durationSeconds: number,
  sourceRange?: SourceRange,
  signal?: AbortSignal,
): Promise<SpeechAudio> {
  const workspaceScope = currentWorkspaceScope()
  const scope = signal ? jobScope(workspaceScope, signal) : workspaceScope
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS })
  let output: SpeechOutput | null = null
  try {
    // A duration of zero or less counts as unknown, and the file itself is measured.
    const window = boundWindow(
      durationSeconds > 0 ? durationSeconds : await mediaLengthOf(input),
      sourceRange,
    )
    const trim = await trimOf(input, window)
    scope.assertCurrent()
    output = await createOutput(scope, window.end - window.start)
    await convert(input, output.target, trim, scope)
    const blob = await output.complete()
    scope.assertCurrent()
    if (!blob?.size) throw new TextError(newReason('errors.soundUnread'))
    return {
      blob,
      durationSeconds: window.end - window.start,
      ...(sourceRange && { sourceStartSeconds: window.start }),
      truncated: window.truncated,
      dispose: output.discard,
    }
  } catch (error) {
    // Still null when the failure came before there was an output.
    await output?.discard()
    throw error
  } finally {
    input.dispose()
  }
}

/**
 * Without a range, a medium of 20,000 seconds gives 0 to 14,400 and is truncated. A range of 100
 * to 200 in a medium of 150 seconds ends at 150 and is not, because nothing follows there.
 */
function boundWindow(duration: number, range: SourceRange = { start: 0, end: duration }): SpeechWindow {
  const start = Math.max(0, range.start)
  const wanted = Math.min(range.end, duration)
  const end = Math.min(wanted, start + LONGEST_SECONDS)
  return { start, end, truncated: end < wanted }
}

/** In seconds of the file. Sound that begins later than its film has silence before it. */
async function trimOf(input: Input, { start, end }: SpeechWindow): Promise<{ start: number; end: number }> {
  const track = await input.getPrimaryAudioTrack()
  if (!track) throw new TextError(NO_TRACK)
  const [begin, timing] = await Promise.all([mediaStartOf(input), timingOf(track)])
  // The window counts from the start of the medium, but the trim needs file timestamps, so both
  // ends are shifted by it. Rounding down may land before that start, hence the lower bound.
  return { start: Math.max(begin, sampleStartAt(begin + start, timing)), end: begin + end }
}

/** When the sample under a time begins, early enough for it to be taken along. */
export function sampleStartAt(seconds: number, { firstTimestamp, sampleRate }: SoundTiming): number {
  // With a first timestamp of 0 and 48,000 samples a second, 1.00001 seconds is sample 48,000.48,
  // cut to 48,000, which begins at 1 second. The slack then moves that back by a microsecond, and
  // never by more than a quarter of a sample.
  const samples = Math.floor((seconds - firstTimestamp) * sampleRate)
  return firstTimestamp + samples / sampleRate - Math.min(START_SLACK_SECONDS, 0.25 / sampleRate)
}

async function timingOf(track: InputAudioTrack): Promise<SoundTiming> {
  const firstTimestamp = await track.getFirstTimestamp()
  const sampleRate = await track.getSampleRate()
  if (Number.isFinite(firstTimestamp) && sampleRate > 0) return { firstTimestamp, sampleRate }
  throw new TextError(reasonOf('Could not determine the selected audio timing.', 'errors.soundUnread'))
}

async function convert(
  input: Input,
  target: SpeechOutput['target'],
  trim: { start: number; end: number },
  scope: StorageScope,
): Promise<void> {
  const conversion = await Conversion.init({
    input,
    output: new Output({ format: new OggOutputFormat(), target }),
    tracks: 'primary',
    video: { discard: true },
    audio: { codec: 'opus', numberOfChannels: 1, sampleRate: SAMPLE_RATE, quality: QUALITY },
    trim,
    showWarnings: false,
  })
  if (!conversion.isValid || !conversion.utilizedTracks.some((track) => track.isAudioTrack())) {
    throw new TextError(NO_TRACK)
  }
  const cancel = () => void conversion.cancel()
  scope.signal.addEventListener('abort', cancel)
  try {
    // A signal that was aborted before the listener was added fires no event, so the scope is
    // checked once more here.
    scope.assertCurrent()
    await conversion.execute()
  } catch (error) {
    // When the scope has ended, its own error takes the place of the one that the cancelled
    // conversion threw.
    scope.assertCurrent()
    throw error
  } finally {
    scope.signal.removeEventListener('abort', cancel)
  }
}

async function createOutput(scope: StorageScope, seconds: number): Promise<SpeechOutput> {
  if (Math.ceil(seconds * BYTES_PER_SECOND) > MOST_BYTES_IN_MEMORY) {
    try {
      // Awaited here so that a rejection reaches the catch below and memory can take over.
      return await createFileOutput(scope)
    } catch (error) {
      // An ended scope must fail and not go on in memory.
      scope.assertCurrent()
      log.warn('No file could be made for the speech; it stays in memory', error)
    }
  }
  const target = new BufferTarget()
  return {
    target,
    complete: async () => target.buffer && new Blob([target.buffer], { type: OGG_TYPE }),
    discard: async () => {},
  }
}

async function createFileOutput(scope: StorageScope): Promise<SpeechOutput> {
  const folder = await openScopedFolder(scope, FOLDER)
  const name = `${newId()}.ogg`
  const handle = await folder.getFileHandle(name, { create: true })
  // A failed removal is swallowed, so that it can't hide the error that led to it.
  const remove = () => removeUnfinishedFile(folder, name).catch(() => {})
  try {
    const stream = scopedWritableStream(await handle.createWritable(), scope)
    return {
      target: new StreamTarget(stream, { chunked: true, chunkSize: CHUNK_BYTES }),
      async complete() {
        const written = await handle.getFile()
        // The slice spans the whole file and serves to give the blob its type.
        return written.slice(0, written.size, OGG_TYPE)
      },
      async discard() {
        // A locked stream belongs to its writer and would refuse the abort.
        if (!stream.locked) await stream.abort().catch(() => {})
        await remove()
      },
    }
  } catch (error) {
    await remove()
    throw error
  }
}
