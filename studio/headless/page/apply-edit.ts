/*
 * Carries out one engine edit on the open timeline and answers with the ids and values that came
 * of it. `applyEdit` picks the handler by `op`. Some handlers put the edit in terms of an agent
 * operation, which `carryOut` checks and then applies through its family; others call an editing
 * command directly, in places after `check` alone. Several read the stores again after the change,
 * so their answers depend on that order.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import { lanesOf } from '@/animation/presets/layer-lanes'
import { removeEffect, removeItems } from '@/document/core/item-commands'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { findTransition } from '@/document/core/transitions-store'
import type { Transition } from '@/document/records'
import { splitItem } from '@/editing/clips/split'
import { addTransition, updateTransition } from '@/editing/clips/transition-commands'
import { DEFAULT_TRANSITION } from '@/editing/clips/transition-placement'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { addKeyframes, removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { findEditableClips } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { CAPTION_OPERATIONS } from '@/executor/edits/caption-operations'
import { findCaption } from '@/executor/edits/caption-styles'
import { CLIP_OPERATIONS } from '@/executor/edits/clip-operations'
import { editableClip } from '@/executor/edits/edit-targets'
import { EFFECT_OPERATIONS } from '@/executor/edits/finishing/effect-operations'
import { KEYFRAME_OPERATIONS } from '@/executor/edits/finishing/keyframe-operations'
import { TRANSITION_OPERATIONS } from '@/executor/edits/finishing/transition-operations'
import { type BatchOperation, emptyOutcome, type OperationFamily } from '@/executor/edits/operation-family'
import { accepted } from '@/executor/edits/refusals'
import { findCaptionRecipe } from '@/text/captions/recipes'
import type { EditOf, EngineEdit } from '../lib/contract'
import { addClip, addItem, addText, updateLayer } from './item-edits'
import { addTrack, moveTrack, requireItemTrack } from './item-tracks'

/** Not the whole list of the tools' operations, which would load much that no edit needs. */
const OPERATIONS = {
  ...CLIP_OPERATIONS,
  ...CAPTION_OPERATIONS,
  ...EFFECT_OPERATIONS,
  ...KEYFRAME_OPERATIONS,
  ...TRANSITION_OPERATIONS,
}

