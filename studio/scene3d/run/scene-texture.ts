/*
 * Loads the picture for a primitive's surface into a canvas and remembers it by its source. The
 * cache holds promises, so callers that ask during a download share it. A failure is kept as a
 * value with its reason instead of a rejection, which lets a lenient render go on without the
 * picture.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { Scene3DAssetError } from '@/assets/bounded-reading'
import { context2D } from '@/base/canvas-pool'
import { LruCache } from '@/base/lru-cache'
import type { ModelItem } from '@/document/records'

type LoadedTexture = { canvas: OffscreenCanvas } | { canvas: null; reason: string }

const KEPT_TEXTURES = 16
const RETRY_AFTER_MS = 5000

const textures = new LruCache<string, Promise<LoadedTexture>>({ maxEntries: KEPT_TEXTURES })

/** The picture that a primitive wears; a strict render fails when it can't be had. */
export async function primitiveTextureOf(
  item: ModelItem,
  srcOf: (mediaId: string) => string | undefined,
  strict: boolean,
): Promise<OffscreenCanvas | null> {
  const mediaId = item.model?.surface?.textureMediaId
  if (!mediaId) return null
  const src = srcOf(mediaId)
  let loaded: LoadedTexture = src ? await loadTextureCanvas(src) : { canvas: null, reason: '' }
  if (!loaded.canvas && src && strict) {
    // The failure may be an old one from the cache, so a strict render forgets it and tries once
    // more before it gives up.
    textures.delete(src)
    loaded = await loadTextureCanvas(src)
  }
  if (loaded.canvas || !strict) return loaded.canvas
  const problem = src ? `could not be read: ${loaded.reason}` : 'has no file this session'
  throw new Scene3DAssetError('image', `primitive “${item.label || 'Primitive'}”`, mediaId, problem)
}

function loadTextureCanvas(src: string): Promise<LoadedTexture> {
  const known = textures.get(src)
  if (known) return known
  const loading = drawTexture(src).catch((error: unknown): LoadedTexture => {
    setTimeout(() => {
      // By now a newer load may stand under this source; the comparison keeps the timer from
      // removing that one.
      if (textures.get(src) === loading) textures.delete(src)
    }, RETRY_AFTER_MS)
    return { canvas: null, reason: messageOf(error) }
  })
  textures.set(src, loading)
  return loading
}

async function drawTexture(src: string): Promise<LoadedTexture> {
  const response = await fetch(src)
  // `fetch` rejects only when no answer comes, so a 404 has to be turned into a failure here.
  if (!response.ok) throw new Error(`the file answered ${response.status}`)
  const picture = await createImageBitmap(await response.blob())
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  context2D(canvas).drawImage(picture, 0, 0)
  // Frees the decoded pixels at once instead of when the garbage collector gets to them.
  picture.close()
  return { canvas }
}
