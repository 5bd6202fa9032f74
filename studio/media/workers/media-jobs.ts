/*
 * Holds what rendering a video needs around the pictures: stopping jobs, a scratch file for the
 * result, an MP4 writer and a copy of the sound. The stream from `ScratchOutputFile` can feed
 * `createInterpolationOutput`, whose output then takes the sound track of
 * `createAudioPassthrough`. Neither of the two starts or finalizes the output; that is left to the
 * caller, who must add the tracks first, because mediabunny accepts none after the start.
 */
import {
  EncodedAudioPacketSource,
  EncodedPacketSink,
  getFirstEncodableVideoCodec,
  type Input,
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
  StreamTarget,
  type VideoCodec,
  VideoSampleSource,
} from 'mediabunny'
import { mediaStartOf } from '@/assets/media-start'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { SCRATCH_FOLDER } from '@/storage/workspace/paths'
import {
  assertStorageSegment,
  removeScopedFile,
  resolveStorageFile,
  scopedWritableStream,
} from '@/storage/workspace/storage-scope'

interface MediaJobQueue {
  cancelAll(): void
}

/** The best first. */
const CODECS: readonly VideoCodec[] = ['avc', 'hevc', 'vp9', 'av1']
const CHUNK_BYTES = 4 * 1024 * 1024

const log = createLogger('MediaJobs')
const queues = new Set<MediaJobQueue>()

/** For work that belongs to the open project. Answers the removal. */
export function registerMediaJobQueue(queue: MediaJobQueue): () => void {
  // A set, so registering the same queue twice still cancels it once.
  queues.add(queue)
  return () => queues.delete(queue)
}

/** Another project opens: what runs stops, and nobody asks for its results any more. */
export function cancelMediaJobs(): void {
  for (const queue of queues) queue.cancelAll()
}

/** The jobs of one worker. */
export class JobCancelRegistry {
  private readonly endings = new Map<string, AbortController>()

  /**
   * One id stands for one running job; it can be used again only after `clear`.
   */
  begin(jobId: string): AbortSignal {
    if (this.endings.has(jobId)) throw new Error('Render job is already running')
    const ending = new AbortController()
    this.endings.set(jobId, ending)
    return ending.signal
  }

  cancel(jobId: string): void {
    // An unknown id is ignored, and a second call changes nothing, since a signal keeps its first
    // reason.
    this.endings.get(jobId)?.abort(new DOMException('Render cancelled', 'AbortError'))
  }

  clear(jobId: string): void {
    // Aborts even a finished job, so that whatever still listens to its signal lets go. Afterwards
    // `throwIfCancelled` knows the id no longer and stays silent; only the signal itself still
    // tells.
    this.cancel(jobId)
    this.endings.delete(jobId)
  }

  throwIfCancelled(jobId: string): void {
    this.endings.get(jobId)?.signal.throwIfAborted()
  }
}

/** The new video of a job, in private storage until the page takes it over. */
export class ScratchOutputFile {
  private owned: { path: string; file: FileSystemWritableFileStream } | null = null

  constructor(private readonly scope: StorageScope) {}

  /**
   * The id becomes part of a path, so it has to pass as a single segment first.
   */
  static pathOf(jobId: string): string {
    return `${SCRATCH_FOLDER}/${assertStorageSegment(jobId)}.mp4`
  }

  async createWritable(jobId: string): Promise<WritableStream> {
    if (this.owned) throw new Error('Scratch output is already owned by a render job')
    const path = ScratchOutputFile.pathOf(jobId)
    const handle = await resolveStorageFile(this.scope, path, { create: true })
    const file = await handle.createWritable()
    // Set only after the file is open: a failure before this leaves the object free for another
    // job.
    this.owned = { path, file }
    return scopedWritableStream(file, this.scope)
  }

  /** Another scope removes it once the job's own has closed. */
  async remove(jobId: string, scope: StorageScope = this.scope): Promise<void> {
    // A job that does not own the file removes nothing, so a late call cannot delete the output of
    // the next one.
    if (this.owned?.path !== ScratchOutputFile.pathOf(jobId)) return
    const { path, file } = this.owned
    // Given up before the first wait, so a second call returns at once.
    this.owned = null
    // Fails when the stream has already been closed, which must not keep the file from being
    // removed.
    await file.abort().catch(() => {})
    await removeScopedFile(scope, path)
  }
}

/** An MP4 with the best codec that this browser writes at the size. */
export async function createInterpolationOutput(
  stream: WritableStream,
  { width, height, fps }: Size & { fps: number },
): Promise<{ output: Output; pictures: VideoSampleSource; codec: VideoCodec }> {
  const codec = await getFirstEncodableVideoCodec([...CODECS], { width, height, quality: QUALITY_HIGH })
  if (!codec) {
    throw new Error(`This browser cannot encode ${width}x${height} video with any of: ${CODECS.join(', ')}.`)
  }
  log.info('Encoding render output', { codec, width, height })
  // Without fast start the index goes to the end of the file, so the media data need not be held
  // in memory. Small writes are gathered into chunks of 4 MiB.
  const output = new Output({
    format: new Mp4OutputFormat({ fastStart: false }),
    target: new StreamTarget(stream, { chunked: true, chunkSize: CHUNK_BYTES }),
  })
  const pictures = new VideoSampleSource({ codec, quality: QUALITY_HIGH })
  output.addVideoTrack(pictures, { frameRate: fps })
  return { output, pictures, codec }
}

interface AudioPump {
  /** Copies the packets up to this second. */
  pumpUntil(seconds: number): Promise<void>
  drain(): Promise<void>
}

/** The sound goes along as it is, without decoding; silence where an MP4 cannot hold it. */
export async function createAudioPassthrough(input: Input, output: Output): Promise<AudioPump> {
  const track = await input.getPrimaryAudioTrack()
  const codec = track && (await track.getCodec())
  if (!track || !codec || !output.format.getSupportedAudioCodecs().includes(codec)) {
    if (track) log.warn('Dropping audio: MP4 cannot carry this codec verbatim', { codec })
    // The caller can pump and drain in the same way whether there is sound or not.
    return { pumpUntil: async () => {}, drain: async () => {} }
  }
  const source = new EncodedAudioPacketSource(codec)
  output.addAudioTrack(source)
  const decoderConfig = (await track.getDecoderConfig()) ?? undefined
  // Sound counts from the start of the media: with a start of 3600 s, a packet at 3600.5 s is
  // written at 0.5 s.
  const start = await mediaStartOf(input)
  const packets = new EncodedPacketSink(track).packets()
  // The packet that was read but not yet written. It outlives a call: with packets at 0, 0.02 and
  // 0.04, `pumpUntil(0.03)` writes two and leaves the third for the next call. Calls must follow
  // one another, or two would write the same packet.
  let next = packets.next()
  const pumpUntil = async (seconds: number) => {
    for (let packet = await next; !packet.done; packet = await next) {
      const timestamp = packet.value.timestamp - start
      if (timestamp > seconds) return
      await source.add(packet.value.clone({ timestamp }), { decoderConfig })
      next = packets.next()
    }
  }
  return { pumpUntil, drain: () => pumpUntil(Number.POSITIVE_INFINITY) }
}
