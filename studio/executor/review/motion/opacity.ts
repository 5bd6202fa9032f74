import type { ItemKeyframes, TimelineItem } from '@/document/records'

const LEAST_SEEN_OPACITY = 0.05

/** A layer's own opacity at a timeline frame, 0 to 1, straight from key to key. */
export function opacityAt(item: TimelineItem, keyframes: ItemKeyframes | undefined, frame: number): number {
  const keys = keyframes?.properties.find(({ property }) => property === 'opacity')?.keyframes ?? []
  const at = frame - item.from
  const next = keys.findIndex((key) => key.frame >= at)
  if (keys.length === 0) return item.transform?.opacity ?? 1
  if (next <= 0) return Number((next === 0 ? keys[0]! : keys.at(-1)!).value)
  const [from, to] = [keys[next - 1]!, keys[next]!]
  const share = (at - from.frame) / Math.max(1, to.frame - from.frame)
  return Number(from.value) + (Number(to.value) - Number(from.value)) * share
}

/** More than a hint of the layer can be seen. */
export function isVisibleAt(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
): boolean {
  return opacityAt(item, keyframes, frame) > LEAST_SEEN_OPACITY
}
