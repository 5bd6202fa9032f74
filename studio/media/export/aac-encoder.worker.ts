/*
 * Encodes AAC in a worker: requests are handled one at a time, and each successful answer takes
 * along the packets collected up to then. `open` has to come first, as it sets the config, source
 * and output that the other requests use. The output writes to a null target, since the packets
 * are caught in the source's callback.
 */
import { registerAacEncoder } from '@mediabunny/aac-encoder'
import {
  AdtsOutputFormat,
  AudioSample,
  AudioSampleSource,
  Mp4OutputFormat,
  NullTarget,
  Output,
  Quality,
} from 'mediabunny'
import { workerScope } from '@/base/worker-scope'
import type { AacAnswer, AacPacket, AacRequest } from './aac-messages'

registerAacEncoder()

let config: AudioEncoderConfig
let source: AudioSampleSource
let output: Output
const packets: AacPacket[] = []
let work = Promise.resolve()

workerScope.addEventListener('message', ({ data }: MessageEvent<AacRequest>) => {
  // Requests queue on one promise, so `encode` waits until `open` has settled. A failure becomes
  // an answer too, which leaves the chain fulfilled for the next request.
  work = work
    .then(() => handle(data))
    .then(
      () => answer({ packets: packets.splice(0) }),
      (error: Error) => answer({ error: error.message }),
    )
})

async function handle(request: AacRequest): Promise<void> {
  if (request.type === 'open') return open(request.config, request.isAdts)
  if (request.type === 'finish') {
    source.close()
    return output.finalize()
  }
  const { sampleRate, numberOfChannels } = config
  const { data, timestamp } = request
  const sample = new AudioSample({ data, format: 'f32-planar', sampleRate, numberOfChannels, timestamp })
  await source.add(sample)
  sample.close()
}

function open(wanted: AudioEncoderConfig, isAdts: boolean): Promise<void> {
  config = wanted
  source = new AudioSampleSource({
    codec: 'aac',
    quality: new Quality({ bitrate: wanted.bitrate! }),
    onEncodedPacket({ data, timestamp, duration }, meta) {
      // Posting a view clones its whole buffer; the copy holds just this packet's bytes.
      packets.push({ data: data.slice(), timestamp, duration, meta })
    },
  })
  output = new Output({
    format: isAdts ? new AdtsOutputFormat() : new Mp4OutputFormat(),
    target: new NullTarget(),
  })
  output.addAudioTrack(source)
  return output.start()
}

function answer(message: AacAnswer): void {
  workerScope.postMessage(message)
}
