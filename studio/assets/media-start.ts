import { EncodedPacketSink, type Input } from 'mediabunny'

/**
 * The second of a file at which its medium begins: recordings of a stream go on counting there. A picture that is late by
 * less than a frame waits for the lead of the sound's encoder, and begins at once; the sound moves along.
 */
export async function mediaStartOf(input: Input): Promise<number> {
  const [picture, sound] = await Promise.all([input.getPrimaryVideoTrack(), input.getPrimaryAudioTrack()])
  const starts = await Promise.all([picture, sound].map((track) => track?.getFirstTimestamp()))
  const first = Math.max(0, Math.min(...starts.filter((start) => start !== undefined)))
  const [pictureStart = first] = starts
  if (!picture || pictureStart <= first) return first
  const packet = await new EncodedPacketSink(picture).getFirstPacket({ metadataOnly: true })
  return packet && pictureStart - first < packet.duration ? pictureStart : first
}

/** Seconds from there to the end of the file. */
export async function mediaLengthOf(input: Input): Promise<number> {
  const [start, end] = await Promise.all([mediaStartOf(input), input.computeDuration()])
  return end - start
}
