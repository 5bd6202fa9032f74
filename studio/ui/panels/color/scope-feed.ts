import { createLogger } from '@/base/logger'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { sampleShownPicture } from './shown-picture'

/** The picture comes first: scopes take what time it leaves. */
const BUSY_INTERVAL_MS = 100
/** Edits reach the screen later than the stores, and how much later nobody tells. */
const BUSY_FOR_MS = 1_500
const IDLE_INTERVAL_MS = 1_000
/** Of the page's time. */
const LARGEST_SHARE = 0.2

const log = createLogger('ScopeFeed')

/** Gives what the preview shows, often while something changes and now and then while nothing does. */
export function followShownPicture(show: (picture: OffscreenCanvas) => void): () => void {
  let lastChange = performance.now()
  /** Undefined from when a sample is due until it is done. */
  let timer: ReturnType<typeof setTimeout> | undefined
  let isFollowed = true

  const sample = async () => {
    const start = performance.now()
    try {
      const picture = isFollowed && !document.hidden ? await sampleShownPicture() : null
      if (picture && isFollowed) show(picture)
    } catch (error) {
      log.warn('The shown picture could not be read', error)
    }
    const now = performance.now()
    const pause = Math.max(BUSY_INTERVAL_MS, (now - start) / LARGEST_SHARE)
    const isBusy = now - lastChange < BUSY_FOR_MS
    wait(isBusy ? Math.min(IDLE_INTERVAL_MS, pause) : IDLE_INTERVAL_MS)
  }
  const wait = (delay: number) => {
    if (!isFollowed) return
    timer = setTimeout(() => {
      timer = undefined
      requestIdleCallback(sample, { timeout: BUSY_INTERVAL_MS })
    }, delay)
  }
  const noteChange = () => {
    const wasIdle = performance.now() - lastChange >= BUSY_FOR_MS
    lastChange = performance.now()
    if (!wasIdle || timer === undefined) return
    clearTimeout(timer)
    wait(0)
  }

  const stores = [ItemsStore, KeyframesStore, PlaybackStore, PreviewCaptureStore, PreviewOverrideStore]
  const releases = stores.map((store) => store.subscribe(noteChange))
  wait(0)
  return () => {
    isFollowed = false
    clearTimeout(timer)
    for (const release of releases) release()
  }
}
