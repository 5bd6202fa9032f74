/*
 * Checks, describes and carries out the three preset operations: applying a preset to layers,
 * putting one on a cut, and removing an application. The check and describe steps resolve the same
 * presets, clips and options that the apply step uses, so a bad reference is refused before
 * anything is written. The apply steps collect their results in the shared presets outcome of the
 * batch, which tellPresetOutcome later sums up in one line. Applications are read from the item
 * and keyframe stores at the moment of use, so the report on a new one shows what was stored.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { PresetOperation } from '@quobrix/agent-core/tools/finishing'
import {
  applyPresets as applyToLayers,
  presetApplicationsOf,
  removePresetApplications,
} from '@/animation/presets/apply-presets'
import { applyTransitionPreset } from '@/animation/presets/transition-presets'
import type { PresetApplicationSummary, PresetApplyResult, PresetSkipReason } from '@/animation/records'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { PresetApplyOptions } from '@/document/records'
import { findClip, findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { findCaption } from '../caption-styles'
import { clipName, editableClip, layersName } from '../edit-targets'
import type { BatchOutcome, FamiliesOf, PlacedTransition } from '../operation-family'
import { refuseField } from '../refusals'
import { cutPreset, layerPreset } from './preset-checks'

type Operation<Type extends PresetOperation['type']> = Extract<PresetOperation, { type: Type }>

const MAX_SHOWN_ID = 80

/**
 * The Record type requires a sentence for each PresetSkipReason, so a new reason does not compile
 * until it has one here.
 */
const SKIP_REASONS: Record<PresetSkipReason, string> = {
  missing_layer: 'The layer no longer exists.',
  no_box: 'The layer has no box that the preset could move.',
  scales_text: 'The preset scales the box, which does not scale a text. Choose a text preset.',
  no_setting: 'The layer lacks a setting that the preset moves.',
  not_applicable: 'The preset does not fit this layer.',
  no_room: 'The clip is too short for the preset. Give a shorter durationFrames or another atFrame.',
  group_states: 'The states of its group move the same settings at that time.',
  transition_region: 'A key of the preset would lie in a transition. Move it with atFrame.',
  all_frames_keyed: 'The layer already has keyframes on all frames of the preset.',
  no_target_effect: 'The layer has no effect that the preset could move.',
  unknown_preset: 'The preset no longer exists.',
  no_handles: 'The clips have no spare source for a transition.',
}

export const PRESET_OPERATIONS: FamiliesOf<PresetOperation> = {
  apply_preset: {
    check(operation) {
      findEditableClips(operation.itemIds, { compound: true })
      layerPreset(operation)
      // The result is dropped on purpose: the call is made for its refusal when the wordsFrom clip
      // has no captions.
      optionsOf(operation)
    },
    // The preset is looked up again because check hands nothing on, so this can refuse for the
    // same reasons as check.
    describe: (operation) => `Apply ${layerPreset(operation).name} to ${layersName(operation.itemIds)}`,
    apply(operation, _canvas, { presets: { applied, skipped } }) {
      const { itemIds, presetId } = operation
      const options = optionsOf(operation)
      const layers = findEditableClips(itemIds, { compound: true })
      // One call takes all layers and gives a result for each, so a layer that is skipped does not
      // keep the others from getting the preset.
      for (const result of applyToLayers(layers.map(({ id }) => ({ itemId: id, presetId, options })))) {
        if (result.status === 'applied') applied.push(describeApplication(result))
        else skipped.push(describeSkip(result))
      }
    },
  },
  apply_transition_preset: {
    check({ leftItemId, rightItemId, presetId }) {
      findEditableClips([leftItemId, rightItemId], { compound: true })
      cutPreset(presetId)
    },
    describe: ({ leftItemId, rightItemId, presetId }) =>
      `Put ${cutPreset(presetId).name} on the cut from ${clipName(leftItemId)} to ${clipName(rightItemId)}`,
    apply(operation, _canvas, { presets }) {
      // The list is optional in the outcome, so the first transition of a batch creates it and
      // later ones extend a copy.
      presets.transitions = [...(presets.transitions ?? []), putOnCut(operation)]
    },
  },
  remove_preset: {
    check: (operation) => void checkApplication(operation),
    describe: (operation) =>
      `Remove ${checkApplication(operation).presetName} from ${clipName(operation.itemId)}`,
    // The count is raised through the presets object; a destructured removed would be a local
    // number, and the batch would not see the change.
    apply({ itemId, applicationId }, _canvas, { presets }) {
      presets.removed += removePresetApplications([{ itemId: editableClip(itemId).id, applicationId }])
    },
  },
}

