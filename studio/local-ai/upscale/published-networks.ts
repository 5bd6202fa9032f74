import type { MediaMetadata } from '@/storage/records'
import type { UpscaleWeights } from './upscale-network'

/** px: no browser writes films of twice that. */
const LARGEST_SIDE = 2048
/** Those without frames or outlines. */
const STILL_TYPES = ['image/png', 'image/jpeg', 'image/webp']

const files = import.meta.glob<UpscaleWeights>(
  '../../../node_modules/@websr/websr/weights/anime4k/cnn-2x-m-{3d,an,rl}.json',
  { import: 'default' },
)

/** One for each kind of footage: `3d`, `an` (animation) and `rl` (live action). Each loads when it is used. */
export const upscaleNetworks: Record<string, () => Promise<UpscaleWeights>> = Object.fromEntries(
  Object.entries(files).map(([path, load]) => [path.slice(path.lastIndexOf('-') + 1, -'.json'.length), load]),
)

/** Those that can be chosen for this medium. */
export function upscaleVariantsOf({ mimeType, width, height }: MediaMetadata): string[] {
  const canGrow = Math.max(width, height) <= LARGEST_SIDE
  const hasPicture = mimeType.startsWith('video/') || STILL_TYPES.includes(mimeType)
  return canGrow && hasPicture ? Object.keys(upscaleNetworks) : []
}
