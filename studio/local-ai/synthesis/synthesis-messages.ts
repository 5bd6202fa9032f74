/*
 * Types the messages of the synthesis worker: a request goes in, stage reports and finally the
 * speech come out.
 */
import type { SpeechStage } from './speech-model'

export interface SynthesisRequest {
  text: string
  /** Names its style file. */
  voice: string
  language: string
  durationFactor: number
}

export type SynthesisAnswer =
  | ({ type: 'stage' } & (
      | SpeechStage
      | { stage: 'voice' }
      | { stage: 'segment'; count: number; total: number }
    ))
  | { type: 'speech'; wav: Blob; duration: number }
