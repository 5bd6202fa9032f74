import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import type { Tensor } from 'onnxruntime-web/webgpu'
import { outputOf } from '../models/inference-runtime'
import type { AudioChunk, CodeFrame } from './records'
import type { SpeechModels } from './tts-runtime'

type TakeChunk = (chunk: AudioChunk) => void | Promise<void>

/** Sound that is ahead of its playback by less than this is decoded with every new frame. */
const SAFE_LEAD_SECONDS = 0.45

/** From this lead on, so many frames a run: fewer runs, later sound. */
const FRAME_BUDGETS = [
  { lead: 1.1, frames: 8 },
  { lead: 0.55, frames: 4 },
  { lead: 0.2, frames: 2 },
]

const FRAMES_PER_BATCH = 8

/** All frames in one run; null without frames. */
export async function decodeFullAudio(
  models: SpeechModels,
  frames: readonly CodeFrame[],
): Promise<AudioChunk | null> {
  if (frames.length === 0) return null
  const { Tensor: TensorType, sessions, inputs, codec, profile } = models
  const codes = Int32Array.from(frames.flat())
  inputs.codecLength.data[0] = frames.length
  const results = await profile.measure('audio_decode.codec_decode_full_session', () =>
    sessions.codecDecode.run({
      audio_codes: new TensorType('int32', codes, [1, frames.length, frames[0]!.length]),
      audio_code_lengths: inputs.codecLength.tensor,
    }),
  )
  return readAudio(results, codec.codec_config.sample_rate)
}

/** A few frames a run, for sound that does not fit in memory at once. Null without a streaming decoder. */
export async function decodeFullAudioIncremental(
  { codecStream, codec }: SpeechModels,
  frames: readonly CodeFrame[],
  frameBatchSize = FRAMES_PER_BATCH,
): Promise<AudioChunk | null> {
  if (frames.length === 0 || !codecStream) return null
  const { channels, sample_rate: sampleRate } = codec.codec_config
  const pieces: Float32Array[][] = []
  codecStream.reset()
  try {
    for (let start = 0; start < frames.length; start += frameBatchSize) {
      const results = await codecStream.runFrames(frames.slice(start, start + frameBatchSize))
      if (results) pieces.push(readAudio(results, sampleRate).chunkData)
    }
  } finally {
    codecStream.reset()
  }
  return { channels, sampleRate, chunkData: mergeFloat32Chunks(pieces, channels) }
}

/** Seconds of sound that playback has still before it, had it begun with the first chunk; below 0 it ran dry. */
export function computeStreamLeadSeconds(
  emittedSamples: number,
  sampleRate: number,
  firstAudioAt: number | null,
  now: number,
): number {
  if (firstAudioAt === null || !(sampleRate > 0)) return 0
  return emittedSamples / sampleRate - Math.max(0, now - firstAudioAt)
}

export function resolveStreamDecodeFrameBudget(leadSeconds: number): number {
  return FRAME_BUDGETS.find(({ lead }) => leadSeconds >= lead)?.frames ?? 1
}

/** Decodes while the frames still come; what waits and how much goes at a time follows from the lead. */
export class StreamDecoder {
  readonly chunks: AudioChunk[] = []
  private pending: CodeFrame[] = []
  private emittedSamples = 0
  private firstAudioAt: number | null = null

  constructor(
    private readonly models: SpeechModels,
    private readonly onAudioChunk?: TakeChunk,
  ) {
    models.codecStream?.reset()
  }

  async take(frame: CodeFrame, step: number): Promise<void> {
    this.pending.push(frame)
    await this.decodePendingFrames(false, String(step))
  }

  async flush(): Promise<void> {
    await this.decodePendingFrames(true, 'flush')
  }

  private async decodePendingFrames(isForced: boolean, label: string): Promise<void> {
    const { models, pending } = this
    const { sample_rate: sampleRate } = models.codec.codec_config
    const now = performance.now() / 1000
    const lead = computeStreamLeadSeconds(this.emittedSamples, sampleRate, this.firstAudioAt, now)
    const budget = resolveStreamDecodeFrameBudget(lead)
    if (!isForced && lead >= SAFE_LEAD_SECONDS && pending.length < budget) return
    const frames = pending.splice(0, isForced ? pending.length : budget)
    const results = await models.codecStream?.runFrames(frames)
    const chunk = results && readAudio(results, sampleRate)
    const samples = chunk?.chunkData[0]?.length ?? 0
    if (!chunk || samples === 0) return
    this.firstAudioAt ??= performance.now() / 1000
    this.emittedSamples += samples
    this.chunks.push(chunk)
    await this.onAudioChunk?.(chunk)
    await yieldToBrowserEventLoop()
    models.log(
      `Streaming chunk queued step=${label} frames=${frames.length} emitted_samples=${this.emittedSamples}`,
    )
  }
}

/** Copies of each channel's samples from one to another; the channels stand one after the other. */
export function sliceChannelMajorAudio(
  data: Float32Array,
  [, channels = 0, samples = 0]: readonly number[],
  startSample = 0,
  endSample = samples,
): Float32Array<ArrayBuffer>[] {
  const start = Math.max(0, startSample)
  const end = Math.max(start, Math.min(endSample, samples))
  return Array.from(
    { length: channels },
    (_, channel) => new Float32Array(data.subarray(channel * samples + start, channel * samples + end)),
  )
}

function readAudio(results: Record<string, Tensor>, sampleRate: number): AudioChunk {
  const { data, dims } = outputOf(results, 'audio')
  const length = Number(outputOf(results, 'audio_lengths').data[0])
  const chunkData = sliceChannelMajorAudio(data as Float32Array, dims, 0, length)
  return { channels: chunkData.length, sampleRate, chunkData }
}

/** One array a channel from the pieces in their order. */
function mergeFloat32Chunks(
  pieces: readonly Float32Array[][],
  channels: number,
): Float32Array<ArrayBuffer>[] {
  return Array.from({ length: channels }, (_, channel) => {
    const parts = pieces.map((piece) => piece[channel] ?? new Float32Array())
    const merged = new Float32Array(parts.reduce((size, { length }) => size + length, 0))
    let at = 0
    for (const part of parts) {
      merged.set(part, at)
      at += part.length
    }
    return merged
  })
}
