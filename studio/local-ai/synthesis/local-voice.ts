/*
 * Turns a text into a WAV file by way of a worker that holds the voice model. `generateSpeechFile`
 * checks the text, sends one message, passes stages on as translated lines and wraps the finished
 * sound. When that fails, the runtime's state in the store helps to tell a model or voice that
 * could not be loaded from other errors.
 */
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { ModelWorker } from '../models/model-worker'
import { LocalRuntimeStore } from '../models/runtimes'
import type { SpeechFile } from '../voice-clone/records'
import { speechFileName } from './speech-file-name'
import { detectSpeechLanguage, SPEECH_LANGUAGES } from './speech-language'
import type { SynthesisAnswer, SynthesisRequest } from './synthesis-messages'

export interface SpeechRequest {
  text: string
  /** Of `localVoices`. */
  voice: string
  /** A code of `SPEECH_LANGUAGES`, or "auto". */
  language: string
  /** 1 is the voice's own. */
  speed?: number
  signal?: AbortSignal
  /** A line for the person. */
  onProgress?(stage: string): void
}

/**
 * Also the key under which the store keeps the runtime's state, which is read after a failure.
 */
export const LOCAL_VOICE_RUNTIME = 'supertonic-tts:supertonic-3'

const VOICE_NUMBERS = [1, 2, 3, 4, 5]
/**
 * Stands in where the caller gives no signal, so the code below needs no case for it.
 */
const NEVER = new AbortController().signal

const log = createLogger('Supertonic')

const worker = new ModelWorker<SynthesisRequest, SynthesisAnswer>(
  {
    id: LOCAL_VOICE_RUNTIME,
    feature: 'tts',
    featureLabel: 'Supertonic TTS',
    modelKey: 'supertonic-3',
    modelLabel: 'Supertonic 3',
  },
  () => new Worker(new URL('./synthesis.worker.ts', import.meta.url), { type: 'module' }),
  'voice',
)

/**
 * Gives F1 to F5, then M1 to M5. Labels are translated with each call, so they follow the current
 * language.
 */
export function localVoices(): { id: string; label: string }[] {
  return (['female', 'male'] as const).flatMap((kind) =>
    VOICE_NUMBERS.map((number) => ({
      id: `${kind.charAt(0).toUpperCase()}${number}`,
      label: translate(`localSpeech.voices.${kind}`, { number }),
    })),
  )
}

/** Speaks a text on this device. Texts are spoken one after the other. */
export async function generateSpeechFile(request: SpeechRequest): Promise<SpeechFile> {
  const { voice, language, speed = 1, signal = NEVER, onProgress } = request
  const text = request.text.trim()
  if (typeof window === 'undefined' || typeof WebAssembly === 'undefined') {
    throw new TextError(newReason('errors.speechUnsupported'))
  }
  if (text === '') throw new TextError(newReason('errors.speechNoText'))
  // An unknown voice is not refused here; its id serves as the label.
  const label = localVoices().find(({ id }) => id === voice)?.label ?? voice
  // Speed becomes a factor on the length: 2 gives 0.5. With “auto”, a text whose language is not
  // detected takes the first of `SPEECH_LANGUAGES`.
  const message: SynthesisRequest = {
    text,
    voice,
    durationFactor: 1 / speed,
    language: language === 'auto' ? (detectSpeechLanguage(text) ?? SPEECH_LANGUAGES[0]) : language,
  }
  try {
    // Only the finished speech is returned from the callback; a stage is reported and answers
    // undefined.
    const { wav, duration } = await worker.request(message, signal, (answer) => {
      if (answer.type === 'speech') return answer
      onProgress?.(translate(`localSpeech.stages.${answer.stage}`, { ...answer, voice: label }))
      return undefined
    })
    const file = new File([wav], speechFileName(text, label), { type: 'audio/wav', lastModified: Date.now() })
    return { blob: wav, file, duration }
  } catch (error) {
    // A cancelled request is no failure, so it is neither logged nor reworded.
    if (signal.aborted) throw error
    log.error('Failed to generate speech with Supertonic TTS runtime', error)
    // A runtime that is not in the store counts as having its model; only the state `error` speaks
    // against it.
    const hasModel = LocalRuntimeStore.getState().runtimesById[LOCAL_VOICE_RUNTIME]?.state !== 'error'
    // Each voice is a file that is fetched apart from the model.
    const hasVoice = !(error as Error).message.startsWith('Failed to fetch')
    if (hasModel && hasVoice) throw error
    throw voiceModelFailure(error)
  }
}

/** What was wrong with its files where that is known, as a full disk. */
export function voiceModelFailure(error: unknown): Error {
  const isKnown = error instanceof TextError && error.key !== undefined
  // The first error is kept as the cause, so the general message does not hide it.
  return isKnown ? error : new TextError(newReason('errors.voiceModelMissing'), { cause: error })
}
