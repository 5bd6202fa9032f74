import { missingPort } from '@/base/missing-port'
import { TextError } from '@/base/text-error'
import type { SourceRange } from '@/storage/records'
import type { LevelTrack } from './quiet-pauses'

/** What a recogniser heard; seconds of the medium. */
export interface SpeechSegment {
  text: string
  start: number
  end: number
  words: { text: string; start: number; end: number; confidence?: number }[]
}

export interface SpeechRecognizer {
  transcribe(
    file: File | Blob,
    options: {
      model: string
      /** Found out by the model when absent. */
      language?: string
      quantization?: string
      outputMode?: string
      durationSeconds?: number
      sourceRange?: SourceRange
      signal?: AbortSignal
      onProgress?(event: TranscriptionProgress): void
      /** Told once it is found out. */
      onLanguage?(language: string): void
    },
  ): { collect(): Promise<SpeechSegment[]> }
}

export interface TranscriptionProgress {
  /** `decoding`, `downloading` or `transcribing`. */
  stage: string
  /** From 0 to 1. */
  progress: number
}

/** The model could not be loaded, or is too large for this device. */
export class ModelUnavailableError extends TextError {
  override name = 'ModelUnavailableError'
}

interface SpeechPorts {
  /** One channel of a stretch of a file or address; null without sound. */
  decodeMono(
    source: Blob | string,
    startSeconds: number,
    durationSeconds: number,
  ): Promise<{ samples: Float32Array; rate: number } | null>
  /** How loud these stretches are, away from the page's thread; null without sound. */
  soundLevels(source: string, spans: readonly SourceRange[], signal?: AbortSignal): Promise<LevelTrack | null>
  conformedAudio(mediaId: string): Promise<Blob>
  speechRecognizer: SpeechRecognizer
  /** How well each label fits a sound, 0 to 1. */
  classifyAudio(
    samples: Float32Array,
    rate: number,
    labels: readonly string[],
  ): Promise<{ label: string; score: number }[]>
}

/** What the speech tools need of later folders; filled at the page's start. */
export const speechPorts: SpeechPorts = {
  decodeMono: async () => null,
  soundLevels: async () => null,
  conformedAudio: missingPort('conformedAudio'),
  speechRecognizer: { transcribe: missingPort('speechRecognizer') },
  classifyAudio: async () => [],
}
