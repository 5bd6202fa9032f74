/*
 * Draws the clips and transitions of a timeline row onto a single canvas instead of one component
 * per clip. React data reaches the painter through a ref: each render stores the newest props and
 * fps there and asks for a repaint, while an effect that runs once on mount registers the painter,
 * the media loader and the store subscriptions. A store change or a loaded picture can therefore
 * repaint without a React render. Each paint also asks the loader for the row's media, and the
 * loader calls back into the repaint when something arrives.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { firstOf } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { EditModePreviewStore, isTrackEdited } from '@/editing/interaction/edit-previews'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { CaptionSelectionStore } from '@/ui/panels/captions/caption-selection'
import { onThemeChange } from '../keyframes/theme-changes'
import { MarqueeStore } from '../marquee/marquee-store'
import { clipGeometryAttributes } from '../media-visuals/clip-geometry'
import { framePicture } from '../media-visuals/frame-pictures'
import { registerWindowedCanvas, repaintCanvas } from '../media-visuals/windowed-canvas'
import type { ClipRowCanvasProps } from '../records'
import { paintTransitions } from '../transitions/transition-painter'
import { timelineView } from '../viewport/timeline-view'
import { canvasTheme } from './canvas-theme'
import { LABEL_ROW, paintClips, readRenderInputs } from './clip-painter'
import { EditSessionStore } from './edit-session'
import { previewedClip } from './previewed-clip'
import './row-canvas.css'
import { createRowMedia } from './row-media'

const OVERSCAN_PX = 600

/** The clips of a crowded row on one canvas, which looks like the clip components. */
export function ClipRowCanvas(props: ClipRowCanvasProps) {
  const canvas = useElement<HTMLCanvasElement>()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const durationInFrames = useStore(ItemsStore, activeTimelineEnd)
  // The painter is registered once and would otherwise hold the props of the first render for
  // good, so it reads them from here.
  const painted = useRef({ ...props, fps })

  // Without a dependency list this runs after each render and before the browser shows it, so the
  // canvas never lags behind the markup around it.
  useLayoutEffect(() => {
    painted.current = { ...props, fps }
    repaintCanvas(canvas.current)
  })
  useEffect(() => {
    const element = canvas.current
    const repaint = () => repaintCanvas(element)
    const media = createRowMedia(repaint)
    const pictureOf = (frame: Parameters<typeof framePicture>[0]) => framePicture(frame, repaint)
    // Remembers whether the last preview touched this track, so that the change which ends an edit
    // still repaints once and wipes the previewed state.
    let wasEdited = false
    const releases = [
      registerWindowedCanvas(element, OVERSCAN_PX, (context, window) => {
        const { items, transitions, ...rest } = painted.current
        const theme = canvasTheme(element)
        const row = { ...rest, window, theme, inputs: readRenderInputs(), media, pictureOf }
        // Only the painter gets the mapped clips; the media request below works from the items as
        // the props hold them.
        paintClips(context, row, items.map(previewedClip))
        paintTransitions(context, window, transitions, rest.fps)
        // The scale of this very paint replaces that of the view, so that the requested frames fit
        // what was just drawn.
        const view = { ...timelineView(), pixelsPerSecond: window.pixelsPerSecond }
        media.request(items, rest.fps, view, window.height - LABEL_ROW)
      }),
      SelectionStore.subscribe((state, previous) => {
        // The set is compared by identity, so other changes of this store cost no repaint.
        if (state.selectedItemIdSet !== previous.selectedItemIdSet) repaint()
      }),
      EditSessionStore.subscribe((state, previous) => {
        if (state.lifted !== previous.lifted) repaint()
      }),
      EditModePreviewStore.subscribe(() => {
        // The first clip answers for the whole row, which relies on all items being on one track.
        const isEdited = isTrackEdited(firstOf(painted.current.items).trackId)
        if (isEdited || wasEdited) repaint()
        wasEdited = isEdited
      }),
      KeyframesStore.subscribe(repaint),
      MediaLibraryStore.subscribe((state, previous) => {
        const marks = ['mediaById', 'brokenMediaInfo', 'orphanedClips'] as const
        if (marks.some((mark) => state[mark] !== previous[mark])) repaint()
      }),
      MarqueeStore.subscribe(repaint),
      CaptionSelectionStore.subscribe(repaint),
      onThemeChange(repaint),
    ]
    return () => {
      // Stops the pending request and the media subscriptions, which would otherwise go on asking
      // for repaints of a canvas that is gone.
      media.dispose()
      for (const release of releases) release()
    }
  }, [])
  return (
    <div className="quobrix-row-canvas" {...clipGeometryAttributes({ from: 0, durationInFrames }, fps)}>
      <canvas ref={canvas} />
    </div>
  )
}
