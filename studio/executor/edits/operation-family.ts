import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import type { PresetOperation } from '@quobrix/agent-core/tools/finishing'
import type { Canvas } from '@/document/records'
import type { HandlerContext } from '../records'
import { emptySceneEdit, type SceneEditRecord } from './scene/scene-3d-refusals'

export type BatchOperation = EditOperation | FinishingOperation | Scene3DOperation | PresetOperation

/** What a batch tells beside the clips that it changed. */
export interface BatchOutcome {
  /** Sentences for the summary, without their full stops. */
  notes: string[]
  presets: PresetOutcome
  scene: SceneEditRecord
}

export function emptyOutcome(): BatchOutcome {
  return { notes: [], presets: { applied: [], skipped: [], removed: 0 }, scene: emptySceneEdit() }
}

interface PresetOutcome {
  applied: object[]
  skipped: { itemId: string; presetId: string; code: string; reason: string }[]
  removed: number
  transitions?: PlacedTransition[]
}

export interface PlacedTransition {
  transitionId: string
  presetId: string
  durationFrames: number
  /** It was asked to be longer or shorter. */
  clamped?: true
  replaced?: true
}

/** How the batch tools check, tell and carry out one type of operation. */
export interface OperationFamily<Operation = BatchOperation> {
  /** Refuses what can't be done now; `index` is the place in the batch, which the pointers of issues name. */
  check(operation: Operation, index: number, canvas: Canvas): void
  /** One line for whoever approves the batch. */
  describe(operation: Operation): string
  /** What has to be waited for, once all operations of the batch were checked; they are checked again after it. */
  prepare?(operation: Operation, context: HandlerContext): Promise<void>
  /** Follows its check at once: an earlier operation of the batch may have taken the place. */
  apply(operation: Operation, canvas: Canvas, outcome: BatchOutcome): void
}

export type FamiliesOf<Operation extends BatchOperation> = {
  [Type in Operation['type']]?: OperationFamily<Extract<Operation, { type: Type }>>
}
