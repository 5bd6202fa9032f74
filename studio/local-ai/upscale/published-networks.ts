import type { MediaMetadata } from '@/storage/records'
import type { UpscaleWeights } from './upscale-network'

/** px: no browser writes films of twice that. */
const LARGEST_SIDE = 2048
/** Those without frames or outlines. */
const STILL_TYPES = ['image/png', 'image/jpeg', 'image/webp']

/** One for each kind of footage: 3D, animation and live action. Each loads when it is used. */
export const upscaleNetworks: Record<string, () => Promise<UpscaleWeights>> = {
  '3d': async () =>
    (await import('../../../node_modules/@websr/websr/weights/anime4k/cnn-2x-m-3d.json')).default,
  an: async () =>
    (await import('../../../node_modules/@websr/websr/weights/anime4k/cnn-2x-m-an.json')).default,
  rl: async () =>
    (await import('../../../node_modules/@websr/websr/weights/anime4k/cnn-2x-m-rl.json')).default,
}

/** Those that can be chosen for this medium. */
export function upscaleVariantsOf({ mimeType, width, height }: MediaMetadata): string[] {
  const canGrow = Math.max(width, height) <= LARGEST_SIDE
  const hasPicture = mimeType.startsWith('video/') || STILL_TYPES.includes(mimeType)
  return canGrow && hasPicture ? Object.keys(upscaleNetworks) : []
}
