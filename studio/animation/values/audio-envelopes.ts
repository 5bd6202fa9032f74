import type { LayerBehaviour, TimelineItem } from '@/document/records'

type Band = Extract<LayerBehaviour, { type: 'audio' }>['band']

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

/** The filter that leaves one band of a sound, its a0 being 1; null for the full sound. */
export function audioBandBiquad(
  band: Band,
  sampleRate: number,
): { b0: number; b1: number; b2: number; a1: number; a2: number } | null {
  if (band === 'full') return null
  const frequency = { low: 250, mid: 1000, high: 4000 }[band]
  const quality = band === 'mid' ? 1 : Math.SQRT1_2
  const omega = (2 * Math.PI * frequency) / sampleRate
  const cosine = Math.cos(omega)
  const alpha = Math.sin(omega) / (2 * quality)
  const a0 = 1 + alpha
  const edge = (band === 'low' ? 1 - cosine : 1 + cosine) / 2
  const [b0, b1, b2] = {
    low: [edge, 2 * edge, edge],
    mid: [alpha, 0, -alpha],
    high: [edge, -2 * edge, edge],
  }[band] as [number, number, number]
  return { b0: b0 / a0, b1: b1 / a0, b2: b2 / a0, a1: (-2 * cosine) / a0, a2: (1 - alpha) / a0 }
}
