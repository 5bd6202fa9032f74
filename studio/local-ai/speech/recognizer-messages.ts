import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { SourceRange } from '@/storage/records'
import type { SpeechSegment, TranscriptionProgress } from '@/text/speech/ports'

export interface RecognizerSettings {
  modelId: string
  /** `hybrid` when left out. */
  quantization?: string
  /** Found out by the model when absent. */
  language?: string
  /** Writes English whatever is spoken. */
  isTranslated?: boolean
  /** Of the medium, to tell how far the work is. */
  range: SourceRange
}

export type RecognizerRequest =
  /** Brings the decoded sound; the worker tells on it how many chunks it has still to hear. */
  | { type: 'port'; port: MessagePort }
  | ({ type: 'init' } & RecognizerSettings)
  | { type: 'pause' }
  | { type: 'resume' }

export interface SpeechProgressEvent extends TranscriptionProgress {
  stage: 'downloading' | 'transcribing'
  receivedBytes?: number
  totalBytes?: number
  fromCache?: boolean
  /** Begun again after a copy that could not be used. */
  restarted?: true
}

export type RecognizerAnswer =
  | { type: 'progress'; event: SpeechProgressEvent }
  | { type: 'segment'; segment: SpeechSegment }
  /** What is spoken, where nobody said it. */
  | { type: 'language'; language: string }
  | { type: 'done' }
  /** The model itself could not be loaded, or does not fit. */
  | ({ type: 'error'; isModelUnavailable: boolean } & Reason)
