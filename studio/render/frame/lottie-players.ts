import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import type { LottieItem } from '@/document/records'
import type { LottieRenderer } from '@/media/frames/lottie-renderer'
import { lottiePictureSize, lottieSignature } from '../layers/lottie-picture'

interface LottiePlayer {
  signature: string
  bytes: number
  opened: Promise<LottieRenderer | null>
}

/** A picture lies on the canvas and in the player. */
const BYTES_PER_PIXEL = 8
const MAX_BYTES = 512 * 1024 * 1024

const log = createLogger('RenderLottie')

/** The players of one render, by layer. */
export class LottiePlayers {
  private readonly players = new LruCache<string, LottiePlayer>({
    maxBytes: MAX_BYTES,
    sizeOf: ({ bytes }) => bytes,
    onEvict: ({ opened }) => void opened.then((renderer) => renderer?.destroy()),
  })
  private isDisposed = false

  /** An edited layer gets a new player, also for those who asked before the edit. Null when there is none for it. */
  async open(item: LottieItem, src: string): Promise<LottieRenderer | null> {
    let player = this.playerFor(item, src)
    while (true) {
      const renderer = await player.opened
      if (this.isDisposed) return null
      // Others may have taken its room while it was loading.
      const current = this.players.get(item.id) ?? this.playerFor(item, src)
      if (current === player) return renderer
      player = current
    }
  }

  /** As many as stay open side by side. */
  thatFit(items: readonly LottieItem[]): LottieItem[] {
    let room = MAX_BYTES
    return items.filter((item) => {
      const bytes = bytesOf(item)
      if (bytes > room) return false
      room -= bytes
      return true
    })
  }

  dispose(): void {
    this.isDisposed = true
    this.players.clear()
  }

  private playerFor(item: LottieItem, src: string): LottiePlayer {
    const signature = lottieSignature(item, src)
    const known = this.players.get(item.id)
    if (known?.signature === signature) return known
    const player = { signature, bytes: bytesOf(item), opened: openPlayer(item, src) }
    this.players.set(item.id, player)
    return player
  }
}

function bytesOf(item: LottieItem): number {
  const { width, height } = lottiePictureSize(item)
  return width * height * BYTES_PER_PIXEL
}

/** With its player, which few projects need. */
async function openPlayer(item: LottieItem, src: string): Promise<LottieRenderer | null> {
  try {
    const { openLottieLayer } = await import('../layers/lottie-data')
    return await openLottieLayer(item, src)
  } catch (error) {
    log.error('Failed to preload Lottie', { itemId: item.id, error })
    return null
  }
}
