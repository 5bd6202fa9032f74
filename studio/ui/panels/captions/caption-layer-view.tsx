/*
 * Shows a caption as a still picture and lays a film over it while it plays. The clock takes the
 * live flag and gives a frame or null; null leaves just the picture. Both are drawn at the stage's
 * own size, which also sets the aspect ratio of the frame around them.
 */
import type { Size } from '@/base/geometry'
import { DrawnPicture } from '../presets/drawn-picture'
import { useHoverClock } from '../presets/hover-clock'
import { drawStage, type PreviewStage, type StageLayer } from '../presets/preview-stage'
import { LayerFilm } from '../presets/text-preset-tiles'
import './caption-looks.css'

interface CaptionLayerViewProps {
  layer: StageLayer
  stage: PreviewStage
  /** Shown at rest. */
  frame: number
  /** Plays from the start, over and over. */
  live?: boolean
}

/** One caption on a small stage of its own. */
export function CaptionLayerView({ layer, stage, frame, live = false }: CaptionLayerViewProps) {
  const playedFrame = useHoverClock(live)
  const size: Size = { width: stage.width, height: stage.height }
  const { item } = layer
  // Holds the whole item, so a changed word or colour makes another name.
  const name = `caption ${frame} ${JSON.stringify([size, item])}`
  return (
    <span className="quobrix-caption-stage" style={{ aspectRatio: `${size.width} / ${size.height}` }}>
      <DrawnPicture name={name} draw={() => drawStage(stage, layer, frame, size)} />
      {playedFrame !== null && (
        <LayerFilm stage={stage} frame={playedFrame} size={size} makeLayer={() => layer} />
      )}
    </span>
  )
}
