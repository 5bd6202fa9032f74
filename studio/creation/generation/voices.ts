import {
  ApiError,
  downloadBoundedMedia,
  fetchWithApiCredentials,
  hostedApiFetch,
  hostedApiJson,
} from '@/base/hosted-api'
import { requireHostedAccount } from './hosted-requests'

/** The languages that every voice speaks. */
export const VOICE_LANGUAGES = ['en', 'es', 'fr', 'de', 'it', 'pt'] as const

export interface Voice {
  id: string
  name: string
  gender?: string
  accent?: string
  /** A line on how it sounds. */
  description?: string
  /** Made from a recording of the account's owner. */
  cloned?: boolean
  /** A ready sample, whatever the language. */
  previewUrl?: string
}

const MOST_SPEECH_BYTES = 128 * 1024 ** 2

let voices: { owner: string; list: Promise<Voice[]> } | null = null

/** Those of the service, then the account's own. */
export function listVoices(): Promise<Voice[]> {
  const account = requireHostedAccount()
  if (voices?.owner === account.key) return voices.list
  const list = hostedApiJson<{ voices: Voice[] }>('/api/voices', { method: 'GET' }, account).then(
    ({ voices: known }) => [
      ...known.filter(({ cloned }) => !cloned),
      ...known.filter(({ cloned }) => cloned),
    ],
  )
  voices = { owner: account.key, list }
  list.catch(() => {
    voices = null
  })
  return list
}

/** Makes a voice of a recording; it is in the next list of voices. */
export async function createVoiceClone(
  request: {
    sample: File
    name: string
    language: string
    gender: 'Male' | 'Female'
  },
  signal: AbortSignal,
): Promise<Voice> {
  const form = new FormData()
  for (const [field, value] of Object.entries(request)) form.set(field, value)
  const made = await hostedApiJson<Voice>(
    '/api/voices',
    { method: 'POST', body: form },
    requireHostedAccount(),
    signal,
  )
  voices = null
  return { ...made, cloned: true }
}

/** The same operation id gives the same speech again, and is charged once. */
export async function requestSpeech(request: {
  text: string
  voiceId: string
  language: string
  operationId: string
  signal?: AbortSignal
}): Promise<{ audio: Blob; credits: number }> {
  const { text, voiceId, language, operationId, signal } = request
  const headers = { 'Content-Type': 'application/json', 'Idempotency-Key': operationId }
  const body = JSON.stringify({ text, voiceId, language })
  const response = await hostedApiFetch(
    '/api/tts',
    { method: 'POST', headers, body },
    requireHostedAccount(),
    signal,
  )
  if (!response.ok) throw new ApiError(response.status, await errorBody(response))
  return {
    audio: await downloadBoundedMedia(response, { signal, maxBytes: MOST_SPEECH_BYTES }),
    credits: Number(response.headers.get('x-credits-charged')) || 0,
  }
}

/** An address to play; whoever asks keeps it. */
export async function requestVoiceSample(language: string, voice: Voice): Promise<string> {
  const response = voice.previewUrl
    ? await fetchWithApiCredentials(voice.previewUrl)
    : await hostedApiFetch(
        `/api/voices/${encodeURIComponent(voice.id)}/sample?language=${encodeURIComponent(language)}`,
        {},
        requireHostedAccount(),
      )
  if (!response.ok) throw new ApiError(response.status, await errorBody(response))
  return URL.createObjectURL(await response.blob())
}

async function errorBody(response: Response): Promise<ApiError['body']> {
  const body: unknown = await response.json().catch(() => null)
  const isReadable = typeof body === 'object' && body !== null
  return isReadable ? body : { error: `The speech service answered ${response.status}.` }
}
