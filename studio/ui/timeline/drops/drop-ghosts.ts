/*
 * Boxes showing where dragged things would land are drawn into a host element. Each sync takes the
 * full list of ghosts and matches it to the boxes by position, so elements are reused while the
 * pointer moves.
 */
import type { ItemType } from '@/document/records'
import { dragPreviewClass } from '@/editing/interaction/media-drag'

/** Where a dragged thing would lie, in pixels of the timeline. */
export interface DropGhost {
  left: number
  width: number
  label: string
  type: ItemType | 'external-file'
}

export interface DropGhostLayer {
  sync(ghosts: readonly DropGhost[]): void
  clear(): void
}

/** Keeps one box for each ghost and moves those that are there already. */
export function createDropGhostLayer(host: HTMLElement, variant: 'track' | 'zone'): DropGhostLayer {
  const boxes: { box: HTMLElement; name: HTMLElement }[] = []
  const makeBox = () => {
    const box = document.createElement('div')
    const name = document.createElement('span')
    box.append(name)
    host.append(box)
    return { box, name }
  }
  // Drops the boxes from this index on, both from the list and from the page: with three boxes and
  // one ghost, the second and third go.
  const cutTo = (count: number) => {
    for (const { box } of boxes.splice(count)) box.remove()
  }
  return {
    clear: () => cutTo(0),
    sync(ghosts) {
      cutTo(ghosts.length)
      for (const [at, { left, width, label, type }] of ghosts.entries()) {
        // A box is made just for positions that have none yet.
        boxes[at] ??= makeBox()
        const { box, name } = boxes[at]
        box.className = `quobrix-drop-ghost ${dragPreviewClass(type)}`
        box.dataset.variant = variant
        box.style.left = `${left}px`
        box.style.width = `${width}px`
        name.textContent = label
      }
    },
  }
}
