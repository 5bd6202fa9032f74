import { EncodedPacketSink, type InputAudioTrack, type InputVideoTrack } from 'mediabunny'

/**
 * Seconds by which a film's first picture is late, when that is less than a frame: the lead of the sound's encoder, which
 * many writers put before the picture. Such a film is read as if its pictures began at 0.
 */
export async function pictureDelayOf(track: InputVideoTrack): Promise<number> {
  const start = await track.getFirstTimestamp()
  if (start <= 0) return 0
  const first = await new EncodedPacketSink(track).getFirstPacket({ metadataOnly: true })
  return first && start < first.duration ? start : 0
}

/** The second of a file at which its sound's time 0 lies: sound moves along with a late picture. */
export async function audioTrackLead(track: InputAudioTrack): Promise<number> {
  const picture = await track.input.getPrimaryVideoTrack()
  return picture ? pictureDelayOf(picture) : 0
}
