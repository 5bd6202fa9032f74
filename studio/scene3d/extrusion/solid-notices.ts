import type { TimelineItem } from '@/document/records'
import type { SolidNotice } from '../records'

const NONE: SolidNotice[] = []
const notices = new Map<string, SolidNotice[]>()
const listeners = new Set<() => void>()

/** Text and shapes with a depth of their own. */
export function isExtrudedSolid({ type, threeD, extrusion }: TimelineItem): boolean {
  return (type === 'text' || type === 'shape') && threeD === true && extrusion !== undefined
}

/** Layers that no plane can show. */
export function isBody(item: TimelineItem): boolean {
  return item.type === 'model' || isExtrudedSolid(item)
}

/** As the last drawing of the layer left them; the same list until they change. */
export function solidNoticesOf(itemId: string): SolidNotice[] {
  return notices.get(itemId) ?? NONE
}

export function subscribeSolidNotices(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function recordSolidNotices(itemId: string, next: SolidNotice[]): void {
  if (JSON.stringify(solidNoticesOf(itemId)) === JSON.stringify(next)) return
  if (next.length > 0) notices.set(itemId, next)
  else notices.delete(itemId)
  for (const listener of listeners) listener()
}
