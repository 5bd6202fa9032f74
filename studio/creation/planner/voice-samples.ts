/*
 * Plays short samples of voices and tells the interface through one store which sample loads,
 * plays or failed. A play call first stops whatever was there, then gets an address, kept per
 * language and voice, and hands it to an audio element. Both waits can be overtaken, so the code
 * checks after each that its request or element is still the current one.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { newReason, TextError } from '@/base/text-error'
import type { Voice } from '../generation/voices'

const log = createLogger('VoiceSamples')

const loadService = () => import('../generation/voices')

/**
 * Holds promises, not finished addresses, so two calls during one fetch share it.
 */
const addresses = new Map<string, Promise<string>>()
let playing: HTMLAudioElement | null = null
/** A slower request must not play over a newer one, even of the same voice. */
let latestRequest = 0
let catalogue: Promise<Voice[]> | null = null

/** One sample at a time in the whole window. `key` is its language and voice. */
export const VoiceSamplePlayer = createStore<{
  key: string | null
  status: 'idle' | 'loading' | 'playing' | 'failed'
}>(() => ({ key: null, status: 'idle' }))

export function voiceSampleKey(voiceId: string, language: string): string {
  return `${language}:${voiceId}`
}

/** The voices of the service; none while they load or without it. */
export function usePlanVoices(): readonly Voice[] {
  const [voices, setVoices] = useState<readonly Voice[]>([])
  useEffect(() => {
    // Drops a list that arrives after the component is gone.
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
  // Must be read before the stop, which clears key and status; otherwise a second press would
  // never be recognised.
  const current = VoiceSamplePlayer.getState()
  stopVoiceSample()
  // A failed sample is let through, so pressing it again retries instead of only clearing the
  // failure.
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
    // A stop during `play()` has already set the store; without this check it would turn back to
    // playing.
    if (playing === audio) VoiceSamplePlayer.setState({ status: 'playing' })
  } catch (error) {
    // Pausing an element that is still starting rejects its `play()`; such an outdated request
    // must not report a failure.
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
  // Forgets only failures, so the next press asks again. The caller gets the original promise and
  // still sees the rejection.
  address.catch(() => addresses.delete(key))
  return address
}

async function requestSample(voiceId: string, language: string): Promise<string> {
  const voice = (await loadVoices()).find(({ id }) => id === voiceId)
  if (!voice) throw new TextError(newReason('errors.voiceSilent'))
  return (await loadService()).requestVoiceSample(language, voice)
}

function loadVoices(): Promise<Voice[]> {
  catalogue ??= loadService()
    .then((service) => service.listVoices())
    .catch((error: unknown) => {
      // Clears the failed load so a later call can retry; the rethrow lets present callers know.
      catalogue = null
      throw error
    })
  return catalogue
}
