import { beforeEach, expect, test, vi } from 'vitest'
import { playVoiceSample, stopVoiceSample, VoiceSamplePlayer } from './voice-samples'

class StandInAudio extends EventTarget {
  static played: string[] = []
  pause = vi.fn()
  constructor(readonly src: string) {
    super()
  }
  async play() {
    StandInAudio.played.push(this.src)
  }
}

const fetchSample = vi.fn(async (voiceId: string, language: string) => `${language}/${voiceId}`)

beforeEach(() => {
  vi.stubGlobal('Audio', StandInAudio)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Module state survives between tests; this brings the player back to idle and outdates any
  // request still under way.
  stopVoiceSample()
  StandInAudio.played = []
  fetchSample.mockClear()
})

test('a second press stops a sample; each language of a voice is fetched once', async () => {
  const play = (language: string) => playVoiceSample('amber', language, fetchSample)
  await play('en')
  expect(VoiceSamplePlayer.getState()).toEqual({ key: 'en:amber', status: 'playing' })
  await play('en')
  expect(VoiceSamplePlayer.getState()).toEqual({ key: null, status: 'idle' })
  await play('de')
  await play('en')
  expect(StandInAudio.played).toEqual(['en/amber', 'de/amber', 'en/amber'])
  // Four presses, two fetches: the second stops without fetching, the fourth reuses the kept
  // English address.
  expect(fetchSample).toHaveBeenCalledTimes(2)
})

test('a slow sample does not play over a newer one', async () => {
  let answer = (_address: string) => {}
  const slow = new Promise<string>((resolve) => {
    answer = resolve
  })
  // Not awaited: it takes its request number at once, and the newer call then outdates it.
  const first = playVoiceSample('slow', 'en', () => slow)
  await playVoiceSample('fast', 'en', fetchSample)
  answer('en/slow')
  await first
  expect(StandInAudio.played).toEqual(['en/fast'])
  expect(VoiceSamplePlayer.getState().key).toBe('en:fast')
})

test('a failed sample says so and is asked for again', async () => {
  await playVoiceSample('broken', 'en', () => Promise.reject(new Error('offline')))
  expect(VoiceSamplePlayer.getState().status).toBe('failed')
  await playVoiceSample('broken', 'en', fetchSample)
  expect(VoiceSamplePlayer.getState().status).toBe('playing')
})
