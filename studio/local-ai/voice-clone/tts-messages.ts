import type { AudioChunk } from './records'

export const CLIENT_SOURCE = 'quobrix-studio-moss-tts-client'
export const HOST_PAGE_SOURCE = 'quobrix-studio-moss-tts-host'
export const WORKER_SOURCE = 'quobrix-studio-moss-tts-worker'

/** Where the model store keeps the files. */
export const MODEL_STORE_KEY = 'quobrix-studio-moss-tts'

export interface TtsRequestMessage {
  source: typeof CLIENT_SOURCE
  requestId: string
  action: 'warmup' | 'synthesize' | 'dispose'
  /** 4 when left out. */
  threadCount?: number
  text?: string
  voiceName?: string
}

export interface SerializedAudioChunk {
  sampleRate: number
  channels: number
  isPause: boolean
  /** Floats, one buffer a channel. */
  buffers: ArrayBuffer[]
}

export interface SynthesisAnswer {
  status: 'completed'
  textChunkCount: number
  audioChunks: SerializedAudioChunk[]
}

type TtsResult = SynthesisAnswer | { status: 'ready' } | { status: 'disposed' }

export type TtsAnswerMessage = { source: typeof HOST_PAGE_SOURCE | typeof WORKER_SOURCE } & (
  | { type: 'ready' }
  | { type: 'progress'; requestId: string; stage: string }
  | { type: 'response'; requestId: string; ok: true; data: TtsResult }
  | { type: 'response'; requestId: string; ok: false; error: string }
)

export function serializeChunk({
  sampleRate,
  channels,
  isPause,
  chunkData,
}: AudioChunk): SerializedAudioChunk {
  const buffers = chunkData.map(({ buffer }) => buffer)
  return { sampleRate, channels, isPause: isPause === true, buffers }
}
