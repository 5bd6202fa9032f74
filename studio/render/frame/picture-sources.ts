/*
 * Loads the pictures that a render draws and keeps them decoded, with a limit on their bytes. A
 * call of load returns a kept picture, joins a load of the same key that is under way, or fetches
 * and decodes the file; a failure that isn't fatal is kept as null, so it isn't tried again for
 * each frame. Each load marks its key as used, and makeRoom, meant for the gap between frames,
 * drops unmarked pictures and then wipes the marks. After dispose, a load that ends late closes
 * its picture instead of keeping it.
 */
import { isFatal, mainThreadRequired } from '@/base/failures'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { retainedSources } from '@/gpu/compositing/retained-sources'
import { gifFrameCache } from '@/media/frames/animated-images'
import { decodeStill } from '@/media/frames/decode-still'
import { drawVectorPicture, imageElementSize, loadImageElement } from '@/media/frames/image-element'
import { imageKeyOf } from '@/media/frames/item-sources'
import { forgetStillPlanes, isOpaqueStill } from '@/media/frames/still-planes'
import type { AnimatedImageFrames } from '@/media/records'
import type { ItemPicture } from '../records'
import { type AnimationFormat, isOpaquePicture, PICTURE_HEAD_BYTES, pictureFormatOf } from './picture-files'

/** Decoded, five photos of a good camera. */
const MAX_BYTES = 512 * 1024 ** 2
const PIXEL_BYTES = 4

const log = createLogger('RenderPictures')

/** The decoded pictures of one render, by their image key. */
export class PictureSources {
  /** The longest unused first; null for those that don't load. */
  private readonly pictures = new Map<string, ItemPicture | null>()
  /**
   * Lets calls for the same key share one decode; otherwise two pictures would be counted and only
   * the later one kept.
   */
  private readonly loading = new Map<string, Promise<ItemPicture | null>>()
  private bytes = 0
  /** Since room was last made. */
  private readonly used = new Set<string>()
  /**
   * Spares makeRoom the walk through the map while nothing new has come in.
   */
  private hasGrown = false
  private webpCount = 0
  private isDisposed = false

  constructor(
    private readonly isOnPage: boolean,
    private readonly frame: Size,
    private readonly colorSpace: PredefinedColorSpace | undefined,
    /** Above white. */
    private readonly keepsLight: boolean,
    /** Vector pictures that the page has drawn, by their address. */
    private readonly drawn?: ReadonlyMap<string, ImageBitmap>,
  ) {}

  /** Rejects only for what a worker can't decode and the page can. */
  load(item: TimelineItem, src: string): Promise<ItemPicture | null> {
    const key = imageKeyOf(item, src)
    this.used.add(key)
    const known = this.pictures.get(key)
    // A stored null is a known failure and is returned too; only undefined means that the key is
    // new.
    if (known !== undefined) {
      // A Map keeps the order of insertion, so taking the entry out and putting it back moves it
      // to the end, as the one used last.
      this.pictures.delete(key)
      this.pictures.set(key, known)
      return Promise.resolve(known)
    }
    let load = this.loading.get(key)
    if (!load) {
      // The entry goes on failure too, so after a fatal error a later call starts afresh.
      load = this.open(item, src, key).finally(() => this.loading.delete(key))
      this.loading.set(key, load)
    }
    return load
  }

  hasRoomFor(pixels: number): boolean {
    // The limit is 536,870,912 bytes. A photo of 6000 × 4000 takes 96,000,000, so five fit
    // (480,000,000) and a sixth doesn't.
    return this.bytes + pixels * PIXEL_BYTES < MAX_BYTES
  }

  /** Between two frames: what the last ones didn't show makes room, so that slide shows of any length fit. */
  makeRoom(): void {
    if (!this.hasGrown) return
    for (const [key, picture] of this.pictures) {
      if (this.hasRoomFor(0)) break
      // Pictures used since the last call stay even above the limit, because the next frame
      // probably shows them again. Nulls take no bytes, and keeping them remembers the failure.
      if (!picture || this.used.has(key)) continue
      this.pictures.delete(key)
      this.bytes -= bytesOf(picture)
      closePicture(picture)
    }
    this.used.clear()
    this.hasGrown = false
  }

  clear(): void {
    // Loads under way aren't stopped here: they still put their picture in afterwards, unless
    // dispose has set its flag first.
    for (const picture of this.pictures.values()) if (picture) closePicture(picture)
    this.pictures.clear()
    this.bytes = 0
  }

  dispose(): void {
    this.isDisposed = true
    this.clear()
  }

