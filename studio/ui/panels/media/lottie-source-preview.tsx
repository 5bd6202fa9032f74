/*
 * Draws an animation file into a canvas at the frame of the player's clock. An effect imports the
 * renderer on demand, waits until it is ready, and then looks at the clock once per animation
 * frame.
 */
import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import type { LottieRenderer } from '@/media/frames/lottie-renderer'
import { usePlaybackClock } from '@/render/preview/player-context'
import './lottie-source-preview.css'

const log = createLogger('SourceMonitor')

/** An animation file at the time of the player around it; it fills its container. */
export function LottieSourcePreview({ src }: { src: string }) {
  const clock = usePlaybackClock()
  const canvas = useElement<HTMLCanvasElement>()
  useEffect(() => {
    let isShown = true
    let renderer: LottieRenderer | undefined
    let request = 0
    // No frame has this number, so the first pass draws even at frame 0.
    let shownFrame = -1

    const follow = (shown: LottieRenderer) => {
      request = requestAnimationFrame(() => follow(shown))
      const last = Math.max(0, shown.totalFrames - 1)
      // Past its end the animation holds its last frame: with 60 frames, a clock at 80 shows frame
      // 59.
      const frame = Math.min(last, Math.max(0, Math.round(clock.currentFrame)))
      if (frame === shownFrame) return
      shown.renderFrame(frame)
      shownFrame = frame
    }
    const open = async () => {
      const { openLottieRenderer } = await import('@/media/frames/lottie-renderer')
      // The import can finish after an unmount or a new src, when nothing may be opened any more.
      if (!isShown) return
      renderer = openLottieRenderer({ canvas: canvas.current, src, autoResize: true })
      await renderer.ready
      if (renderer.isLoaded) follow(renderer)
    }
    open().catch((error) => log.error('The player could not be loaded', error))
    return () => {
      isShown = false
      cancelAnimationFrame(request)
      renderer?.destroy()
    }
  }, [src, clock])
  return <canvas className="quobrix-lottie-source" ref={canvas} />
}
