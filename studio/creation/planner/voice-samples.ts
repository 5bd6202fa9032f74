import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'

export interface PlanVoiceChoice {
  id: string
  name: string
}

interface VoiceService {
  listVoices(): Promise<PlanVoiceChoice[]>
  /** An address to play. */
  requestVoiceSample(language: string, voice: PlanVoiceChoice): Promise<string>
}

const log = createLogger('VoiceSamples')

/** Nothing in a studio that was built without hosted voices. */
const [loadService] = Object.values(import.meta.glob<VoiceService>('../generation/voices.ts'))

const addresses = new Map<string, Promise<string>>()
let playing: HTMLAudioElement | null = null
/** A slower request must not play over a newer one, even of the same voice. */
let latestRequest = 0
let catalogue: Promise<PlanVoiceChoice[]> | null = null

/** One sample at a time in the whole window. `key` is its language and voice. */
export const VoiceSamplePlayer = createStore<{
  key: string | null
  status: 'idle' | 'loading' | 'playing' | 'failed'
}>(() => ({ key: null, status: 'idle' }))

export function voiceSampleKey(voiceId: string, language: string): string {
  return `${language}:${voiceId}`
}

/** The voices of the service; none while they load or without it. */
export function usePlanVoices(): readonly PlanVoiceChoice[] {
  const [voices, setVoices] = useState<readonly PlanVoiceChoice[]>([])
  useEffect(() => {
    let isCurrent = true
    loadVoices().then(
      (list) => isCurrent && setVoices(list),
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [])
  return voices
}

/** A second call for the sample that loads or plays stops it. */
export async function playVoiceSample(
  voiceId: string,
  language: string,
  fetchSample: (voiceId: string, language: string) => Promise<string> = requestSample,
): Promise<void> {
  const key = voiceSampleKey(voiceId, language)
  const current = VoiceSamplePlayer.getState()
  stopVoiceSample()
  if (current.key === key && current.status !== 'failed') return
  const request = latestRequest
  const isCurrent = () => request === latestRequest
  VoiceSamplePlayer.setState({ key, status: 'loading' })
  try {
    const address = await keptAddress(key, () => fetchSample(voiceId, language))
    if (!isCurrent()) return
    const audio = new Audio(address)
    playing = audio
    audio.addEventListener('ended', () => {
      if (playing === audio) stopVoiceSample()
    })
    await audio.play()
    if (playing === audio) VoiceSamplePlayer.setState({ status: 'playing' })
  } catch (error) {
    if (!isCurrent()) return
    log.warn('A voice sample could not play', voiceId, language, error)
    VoiceSamplePlayer.setState({ status: 'failed' })
  }
}

export function stopVoiceSample(): void {
  latestRequest++
  playing?.pause()
  playing = null
  VoiceSamplePlayer.setState({ key: null, status: 'idle' })
}

function keptAddress(key: string, request: () => Promise<string>): Promise<string> {
  const kept = addresses.get(key)
  if (kept) return kept
  const address = request()
  addresses.set(key, address)
  address.catch(() => addresses.delete(key))
  return address
}

async function requestSample(voiceId: string, language: string): Promise<string> {
  const voice = (await loadVoices()).find(({ id }) => id === voiceId)
  if (!voice || !loadService) throw new Error('This voice has no sample.')
  return (await loadService()).requestVoiceSample(language, voice)
}

function loadVoices(): Promise<PlanVoiceChoice[]> {
  catalogue ??= (loadService?.() ?? Promise.reject(new Error('There are no hosted voices.')))
    .then((service) => service.listVoices())
    .catch((error: unknown) => {
      catalogue = null
      throw error
    })
  return catalogue
}
