/*
 * Joins the operation tables into one lookup by type and works out the canvas that operations run
 * against. An unknown type, a missing project or a missing composition ends in refuseInvalid, so
 * callers get a usable value or a refusal. The canvas is read from the stores at each call, and a
 * caller that holds on to it will not see later changes.
 */
import { CompositionsStore } from '@/document/core/compositions-store'
import { contentEndFrame } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Canvas } from '@/document/records'
import { refuseInvalid } from '../core/errors'
import { CANVAS_OPERATIONS } from './canvas-operations'
import { CAPTION_OPERATIONS } from './caption-operations'
import { CLIP_OPERATIONS } from './clip-operations'
import { FINISHING_OPERATIONS } from './finishing/operations'
import { PRESET_OPERATIONS } from './finishing/preset-operations'
import { GROUP_OPERATIONS } from './layers/group-operations'
import { LAYER_OPERATIONS } from './layers/layer-operations'
import { RIG_OPERATIONS } from './layers/rig-operations'
import { MEDIA_OPERATIONS } from './media-operations'
import type { BatchOperation, FamiliesOf, OperationFamily } from './operation-family'
import { SEQUENCE_OPERATIONS } from './sequence-operations'
import { SPEED_OPERATIONS } from './speed-operations'
import { TEXT_OPERATIONS } from './text-operations'

/**
 * If two tables had the same type, the one spread later would win.
 */
const FAMILIES: FamiliesOf<BatchOperation> = {
  ...CLIP_OPERATIONS,
  ...MEDIA_OPERATIONS,
  ...SPEED_OPERATIONS,
  ...TEXT_OPERATIONS,
  ...CAPTION_OPERATIONS,
  ...SEQUENCE_OPERATIONS,
  ...LAYER_OPERATIONS,
  ...GROUP_OPERATIONS,
  ...RIG_OPERATIONS,
  ...CANVAS_OPERATIONS,
  ...FINISHING_OPERATIONS,
  ...PRESET_OPERATIONS,
}

/** By the type of an operation of `edit_timeline`, `finish_timeline`, `edit_3d` or `apply_presets`. */
export function operationFamily(type: BatchOperation['type']): OperationFamily {
  // The cast admits undefined, since a type can arrive at run time that has no entry here.
  const family = FAMILIES[type] as OperationFamily | undefined
  return (
    family ?? refuseInvalid(`${type} does not come with this version of Quobrix Studio. Nothing was changed.`)
  )
}

/** Of the timeline that a call works on; `maxFrame` is its set length, else where its content ends. */
export function workingCanvas(
  compositionId: string | null,
): Canvas & { maxFrame: number; hasLength: boolean } {
  const metadata = CurrentProjectStore.getState().currentProject?.metadata
  // The lines below rely on refuseInvalid not returning.
  if (!metadata) refuseInvalid('The active canvas is unavailable.')
  const { textParentScale = 'scale' } = metadata
  if (compositionId === null) {
    // The main timeline takes its size from the project but its frame rate from the timeline
    // store. It has no set length, so its end follows the content.
    const { width, height } = metadata
    const { fps } = useTimelineStore.getState()
    return { width, height, fps, textParentScale, maxFrame: contentEndFrame(), hasLength: false }
  }
  const composition = CompositionsStore.getState().getComposition(compositionId)
  if (!composition) refuseInvalid('The active composition is no longer available.')
  const { width, height, fps, editorKind, durationInFrames } = composition
  // Both conditions are needed for a set length. A composite-2d of 150 frames gives maxFrame 150
  // even if its content ends at 90; with a duration of 0, or another editorKind, the end of the
  // content counts.
  const hasLength = editorKind === 'composite-2d' && durationInFrames > 0
  const maxFrame = hasLength ? durationInFrames : contentEndFrame()
  return { width, height, fps, textParentScale, maxFrame, hasLength }
}
