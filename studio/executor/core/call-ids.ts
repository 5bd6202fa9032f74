import { allCompositions } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { TimelineItem } from '@/document/records'
import { layerFinder, resolveShortIds } from './short-ids'

/** The arguments of a call on the open timeline with whole ids in the place of the short ones that reads print. */
export function withWholeIds<Args>(args: Args): Args {
  return resolveShortIds(args, { ...openLayers(), tracks: ItemsStore.getState().tracks })
}

/** Finds the whole id of a layer of the project; any other name stays as it is. */
export function projectLayerFinder(): (name: string) => string {
  return layerFinder(openLayers())
}

function openLayers() {
  const { items, itemById } = ItemsStore.getState()
  return {
    isLayer: (id: string) => itemById.has(id),
    timelines: () => [items, ...allCompositions().map((composition) => composition.items)],
  }
}

/** The layers of the open timeline whose ids stand anywhere in the arguments. */
export function layersNamedIn(args: object): TimelineItem[] {
  const { itemById } = ItemsStore.getState()
  const found = new Set<TimelineItem>()
  JSON.stringify(withWholeIds(args), (_, value: unknown) => {
    const layer = typeof value === 'string' ? itemById.get(value) : undefined
    if (layer) found.add(layer)
    return value
  })
  return [...found]
}

/** Answers whether the layers that a call names are still as they are now, on the same canvas. */
export function watchNamedLayers(args: object): () => boolean {
  const named = layersNamedIn(args)
  const canvas = CurrentProjectStore.getState().currentProject?.metadata
  return () => {
    const now = ItemsStore.getState().itemById
    const isSameCanvas = CurrentProjectStore.getState().currentProject?.metadata === canvas
    return isSameCanvas && named.length > 0 && named.every((layer) => now.get(layer.id) === layer)
  }
}
