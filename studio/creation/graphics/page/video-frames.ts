import type { FrameUndo } from './frame-undo'
import type { ScenePage } from './load-scene'
import { drawReplacedPicture } from './replaced-picture'

/** Videos that would play by themselves follow scene time instead; the others are the scene's to seek. */
const followers = new WeakSet<HTMLVideoElement>()

export async function seekPlayingVideos({ root, motion }: ScenePage, time: number): Promise<void> {
  for (const video of root.querySelectorAll('video')) {
    if (!video.paused) followers.add(video)
    if (followers.has(video)) await motion.seekVideo(video, time, { loop: video.loop })
  }
}

/** Pictures of videos are no part of the page's painting. */
export function drawVideoFrames(root: Element, undo: FrameUndo): void {
  for (const video of root.querySelectorAll('video')) {
    const { videoWidth: width, videoHeight: height, readyState } = video
    if (readyState < HTMLMediaElement.HAVE_CURRENT_DATA || width === 0) continue
    drawReplacedPicture(video, video, { width, height }, undo)
  }
}
