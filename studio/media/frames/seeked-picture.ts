type Picture = Pick<VideoFrame, 'timestamp' | 'duration'>

const LONGEST_WAIT_MS = 500
const HAVE_CURRENT_DATA = 2
/** A busy browser may have decoded the first picture, and not have it to draw yet. */
const LATER: Picture = { timestamp: Number.POSITIVE_INFINITY, duration: null }

/** Pictures that went on being shown for a time that they do not cover, as the last one of a film with longer sound. */
const lasting = new WeakMap<HTMLVideoElement, { seconds: number; timestamp: number }>()

/**
 * After a seek to the time, which a busy browser may call done before its picture can be drawn. The video's own time
 * jumps to the end from its last picture.
 */
export async function awaitSeekedPicture(video: HTMLVideoElement, seconds: number): Promise<void> {
  const known = lasting.get(video)
  let isLate = false
  const timer = setTimeout(() => {
    isLate = true
  }, LONGEST_WAIT_MS)
  for (;;) {
    const picture = shownPicture(video)
    if (!picture || covers(picture, seconds)) {
      lasting.delete(video)
      break
    }
    const { timestamp } = picture
    if (known?.timestamp === timestamp && known.seconds <= seconds) break
    if (isLate) {
      lasting.set(video, { seconds, timestamp })
      break
    }
    await new Promise((resolve) => setTimeout(resolve))
  }
  clearTimeout(timer)
}

/** Null where there is none to wait for, or none that may be read. */
function shownPicture(video: HTMLVideoElement): Picture | null {
  try {
    const picture = new VideoFrame(video)
    const { timestamp, duration } = picture
    picture.close()
    return { timestamp, duration }
  } catch (error) {
    const isReadable = (error as DOMException).name === 'InvalidStateError'
    return isReadable && video.readyState >= HAVE_CURRENT_DATA && video.videoWidth > 0 ? LATER : null
  }
}

function covers({ timestamp, duration }: Picture, seconds: number): boolean {
  const time = Math.round(seconds * 1_000_000)
  return timestamp <= time && (!duration || time < timestamp + duration)
}
