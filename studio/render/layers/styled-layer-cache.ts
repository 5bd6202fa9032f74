import { LruCache } from '@/base/lru-cache'
import type { LayerDrawRequest } from '../records'
import { layerMaskPlan } from './item-masks'
import { lookOf } from './surface-cache'

/** What a layer covers of a canvas. */
export interface PlacedPicture {
  canvas: OffscreenCanvas
  x: number
  y: number
}

const MAX_BYTES = 160_000_000

/** Layers with their styles, kept once they look the same for a second time. */
export class StyledLayerCache {
  private readonly pictures = new LruCache<string, PlacedPicture>({
    maxBytes: MAX_BYTES,
    sizeOf: ({ canvas }) => canvas.width * canvas.height * 4,
  })
  /** The last key of each layer. */
  private readonly seen = new Map<string, string>()

  get(key: string): PlacedPicture | undefined {
    return this.pictures.get(key)
  }

  /** Whether the layer looks as it did the last time. */
  meetsAgain(itemId: string, key: string): boolean {
    const isSame = this.seen.get(itemId) === key
    this.seen.set(itemId, key)
    return isSame
  }

  set(key: string, picture: PlacedPicture): void {
    this.pictures.set(key, picture)
  }

  clear(): void {
    this.pictures.clear()
    this.seen.clear()
  }
}

/** Equal for drawings of a still layer that look the same, opacity aside; null for those that aren't worth it. */
export function styledLayerKey(
  { item, transform, rctx, options }: LayerDrawRequest,
  {
    canvas,
    matrix: { a, b, c, d, e, f },
  }: { canvas: OffscreenCanvas | HTMLCanvasElement; matrix: DOMMatrix },
): string | null {
  const isCut = layerMaskPlan(item.masks) || options.coverageOnly || options.deepKnockoutOnly
  if (isCut || !item.layerStyles) return null
  const { opacity, ...placement } = transform
  const surface = [
    canvas.width,
    canvas.height,
    rctx.canvasSettings.logicalWidth,
    rctx.canvasSettings.logicalHeight,
  ]
  return JSON.stringify([lookOf(item), placement, [a, b, c, d, e, f], surface])
}
