import { awaitSeekedPicture } from '@/media/frames/seeked-picture'
import { accessorsOf } from './accessors'
import type { FrameUndo } from './frame-undo'
import type { LoadedScene } from './load-scene'
import { drawReplacedPicture } from './replaced-picture'

/** Videos that would play by themselves follow scene time instead; the others are the scene's to seek. */
const followers = new WeakSet<HTMLVideoElement>()
const settled = new WeakSet<HTMLVideoElement>()

/** Seconds. Covers what files and browsers round the start of a frame by. */
const INTO_FRAME = 0.001
/** Seconds. The very end of a video shows nothing. */
const BEFORE_END = 0.000001

/** The browser's own; scenes get others. */
const { get: readTime, set: writeTime } = accessorsOf(HTMLMediaElement.prototype, 'currentTime')
/** The time that a script set last, and the one that the browser went to. */
const seeks = new WeakMap<HTMLMediaElement, { asked: number; reached: number }>()

/**
 * Makes a seek to the start of a frame show that frame, not the one before, and end when its picture can be drawn.
 * Scripts read the time that they set.
 */
export function seekIntoFrames(): void {
  async function endSeek(this: HTMLMediaElement, event: Event) {
    if (!event.isTrusted || !(this instanceof HTMLVideoElement)) return
    event.stopImmediatePropagation()
    // The next seek, which may have begun already, ends with an event of its own.
    if (!this.seeking) await awaitPicture(this)
    if (!this.seeking) this.dispatchEvent(new Event('seeked'))
  }
  Object.defineProperty(HTMLMediaElement.prototype, 'currentTime', {
    configurable: true,
    enumerable: true,
    get(this: HTMLMediaElement) {
      const time: number = readTime.call(this)
      const seek = seeks.get(this)
      return seek?.reached === time ? seek.asked : time
    },
    set(this: HTMLMediaElement, value: unknown) {
      const asked = Number(value)
      const last = Number.isFinite(this.duration) ? this.duration - BEFORE_END : Number.POSITIVE_INFINITY
      // Before the listeners of the scene, and once however often it seeks.
      this.addEventListener('seeked', endSeek, true)
      writeTime.call(this, Math.max(asked, Math.min(asked + INTO_FRAME, last)))
      seeks.set(this, { asked, reached: readTime.call(this) })
    },
  })
}

/** Gives every video the picture of its time; a script that sets that time seldom waits for it. */
export async function settleVideos({ root, motion }: LoadedScene, time: number): Promise<void> {
  const settle = async (video: HTMLVideoElement) => {
    const { currentTime } = video
    if (!video.paused) followers.add(video)
    // Before its first seek a video may have no picture to draw.
    if (!settled.has(video)) video.currentTime = currentTime
    settled.add(video)
    if (followers.has(video)) await motion.seekVideo(video, time, { loop: video.loop })
    else if (video.seeking || isLoading(video)) await motion.seekVideo(video, currentTime)
    await awaitPicture(video)
  }
  await Promise.all(Array.from(root.querySelectorAll('video'), settle))
}

function awaitPicture(video: HTMLVideoElement): Promise<void> {
  return awaitSeekedPicture(video, seeks.get(video)?.reached ?? readTime.call(video))
}

function isLoading({ readyState, networkState }: HTMLVideoElement): boolean {
  return readyState < HTMLMediaElement.HAVE_CURRENT_DATA && networkState === HTMLMediaElement.NETWORK_LOADING
}

/** Pictures of videos are no part of the page's painting. */
export function drawVideoFrames(root: Element, undo: FrameUndo): void {
  for (const video of root.querySelectorAll('video')) {
    const { videoWidth: width, videoHeight: height, readyState } = video
    if (readyState < HTMLMediaElement.HAVE_CURRENT_DATA || width === 0) continue
    drawReplacedPicture(video, video, { width, height }, undo)
  }
}
