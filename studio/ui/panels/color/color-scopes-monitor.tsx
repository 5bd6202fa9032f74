/*
 * Draws four measures of the picture that the viewer shows, each on its own canvas with an
 * overlay. The feed hands a new picture to the effect in useScopes, which keeps it and redraws; a
 * resize, a change of channel or a reopened drawing redraws from the same kept picture. The
 * histogram is drawn straight from the picture, the others through a ScopeDrawing that opens
 * asynchronously. Refs carry the channel mode into that effect, so switching channels does not
 * open everything anew.
 */
import './color-scopes-monitor.css'
import './scope-channel-toggle.css'
import { type CSSProperties, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { onCanvasesLost } from '@/base/canvas-loss'
import { parentOf } from '@/base/known-elements'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import { IconButton } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { type ChannelMode, drawHistogram, ScopeDrawing, type ScopeName } from './scope-drawing'
import { followShownPicture } from './scope-feed'
import { LevelOverlay, VectorscopeOverlay } from './scope-overlays'

const CHANNELS: readonly { mode: ChannelMode; label: string; accent: string }[] = [
  { mode: 'rgb', label: 'RGB', accent: '#888888' },
  { mode: 'r', label: 'R', accent: '#ff6666' },
  { mode: 'g', label: 'G', accent: '#66cc66' },
  { mode: 'b', label: 'B', accent: '#6688ff' },
  { mode: 'luma', label: 'Y', accent: '#ccccaa' },
]

/**
 * The order on the screen. The literal types also let each name complete a translation key.
 */
const SCOPES = ['waveform', 'parade', 'vectorscope', 'histogram'] as const satisfies readonly ScopeName[]

const OVERLAYS: Record<ScopeName, ReactNode> = {
  waveform: <LevelOverlay />,
  parade: <LevelOverlay parade />,
  vectorscope: <VectorscopeOverlay />,
  histogram: <LevelOverlay histogram />,
}

const log = createLogger('ColorScopes')

/** Measures of the picture beside it. */
export function ColorScopesMonitor({ onClose }: { onClose(): void }) {
  const translate = useTranslate()
  const title = translate('preview.scopes.title')
  return (
    <section className="quobrix-scopes" aria-label={title}>
      <header>
        <h2 data-tooltip="">{title}</h2>
        <IconButton icon={CloseIcon} label={translate('preview.scopes.close')} onClick={onClose} />
      </header>
      <ScopeView />
    </section>
  )
}

function ScopeView() {
  const translate = useTranslate()
  // The toggle sits in the caption of the waveform, but the mode is passed along for each scope
  // except the histogram.
  const [mode, setMode] = useState<ChannelMode>('luma')
  const view = useElement<HTMLDivElement>()
  useScopes(view, mode)
  return (
    <div ref={view} className="quobrix-scope-view">
      {SCOPES.map((scope) => (
        <figure key={scope}>
          <figcaption>
            {translate(`editor.colorPanel.scopes.${scope}`)}
            {scope === 'waveform' && <ScopeChannelToggle mode={mode} onChange={setMode} />}
          </figcaption>
          <div>
            <canvas data-scope={scope} />
            {OVERLAYS[scope]}
          </div>
        </figure>
      ))}
    </div>
  )
}

function useScopes(view: RefObject<HTMLDivElement>, mode: ChannelMode): void {
  const shownMode = useRef(mode)
  // Does nothing until the first effect below has put its draw function here.
  const drawAgain = useRef(() => {})
  useEffect(() => {
    // Stays null while the drawing opens, or if none can be had; the histogram is drawn even then.
    let drawing: ScopeDrawing | null = null
    let picture: OffscreenCanvas | null = null
    let isShown = true
    const canvases = [...view.current.querySelectorAll<HTMLCanvasElement>('[data-scope]')]

    const draw = () => {
      // A resize, a mode change or the opening can ask for a draw before the first picture has
      // come.
      if (!picture) return
      drawing?.setPicture(picture)
      for (const canvas of canvases) {
        const scope = canvas.dataset.scope as ScopeName
        if (scope === 'histogram') drawHistogram(picture, canvas)
        else drawing?.draw(scope, canvas, shownMode.current)
      }
    }
    drawAgain.current = draw
    const open = async () => {
      // The view may be gone once this resolves. Its cleanup has then already run, so a drawing
      // that arrives late is disposed of right here instead of being used.
      const opened = await ScopeDrawing.open()
      drawing?.dispose()
      drawing = opened
      if (isShown) draw()
      else opened?.dispose()
    }
    const start = () => open().catch((error) => log.warn('The scopes could not be opened', error))
    start()
    const releases = [
      onCanvasesLost(start),
      followShownPicture((next) => {
        // Kept for the redraws that come without a new picture.
        picture = next
        draw()
      }),
      ...canvases.map((canvas) =>
        fitScopeCanvas(canvas, parentOf(canvas), {
          aspect: canvas.dataset.scope === 'vectorscope' ? 1 : undefined,
          onResize: draw,
        }),
      ),
    ]
    return () => {
      // Goes first, so that an opening still under way knows nobody will use its result.
      isShown = false
      for (const release of releases) release()
      drawing?.dispose()
    }
  }, [view])
  useEffect(() => {
    // The ref must hold the new mode before the redraw, which reads it from there.
    shownMode.current = mode
    drawAgain.current()
  }, [mode])
}

/** Keeps the canvas as large as its container allows, in the pixels of the screen. A new size clears it. */
function fitScopeCanvas(
  canvas: HTMLCanvasElement,
  container: HTMLElement,
  { aspect, onResize }: { aspect?: number; onResize(): void },
): () => void {
  const takeSize = () => {
    const box = { width: container.clientWidth, height: container.clientHeight }
    // A container without a size, such as a hidden one, leaves the canvas as it was.
    if (box.width <= 0 || box.height <= 0) return
    if (aspect) {
      // The largest box of that shape that fits: with aspect 1, a container of 300 by 200 gives
      // 200 by 200. Without an aspect the whole container is filled.
      if (box.width / aspect <= box.height) box.height = box.width / aspect
      else box.width = box.height * aspect
    }
    const scale = globalThis.devicePixelRatio || 1
    // A box 200 px wide on a screen with a ratio of 1.5 gets 300 canvas pixels.
    const [width, height] = [Math.round(box.width * scale), Math.round(box.height * scale)]
    // Setting even the same size would clear the canvas, and takeSize often runs without a change.
    if (canvas.width === width && canvas.height === height) return
    Object.assign(canvas, { width, height })
    canvas.style.width = `${Math.round(box.width)}px`
    canvas.style.height = `${Math.round(box.height)}px`
    // The canvas is blank after its new size, so it has to be drawn again.
    onResize()
  }
  const observer = new ResizeObserver(takeSize)
  observer.observe(container)
  takeSize()
  // Measures once more on the next frame, in case the layout has changed by then.
  const again = requestAnimationFrame(takeSize)
  return () => {
    observer.disconnect()
    cancelAnimationFrame(again)
  }
}

function ScopeChannelToggle({ mode, onChange }: { mode: ChannelMode; onChange(mode: ChannelMode): void }) {
  return (
    <div className="quobrix-scope-channels">
      {CHANNELS.map((channel) => (
        <button
          key={channel.mode}
          type="button"
          aria-pressed={channel.mode === mode}
          style={{ '--channel': channel.accent } as CSSProperties}
          onClick={() => onChange(channel.mode)}
        >
          {channel.label}
        </button>
      ))}
    </div>
  )
}
