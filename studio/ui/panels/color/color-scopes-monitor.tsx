import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { parentOf } from '@/base/known-elements'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import './color-scopes-monitor.css'
import { fitScopeCanvas } from './fit-scope-canvas'
import { ScopeChannelToggle } from './scope-channel-toggle'
import { type ChannelMode, drawHistogram, ScopeDrawing, type ScopeName } from './scope-drawing'
import { followShownPicture } from './scope-feed'
import { LevelOverlay, VectorscopeOverlay } from './scope-overlays'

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
  const close = translate('preview.scopes.close')
  return (
    <section className="quobrix-scopes" aria-label={title}>
      <header>
        <h2 data-tooltip="">{title}</h2>
        <Button variant="ghost" size="icon-xs" aria-label={close} data-tooltip={close} onClick={onClose}>
          <CloseIcon />
        </Button>
      </header>
      <ScopeView />
    </section>
  )
}

function ScopeView() {
  const translate = useTranslate()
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
  const drawAgain = useRef(() => {})
  useEffect(() => {
    let drawing: ScopeDrawing | null = null
    let picture: OffscreenCanvas | null = null
    let isShown = true
    const canvases = [...view.current.querySelectorAll<HTMLCanvasElement>('[data-scope]')]

    const draw = () => {
      if (!picture) return
      drawing?.setPicture(picture)
      for (const canvas of canvases) {
        const scope = canvas.dataset.scope as ScopeName
        if (scope === 'histogram') drawHistogram(picture, canvas)
        else drawing?.draw(scope, canvas, shownMode.current)
      }
    }
    drawAgain.current = draw
    ScopeDrawing.open().then(
      (opened) => {
        if (isShown) drawing = opened
        else opened?.dispose()
        draw()
      },
      (error) => log.warn('The scopes could not be opened', error),
    )
    const releases = [
      followShownPicture((next) => {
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
      isShown = false
      for (const release of releases) release()
      drawing?.dispose()
    }
  }, [view])
  useEffect(() => {
    shownMode.current = mode
    drawAgain.current()
  }, [mode])
}
