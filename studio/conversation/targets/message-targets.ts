import { getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { ToolResult } from '@/executor/records'
import {
  describePointedTarget,
  isSameTarget,
  type PointedTarget,
  type PointedTargetInput,
  PointedTargetStore,
} from './pointed-targets'

/** Of the last message that was sent. */
let sentTargets: readonly PointedTargetInput[] = []

/** The selected part of a clip, else the selected clips. */
export function selectedTarget(): PointedTargetInput | null {
  const { selectedItemIds } = SelectionStore.getState()
  const clips = selectedItemIds.length > 0 ? ({ kind: 'clips', itemIds: selectedItemIds } as const) : null
  return PointedTargetStore.getState().selectedPart ?? clips
}

/** What the next message points at: the selection unless the person left it out, then what is pinned. */
export function nextMessageTargets(): PointedTargetInput[] {
  const { targets, dismissedSelection } = PointedTargetStore.getState()
  const selection = selectedTarget()
  const known = [dismissedSelection, ...targets]
  const isLeftOut = !selection || known.some((target) => isSameTarget(selection, target))
  return isLeftOut ? targets : [selection, ...targets]
}

/** Ends the pinning: the targets belong to the message that was written. */
export function takePointedTargets(): PointedTargetInput[] {
  const targets = nextMessageTargets()
  PointedTargetStore.setState({ targets: [], dismissedSelection: null })
  return targets
}

/** What the message that is now on its way to the agent points at. */
export function sendPointedTargets(targets: readonly PointedTargetInput[]): PointedTarget[] {
  sentTargets = targets
  return describeNow(targets)
}

export async function readPointedTargets(): Promise<ToolResult> {
  const targets = describeNow(sentTargets)
  if (targets.length === 0) return { summary: 'The last message points at nothing.', data: { targets: [] } }
  const lines = targets.map(({ line }) => line).join('\n')
  return {
    summary: `The last message points at:\n${lines}`,
    data: { targets: targets.map(({ data }) => data) },
  }
}

function describeNow(targets: readonly PointedTargetInput[]): PointedTarget[] {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { items, width, height, fps } = getTimelineForComposition(activeCompositionId)
  return targets.map((target) => describePointedTarget(target, { items, canvas: { width, height }, fps }))
}
