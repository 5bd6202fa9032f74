import { type AudioSample, AudioSampleSink, EncodedPacketSink, type InputAudioTrack } from 'mediabunny'

/** Containers round their time stamps, and recorders take some a little late. */
const STAMP_SLACK_SECONDS = 0.015
/** Decoded by the browser, each packet into one piece. */
const BROWSER_CODECS = ['aac', 'opus', 'mp3', 'vorbis']
/** Most Vorbis packets are that long, those with a sudden sound shorter. */
const VORBIS_SAMPLES = 1024
const TIMES_ONLY = { metadataOnly: true }

/**
 * The decoded sound from the piece at `start` to the one at `end`, in seconds of the file. Browsers lay decoded pieces end
 * to end, so that all sound behind a dropout of a recording would come too early: here the gaps stay.
 */
export async function* soundSamples(
  track: InputAudioTrack,
  start = 0,
  end = Number.POSITIVE_INFINITY,
): AsyncGenerator<AudioSample, void> {
  const sink = new AudioSampleSink(track)
  const codec = (await track.getCodec()) ?? ''
  if (!BROWSER_CODECS.includes(codec)) return yield* sink.samples(start, end)
  const packets = new EncodedPacketSink(track)
  const usualStep = codec === 'vorbis' ? VORBIS_SAMPLES / (await track.getSampleRate()) : 0
  let shift = await gapBefore(start, packets, (await track.getPreRollDuration()) ?? 0, usualStep)
  let packet: Awaited<ReturnType<typeof packets.getPacket>> | undefined
  let lengthBefore = 0
  for await (const sample of sink.samples(start - shift, end)) {
    if (packet === undefined) {
      packet = await packets.getPacket(sample.timestamp + shift + sample.duration / 2, TIMES_ONLY)
    } else if (packet) {
      const next = await packets.getNextPacket(packet, TIMES_ONLY)
      const late = next ? next.timestamp - packet.timestamp - lengthBefore : 0
      if (Math.abs(late) > STAMP_SLACK_SECONDS) shift += late
      packet = next
    }
    lengthBefore = sample.duration
    if (shift !== 0) sample.setTimestamp(sample.timestamp + shift)
    if (sample.timestamp >= end) return sample.close()
    yield sample
  }
}

/** Seconds that are missing in what a decoder takes in before it gives the sound at a time. */
async function gapBefore(
  time: number,
  packets: EncodedPacketSink,
  preRoll: number,
  shortestUsual: number,
): Promise<number> {
  const last = await packets.getPacket(time, TIMES_ONLY)
  let packet = last && (await packets.getPacket(last.timestamp - preRoll, TIMES_ONLY))
  const steps: number[] = []
  while (packet && last && packet.timestamp < last.timestamp) {
    const next = await packets.getNextPacket(packet, TIMES_ONLY)
    if (next) steps.push(next.timestamp - packet.timestamp)
    packet = next
  }
  // Some stamps stand too close, as where a recording was joined.
  const middle = steps.toSorted((a, b) => a - b)[(steps.length - 1) >> 1] ?? 0
  const usual = Math.max(middle, shortestUsual)
  const isOff = (late: number) => (shortestUsual > 0 ? late : Math.abs(late)) > STAMP_SLACK_SECONDS
  return steps.map((step) => step - usual).reduce((gap, late) => (isOff(late) ? gap + late : gap), 0)
}
