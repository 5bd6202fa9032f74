import { mainThreadRequired } from '@/base/failures'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { documentPorts } from '@/document/load/ports'
import type { LottieItem, TimelineItem } from '@/document/records'
import { scene3dMediaIds } from '@/document/values/scene-3d-media'
import { sourceUrlOfItem, splitVideosByPriority } from '@/media/frames/item-sources'
import type { LottieRenderer } from '@/media/frames/lottie-renderer'
import type { ItemPicture } from '../records'
import { LottiePlayers } from './lottie-players'
import { PictureSources } from './picture-sources'
import { VideoSources } from './video-sources'

const PICTURES_AT_ONCE = 4

const log = createLogger('RenderOrchestrator')

/** The decoded media of one render: opened ahead by `load`, or when a layer is first drawn. */
export class RenderMedia {
  readonly videos: VideoSources
  /** The addresses of what 3D scenes are made of, by media id. */
  readonly sceneAssets: Map<string, string>
  private readonly pictures: PictureSources
  private readonly lotties = new LottiePlayers()
  /** Workers have neither image nor video elements, nor the addresses of media. */
  private readonly isOnPage = typeof document !== 'undefined'
  /** Layers go on without a video that can't be opened; the frame must not. */
  private refusal: Error | null = null

  constructor(
    private readonly options: {
      renderMode: 'preview' | 'export'
      useProxy: boolean
      colorSpace?: PredefinedColorSpace
      keepsLight: boolean
      frame: Size
      vectorPictures?: ReadonlyMap<string, ImageBitmap>
      sceneAssets?: ReadonlyMap<string, string>
    },
  ) {
    this.sceneAssets = new Map(options.sceneAssets)
    this.videos = new VideoSources(options.renderMode === 'preview')
    const { frame, colorSpace, keepsLight, vectorPictures } = options
    this.pictures = new PictureSources(this.isOnPage, frame, colorSpace, keepsLight, vectorPictures)
  }

  /** Of many videos, and of the animations of a preview, only those that come first; the others open when drawn. */
  async load(items: readonly TimelineItem[], priorityIds: ReadonlySet<string>): Promise<void> {
    const lotties = items.filter((item) => item.type === 'lottie')
    if (!this.isOnPage && lotties.length > 0) throw mainThreadRequired('lottie')
    const videos = items.filter((item) => item.type === 'video')
    const { eager, deferred } = splitVideosByPriority(videos, priorityIds)
    const { readyItems, elements } = this.videos
    const readyBefore = readyItems.size
    const pictures = items.filter((item) => item.type === 'image')
    await Promise.all([
      this.openPictures(pictures),
      this.openLotties(
        this.options.renderMode === 'export' ? lotties : lotties.filter(({ id }) => priorityIds.has(id)),
      ),
      this.openVideos(eager),
      this.openSceneAssets(scene3dMediaIds(items)),
    ])
    if (readyItems.size === readyBefore) return
    log.info('Video initialization complete', {
      extractors: readyItems.size,
      deferred: deferred.length,
      ...(this.options.renderMode === 'export' && { fallback: elements.size }),
      uniqueSources: new Set(eager.map(({ src }) => src)).size,
    })
  }

  /** A worker has been given those that can be found. */
  async openSceneAssets(mediaIds: readonly string[]): Promise<void> {
    if (!this.isOnPage) return
    await Promise.all(
      mediaIds.map(async (id) => {
        const address = this.sceneAssets.get(id) ?? (await documentPorts.resolveMediaUrl(id))
        if (address) this.sceneAssets.set(id, address)
      }),
    )
  }

  async openPicture(item: TimelineItem): Promise<ItemPicture | null> {
    const src = await this.addressOf(item)
    return src === null ? null : this.pictures.load(item, src)
  }

  /** They open anew when they are drawn. */
  forgetPictures(): void {
    this.pictures.clear()
  }

  /** As many as there is room for; the others open when they are first drawn. */
  async openPictures(items: readonly TimelineItem[]): Promise<ItemPicture[]> {
    const waiting = items.values()
    const opened: ItemPicture[] = []
    let pixelsOnTheWay = 0
    const openNext = async () => {
      for (const item of waiting) {
        const pixels = (item.sourceWidth ?? 0) * (item.sourceHeight ?? 0)
        if (!this.pictures.hasRoomFor(pixelsOnTheWay + pixels)) return
        pixelsOnTheWay += pixels
        const picture = await this.openPicture(item)
        pixelsOnTheWay -= pixels
        if (picture) opened.push(picture)
      }
    }
    await Promise.all(Array.from({ length: PICTURES_AT_ONCE }, openNext))
    return opened
  }

  /** Between two frames. */
  makeRoom(): void {
    this.pictures.makeRoom()
  }

  async openLottie(item: LottieItem, noteStandIn?: () => void): Promise<LottieRenderer | null> {
    const src = await this.addressOf(item)
    return src === null ? null : this.lotties.open(item, src, noteStandIn)
  }

  /** Under its own id or that of a keyed source; true when its decoder works. */
  async openVideo(itemId: string, item: TimelineItem): Promise<boolean> {
    await this.openVideos([item], itemId)
    return this.videos.readyItems.has(itemId)
  }

  /** An export never goes on without a video whose decoder gave up. True: draw the frame again. */
  async replaceFailedDecoders(): Promise<boolean> {
    if (this.refusal) throw this.refusal
    const failed = this.videos.failedItems()
    await this.playByElement(failed)
    return failed.length > 0
  }

  dispose(): void {
    this.videos.dispose()
    this.pictures.dispose()
    this.lotties.dispose()
  }

  private async openLotties(items: readonly LottieItem[]): Promise<void> {
    if (items.length === 0) return
    log.debug('Preloading Lottie animations', { lottieCount: items.length })
    await Promise.all(this.lotties.thatFit(items).map((item) => this.openLottie(item)))
    log.debug('All Lottie animations loaded')
  }

  private async openVideos(items: readonly TimelineItem[], itemId?: string): Promise<void> {
    const ids = await Promise.all(
      items.map(async (item) => {
        const id = itemId ?? item.id
        const src = await this.addressOf(item)
        if (src !== null) this.videos.register(id, item, src)
        return src === null ? [] : [id]
      }),
    )
    const waiting = ids.flat().filter((id) => !this.videos.readyItems.has(id))
    const opened = await this.videos.open(waiting)
    await this.playByElement(waiting.filter((id) => !opened.get(id)))
  }

  private async playByElement(itemIds: readonly string[]): Promise<void> {
    if (itemIds.length === 0) return
    if (!this.isOnPage) {
      this.refusal = mainThreadRequired('video-fallback')
      throw this.refusal
    }
    await this.videos.playByElement(itemIds)
  }

  private async addressOf(item: TimelineItem): Promise<string | null> {
    const known = sourceUrlOfItem(item, { useProxy: this.options.useProxy })
    if (known !== null || !item.mediaId) return known
    if (!this.isOnPage) throw mainThreadRequired('composition')
    return documentPorts.resolveMediaUrl(item.mediaId)
  }
}
