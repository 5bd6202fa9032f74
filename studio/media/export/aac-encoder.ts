import {
  type AudioCodec,
  type AudioSample,
  CustomAudioEncoder,
  EncodedPacket,
  registerEncoder,
} from 'mediabunny'
import { askWorker } from '@/base/ask-worker'
import type { AacAnswer, AacRequest } from './aac-messages'

const SAMPLE_RATES = [
  ...[96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000],
  ...[22_050, 16_000, 12_000, 11_025, 8_000, 7_350],
]
const MOST_CHANNELS = 8

/**
 * The AAC encoder that comes along, away from the thread that draws: it asks back after every 20 ms of sound, and
 * would wait for a frame each time.
 */
class AacEncoder extends CustomAudioEncoder {
  private readonly worker = new Worker(new URL('./aac-encoder.worker.ts', import.meta.url), {
    type: 'module',
  })

  static override supports(codec: AudioCodec, config: AudioEncoderConfig): boolean {
    const { numberOfChannels, sampleRate, bitrate } = config
    const isPossible = numberOfChannels <= MOST_CHANNELS && SAMPLE_RATES.includes(sampleRate)
    return codec === 'aac' && isPossible && bitrate !== undefined
  }

  init(): Promise<void> {
    const { config } = this
    return this.request({ type: 'open', config, isAdts: config.aac?.format === 'adts' })
  }

  encode(sample: AudioSample): Promise<void> {
    const { numberOfFrames, numberOfChannels, timestamp } = sample
    const data = new Float32Array(numberOfFrames * numberOfChannels)
    for (let planeIndex = 0; planeIndex < numberOfChannels; planeIndex++) {
      const start = planeIndex * numberOfFrames
      sample.copyTo(data.subarray(start, start + numberOfFrames), { planeIndex, format: 'f32-planar' })
    }
    return this.request({ type: 'encode', data, timestamp }, [data.buffer])
  }

  flush(): Promise<void> {
    return this.request({ type: 'finish' })
  }

  close(): void {
    this.worker.terminate()
  }

  /** The library asks for one thing after the other. */
  private async request(request: AacRequest, transfer: Transferable[] = []): Promise<void> {
    const failure = 'The sound encoder stopped'
    const answer = await askWorker<AacAnswer>(this.worker, request, { transfer, failure })
    if ('error' in answer) throw new Error(answer.error)
    for (const { data, timestamp, duration, meta } of answer.packets) {
      this.onPacket(new EncodedPacket(data, 'key', timestamp, duration), meta)
    }
  }
}

let isRegistered = false

/** For browsers without an AAC encoder of their own. */
export function registerAacEncoder(): void {
  if (!isRegistered) registerEncoder(AacEncoder)
  isRegistered = true
}
