import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import type { LottieItem } from '@/document/records'
import type { LottieRenderer } from '@/media/frames/lottie-renderer'
import { lottiePictureSize, lottieSignature } from '../layers/lottie-picture'

interface LottiePlayer {
  signature: string
  bytes: number
  opened: Promise<LottieRenderer | null>
  /** Once it is open. */
  renderer?: LottieRenderer | null
  /** How many before it stopped over a frame. */
  stops: number
  /** The layer's last one, until this one is open. */
  before?: LottiePlayer | undefined
  /** Until then; never for one that left for want of room. */
  next?: LottiePlayer
  /** A frame shows the last one's picture in its place. */
  isLate?: boolean
}

/** A picture lies on the canvas and in the player. */
const BYTES_PER_PIXEL = 8
const MAX_BYTES = 512 * 1024 * 1024
/** After as many, the file is at fault rather than some of its frames. */
const MOST_STOPS = 20

const log = createLogger('RenderLottie')

const listeners = new Set<() => void>()

/** Tells when an animation is open that a frame showed as it was before an edit. */
export function subscribeLateLotties(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The players of one render, by layer. */
export class LottiePlayers {
  private readonly players = new LruCache<string, LottiePlayer>({
    maxBytes: MAX_BYTES,
    sizeOf: ({ bytes }) => bytes,
    // Whoever waited for it draws with it first.
    onEvict: ({ opened, next }) =>
      void Promise.all([opened, next?.opened]).then(([renderer]) => setTimeout(() => renderer?.destroy())),
  })
  private isDisposed = false

  /**
   * An edited layer gets a new player. Null when there is none for it. Draw at once: others may take its room. Whoever
   * passes `noteStandIn` gets the last player while the new one opens.
   */
  async open(item: LottieItem, src: string, noteStandIn?: () => void): Promise<LottieRenderer | null> {
    const player = this.playerFor(item, src)
    const standIn = standInFor(player)
    if (noteStandIn && standIn?.isLoaded && !standIn.hasStopped && !this.isDisposed) {
      player.isLate = true
      noteStandIn()
      return standIn
    }
    const renderer = await player.opened
    return this.isDisposed ? null : renderer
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
    const isSame = known?.signature === signature
    const hasStopped = known?.renderer?.hasStopped === true
    if (isSame && !(hasStopped && known.stops < MOST_STOPS)) return known
    const player: LottiePlayer = {
      signature,
      bytes: bytesOf(item),
      opened: openPlayer(item, src),
      stops: isSame ? known.stops + 1 : 0,
      before: known,
    }
    if (known) known.next = player
    void player.opened.then((renderer) => {
      player.renderer = renderer
      player.before = undefined
      if (player.isLate && !player.next) for (const listener of listeners) listener()
    })
    this.players.set(item.id, player)
    return player
  }
}

function standInFor({ renderer, before }: LottiePlayer): LottieRenderer | null {
  if (renderer !== undefined || !before) return null
  return before.renderer === undefined ? standInFor(before) : before.renderer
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
