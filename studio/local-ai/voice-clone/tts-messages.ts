import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { AudioChunk, CodeFrame } from './records'

export const CLIENT_SOURCE = 'quobrix-studio-moss-tts-client'
export const HOST_PAGE_SOURCE = 'quobrix-studio-moss-tts-host'
export const WORKER_SOURCE = 'quobrix-studio-moss-tts-worker'

/** Where the model store keeps the files. */
export const MODEL_STORE_KEY = 'quobrix-studio-moss-tts'

export interface TtsRequestMessage {
  source: typeof CLIENT_SOURCE
  requestId: string
  /** `cancel` ends the speech that was asked for under the same id. */
  action: 'warmup' | 'synthesize' | 'learn' | 'cancel' | 'dispose'
  /** 4 when left out. */
  threadCount?: number
  text?: string
  voiceName?: string
  /** A voice that was learnt, in place of one of the model. */
  promptAudioCodes?: readonly CodeFrame[]
  /** The recording to learn a voice from, as the codec takes it. */
  waveform?: Float32Array
}

export interface SerializedAudioChunk {
  sampleRate: number
  channels: number
  isPause: boolean
  /** Floats, one buffer a channel. */
  buffers: ArrayBuffer[]
}

export interface TtsAnswer {
  status: 'completed'
  textChunkCount: number
  audioChunks: SerializedAudioChunk[]
}

type TtsResult =
  | TtsAnswer
  | { status: 'ready' }
  | { status: 'learnt'; promptAudioCodes: CodeFrame[] }
  | { status: 'disposed' }

/** What happens meanwhile; each has a text under `localSpeech.stages`. */
export type CloneStage =
  | { stage: 'file'; name: string; count: number; total: number }
  | { stage: 'warmUp' | 'text' }
  | { stage: 'chunk'; count: number }

export type TtsAnswerMessage = { source: typeof HOST_PAGE_SOURCE | typeof WORKER_SOURCE } & (
  | { type: 'ready' }
  /** The model can speak: its files are there, and it fits in memory. */
  | { type: 'loaded'; requestId: string }
  | ({ type: 'progress'; requestId: string } & CloneStage)
  /** Bytes of all its files. */
  | { type: 'download'; requestId: string; received: number; total: number }
  | { type: 'response'; requestId: string; ok: true; data: TtsResult }
  | { type: 'response'; requestId: string; ok: false; error: Reason }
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
