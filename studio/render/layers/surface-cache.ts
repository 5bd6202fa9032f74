import { pictureTraits } from '@/document/core/picture-traits'
import type { ItemType, TimelineItem } from '@/document/records'
import { retainedSources } from '@/gpu/compositing/retained-sources'
import { fontLoadGeneration } from '@/text/fonts/load-notices'
import type { LayerDrawRequest } from '../records'

interface HeldSurface {
  surface: OffscreenCanvas
  slot: string
  /** It was asked for again. */
  isKept: boolean
}

const MAX_BYTES = 256 * 1024 * 1024
const WITH_WORDS: ReadonlySet<ItemType> = new Set(['text', 'subtitle', 'composition'])

/** Pictures of layers that only move. One is kept once it is asked for a second time; until then its slot may replace it. */
export class ItemSurfaceCache {
  /** Least recently used first. */
  private readonly entries = new Map<string, HeldSurface>()
  /** The key of the picture that waits to be asked for again, by slot. */
  private readonly offered = new Map<string, string>()
  private bytes = 0

  constructor(private readonly maxBytes = MAX_BYTES) {}

  get(key: string): OffscreenCanvas | undefined {
    const entry = this.entries.get(key)
    if (!entry) return undefined
    this.entries.delete(key)
    this.entries.set(key, entry)
    if (!entry.isKept) {
      entry.isKept = true
      this.offered.delete(entry.slot)
      retainedSources.add(entry.surface)
    }
    return entry.surface
  }

  put(key: string, surface: OffscreenCanvas, slot: string): void {
    const size = bytesOf(surface)
    if (size > this.maxBytes) return
    this.remove(key)
    this.remove(this.offered.get(slot))
    this.entries.set(key, { surface, slot, isKept: false })
    this.offered.set(slot, key)
    this.bytes += size
    for (const oldest of this.entries.keys()) {
      if (this.bytes <= this.maxBytes) break
      this.remove(oldest)
    }
  }

  remove(key: string | undefined): void {
    if (key === undefined) return
    const entry = this.entries.get(key)
    if (!entry) return
    this.entries.delete(key)
    if (this.offered.get(entry.slot) === key) this.offered.delete(entry.slot)
    retainedSources.delete(entry.surface)
    this.bytes -= bytesOf(entry.surface)
  }

  clear(): void {
    for (const key of [...this.entries.keys()]) this.remove(key)
  }
}

/** Equal for pictures that differ only in place, rotation and opacity; null when the picture can't be used again. */
export function itemSurfaceKey(request: LayerDrawRequest): string | null {
  const { item, transform, rctx, options } = request
  const { isRenderingTransition, transitionSources, canvasSettings: canvas } = rctx
  const isCut = pictureTraits(item, []).has('cuts')
  if (isCut || isRenderingTransition || transitionSources || !isStill(item)) return null
  const { x, y, rotation, opacity, ...shape } = transform
  const { width, height, logicalWidth, logicalHeight, colorSpace, colorBlending } = canvas
  const surface = [width, height, logicalWidth, logicalHeight, colorSpace, colorBlending]
  // The light on its styles doesn't turn with the layer.
  const turn = item.layerStyles ? rotation : 0
  return JSON.stringify([lookOf(item), shape, surface, turn, options.coverageOnly ?? false])
}

/** It looks the same at every frame as long as its record stays the same. */
export function isStill(item: TimelineItem): boolean {
  return (item.type === 'shape' || item.type === 'text') && !pictureTraits(item, []).has('plays')
}

/** Equal while a layer looks the same by itself: words change too when their font arrives. */
export function lookOf(item: TimelineItem): string {
  return WITH_WORDS.has(item.type) ? `${numberOf(item)} ${fontLoadGeneration()}` : `${numberOf(item)}`
}

/** Records are replaced when they change, so a number for each spares writing it out on every frame. */
const numbers = new WeakMap<object, number>()
let lastNumber = 0

export function numberOf(record: object): number {
  const number = numbers.get(record) ?? ++lastNumber
  numbers.set(record, number)
  return number
}

function bytesOf({ width, height }: OffscreenCanvas): number {
  return width * height * 4
}
