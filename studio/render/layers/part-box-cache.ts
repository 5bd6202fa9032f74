import type { PartBox } from '../records'

/** Of graphics, and of frames each. */
const MOST_ENTRIES = 16

const boxesByGraphic = new Map<string, Map<string, PartBox[]>>()
const listeners = new Set<() => void>()

/** Where the parts of drawn graphics lie. Only the running scene knows, so it tells with each frame. */
export const partBoxCache = {
  set(graphicKey: string, frameKey: string, boxes: PartBox[]): void {
    const frames = boxesByGraphic.get(graphicKey) ?? new Map<string, PartBox[]>()
    const before = frames.get(frameKey)
    const isSame = JSON.stringify(before) === JSON.stringify(boxes)
    putLast(frames, frameKey, before && isSame ? before : boxes)
    putLast(boxesByGraphic, graphicKey, frames)
    if (isSame) return
    for (const listener of [...listeners]) listener()
  },
  /** The graphic's key in its two parts: project and revision. */
  get(projectId: string, revision: string, frameKey: string): PartBox[] | undefined {
    return boxesByGraphic.get(`${projectId}:${revision}`)?.get(frameKey)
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
