import type { PartBox } from '../records'

/** Of layers, and of frames each. */
const MOST_ENTRIES = 16

const boxesByLayer = new Map<string, Map<string, PartBox[]>>()
const listeners = new Set<() => void>()

/** Where the parts of drawn graphics lie. Only the running scene knows, so it tells with each frame. */
export const partBoxCache = {
  set(layerKey: string, frameKey: string, boxes: PartBox[]): void {
    const frames = boxesByLayer.get(layerKey) ?? new Map<string, PartBox[]>()
    const before = frames.get(frameKey)
    const isSame = JSON.stringify(before) === JSON.stringify(boxes)
    putLast(frames, frameKey, before && isSame ? before : boxes)
    putLast(boxesByLayer, layerKey, frames)
    if (isSame) return
    for (const listener of [...listeners]) listener()
  },
  /** The layer's key in its two parts: item and revision of its scene. */
  get(itemId: string, revision: string, frameKey: string): PartBox[] | undefined {
    return boxesByLayer.get(`${itemId}:${revision}`)?.get(frameKey)
  },
  /** Of the frame that was drawn last. */
  latest(itemId: string, revision: string): PartBox[] | undefined {
    return [...(boxesByLayer.get(`${itemId}:${revision}`)?.values() ?? [])].at(-1)
  },
  subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  isFollowed: () => listeners.size > 0,
}

function putLast<Value>(entries: Map<string, Value>, key: string, value: Value): void {
  entries.delete(key)
  entries.set(key, value)
  for (const oldest of entries.keys()) {
    if (entries.size <= MOST_ENTRIES) break
    entries.delete(oldest)
  }
}
