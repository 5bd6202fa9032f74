import type { Canvas, Composition, ItemKeyframes, TimelineItem, Transition } from '../records'

/** What expression checks read of the timelines; the main one has the id `main`. */
export interface CompositionIndex {
  byId: ReadonlyMap<string, CompositionEntry>
}

export interface CompositionEntry {
  id: string
  name: string
  canvas: Canvas
  layers: readonly TimelineItem[]
  entries: readonly ItemKeyframes[]
}

/** Compositions in one another that are drawn and heard. */
export const MAX_NESTING_DEPTH = 64

export type TimelineContent = Pick<Composition, 'items' | 'transitions' | 'keyframes'>

/** True when the inserted composition is the parent or holds it at any depth. */
export function compositionContains(
  parentId: string,
  insertedId: string,
  compositionById: ReadonlyMap<string, Composition>,
): boolean {
  const met = new Set<string>()
  const open = [insertedId]
  for (let id = open.pop(); id !== undefined; id = open.pop()) {
    if (id === parentId) return true
    if (met.has(id)) continue
    met.add(id)
    const composition = compositionById.get(id)
    if (composition) open.push(...referencedCompositions(composition))
  }
  return false
}

/** The compositions that these items play, each once. */
export function compositionsPlayedBy(items: readonly TimelineItem[]): string[] {
  return [...new Set(items.flatMap((item) => item.compositionId ?? []))]
}

/** How many compositions lie in one another below these items. */
export function compositionNestingDepth(
  items: readonly TimelineItem[],
  compositions: readonly Composition[],
): number {
  const byId = new Map(compositions.map((composition) => [composition.id, composition]))
  const depths = new Map<string, number>()
  const depthOf = (id: string): number => {
    const known = depths.get(id)
    const composition = byId.get(id)
    if (known !== undefined || !composition) return known ?? 0
    depths.set(id, 0)
    const depth = 1 + Math.max(0, ...referencedCompositions(composition).map(depthOf))
    depths.set(id, depth)
    return depth
  }
  return Math.max(0, ...compositionsPlayedBy(items).map(depthOf))
}

/** The timeline without these items, their keys and the transitions that touch them. */
export function removeItemsFromTimeline<Timeline extends TimelineContent>(
  timeline: Timeline,
  ids: ReadonlySet<string>,
): Timeline {
  const { items, transitions, keyframes } = timeline
  if (!items.some((item) => ids.has(item.id))) return timeline
  const touches = ({ leftClipId, rightClipId }: Transition) => ids.has(leftClipId) || ids.has(rightClipId)
  return {
    ...timeline,
    items: items.filter((item) => !ids.has(item.id)),
    ...(transitions?.some(touches) && { transitions: transitions.filter((entry) => !touches(entry)) }),
    ...(keyframes && { keyframes: keyframes.filter((container) => !ids.has(container.itemId)) }),
  }
}

/** What a transition becomes that can no longer play its composition. */
export function asCrossDissolve({ compositionId: _, ...transition }: Transition): Transition {
  return { ...transition, presentation: 'dissolve' }
}

/** The index with timelines that are not in the project yet, or not in this form. */
export function overlayCompositionIndex(
  index: CompositionIndex,
  entries: readonly CompositionEntry[],
): CompositionIndex {
  return { byId: new Map([...index.byId, ...entries.map((entry) => [entry.id, entry] as const)]) }
}

/** Where the canvas lies in the pixels of a tile. */
export function tileFit(
  tile: { width: number; height: number },
  canvas: { width: number; height: number },
  fit: 'cover' | 'contain',
  pixelScale: number,
) {
  const pixels = (length: number) => Math.max(1, Math.round(length))
  const tileWidth = pixels(tile.width * pixelScale)
  const tileHeight = pixels(tile.height * pixelScale)
  const ratios = [tileWidth / canvas.width, tileHeight / canvas.height]
  const factor = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios)
  const width = pixels(canvas.width * factor)
  const height = pixels(canvas.height * factor)
  return {
    tileWidth,
    tileHeight,
    x: Math.round((tileWidth - width) / 2),
    y: Math.round((tileHeight - height) / 2),
    width,
    height,
  }
}

/** By its clips and by its transitions. */
export function referencedCompositions({ items, transitions = [] }: TimelineContent): string[] {
  return [...compositionsPlayedBy(items), ...transitions.flatMap((entry) => entry.compositionId ?? [])]
}

/** By their items and by transitions that a composition plays. */
export function compositionsShownBy(
  items: readonly TimelineItem[],
  transitions: readonly Transition[] = [],
): string[] {
  return [...compositionsPlayedBy(items), ...transitions.flatMap(({ compositionId }) => compositionId ?? [])]
}
