/*
 * Shows the picture of a described frame, or an icon while there is none. Once the place is seen,
 * the hook takes the stored path or has the picture made, reads it and turns it into an object
 * URL. The URLs live in one cache for all thumbnails, so a scene that returns to the list can be
 * drawn without another read.
 */
import { Film } from 'lucide'
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { ensureCaptionThumbnail } from '@/local-ai/search/caption-thumbnails'
import { readCaptionThumbnail } from '@/storage/workspace/visual-captions'
import { createIcon } from '@/ui/kit/icon'
import { useSeen } from '@/ui/kit/near-view'
import type { SceneEntry } from './use-scene-search'

const FrameIcon = createIcon(Film, 'FrameIcon')

const MOST_PICTURES = 600

const log = createLogger('CaptionThumbnail')

/** By the path of the picture. */
const addresses = new LruCache<string, string>({
  maxEntries: MOST_PICTURES,
  // An object URL keeps its picture in memory until it is revoked, so the cache must let go of it
  // when the entry leaves.
  onEvict: (address) => URL.revokeObjectURL(address),
})

/** The picture of a described frame, read or made when it comes into view. */
export function CaptionThumbnail({ scene }: { scene: SceneEntry }) {
  const [place, isSeen] = useSeen()
  const source = useCaptionThumbnail(scene, isSeen)
  return (
    <span ref={place} className="quobrix-scene-picture">
      {source ? <img src={source} alt="" draggable={false} /> : <FrameIcon size={16} />}
    </span>
  )
}

function useCaptionThumbnail(scene: SceneEntry, isSeen: boolean): string | null {
  const { mediaId, captionIndex, timeSec, thumbRelPath } = scene
  const [shown, setShown] = useState<{ path: string | undefined; source: string | null } | null>(null)
  useEffect(() => {
    if (!isSeen) return
    // Turned off when the scene changes or the component unmounts, so a slow answer cannot replace
    // the picture of a newer scene.
    let isWanted = true
    const read = async () => {
      const path = thumbRelPath ?? (await ensureCaptionThumbnail({ mediaId, captionIndex, timeSec }))
      // Without a path there is nothing to read, and the icon stays.
      const source = path && (await captionThumbnailSource(mediaId, path))
      if (isWanted) setShown({ path: thumbRelPath, source })
    }
    read().catch((error) => log.warn('The picture of a scene could not be read', error))
    return () => {
      isWanted = false
    }
  }, [isSeen, mediaId, captionIndex, timeSec, thumbRelPath])
  // The cache is asked during rendering, so a known picture appears at once, before the effect has
  // run or the place has been seen.
  return (thumbRelPath && addresses.get(thumbRelPath)) ?? shown?.source ?? null
}

async function captionThumbnailSource(mediaId: string, path: string): Promise<string | null> {
  const known = addresses.get(path)
  if (known) return known
  const picture = await readCaptionThumbnail(mediaId, path)
  // A missing picture is not remembered, so the next request tries to read it again.
  if (!picture) return null
  const address = URL.createObjectURL(picture)
  addresses.set(path, address)
  return address
}
