/*
 * Renders the preview in a page with a playback clock of its own and reads pixels back from the
 * canvas to learn which frame is drawn. At the start the square must be on the left, and after a
 * seek to frame 80 on the right.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { makeSlidingSquare } from '@/media/frames/lottie-fixture'
import { createPlaybackClock } from '@/render/preview/playback-clock'
import { PlaybackClockProvider } from '@/render/preview/player-context'
import { LottieSourcePreview } from './lottie-source-preview'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

it('follows the clock of its player, in the size of its place', async () => {
  const stage = document.createElement('div')
  Object.assign(stage.style, { width: '200px', height: '100px' })
  document.body.append(stage)
  const root = createRoot(stage)
  const clock = createPlaybackClock({ fps: 30, durationInFrames: 90 })
  const src = URL.createObjectURL(new Blob([JSON.stringify(makeSlidingSquare())]))
  await act(() =>
    root.render(
      <PlaybackClockProvider fps={30} durationInFrames={90} clock={clock}>
        <LottieSourcePreview src={src} />
      </PlaybackClockProvider>,
    ),
  )
  const canvas = stage.querySelector('canvas')!
  // Reads one pixel at half height and looks at its red channel alone. In a canvas 200 wide, a
  // share of 0.3 is x = 60.
  const isRedAt = (share: number) => {
    const at = [canvas.width * share, canvas.height / 2] as const
    return canvas.getContext('2d')!.getImageData(...at, 1, 1).data[0] === 255
  }
  // The animation is a square in the middle of its place.
  await vi.waitFor(() => expect([isRedAt(0.3), isRedAt(0.7)]).toEqual([true, false]))
  clock.seekToFrame(80)
  await vi.waitFor(() => expect([isRedAt(0.3), isRedAt(0.7)]).toEqual([false, true]))
  // Unmounting comes first, since the component still uses the clock and the object URL while it
  // is mounted.
  await act(() => root.unmount())
  clock.dispose()
  stage.remove()
  URL.revokeObjectURL(src)
})