  private async open(item: TimelineItem, src: string, key: string): Promise<ItemPicture | null> {
    let picture: ItemPicture | null = null
    try {
      picture = await this.decode(item, src)
    } catch (error) {
      // Not stored as null: the caller has to learn that the page must do this work.
      if (isFatal(error)) throw error
      log.error('Failed to load image', { itemId: item.id, error })
    }
    // The decode may have outlasted the render, and nobody would close a picture stored now.
    if (this.isDisposed) {
      if (picture) closePicture(picture)
      return null
    }
    this.pictures.set(key, picture)
    if (picture) {
      retainedSources.add(picture.still.source)
      this.bytes += bytesOf(picture)
      this.hasGrown = true
    }
    return picture
  }

  private async decode(item: TimelineItem, src: string): Promise<ItemPicture> {
    const drawn = this.drawn?.get(src)
    if (drawn) {
      // A copy, since closePicture closes what this class holds, and the page's own bitmap must
      // outlive that.
      const source = await createImageBitmap(drawn)
      return { still: { source, width: source.width, height: source.height } }
    }
    // The pages may show data addresses, not fetch them.
    const file = src.startsWith('data:') ? null : await fetchPicture(src)
    // Without a file the head is empty, which counts as a still picture that may be transparent.
    const head = new Uint8Array((await file?.slice(0, PICTURE_HEAD_BYTES).arrayBuffer()) ?? [])
    const format = pictureFormatOf(head, file?.type)
    const bitmapFile = format === 'svg' ? null : file
    const isAnimated = format !== 'svg' && format !== 'still'
    if (!this.isOnPage && isAnimated) throw mainThreadRequired('animated-image')
    // Vector pictures and data addresses both lack a bitmap file, and both are drawn through an
    // image element, which a worker doesn't have.
    if (!this.isOnPage && !bitmapFile) throw mainThreadRequired('imagebitmap')

    // Three ways: bitmap files are decoded, fetched SVGs are drawn with regard to the frame's
    // size, and data addresses load as an element.
    const source = bitmapFile
      ? await decodeStill(bitmapFile, this.colorSpace, this.keepsLight)
      : file
        ? await drawVectorPicture(src, this.frame)
        : await loadImageElement(src)
    const { width, height } = 'naturalWidth' in source ? imageElementSize(source) : source
    // A page would stand still while all pixels are looked at.
    const isOpaque = () =>
      isOpaquePicture(head) || (!this.isOnPage && isOpaqueStill({ source, width, height }))
    // For an animation only the first frame could be judged here, and later ones may have holes.
    const still = { source, width, height, isOpaque: !isAnimated && isOpaque() }
    if (!isAnimated) return { still }
    if (format === 'animated-webp') {
      log.debug('Preloading animated WebP frames', { webpCount: ++this.webpCount })
    }
    return { still, animation: await readAnimation(item, src, format) }
  }
}

/** Without its frames the picture stands still. */
async function readAnimation(
  item: TimelineItem,
  src: string,
  format: AnimationFormat,
): Promise<AnimatedImageFrames | undefined> {
  const read = {
    gif: gifFrameCache.getGifFrames,
    'animated-webp': gifFrameCache.getWebpFrames,
    'animated-png': gifFrameCache.getPngFrames,
  }[format]
  try {
    // Items cut from the same media pass the same id.
    const animation = await read(item.mediaId ?? item.id, src)
    if (format === 'animated-webp') {
      const { frames, totalDuration } = animation
      const itemId = item.id.slice(0, 8)
      log.debug('Animated WebP frames loaded', { itemId, frameCount: frames.length, totalDuration })
    }
    return animation
  } catch (error) {
    const isWebp = format === 'animated-webp'
    const message = isWebp ? 'Failed to load WebP frames' : 'Failed to load animated image frames'
    log.error(message, { itemId: item.id, error })
    return undefined
  }
}

async function fetchPicture(src: string): Promise<Blob> {
  const response = await fetch(src)
  // fetch rejects only when the request itself fails, not for an answer such as 404.
  if (!response.ok) throw new Error(`Failed to load image: ${src}`)
  return response.blob()
}

/**
 * Counts the still alone; the frames of an animation don't weigh on the limit.
 */
function bytesOf({ still }: ItemPicture): number {
  return still.width * still.height * PIXEL_BYTES
}

/** The frames of an animation belong to their cache. */
function closePicture({ still: { source } }: ItemPicture): void {
  retainedSources.delete(source)
  forgetStillPlanes(source)
  // Image elements have no close method.
  if ('close' in source) source.close()
}
