/*
 * Puts a preset's look on the cut between two clips, as a new transition or over the one already
 * there. `applyTransitionPreset` first looks up and checks everything, returning a reason when it
 * cannot go on, and only then writes to the store inside one history command. The length passes
 * `clampPresetDuration` twice: once to learn what is wanted, which helps to choose the side of the
 * cut, and once more with the footage that this side offers.
 */
import { newId } from '@/base/ids'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import {
  canAddTransition,
  maxTransitionDuration,
  mergeTransitionUpdates,
} from '@/document/core/transition-rules'
import { TransitionsStore, transitionBetween } from '@/document/core/transitions-store'
import type { TimelineItem, Transition, TransitionDefinition, TransitionSettings } from '@/document/records'
import { findTransitionPreset } from './catalogue'
import type { TransitionPreset } from './records'

export interface TransitionPresetRequest {
  leftClipId: string
  rightClipId: string
  presetId: string
  durationFrames?: number
  /** The share of a new transition that lies before the cut. */
  alignment?: number
}

export type TransitionPresetResult =
  | {
      status: 'applied'
      presetId: string
      transitionId: string
      durationInFrames: number
      /** The asked length did not fit. */
      clamped: boolean
      replaced: boolean
    }
  /** A code, or a sentence to show. */
  | { status: 'skipped'; presetId: string; reason: string }

/** Adds a transition at the cut, or gives the one there another look. */
export function applyTransitionPreset(request: TransitionPresetRequest, fps: number): TransitionPresetResult {
  const { presetId, durationFrames } = request
  const skip = (reason: string): TransitionPresetResult => ({ status: 'skipped', presetId, reason })
  const preset = findTransitionPreset(presetId)
  // An unknown preset and an unknown style both leave this undefined and end in the same reason.
  const definition = preset && transitionDefinition(preset.presentation)
  if (!definition) return skip('unknown_preset')
  const { itemById } = ItemsStore.getState()
  const left = itemById.get(request.leftClipId)
  const right = itemById.get(request.rightClipId)
  if (!left || !right) return skip('missing_layer')
  if (isTrackLocked(left.trackId)) return skip('The track is locked')
  const existing = transitionBetween(left.id, right.id)
  // Held only to the style's range here, as the handles depend on an alignment that is not chosen
  // yet.
  const { patch: wanted } = clampPresetDuration(preset, definition, { fps, durationFrames })
  const roomAt = (share: number) => maxTransitionDuration(left, right, share, fps)
  // A transition already there keeps its alignment, even when the request names another.
  const alignment =
    existing?.alignment ?? request.alignment ?? alignmentWithRoom(roomAt, wanted.durationInFrames)
  if (!existing) {
    const { canAdd, reason } = canAddTransition(left, right, 0, alignment, fps)
    if (!canAdd) return skip(reason ?? 'not_applicable')
  }
  // Measured at the final alignment, since the room can differ from one side of the cut to the
  // other.
  const handleFrames = roomAt(alignment)
  if (handleFrames < 1) return skip('no_handles')

  const { patch, clamped } = clampPresetDuration(preset, definition, { fps, durationFrames, handleFrames })
  const transition = existing ?? plainTransition(left, right, alignment)
  // Adding and styling share one command. A new transition goes in plain and then takes the same
  // update as an old one, so both ways set the same fields.
  runHistoryCommand(
    'APPLY_TRANSITION_PRESET',
    () => {
      const { _addTransition, _updateTransition } = TransitionsStore.getState()
      if (!existing) _addTransition(transition)
      _updateTransition(transition.id, mergeTransitionUpdates(transition, patch))
    },
    { transitionId: transition.id, presetId },
  )
  return {
    status: 'applied',
    presetId,
    transitionId: transition.id,
    durationInFrames: patch.durationInFrames,
    clamped,
    replaced: existing !== undefined,
  }
}

/** Centred on the cut where the clips have the footage for it, else on the side where they have most. */
function alignmentWithRoom(roomAt: (alignment: number) => number, frames: number): number {
  const centred = 0.5
  if (roomAt(centred) >= frames) return centred
  // Only a strictly larger room wins, so ties go to the centre first and then to 0. Rooms of 10,
  // 40 and 40 for 0.5, 0 and 1 give 0.
  return [centred, 0, 1].reduce((best, other) => (roomAt(other) > roomAt(best) ? other : best))
}

/** The fields that the preset sets, its length held to the style's range and to the clips' handles. */
export function clampPresetDuration(
  preset: TransitionPreset,
  definition: TransitionDefinition,
  { fps, durationFrames, handleFrames }: { fps: number; durationFrames?: number; handleFrames?: number },
): { patch: TransitionSettings; clamped: boolean } {
  // `??` lets an asked length of 0 count as asked; it is then raised to the minimum.
  const asked = durationFrames ?? lengthInFrames(preset.durationSeconds, fps)
  const inRange = Math.min(definition.maxDuration, Math.max(definition.minDuration, asked))
  // The handles come last and may push the length below the minimum, as missing footage cannot be
  // made up. In a range of 10 to 60, asking 200 with handles of 25 gives 60, then 25.
  const held = Math.min(inRange, handleFrames ?? inRange)
  // Easing and properties are copied, so a transition does not share these objects with the preset
  // list. `direction` and `compositionId` are named even when undefined, which lets the merge
  // clear what an earlier look had set.
  const patch = {
    presentation: preset.presentation,
    durationInFrames: held,
    easing: { ...preset.easing },
    direction: definition.hasDirection ? (preset.direction ?? definition.directions?.[0]) : undefined,
    properties: { ...preset.parameters },
    compositionId: undefined,
    presetId: preset.id,
    presetName: preset.name,
  }
  return { patch, clamped: held !== asked }
}

function plainTransition(left: TimelineItem, right: TimelineItem, alignment: number): Transition {
  // One frame and a fade only until the patch is merged in the same command. The ids, the track
  // and the alignment are not in the patch, so they must be right here.
  return {
    id: newId(),
    leftClipId: left.id,
    rightClipId: right.id,
    trackId: left.trackId,
    durationInFrames: 1,
    alignment,
    type: 'crossfade',
    presentation: 'fade',
    timing: 'linear',
  }
}
