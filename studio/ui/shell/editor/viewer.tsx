/*
 * Shows the preview picture of the open timeline at a computed scale, with editing handles,
 * pickers, drop handling and the transport bar around it. The canvas size and the measured stage
 * size meet in one scale, from which the player size follows; the gizmos and pickers get both that
 * size and the project size. Media is dropped on the whole section, layers only on the picture
 * itself. While the agent is editing, the section is inert. A start panel appears over an empty
 * main timeline when nothing else is under way.
 */
import './viewer.css'
import './empty-project-start.css'
import { memo, useEffect, useState } from 'react'
import type { Size } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { PendingRequestStore } from '@/conversation/requests/pending-request'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { PreviewRenderer } from '@/render/preview/preview-renderer'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { useAgentEditing } from './agent-editing'
import { useAgentPhase } from './agent-session-provider'
import { hasAssistant } from './assistant-place'
import { editSelectedWords } from './edit-words'
import { EditorLayoutMetrics } from './layout-metrics'
import { EditorLayoutStore } from './layout-store'
import { MediaMatchOffer } from './media-match-offer'
import { MissingGraphics } from './missing-graphics'
import { acceptLayerDrag, acceptMediaDrag, dropLayer, dropMediaOnViewer } from './picture-drop'
import { CanvasGizmos, PointedBoxPicker, TrackPicker } from './places'
import { usePreviewNavigation } from './preview-navigation'
import { TransportBar } from './transport-bar'

const openTextPanel = () => EditorLayoutStore.getState().showPanelTab('text')

/** The picture with its handles, and what plays it. */
export const Viewer = memo(function Viewer() {
  const stage = useElement<HTMLDivElement>()
  const isAgentEditing = useAgentEditing()
  const projectSize = useCanvasSize()
  const zoom = useStore(PlaybackStore, (state) => state.zoom)
  const room = useContentSize(stage)
  // A zoom above zero is used as the scale itself; zero or less means fitting the picture to the
  // stage, so only then does resizing the stage change the picture.
  const scale = zoom > 0 ? zoom : fitScale(projectSize, room)
  const playerSize = {
    width: Math.round(projectSize.width * scale),
    height: Math.round(projectSize.height * scale),
  }
  // True when either side of the scaled picture exceeds the stage. A 1920 by 1080 canvas at zoom 1
  // in a stage of 1200 by 800 is cut; at 0.5 it measures 960 by 540 and is not. When false, the
  // attribute below is left out altogether.
  const isCut = playerSize.width > room.width || playerSize.height > room.height
  usePreviewNavigation(stage, scale)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: by keyboard Enter on the media's card adds them
    <section
      className="quobrix-viewer"
      inert={isAgentEditing}
      onDragEnter={acceptMediaDrag}
      onDragOver={acceptMediaDrag}
      onDrop={dropMediaOnViewer}
    >
      <div ref={stage} className="quobrix-viewer-stage" data-scrolls={isCut || undefined}>
        {scale > 0 && (
          // biome-ignore lint/a11y/noStaticElementInteractions: by keyboard a press on the library's tile adds the layer
          <div
            className="quobrix-viewer-picture"
            style={playerSize}
            // The handles keep the event to themselves.
            onDoubleClickCapture={editSelectedWords}
            onDragEnter={acceptLayerDrag}
            onDragOver={acceptLayerDrag}
            onDrop={(event) => dropLayer(event, projectSize)}
          >
            <PreviewRenderer />
            <MissingGraphics />
            <CanvasGizmos playerSize={playerSize} projectSize={projectSize} />
            <TrackPicker playerSize={playerSize} projectSize={projectSize} />
            {hasAssistant() && <PointedBoxPicker playerSize={playerSize} projectSize={projectSize} />}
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
  // The open composition decides first, then the project's own metadata, and 1920 by 1080 stands
  // in when neither is there, so the division in fitScale has a size to work with even before a
  // project is loaded.
  const { width, height } = composition ?? metadata ?? { width: 1920, height: 1080 }
  return { width, height }
}

function useContentSize(stage: React.RefObject<HTMLElement>): Size {
  // Zero until the observer first reports. In fit mode the scale is then zero too, and the picture
  // is not mounted before the stage has been measured.
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  useEffect(() => {
    const sizes = new ResizeObserver(([entry]) => {
      if (entry) setSize({ width: entry.contentRect.width, height: entry.contentRect.height })
    })
    // Observing also delivers a first measurement, so no separate read of the size is needed on
    // mount.
    sizes.observe(stage.current)
    return () => sizes.disconnect()
  }, [stage])
  return size
}

function fitScale(canvas: Size, room: Size): number {
  const margins = 2 * EditorLayoutMetrics.previewPadding
  const [width, height] = [room.width - margins, room.height - margins]
  // The smaller ratio lets both sides fit: 960 by 700 left for a 1920 by 1080 canvas gives 0.5 and
  // 0.648, so 0.5 is taken. A stage smaller than its margins would give a negative scale; the
  // clamp makes it zero, which hides the picture.
  return Math.max(0, Math.min(width / canvas.width, height / canvas.height))
}

/** Over the picture while the film has no clip yet. */
function EmptyProjectStart({ onOpenText }: { onOpenText(): void }) {
  const translate = useTranslate()
  const hasClips = useStore(ItemsStore, ({ items }) => items.length > 0)
  // A null id stands for the main timeline. Inside another composition the panel stays away, even
  // if the project has no items.
  const isMainOpen = useStore(CompositionNavigationStore, (state) => state.activeCompositionId === null)
  /** Home has begun the film and puts its clips there. */
  const isBeingSetUp = useStore(PendingRequestStore, ({ phase }) => phase !== 'idle')
  const isAgentAtWork = useAgentPhase() !== 'idle'
  const isDrawing = useStore(CanvasEditingStore, ({ editing }) => editing !== null)
  // Any one of these hides the panel: an item exists, another composition is open, a request is
  // pending, the agent is busy, or something is being edited on the canvas. All hooks run above
  // this return, as their order must not change between renders.
  if (hasClips || !isMainOpen || isBeingSetUp || isAgentAtWork || isDrawing) return null
  return (
    <div className="quobrix-empty-project" data-testid="empty-project-start">
      <div>
        <h2>{translate('editor.emptyProject.title')}</h2>
        <Button
          variant="secondary"
          size="sm"
          onClick={() => EditorLayoutStore.getState().showPanelTab('media')}
        >
          {translate('editor.emptyProject.addMedia')}
        </Button>
        <Button variant="ghost" size="sm" data-leads-to="library" onClick={onOpenText}>
          {translate('editor.emptyProject.addText')}
        </Button>
      </div>
    </div>
  )
}