/** The engine's names for edits, in terms of the agent's operations and of the commands of editing. */
const EDITS: { [Name in EngineEdit['op']]: (edit: EditOf<Name>) => object } = {
  addText,
  addItem,
  addClip,
  updateItem: updateLayer,
  // Without a track the layer stays on the one it has, so a move may name a new start alone.
  moveItem({ id, from, trackId = editableClip(id).trackId }) {
    requireItemTrack(trackId)
    const notes = carryOut({ type: 'move_clip', itemId: id, atFrame: from, trackId })
    return { id, from, trackId, ...notes }
  },
  /** Unlike with `delete_clips`, the clips linked with them stay. */
  removeItems({ ids }) {
    // All ids are resolved to layers before the first one is removed.
    removeItems(findEditableClips(ids, { compound: true }).map(({ id }) => id))
    return { ids }
  },
  split({ id, frame }) {
    const { leftItem, rightItem } = accepted(splitItem(editableClip(id).id, frame))
    return { leftId: leftItem.id, rightId: rightItem.id }
  },
  trimStart: ({ id, amount }) => trim(id, 'start', amount),
  trimEnd: ({ id, amount }) => trim(id, 'end', amount),
  setTransform({ id, transform }) {
    const notes = carryOut({ type: 'set_transform', itemIds: [id], transform })
    return { id, ...notes }
  },
  // Unless a frame is named, the link is made at the layer's own first frame.
  setTransformParent({ id, parentItemId, behavior, frame = editableClip(id).from }) {
    // The command is given undefined for a null parent, while the answer repeats the parent as it
    // was asked for.
    const parent = { parentItemId: parentItemId ?? undefined, behavior, frame, canvas: openTimelineCanvas() }
    if (setTransformParentForItems({ childItemIds: [id], ...parent })) return { id, parentItemId }
    return refuseInvalid(
      `"${id}" can't follow "${parentItemId}": one of them is a sound, is missing, or follows the other already.`,
    )
  },
  addEffect({ itemId, ...edit }) {
    // The effect may come nested under `effect` or as fields of the edit itself; both give the
    // same two values.
    const { gpuEffectType: effectType, params = {} } = 'effect' in edit ? edit.effect : edit
    carryOut({ type: 'add_effect', itemIds: [itemId], effectType, params })
    // `carryOut` hands back no id, so the new effect is taken from the end of the layer's list.
    // This relies on effects being appended and on nothing else being added in between.
    return { itemId, effectId: editableClip(itemId).effects!.at(-1)!.id }
  },
  /** Unlike with `remove_effect`, its settings may have keys, which go too. */
  removeEffect({ itemId, effectId }) {
    // The removal command is called directly, without `check`, so an unknown effect has to be
    // refused here.
    if (!editableClip(itemId).effects?.some(({ id }) => id === effectId)) {
      refuseInvalid(`effectId: layer "${itemId}" has no effect "${effectId}".`)
    }
    removeEffect(itemId, effectId)
    return { itemId, effectId }
  },
  /** The frame counts from the layer's first. */
  addKeyframe({ op: _, ...key }) {
    const { itemId, property, frame, value } = key
    // This operation is built only to be checked and is never applied. Its `linear` fills a field
    // of the operation; what gets stored is `key`, with its own fields.
    check({ type: 'set_keyframes', itemId, property, keyframes: [{ frame, value, easing: 'linear' }] })
    const [keyframeId] = addKeyframes([key])
    // No id back means that no key was set, though the check had let it pass.
    if (keyframeId) return { itemId, keyframeId }
    return refuseInvalid(
      `${property} of "${itemId}" takes no key at frame ${frame}: time remapping rules it out.`,
    )
  },
  removeKeyframes({ itemId, property }) {
    const { id } = editableClip(itemId)
    // The lanes with keys serve twice: to refuse a property without any, and to name in the
    // message those that could be meant.
    const keyed = lanesOf(KeyframesStore.getState().getKeyframesForItem(id)).map((lane) => lane.property)
    if (!keyed.includes(property)) {
      refuseInvalid(
        `property: "${itemId}" has no keys on ${property}. It has them on: ${keyed.join(', ') || 'none'}.`,
      )
    }
    removeKeyframesForProperty(id, property)
    return { itemId, property }
  },
  addTransition({ op: _, ...transition }) {
    const { leftClipId: leftItemId, rightClipId: rightItemId, presentation = DEFAULT_TRANSITION } = transition
    // The duration of 1 and the default presentation serve the check alone. The command receives
    // the transition as it was given, so the length asked for is judged there.
    check({ type: 'add_transition', leftItemId, rightItemId, presentation, durationFrames: 1 })
    const { id } = accepted(addTransition(transition as Parameters<typeof addTransition>[0]))
    // The stored length is answered, not the one asked for, so the caller learns what the command
    // settled on.
    return { id, durationInFrames: findTransition(id)!.durationInFrames }
  },
  updateTransition({ op: _, id, ...fields }) {
    check({ type: 'update_transition', transitionId: id, patch: fields } as BatchOperation)
    // A curve would hide the timing.
    updateTransition(id, { ...(fields as Partial<Transition>), ...(fields.timing && { easing: undefined }) })
    const stored: Partial<Record<string, unknown>> = { ...findTransition(id) }
    // The command's result is not used, so a refusal is recognised by comparing the stored fields
    // with those asked for. If 40 frames were asked for and 20 are still stored, the message names
    // `durationInFrames=40`. A transition that is not found counts as an empty record.
    const refused = Object.entries(fields).filter(([field, value]) => !isSameData(stored[field], value))
    if (refused.length === 0) return { id }
    const values = refused.map(([field, value]) => `${field}=${JSON.stringify(value)}`).join(', ')
    throw new Error(
      `updateTransition("${id}") was rejected: ${values} — the transition is unchanged. Duration and alignment must fit the handles available on both clips.`,
    )
  },
  removeTransition({ id }) {
    carryOut({ type: 'remove_transition', transitionId: id })
    return { id }
  },
  addTrack,
  moveTrack,
  /** Answers the stored heights too when the middle of the lines was placed, as those hang on each caption's own box. */
  setCaptionStyle({ op: _, ids, ...style }) {
    const { recipeId, yPercent, centerYPercent } = style
    // Every layer is looked at before any style is set, so a single one without captions stops the
    // edit for all of them.
    const bare = ids.find((id) => !findCaption(editableClip(id).id))
    if (bare !== undefined) {
      throw new Error(
        `setCaptionStyle: “${bare}” has no captions yet; caption it first (quobrix caption add --item-ids ${bare}).`,
      )
    }
    if (yPercent !== undefined && centerYPercent !== undefined) {
      throw new Error(
        'setCaptionStyle: give yPercent or centerYPercent, not both: centerYPercent places the middle of the lines in % of the frame height.',
      )
    }
    if (recipeId !== undefined && !findCaptionRecipe(recipeId)) {
      throw new Error(`setCaptionStyle: no caption style “${recipeId}”; quobrix caption styles lists them.`)
    }
    carryOut({ type: 'set_caption_style', itemIds: ids, ...style })
    if (centerYPercent === undefined) return { ids }
    // One centre can give different stored heights, because the captions' boxes differ. Equal ones
    // are listed once: 80, 80 and 76 become 80 and 76. The captions are known to exist from the
    // check on `bare`.
    const heights = ids.map((id) => findCaption(id)!.captionPresentation!.position!.yPercent)
    return { ids, centerYPercent, yPercent: [...new Set(heights)] }
  },
}

/** Runs an edit on the open timeline, and tells what came of it. Whatever can't be done as asked throws a sentence. */
export function applyEdit(edit: EngineEdit): object {
  // The table ties each handler to its own edit, a link that is lost when looking up by a union of
  // names; the cast restores a callable type.
  const apply = EDITS[edit.op] as (edit: EngineEdit) => object
  return apply(edit)
}

/**
 * Start and length are read back after the trim, so the answer holds what is stored rather than a
 * sum made from `frames`.
 */
function trim(id: string, edge: 'start' | 'end', frames: number): object {
  carryOut({ type: 'trim_clip', itemId: id, edge, frames })
  const { from, durationInFrames } = editableClip(id)
  return { id, from, durationInFrames }
}

/**
 * Judges an operation without applying it, for handlers that then call an editing command
 * themselves.
 */
function check(operation: BatchOperation): void {
  familyOf(operation).check(operation, 0, openTimelineCanvas())
}

/** Answers what there is to say of it. */
function carryOut(operation: BatchOperation): { notes?: string[] } {
  // The check has to come before `apply`, which changes the timeline and fills `outcome` as it
  // goes. Without notes the answer is an empty object, so spreading it adds no `notes` key.
  check(operation)
  const outcome = emptyOutcome()
  familyOf(operation).apply(operation, openTimelineCanvas(), outcome)
  return outcome.notes.length > 0 ? { notes: outcome.notes } : {}
}

function familyOf({ type }: BatchOperation): OperationFamily {
  // The cast hides a miss: an operation type outside the families merged above would give
  // undefined here, and the caller would fail on it.
  return OPERATIONS[type as keyof typeof OPERATIONS] as OperationFamily
}
