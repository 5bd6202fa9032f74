import { context2D } from '@/base/canvas-pool'
import { clamp } from '@/base/clamp'
import { formatHexColor } from '@/base/color'
import type { Point, Rect, Size } from '@/base/geometry'

export interface ColorSample {
  /** `#rrggbb`. */
  hex: string
  loupe: ColorLoupe
}

/** A square of the picture around the picked pixel, which stands in its column `rx` and row `ry`. */
interface ColorLoupe {
  /** RGBA. */
  data: Uint8ClampedArray
  rx: number
  ry: number
}

export type PictureElement = HTMLImageElement | HTMLVideoElement | HTMLCanvasElement

export const LOUPE_SIDE = 11

const SOLID_ALPHA = 128

let probe: OffscreenCanvasRenderingContext2D | null = null

/** Any CSS colour as `#rrggbb`; null for none and for one that is hardly there. */
export function colorToHex(color: string): string | null {
  if (color === '' || color === 'transparent') return null
  probe ??= context2D(new OffscreenCanvas(1, 1), { willReadFrequently: true })
  probe.clearRect(0, 0, 1, 1)
  probe.fillStyle = '#000'
  probe.fillStyle = color
  probe.fillRect(0, 0, 1, 1)
  const { data } = probe.getImageData(0, 0, 1, 1)
  return data[3]! < SOLID_ALPHA ? null : hexAt(data, 0)
}

/** The colour of the picture under the pointer; null beside it, where it is see-through and where it may not be read. */
export function pickColorAtPointer(
  element: PictureElement,
  pointer: { clientX: number; clientY: number },
): ColorSample | null {
  const size = sourceSizeOf(element)
  const box = element.getBoundingClientRect()
  if (!(size.width > 0 && size.height > 0 && box.width > 0 && box.height > 0)) return null
  const fit = element instanceof HTMLCanvasElement ? 'fill' : getComputedStyle(element).objectFit
  const shown = contentBox(size, box, fit)
  const x = (pointer.clientX - shown.x) / shown.width
  const y = (pointer.clientY - shown.y) / shown.height
  if (x < 0 || x > 1 || y < 0 || y > 1) return null
  const pixel = { x: Math.round(x * (size.width - 1)), y: Math.round(y * (size.height - 1)) }
  const corner = loupeCorner(pixel, size)
  const patch = context2D(new OffscreenCanvas(LOUPE_SIDE, LOUPE_SIDE))
  try {
    patch.drawImage(element, -corner.x, -corner.y, size.width, size.height)
    const { data } = patch.getImageData(0, 0, LOUPE_SIDE, LOUPE_SIDE)
    const [rx, ry] = [pixel.x - corner.x, pixel.y - corner.y]
    const at = (ry * LOUPE_SIDE + rx) * 4
    return data[at + 3]! < SOLID_ALPHA ? null : { hex: hexAt(data, at), loupe: { data, rx, ry } }
  } catch {
    // A picture of another origin can be shown, but not read.
    return null
  }
}

/** The square stays inside the picture. */
function loupeCorner({ x, y }: Point, { width, height }: Size): Point {
  const half = Math.floor(LOUPE_SIDE / 2)
  const within = (start: number, side: number) => clamp(start, 0, Math.max(0, side - LOUPE_SIDE))
  return { x: within(x - half, width), y: within(y - half, height) }
}

/** Where the element shows its picture, by its object fit. */
function contentBox(size: Size, box: DOMRect, fit: string): Rect {
  const across = box.width / size.width
  const down = box.height / size.height
  const contained = Math.min(across, down)
  const scales: Record<string, number> = {
    contain: contained,
    'scale-down': Math.min(1, contained),
    cover: Math.max(across, down),
    none: 1,
  }
  const scale = scales[fit]
  const width = scale === undefined ? box.width : size.width * scale
  const height = scale === undefined ? box.height : size.height * scale
  return { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height }
}

function sourceSizeOf(element: PictureElement): Size {
  if (element instanceof HTMLImageElement) {
    return { width: element.naturalWidth, height: element.naturalHeight }
  }
  if (element instanceof HTMLVideoElement) return { width: element.videoWidth, height: element.videoHeight }
  return { width: element.width, height: element.height }
}

function hexAt(data: Uint8ClampedArray, at: number): string {
  return formatHexColor([data[at]! / 255, data[at + 1]! / 255, data[at + 2]! / 255, 1])
}
