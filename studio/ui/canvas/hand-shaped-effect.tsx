import { useEffect } from 'react'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { EffectEntry, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasEditingStore } from './canvas-editing-store'
import { useEditingKeys } from './editing-keys'
import { LiquifyBrush } from './liquify-brush'
import { MeshWarpPoints } from './mesh-warp-points'
import type { OverlayView } from './overlay-mapping'

/** Their editors, by the kind of the effect. */
const EDITORS = { 'gpu-liquify': LiquifyBrush, 'gpu-mesh-warp': MeshWarpPoints }

export interface HandShapedEffectProps {
  item: TimelineItem
  /** As it shows now. */
  entry: EffectEntry
  /** All effects of the layer at the frame, as they are stored. */
  effects: readonly EffectEntry[]
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openView(): OverlayView
}

export function isHandShaped(effectType: string): boolean {
  return effectType in EDITORS
}

/** An effect that is painted or bent on the picture until Enter or Escape. */
export function HandShapedEffect({
  effectId,
  ...props
}: { effectId: string } & Omit<HandShapedEffectProps, 'entry' | 'effects'>) {
  const { item, frame } = props
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties?.effects)
  const effects =
    evaluateItemAtFrame(item, keyframes, frame - item.from, openTimelineCanvas().fps).effects ?? []
  const entry = (tried ?? effects).find(({ id }) => id === effectId)
  const Editor = entry && EDITORS[entry.effect.gpuEffectType as keyof typeof EDITORS]
  const isGone = !Editor
  useEditingKeys()
  useEffect(() => {
    if (isGone) CanvasEditingStore.getState().stopEditing()
  }, [isGone])
  return Editor ? <Editor {...props} entry={entry} effects={effects} /> : null
}
