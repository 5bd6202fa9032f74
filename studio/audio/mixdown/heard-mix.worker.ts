/*
 * Answers each request with either the samples of a mix or its loudness. A request waits its turn,
 * registers the files it brought, and points the shared audio ports at its own addresses and at a
 * decoder that asks the page. With metering it measures the mix, or reuses a result kept under a
 * key of the sound; without, it mixes and hands over the samples.
 */
import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { LruCache } from '@/base/lru-cache'
import { createTurns } from '@/base/turns'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { answerRequests } from '@/storage/workers/answer-requests'
import { audioPorts } from '../ports'
import { canvasAudio } from './canvas-audio'
import type { DecodedOnPage, HeardMixAnswer, HeardMixRequest } from './heard-mix'
import { type MixLoudness, meterMix } from './mix-loudness'
import { planSound } from './sound-plan'

/** One mix at a time: two long ones would fill the memory. */
const inTurn = createTurns()

/** Agents check a film, mend its pictures, and check it again. */
const metered = new LruCache<string, MixLoudness | null>({ maxEntries: 20 })

answerRequests<HeardMixRequest, HeardMixAnswer>('HeardMix', (request, { signal, answer }) =>
  inTurn(async () => {
    // The request may have been aborted while it waited for its turn.
    signal.throwIfAborted()
    const { composition, addresses, files, metering } = request
    for (const [address, file] of files) ObjectUrlRegistry.register(address, file)
    // The ports belong to the whole worker: requests that overlapped would get each other's
    // addresses and decoder.
    audioPorts.resolveMediaUrls = async () => addresses
    audioPorts.decodeOnPage = (src, sampleRate) => {
      const { port1, port2 } = new MessageChannel()
      answer({ type: 'decode', src, sampleRate, port: port2 }, [port2])
      return new Promise((resolve, reject) => {
        // Without this, a mix aborted during decoding would go on waiting for the page's answer.
        signal.addEventListener('abort', () => reject(signal.reason))
        port1.onmessage = ({ data }: MessageEvent<DecodedOnPage>) =>
          'channels' in data ? resolve(data.channels) : reject(data.error)
      })
    }
    if (metering) {
      const key = await soundKey(request)
      // Silence is kept as null, so `has` decides, not the value. A measurement that throws leaves
      // no entry.
      if (!metered.has(key)) metered.set(key, await meterMix(composition, metering, signal))
      answer({ type: 'loudness', loudness: metered.get(key) ?? null })
      return
    }
    const mix = await canvasAudio.processAudio(composition, signal)
    const isSilent = !mix?.samples.some((channel) => channel.some((sample) => sample !== 0))
    // A transfer list must not name a buffer twice, hence the set, for channels that share one.
    if (isSilent) answer({ type: 'mix', mix: null })
    else answer({ type: 'mix', mix }, [...new Set(mix!.samples.map(({ buffer }) => buffer as ArrayBuffer))])
  }),
)

/** Equal for all that sounds the same. */
function soundKey({ composition, addresses, metering }: HeardMixRequest): Promise<string> {
  // Metering is part of the key, so the same sound with another tolerance is measured anew.
  const { fps, durationInFrames, masterBusDb, loudness } = composition
  const settings = { fps, durationInFrames, masterBusDb, loudness, addresses, metering }
  return hashBytes(new TextEncoder().encode(JSON.stringify([settings, planSound(composition)])))
}
