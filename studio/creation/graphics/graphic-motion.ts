/** What scenes move by: everything is a function of scene time, in seconds. */
export interface GraphicMotion {
  /** Stands still at its first keyframe until a seek. */
  animate(
    element: Element,
    keyframes: Keyframe[] | PropertyIndexedKeyframes,
    timing: { start: number; duration: number; easing?: string },
  ): Animation
  /**
   * Moves every animation made through animate to this scene time.
   */
  seek(time: number): void
  /** Answers the time of the source that the video shows. */
  seekVideo(video: HTMLVideoElement, time: number, options?: VideoTiming): Promise<number>
  /** From 0 to 1. */
  progress(time: number, start: number, duration: number): number
  /** As much of the text as has appeared, never half a character. */
  text(text: string, time: number, start: number, duration: number): string
  /** The storyboard state in force. */
  state(states: readonly { id: string; frame: number }[], frame: number): string | null
}

/**
 * Scene second "start" shows source second "sourceStart"; from there the source runs at "speed",
 * and starts over at its end if "loop" is set.
 */
interface VideoTiming {
  start?: number
  sourceStart?: number
  speed?: number
  loop?: boolean
}

/** Its source text goes to the scene's page, so it names nothing outside itself. */
export function createGraphicMotion(): GraphicMotion {
  const MAX_ANIMATIONS = 256
  const VIDEO_TIMEOUT_MS = 10_000
  /** Seconds. The very end of a video shows nothing. */
  const BEFORE_END = 0.000001
  // Only ever grows, so scenes should call animate while setting up and not once per frame, or
  // they run into the limit.
  const animations: { animation: Animation; start: number; duration: number }[] = []

  function progress(time: number, start: number, duration: number): number {
    // Refusing a duration of zero also keeps the division below from giving NaN.
    if (![time, start, duration].every(Number.isFinite) || duration <= 0) {
      throw new Error('Motion requires finite seconds and a positive duration.')
    }
    return Math.min(1, Math.max(0, (time - start) / duration))
  }

  function awaitVideo(video: HTMLVideoElement, event: string, begin?: () => void): Promise<void> {
    return new Promise((resolve, reject) => {
      // Whichever comes first of event, error and timeout takes away the other two, so nothing
      // lingers on a video that is used for many frames.
      const end = (settle: () => void) => {
        clearTimeout(timer)
        video.removeEventListener(event, succeed)
        video.removeEventListener('error', fail)
        settle()
      }
      const succeed = () => end(resolve)
      const fail = () =>
        end(() => reject(new Error('The graphic video could not decode its requested frame.')))
      const timer = setTimeout(
        () => end(() => reject(new Error('Graphic video seek timed out.'))),
        VIDEO_TIMEOUT_MS,
      )
      // Listeners are in place before begin runs, so an event that it sets off can't be missed.
      video.addEventListener(event, succeed)
      video.addEventListener('error', fail)
      try {
        begin?.()
      } catch {
        fail()
      }
    })
  }

  return Object.freeze({
    animate(element, keyframes, { start, duration, easing = 'cubic-bezier(0.22,1,0.36,1)' }) {
      // Called for its checks alone; the result isn't used.
      progress(start, start, duration)
      if (animations.length >= MAX_ANIMATIONS) throw new Error('Too many graphic animations.')
      const animation = element.animate(keyframes, { duration: duration * 1000, fill: 'both', easing })
      animation.pause()
      animation.currentTime = 0
      animations.push({ animation, start, duration })
      return animation
    },
    seek(time) {
      if (!Number.isFinite(time)) throw new Error('Seek requires finite seconds.')
      for (const { animation, start, duration } of animations) {
        // Scene seconds become the animation's own milliseconds: with start 1 and duration 2, time
        // 1.5 gives 500. Outside its span an animation rests at either end.
        animation.currentTime = progress(time, start, duration) * duration * 1000
      }
    },
    async seekVideo(video, time, { start = 0, sourceStart = 0, speed = 1, loop = false } = {}) {
      if (![time, start, sourceStart, speed].every(Number.isFinite) || sourceStart < 0) {
        throw new Error('Video timing requires finite seconds and a nonnegative source start.')
      }
      video.pause()
      video.muted = true
      if (video.error) throw new Error('The graphic video could not load.')
      // The duration isn't known before the metadata has arrived.
      if (video.readyState < HTMLMediaElement.HAVE_METADATA) await awaitVideo(video, 'loadedmetadata')
      const { duration } = video
      if (!Number.isFinite(duration) || duration <= 0) {
        throw new Error('Graphic video requires a finite prerecorded source.')
      }
      // Before its start the video holds at sourceStart. Time 3 with start 1, sourceStart 2 and
      // speed 0.5 asks for second 3.
      const wanted = sourceStart + Math.max(0, time - start) * speed
      // The second remainder serves negative speeds: in a video of 5 seconds, 7 becomes 2 and -1
      // becomes 4.
      const sourceTime = loop
        ? ((wanted % duration) + duration) % duration
        : Math.max(0, Math.min(wanted, duration - BEFORE_END))
      if (video.currentTime !== sourceTime || video.seeking) {
        await awaitVideo(video, 'seeked', () => {
          video.currentTime = sourceTime
        })
      }
      // When no seek was needed, the metadata may be all that has loaded, without a picture to
      // show.
      if (video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) await awaitVideo(video, 'loadeddata')
      return sourceTime
    },
    progress,
    text(text, time, start, duration) {
      // Splits by what a reader sees as one character, so an emoji of several code points appears
      // whole. Ten characters at progress 0.55 show five.
      const clusters = Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment)
      return clusters.slice(0, Math.floor(clusters.length * progress(time, start, duration))).join('')
    },
    state(states, frame) {
      if (!Number.isFinite(frame) || frame < 0) throw new Error('State lookup requires a nonnegative frame.')
      // Expects the states in rising order of frame. With states at 10 and 30, frame 29 gives the
      // first, 30 the second and 5 null.
      return states.findLast((state) => state.frame <= frame)?.id ?? null
    },
  } satisfies GraphicMotion)
}
