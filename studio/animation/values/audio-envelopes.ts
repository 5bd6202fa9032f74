import type { TimelineItem } from '@/document/records'

/** dB of no sound at all. */
export const SILENCE_DB = -240

const SLOWEST = 0.01

/** Where a pass keeps the smoothed level that drives an audio behaviour. */
export function behaviourEnvelopeKey(itemId: string, behaviourId: string): string {
  return `behaviour:${itemId}:${behaviourId}`
}

/** Where a pass keeps the loudness of an item's sound; of the whole mix without an item. */
export function loudnessEnvelopeKey(itemId: string | null): string {
  return itemId === null ? 'mix' : `item:${itemId}`
}

export function envelopeLevelAt(envelope: Float32Array | undefined, timelineFrame: number): number {
  return envelope?.[Math.max(0, Math.round(timelineFrame))] ?? SILENCE_DB
}

/** The levels of a source, one a frame, where a clip plays them on its timeline; silence around it. */
export function clipLevelWindow(
  sourceLevels: Float32Array,
  clip: TimelineItem,
  timelineFrames: number,
  fps: number,
): Float32Array {
  const levels = new Float32Array(Math.max(0, timelineFrames)).fill(SILENCE_DB)
  const { sourceStart, sourceFps, trimStart = 0, speed = 1, isReversed } = clip
  const start =
    sourceStart !== undefined && sourceFps ? (sourceStart / sourceFps) * Math.max(1, fps) : trimStart
  const step = Math.max(SLOWEST, Math.abs(speed))
  const from = Math.max(0, Math.round(clip.from))
  const end = Math.min(levels.length, from + clip.durationInFrames)
  for (let frame = from; frame < end; frame++) {
    const played = isReversed ? clip.durationInFrames - 1 - (frame - from) : frame - from
    const at = Math.max(0, Math.round(Math.round(start) + played * step))
    levels[frame] = sourceLevels[at] ?? SILENCE_DB
  }
  return levels
}
