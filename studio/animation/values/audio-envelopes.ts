/** dB of no sound at all. */
export const SILENCE_DB = -240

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
