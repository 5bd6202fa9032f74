import type { TimelineItem, Track } from '@/document/records'

export interface RouteStep {
  compositionId: string
  /** The clip that plays it. */
  clipId: string
}

/** A layer, and the way to it. */
export interface ReachedLayer {
  /** Another one for each way to the layer. */
  key: string
  item: TimelineItem
  /** From the open timeline to this layer's. */
  route: readonly RouteStep[]
}

export interface LayerTreeNode extends ReachedLayer {
  /** From the top, 1 the first; 0 when unknown. */
  trackNumber: number
  /** The layers parented to it. */
  children: LayerTreeNode[]
  /** The composition that it plays has layers. */
  hasContents: boolean
  /** Those layers, built when they are first asked for: all at once would double with each level. */
  readonly contents: readonly LayerTreeNode[]
}

export interface LayerList {
  items: readonly TimelineItem[]
  tracks: readonly Track[]
}

const DEEPEST_ROUTE = 64
const OPEN_TIMELINE: readonly RouteStep[] = []

/** Layers under their parents, in the order in which they cover each other. */
export function buildLayerTree(
  composition: LayerList,
  resolve?: (compositionId: string) => LayerList | undefined,
  route: readonly RouteStep[] = OPEN_TIMELINE,
): LayerTreeNode[] {
  const tracks = [...composition.tracks].sort((a, b) => a.order - b.order)
  const numberOf = new Map(tracks.map(({ id }, at) => [id, at + 1]))
  const trackNumber = ({ trackId }: TimelineItem) => numberOf.get(trackId) ?? 0
  const items = [...composition.items].sort((a, b) => trackNumber(a) - trackNumber(b) || a.from - b.from)
  const routeKey = route.map(({ clipId }) => clipId).join('/') || 'open'

  const playedBy = ({ type, compositionId }: TimelineItem): LayerList | undefined => {
    const isRepeated = route.some((step) => step.compositionId === compositionId)
    const isEnd = type !== 'composition' || !compositionId || isRepeated || route.length >= DEEPEST_ROUTE
    return isEnd ? undefined : resolve?.(compositionId)
  }
  const nodeOf = (item: TimelineItem): LayerTreeNode => {
    const played = playedBy(item)
    let contents: LayerTreeNode[] | undefined
    return {
      key: `${routeKey}/${item.id}`,
      item,
      trackNumber: trackNumber(item),
      children: [],
      hasContents: played !== undefined && played.items.length > 0,
      get contents() {
        const step = { compositionId: item.compositionId!, clipId: item.id }
        contents ??= played ? buildLayerTree(played, resolve, [...route, step]) : []
        return contents
      },
      route,
    }
  }
  const nodeById = new Map(items.map((item) => [item.id, nodeOf(item)]))
  return [...nodeById.values()].filter((node) => {
    const parent = parentNode(node, nodeById)
    parent?.children.push(node)
    return !parent
  })
}

/** None for layers that are parents of each other: they would all vanish from the tree. */
function parentNode(
  { item }: LayerTreeNode,
  nodeById: ReadonlyMap<string, LayerTreeNode>,
): LayerTreeNode | undefined {
  const above = (layer: TimelineItem) => nodeById.get(layer.transformParent?.parentItemId ?? '')
  const parent = above(item)
  const passed = new Set<string>()
  for (let next = parent; next && !passed.has(next.item.id); next = above(next.item)) {
    if (next.item.id === item.id) return undefined
    passed.add(next.item.id)
  }
  return parent
}