export function tellPresetOutcome({
  applied,
  removed,
  skipped,
  transitions = [],
}: BatchOutcome['presets']): string {
  // Keeps the lengths of clamped transitions only: 12 clamped, 20 not clamped and 8 clamped give
  // "held to 12 and 8 frames".
  const shortened = transitions.flatMap(({ clamped, durationFrames }) => (clamped ? durationFrames : []))
  // The first part is there even when both counts are 0, the others only when they have something
  // to tell. Two layers and one transition clamped to 12 frames read "2 applied, 0 removed, 1 on
  // cuts, held to 12 frames, as style and clips allow".
  return [
    `${applied.length} applied, ${removed} removed`,
    ...(transitions.length > 0 ? [`${transitions.length} on cuts`] : []),
    ...(shortened.length > 0 ? [`held to ${shortened.join(' and ')} frames, as style and clips allow`] : []),
    ...(skipped.length > 0 ? [`${skipped.length} skipped`] : []),
  ].join(', ')
}

function putOnCut({
  leftItemId,
  rightItemId,
  presetId,
  durationFrames,
}: Operation<'apply_transition_preset'>): PlacedTransition {
  const leftClipId = editableClip(leftItemId).id
  const rightClipId = editableClip(rightItemId).id
  const { fps } = useTimelineStore.getState()
  const result = applyTransitionPreset({ leftClipId, rightClipId, presetId, durationFrames }, fps)
  // A skipped layer is merely listed in the outcome, but a skipped cut refuses the operation,
  // since it has no other target that could succeed.
  if (result.status === 'skipped') {
    const { reason } = result
    // The cast only satisfies the index type. A reason outside the table gives undefined, and the
    // fallback sentence then quotes the raw reason.
    refuseInvalid(SKIP_REASONS[reason as PresetSkipReason] ?? `This cut takes no transition: ${reason}.`)
  }
  const { transitionId, durationInFrames, clamped, replaced } = result
  return {
    transitionId,
    presetId,
    durationFrames: durationInFrames,
    ...(clamped && { clamped: true }),
    ...(replaced && { replaced: true }),
  }
}

/**
 * Serves as check and as the source of the preset name for describe. The refusal lists the IDs
 * that the clip does have, so the caller can choose another.
 */
function checkApplication({ itemId, applicationId }: Operation<'remove_preset'>): PresetApplicationSummary {
  const applications = applicationsOf(editableClip(itemId).id)
  const application = applications.find(({ id }) => id === applicationId)
  if (application) return application
  const ids = applications.map(({ id }) => id).join(', ')
  return refuseField({
    code: 'missing_reference',
    pointer: '/applicationId',
    message: `${itemId} has no preset application ${cutText(applicationId, MAX_SHOWN_ID)}. ${ids ? `It has ${ids}.` : 'It has none.'} Read inspect_finishing again.`,
  })
}

/** As the presets take them: words by their captions, a caret without a colour of its own. */
function optionsOf({
  type: _type,
  itemIds: _itemIds,
  presetId: _presetId,
  wordsFrom,
  caret,
  ...options
}: Operation<'apply_preset'>): PresetApplyOptions {
  // The two empty values differ: undefined means that no wordsFrom was given, null that the clip
  // was found but has no caption. Only null is refused.
  const caption = wordsFrom === undefined ? undefined : findCaption(findClip(wordsFrom).id)
  if (caption === null) {
    refuseField({
      code: 'missing_reference',
      pointer: '/wordsFrom',
      message: `${wordsFrom} has no captions to time the preset by. Use add_captions first.`,
    })
  }
  // The clip ID in wordsFrom is replaced by the ID of its caption, and a caret colour of null
  // becomes undefined. The type, itemIds and presetId were split off above so that they do not
  // reach the preset as options.
  return {
    ...options,
    ...(caption && { wordsFrom: caption.id }),
    ...(caret && { caret: { ...caret, color: caret.color ?? undefined } }),
  }
}

/**
 * An item that is gone from the store gives an empty list, not an error.
 */
function applicationsOf(itemId: string): PresetApplicationSummary[] {
  const item = ItemsStore.getState().itemById.get(itemId)
  return item ? presetApplicationsOf(item, KeyframesStore.getState().getKeyframesForItem(itemId)) : []
}

function describeApplication({
  itemId,
  presetId,
  applicationId,
  replaced,
  skippedParts,
}: Extract<PresetApplyResult, { status: 'applied' }>): object {
  // Reads the application back from the stores, so this must run after the presets were applied.
  // If it is not found, the counts are left out and the IDs still returned.
  const written = applicationsOf(itemId).find(({ id }) => id === applicationId)
  return {
    itemId,
    applicationId,
    presetId,
    ...(replaced && { replaced }),
    ...(skippedParts && { leftOut: skippedParts }),
    ...(written && {
      slot: written.slot,
      animators: written.animatorIds.length,
      keys: written.keyCount,
      textChanges: written.changeCount,
      caret: written.caret,
      behaviours: written.behaviourIds.length,
      effects: written.effectIds.length,
    }),
  }
}

function describeSkip({
  itemId,
  presetId,
  reason,
}: Extract<PresetApplyResult, { status: 'skipped' }>): BatchOutcome['presets']['skipped'][number] {
  // The code is kept beside its sentence, so a caller can act on the reason without parsing the
  // text.
  return { itemId, presetId, code: reason, reason: SKIP_REASONS[reason] }
}
