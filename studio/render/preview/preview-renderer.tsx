/*
 * Puts the preview canvas on the page and runs what feeds it. The project's colour space is read
 * from the store and used as a key, so a change of it mounts a new canvas. The mounted screen
 * starts the session, the timeline clock, sound, captures, prerendering and measuring in one
 * effect, whose cleanup ends them together.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { useEffect, useRef } from 'react'
import { playbackAudioContext } from '@/audio/playback/playback-graph'
import { playTimelineSound } from '@/audio/playback/timeline-sound'
import type { Size } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { publishCaptures } from './captures'
import { prerenderSelectedCompound } from './compound-prerender'
import { measurePlayback } from './playback-telemetry'
import { PreviewSession } from './preview-session'
import { previewSurfaceSize } from './surface-size'
import { usePreviewSyncIndicator } from './sync-indicator'
import { soundClockOf, startTimelineClock } from './timeline-clock'
import './preview-renderer.css'

/** The editor's picture, as large as the element around it. Mount it once. */
export function PreviewRenderer() {
  const colorSpace = useStore(
    CurrentProjectStore,
    ({ currentProject }) => currentProject?.metadata.colorSpace ?? 'srgb',
  )
  // The colours of a canvas are settled with its context.
  return <PreviewScreen key={colorSpace} colorSpace={colorSpace} />
}

function PreviewScreen({ colorSpace }: { colorSpace: PredefinedColorSpace }) {
  const screen = useRef<HTMLCanvasElement>(null)
  useEffect(() => (screen.current ? startPreview(screen.current, colorSpace) : undefined), [colorSpace])
  const isBehind = usePreviewSyncIndicator(true)
  return (
    <>
      <canvas ref={screen} className="quobrix-preview-screen" data-preview-screen="" />
      {isBehind && (
        <div className="quobrix-preview-behind" role="status" aria-label={translate('preview.behind')} />
      )}
    </>
  )
}

function startPreview(screen: HTMLCanvasElement, colorSpace: PredefinedColorSpace): () => void {
  const context = screen.getContext('2d', { alpha: false, colorSpace })
  if (!context) return () => {}
  // Shared by the two callbacks below: the observer replaces it, and the session's size function
  // reads whatever it holds when called.
  let shown = shownSize(screen)
  const session = new PreviewSession(context, (canvas) => previewSurfaceSize(canvas, shown))
  const resizes = new ResizeObserver(() => {
    shown = shownSize(screen)
    session.redraw()
  })
  resizes.observe(screen)
  const { clock, dispose: endClock } = startTimelineClock()
  const ends = [
    playSoundSoon(soundClockOf(clock)),
    publishCaptures(screen),
    prerenderSelectedCompound(),
    measurePlayback(() => playbackAudioContext()?.state ?? 'unavailable'),
  ]
  // Watching the size stops first, so no redraw is asked of a disposed session. Sound ends before
  // the clock it follows.
  return () => {
    resizes.disconnect()
    for (const end of ends) end()
    endClock()
    session.dispose()
  }
}

/** Opening the way to the speakers holds the page for a while, and the project is just being opened. */
function playSoundSoon(clock: Parameters<typeof playTimelineSound>[0]): () => void {
  // Covers an end that comes before the yield is over: the flag then keeps the sound from
  // starting, since `end` still does nothing and could not stop it later.
  let isEnded = false
  let end = () => {}
  void yieldToBrowserEventLoop().then(() => {
    if (!isEnded) end = playTimelineSound(clock)
  })
  return () => {
    isEnded = true
    end()
  }
}

/** Device pixels. */
function shownSize({ clientWidth, clientHeight }: HTMLCanvasElement): Size {
  // Client sizes are CSS pixels: 800 wide at a ratio of 2 gives 1600.
  return { width: clientWidth * devicePixelRatio, height: clientHeight * devicePixelRatio }
}
