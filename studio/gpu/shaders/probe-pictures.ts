import { LruCache } from '@/base/lru-cache'
import type { CustomShaderDefinition } from '@/document/records'

/** A channel that is further apart shows a change. */
const VISIBLE_STEP = 2
const CHECK_SIZE = 8

/** A measurement draws the same few over and over. */
const drawn = new LruCache<string, Uint8Array<ArrayBuffer>>({ maxEntries: 12 })

/** Slopes of colour with a fine check over them, clear at the left; each index has colours of its own. */
export function makeProbePicture(
  device: GPUDevice,
  width: number,
  height: number,
  index: number,
): { texture: GPUTexture; pixels: Uint8Array<ArrayBuffer> } {
  const key = `${width}x${height} ${index}`
  const pixels = drawn.get(key) ?? drawPicture(width, height, index)
  drawn.set(key, pixels)
  const texture = device.createTexture({
    label: 'shader-probe-picture',
    size: [width, height],
    format: 'rgba8unorm',
    usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST,
  })
  device.queue.writeTexture({ texture }, pixels, { bytesPerRow: width * 4 }, [width, height])
  return { texture, pixels }
}

/** Codes of what is plainly odd about a picture; `sources` are those that it was made of. */
export function findPictureFaults(
  kind: CustomShaderDefinition['kind'],
  output: Uint8Array,
  sources: readonly Uint8Array[],
): string[] {
  if (kind === 'generator') {
    const isEmpty = output.every((value, at) => at % 4 !== 3 || value === 0)
    return isEmpty ? ['empty_output'] : []
  }
  const isCopy = sources.some((source) =>
    output.every((value, at) => Math.abs(value - source[at]!) <= VISIBLE_STEP),
  )
  return isCopy ? ['no_visible_change'] : []
}

function drawPicture(width: number, height: number, index: number): Uint8Array<ArrayBuffer> {
  const pixels = new Uint8Array(width * height * 4)
  for (let y = 0; y < height; y++) {
    for (let x = Math.ceil(width / 8); x < width; x++) {
      const isLight = (Math.floor(x / CHECK_SIZE) + Math.floor(y / CHECK_SIZE)) % 2 === index % 2
      const colors = [(x * 255) / width, (y * 255) / height, isLight ? 216 : 40]
      const at = (y * width + x) * 4
      for (let channel = 0; channel < 3; channel++) pixels[at + channel] = colors[(channel + index) % 3]!
      pixels[at + 3] = 255
    }
  }
  return pixels
}
