import {
  type AudioCodec,
  type AudioSample,
  CustomAudioEncoder,
  EncodedPacket,
  registerEncoder,
} from 'mediabunny'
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
  private readonly waiting: { resolve(): void; reject(error: Error): void }[] = []

  static override supports(codec: AudioCodec, config: AudioEncoderConfig): boolean {
    const { numberOfChannels, sampleRate, bitrate } = config
    const isPossible = numberOfChannels <= MOST_CHANNELS && SAMPLE_RATES.includes(sampleRate)
    return codec === 'aac' && isPossible && bitrate !== undefined
  }

  init(): Promise<void> {
    this.worker.onmessage = ({ data }: MessageEvent<AacAnswer>) => this.takeAnswer(data)
    this.worker.onerror = ({ message }) => {
      const error = new Error(message || 'The sound encoder stopped')
      for (const { reject } of this.waiting.splice(0)) reject(error)
    }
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

  private request(request: AacRequest, transfer: Transferable[] = []): Promise<void> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ resolve, reject })
      this.worker.postMessage(request, transfer)
    })
  }

  private takeAnswer(answer: AacAnswer): void {
    const answered = this.waiting.shift()
    if ('error' in answer) {
      answered?.reject(new Error(answer.error))
      return
    }
    for (const { data, timestamp, duration, meta } of answer.packets) {
      this.onPacket(new EncodedPacket(data, 'key', timestamp, duration), meta)
    }
    answered?.resolve()
  }
}

let isRegistered = false

/** For browsers without an AAC encoder of their own. */
export function registerAacEncoder(): void {
  if (!isRegistered) registerEncoder(AacEncoder)
  isRegistered = true
}
