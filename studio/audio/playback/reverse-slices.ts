const SLICE_SECONDS = 0.08
const SLOWEST = 1 / 16
const FASTEST = 16

/** A stretch of the source that is heard backwards. */
export interface ReverseSlice {
  sourceStartSeconds: number
  sourceDurationSeconds: number
  playbackRate: number
  /** The source second at which the next slice ends. */
  nextSourceCursorSeconds: number
}

/**
 * The slice that ends at the cursor; null when the buffer does not hold it. `rate` is the pace of clip and transport
 * together, of any sign. Before `firstSecond` of the source nothing sounds, so the last slice may be shorter.
 */
export function planReverseSlice(request: {
  cursorSeconds: number
  rate: number
  bufferStartSeconds: number
  bufferDurationSeconds: number
  firstSecond?: number
}): ReverseSlice | null {
  const { cursorSeconds: cursor, bufferStartSeconds, bufferDurationSeconds, firstSecond = 0 } = request
  const playbackRate = Math.min(FASTEST, Math.max(SLOWEST, Math.abs(request.rate)))
  const start = Math.max(firstSecond, cursor - SLICE_SECONDS * playbackRate)
  const duration = cursor - start
  if (!(duration > 0) || start < bufferStartSeconds || cursor > bufferStartSeconds + bufferDurationSeconds) {
    return null
  }
  const outputSeconds = duration / playbackRate
  return {
    sourceStartSeconds: start,
    sourceDurationSeconds: duration,
    playbackRate,
    nextSourceCursorSeconds: cursor - outputSeconds * Math.abs(request.rate),
  }
}

/** The samples of a slice, the last one first. */
export function buildReverseSlice(
  buffer: AudioBuffer,
  bufferStartSeconds: number,
  slice: ReverseSlice,
): AudioBuffer {
  const { numberOfChannels, sampleRate } = buffer
  const length = Math.max(1, Math.round(slice.sourceDurationSeconds * sampleRate))
  const offset = Math.round((slice.sourceStartSeconds - bufferStartSeconds) * sampleRate)
  const first = Math.max(0, Math.min(buffer.length - length, offset))
  const reversed = new AudioBuffer({ length, numberOfChannels, sampleRate })
  for (let channel = 0; channel < numberOfChannels; channel++) {
    reversed.copyToChannel(
      buffer
        .getChannelData(channel)
        .slice(first, first + length)
        .reverse(),
      channel,
    )
  }
  return reversed
}
