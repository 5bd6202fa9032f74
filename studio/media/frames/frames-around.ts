/** Frames that a step backward gets at once: a decoder only runs forward, so each by itself costs nearly as much. */
const SHORT_RUN = { frames: 8, bytes: 64 * 1024 * 1024 }
const LONG_RUN_BYTES = 192 * 1024 * 1024
const FORWARD_RUN_FRAMES = 3

/**
 * What a decoder should hand out on its way to a wanted frame and, once that is there, behind it. Without gaps: for a
 * frame that it has run past it would have to begin anew. Seconds, ascending.
 */
export function framesAround(
  timestamp: number,
  /** Where a scrub may go next, the likeliest first. */
  lookaheadTimestamps: readonly number[],
  frameBytes: number,
  /** What the decoder passes on its way, where a backward scrub goes on: half of that costs each frame two decodes. */
  passedSeconds = 0,
): { before: number[]; after: number[] } {
  const [next = timestamp] = lookaheadTimestamps
  const step = Math.abs(next - timestamp)
  if (step === 0) return { before: [], after: [] }
  const row = (count: number, first: number) =>
    Array.from({ length: count }, (_, at) => timestamp + (first + at) * step).filter((time) => time >= 0)
  if (next < timestamp) {
    const short = Math.min(SHORT_RUN.frames, Math.floor(SHORT_RUN.bytes / frameBytes))
    const long = Math.min(Math.round(passedSeconds / step / 2), Math.floor(LONG_RUN_BYTES / frameBytes))
    const count = Math.max(1, short, long)
    return { before: row(count, -count), after: [] }
  }
  const reach = Math.round((Math.max(...lookaheadTimestamps) - timestamp) / step)
  return { before: row(1, -1), after: row(Math.min(reach, FORWARD_RUN_FRAMES), 1) }
}
