import type { TemporalEase, TemporalHandle, VectorKeyframe, VectorProperty, VectorValue } from '../records'

interface TimedKey {
  id: string
  frame: number
  roving?: boolean
  temporalEase?: TemporalEase
}

/** Keys of one frame keep their order. */
export function byFrame(a: { frame: number }, b: { frame: number }): number {
  return a.frame - b.frame
}

/** The lane with the keys put in; one that stands on a key's frame gives way and lends its id. */
export function putKeys<Key extends TimedKey>(
  lane: readonly Key[],
  keys: readonly Key[],
): { lane: Key[]; ids: string[] } {
  const next = [...lane]
  const placeOf = new Map(lane.flatMap((key, at) => (key.roving ? [] : [[key.frame, at]])))
  const ids = keys.map((key) => {
    const at = placeOf.get(key.frame)
    const replaced = at === undefined ? undefined : next[at]
    if (at === undefined || !replaced) {
      placeOf.set(key.frame, next.push(key) - 1)
      return key.id
    }
    next[at] = { ...key, id: replaced.id }
    return replaced.id
  })
  return { lane: next.sort(byFrame), ids }
}

/** In order of frames. Where keys meet, the one that was moved there stays, of several the last. */
export function tidyLane<Key extends TimedKey>(lane: readonly Key[], touchedIds: ReadonlySet<string>): Key[] {
  const kept = new Map<number, Key>()
  for (const key of lane) {
    const standing = kept.get(key.frame)
    if (key.roving || (standing && touchedIds.has(standing.id) && !touchedIds.has(key.id))) continue
    kept.set(key.frame, key)
  }
  return lane.filter((key) => key.roving || kept.get(key.frame) === key).sort(byFrame)
}

/**
 * Spreads the keys with the length of their clip. Keys beyond its old ends stay beyond the new ones, for a
 * clip that is drawn out again.
 */
export function scaleLane<Key extends TimedKey>(
  lane: readonly Key[],
  oldDuration: number,
  newDuration: number,
): Key[] {
  const ratio = newDuration / oldDuration
  return lane.map((key) => {
    const frame = key.frame * ratio
    return {
      ...key,
      frame: key.frame < oldDuration ? Math.min(frame, newDuration - 1) : frame,
      ...(key.temporalEase && { temporalEase: scaleSpeeds(key.temporalEase, 1 / ratio) }),
    }
  })
}

function scaleSpeeds(ease: TemporalEase, factor: number): TemporalEase {
  const scaled = (handle: TemporalHandle) => ({ ...handle, speed: handle.speed * factor })
  return { ...(ease.in && { in: scaled(ease.in) }), ...(ease.out && { out: scaled(ease.out) }) }
}

const REST_VALUE: Record<VectorProperty, number> = { position: 0, scale: 100, anchor: 0 }

/** Fills the parts that a new key leaves out as the lane has them at its frame. */
export function completeVectorValue(
  property: VectorProperty,
  lane: readonly VectorKeyframe[],
  frame: number,
  value: Partial<VectorValue>,
): VectorValue {
  const partAt = (part: keyof VectorValue): number | undefined => {
    const keys = lane.filter((key) => !key.roving && key.value[part] !== undefined)
    const after = keys.find((key) => key.frame >= frame)
    const before = keys.findLast((key) => key.frame <= frame)
    const from = (before ?? after)?.value[part]
    const to = (after ?? before)?.value[part]
    if (from === undefined || to === undefined) return undefined
    const span = before && after ? after.frame - before.frame : 0
    return span > 0 && before ? from + ((to - from) * (frame - before.frame)) / span : from
  }
  const z = value.z ?? partAt('z')
  return {
    x: value.x ?? partAt('x') ?? REST_VALUE[property],
    y: value.y ?? partAt('y') ?? REST_VALUE[property],
    ...(z !== undefined && { z }),
  }
}
