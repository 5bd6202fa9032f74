/*
 * Draws the zoom part of the timeline toolbar, a slider among its buttons. The slider works with a
 * place from 0 to 1 that is the logarithm of the zoom level, and zoomTo turns a new place back
 * into a level for onZoomTo. During a drag the place comes from local state, so the thumb does not
 * wait for the store. When contentPixelsPerSecond changes, that state is cleared and the place
 * follows the store again.
 */
import { useEffect, useState } from 'react'
import { useStore } from '@/base/use-store'
import { MAX_ZOOM_LEVEL, MIN_ZOOM_LEVEL, TimelineZoomStore } from '@/document/core/zoom-store'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { PIXELS_PER_SECOND_AT_LEVEL_1 } from '../viewport/scale'
import { ToolbarButton } from './toolbar-button'
import type { ToolbarCommands } from './toolbar-commands'

export interface ZoomHandlers {
  handleZoomChange(level: number): void
  handleZoomIn(): void
  handleZoomOut(): void
  handleZoomToFit(): void
}

interface ZoomControlProps {
  commands: Pick<ToolbarCommands, 'zoomIn' | 'zoomOut' | 'zoomToFit'>
  onZoomTo(level: number): void
}

const ZOOM_RANGE = MAX_ZOOM_LEVEL / MIN_ZOOM_LEVEL

/** Equal ways on the slider multiply the scale equally. */
export function ZoomControl({ commands, onZoomTo }: ZoomControlProps) {
  const translate = useTranslate()
  // The scale of the clips rests while a gesture runs, and so does this view.
  const pixelsPerSecond = useStore(TimelineZoomStore, (state) => state.contentPixelsPerSecond)
  const [dragged, setDragged] = useState<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a scale that has settled ends the drag
  useEffect(() => setDragged(null), [pixelsPerSecond])
  const level = pixelsPerSecond / PIXELS_PER_SECOND_AT_LEVEL_1
  // Reverses the power in zoomTo. If the limits were 0.1 and 10, the range would be 100 and level
  // 1 would stand at log(10) / log(100) = 0.5.
  const place = dragged ?? Math.log(level / MIN_ZOOM_LEVEL) / Math.log(ZOOM_RANGE)
  const zoomTo = (next: number) => {
    setDragged(next)
    onZoomTo(MIN_ZOOM_LEVEL * ZOOM_RANGE ** next)
  }
  return (
    <div className="quobrix-timeline-zoom">
      <ToolbarButton {...commands.zoomOut} />
      <Slider
        label={translate('timeline.header.zoom')}
        min={0}
        max={1}
        step={0.005}
        value={place}
        onLiveChange={zoomTo}
        onCommit={() => {}}
      />
      <ToolbarButton {...commands.zoomIn} />
      <ToolbarButton {...commands.zoomToFit} />
    </div>
  )
}
