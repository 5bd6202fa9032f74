/*
 * Turns a box drawn over the picture into a pinned target for the next message, as long as the
 * canvas is in the editing mode that `PointMenu` starts.
 */
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import type { OverlayView } from '@/ui/canvas/overlay-mapping'
import { useTranslate } from '@/ui/kit/use-translate'
import { PickOverlay } from '../tracking/pick-overlay'
import { pointAt } from './point-at'

/** Lies over the picture while the person draws the box that their message is about. */
export function PointedBoxPicker(view: OverlayView) {
  const translate = useTranslate()
  const isDrawing = useStore(CanvasEditingStore, ({ editing }) => editing?.kind === 'pointedBox')
  // In any other mode nothing is drawn, so the overlay does not lie over the picture then. The
  // frame is read at the moment of the pick, not when drawing began.
  if (!isDrawing) return null
  return (
    <PickOverlay
      pick="box"
      label={translate('agentPanel.pointAt.drawBox')}
      view={view}
      onPick={(box) => pointAt({ kind: 'region', frame: PlaybackStore.getState().currentFrame, ...box })}
    />
  )
}
