import { memo, Suspense, useEffect, useState } from 'react'
import type { Size } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { PreviewRenderer } from '@/render/preview/preview-renderer'
import { useAgentEditing } from './agent-editing'
import { hasAssistant } from './assistant-place'
import { editSelectedWords } from './edit-words'
import { EmptyProjectStart } from './empty-project-start'
import { EditorLayoutMetrics } from './layout-metrics'
import { EditorLayoutStore } from './layout-store'
import { MediaMatchOffer } from './media-match-offer'
import { acceptLayerDrag, dropLayer } from './picture-drop'
import { CanvasGizmos, PointedBoxPicker, TrackPicker } from './places'
import { TransportBar } from './transport-bar'
import './viewer.css'

const openTextPanel = () => EditorLayoutStore.getState().showPanelTab('text')

/** The picture with its handles, and what plays it. */
export const Viewer = memo(function Viewer() {
  const stage = useElement<HTMLDivElement>()
  const isAgentEditing = useAgentEditing()
  const projectSize = useCanvasSize()
  const zoom = useStore(PlaybackStore, (state) => state.zoom)
  const room = useContentSize(stage)
  const scale = zoom > 0 ? zoom : fitScale(projectSize, room)
  const playerSize = {
    width: Math.round(projectSize.width * scale),
    height: Math.round(projectSize.height * scale),
  }
  return (
    <section className="quobrix-viewer" inert={isAgentEditing}>
      <div ref={stage} className="quobrix-viewer-stage">
        {scale > 0 && (
          // biome-ignore lint/a11y/noStaticElementInteractions: by keyboard a press on the library's tile adds the layer
          <div
            className="quobrix-viewer-picture"
            style={playerSize}
            // The handles keep the event to themselves.
            onDoubleClickCapture={editSelectedWords}
            onDragOver={acceptLayerDrag}
            onDrop={(event) => dropLayer(event, projectSize)}
          >
            <PreviewRenderer />
            <Suspense>
              <CanvasGizmos playerSize={playerSize} projectSize={projectSize} />
              <TrackPicker playerSize={playerSize} projectSize={projectSize} />
              {hasAssistant() && <PointedBoxPicker playerSize={playerSize} projectSize={projectSize} />}
            </Suspense>
          </div>
        )}
      </div>
      <EmptyProjectStart onOpenText={openTextPanel} />
      <MediaMatchOffer />
      <TransportBar />
    </section>
  )
})

/** Of the open timeline. */
function useCanvasSize(): Size {
  const openId = useStore(CompositionNavigationStore, (state) => state.activeCompositionId)
  const composition = useStore(CompositionsStore, (state) => state.compositionById.get(openId ?? ''))
  const metadata = useStore(CurrentProjectStore, (state) => state.currentProject?.metadata)
  const { width, height } = composition ?? metadata ?? { width: 1920, height: 1080 }
  return { width, height }
}

function useContentSize(stage: React.RefObject<HTMLElement>): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  useEffect(() => {
    const sizes = new ResizeObserver(([entry]) => {
      if (entry) setSize({ width: entry.contentRect.width, height: entry.contentRect.height })
    })
    sizes.observe(stage.current)
    return () => sizes.disconnect()
  }, [stage])
  return size
}

function fitScale(canvas: Size, room: Size): number {
  const margins = 2 * EditorLayoutMetrics.previewPadding
  const [width, height] = [room.width - margins, room.height - margins]
  return Math.max(0, Math.min(width / canvas.width, height / canvas.height))
}
