/*
 * Describes a one-frame image item on a stage, once plain and once with effects. Nothing is drawn
 * here; the caller picks a layer and passes it on with the stage.
 */
import type { Size } from '@/base/geometry'
import type { EffectValues, TimelineItem } from '@/document/records'
import type { PreviewStage, StageLayer } from './preview-stage'

export interface PreviewedEffect {
  gpuEffectType: string
  params: EffectValues
}

/** The picture as it is and with the effects, large enough to cover the stage. */
export function effectPreviewStage(
  picture: string,
  size: Size,
  effects: readonly PreviewedEffect[],
  stageSize: Size,
): { stage: PreviewStage; original: StageLayer; processed: StageLayer } {
  // The larger ratio fills both directions. A picture of 1000 × 1000 on a stage of 960 × 540 gives
  // max(0.96, 0.54) = 0.96, so it becomes 960 × 960 and reaches past the stage in height.
  const cover = Math.max(stageSize.width / size.width, stageSize.height / size.height)
  const item: TimelineItem = {
    id: 'effect-thumbnail',
    trackId: 'effect-thumbnail',
    type: 'image',
    from: 0,
    durationInFrames: 1,
    label: 'Effect preview',
    src: picture,
    sourceStart: 0,
    sourceWidth: size.width,
    sourceHeight: size.height,
    transform: {
      x: 0,
      y: 0,
      width: size.width * cover,
      height: size.height * cover,
      rotation: 0,
      opacity: 1,
    },
  }
  // Ids come from the position, so the same effect can occur twice without a clash.
  const entries = effects.map((effect, at) => ({
    id: `preview-${at}`,
    enabled: true,
    effect: { type: 'gpu-effect' as const, ...effect },
  }))
  return {
    stage: { ...stageSize, fps: 30, background: '#000000' },
    original: { item },
    processed: { item: { ...item, effects: entries } },
  }
}
