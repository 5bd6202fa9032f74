import { Maximize2 } from 'lucide'
import { useStore } from '@/base/use-store'
import { createIcon } from '@/ui/kit/icon'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { ToolbarButton } from '../toolbar/toolbar-button'
import { type FrameScale, MIN_VISIBLE_FRAMES } from './frame-scale'

export const FitIcon = createIcon(Maximize2, 'FitIcon')

/** From the whole to a few frames; equal ways on the slider multiply the scale equally. */
export function HorizontalZoom({ scale, fitLabel }: { scale: FrameScale; fitLabel: string }) {
  const translate = useTranslate()
  const isWhole = useStore(scale.store, (state) => state.contentFrameMax < MIN_VISIBLE_FRAMES)
  // Steps of the slider: the view itself changes with every wheel event.
  const zoom = useStore(scale.store, ({ startFrame, endFrame, contentFrameMax }) => {
    const range = Math.log(contentFrameMax / MIN_VISIBLE_FRAMES)
    return range > 0 ? Math.round((Math.log(contentFrameMax / (endFrame - startFrame)) / range) * 50) / 50 : 0
  })
  const zoomTo = (next: number) => {
    const { startFrame, endFrame, contentFrameMax } = scale.store.getState()
    const visible = contentFrameMax / (contentFrameMax / MIN_VISIBLE_FRAMES) ** next
    scale.zoomFrames(visible / (endFrame - startFrame), (startFrame + endFrame) / 2)
  }
  return (
    <span className="quobrix-keyframe-zoom">
      <Slider
        label={translate('timeline.keyframeEditor.horizontalZoom')}
        min={0}
        max={1}
        step={0.02}
        value={zoom}
        disabled={isWhole}
        onLiveChange={zoomTo}
        onCommit={() => {}}
      />
      <ToolbarButton
        icon={FitIcon}
        label={fitLabel}
        disabled={zoom === 0}
        onClick={() => scale.showWhole(scale.store.getState().contentFrameMax + 1)}
      />
    </span>
  )
}
