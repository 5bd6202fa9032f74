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

/** Gives what the preview shows, often while something changes and now and then while nothing does. */
export function followShownPicture(show: (picture: OffscreenCanvas) => void): () => void {
  let lastChange = performance.now()
  let timer: ReturnType<typeof setTimeout> | undefined
  let isSampling = false
  let isFollowed = true

  const sample = async () => {
    timer = undefined
    isSampling = true
    try {
      const picture = document.hidden ? null : await sampleShownPicture()
      if (picture && isFollowed) show(picture)
    } finally {
      isSampling = false
      const isBusy = performance.now() - lastChange < BUSY_FOR_MS
      if (isFollowed) wait(isBusy ? BUSY_INTERVAL_MS : IDLE_INTERVAL_MS)
    }
  }
  const wait = (delay: number) => {
    timer = setTimeout(() => requestIdleCallback(sample, { timeout: BUSY_INTERVAL_MS }), delay)
  }
  const noteChange = () => {
    const wasIdle = performance.now() - lastChange >= BUSY_FOR_MS
    lastChange = performance.now()
    if (!wasIdle || isSampling) return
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
