/*
 * Defines the edit operations that group layers, dissolve and restyle groups, and bind layers to a
 * parent. In each entry check refuses bad requests without changing the document, describe words
 * the change, and apply looks the layers up again by id before it edits. Groups are the same kind
 * of parent that set_parent can assign, so both work on one parent structure. Where a frame is
 * needed and none is requested, the earliest start among the items concerned usually serves.
 */
import type { RequestedGroupStyle } from '@quobrix/agent-core/fields'
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { counted } from '@quobrix/agent-core/wording/counted'
import { dependsThroughParentsOrLinks } from '@/animation/drivers/dependencies'
import { firstOf } from '@/base/known-entries'
import { isGroupController } from '@/document/core/item-rules'
import { normalizeGroupStyle } from '@/document/load/feature-fields'
import type { GroupStyle, TimelineItem } from '@/document/records'
import { fitGroup, groupItemsInBox, ungroupItems } from '@/editing/structure/groups'
import { applyGroupLayout, styleGroup } from '@/editing/structure/layouts'
import { openLookUps, setTransformParentForItems } from '@/editing/structure/parents'
import { findClip, findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { accepted, refuseFor } from '../refusals'
import { drawsNothing } from './layer-kinds'
import { countLayers } from './layer-operations'

type Operation<Type extends EditOperation['type']> = Extract<EditOperation, { type: Type }>

export const GROUP_OPERATIONS: FamiliesOf<EditOperation> = {
  group_clips: {
    check({ itemIds }) {
      const layers = findEditableClips(itemIds, { compound: true })
      // Adjustment layers are refused here separately because drawsNothing does not cover them.
      if (layers.some((layer) => drawsNothing(layer) || layer.type === 'adjustment')) {
        refuseFor({ ok: false, reason: 'no-layers' })
      }
    },
    describe: ({ itemIds }) => `Group ${countLayers(itemIds)} in a styled box`,
    apply({ itemIds, style, atFrame }, canvas) {
      const layers = findEditableClips(itemIds, { compound: true })
      // A requested frame 0 is kept, since only a missing value falls back. Layers starting at 30
      // and 12 give frame 12.
      const frame = atFrame ?? earliestStart(layers)
      const groupStyle = mergedStyle({}, style)
      const childItemIds = layers.map(({ id }) => id)
      // The check has already turned away layers of the wrong kind, so the same reason gets a
      // message about empty boxes here.
      const { group } = accepted(groupItemsInBox({ childItemIds, frame, canvas, groupStyle }), {
        'no-layers': 'These layers cannot be grouped: their boxes are empty at that frame.',
      })
      // The layout arranges an existing group, so it has to wait until the box is made.
      if (groupStyle.layout) applyGroupLayout(group, frame)
    },
  },
  ungroup: {
    check: ({ itemIds }) => void groupsOf(itemIds),
    describe: ({ itemIds: { length } }) =>
      `Ungroup ${counted(length, 'group')}, keeping their layers in place`,
    apply({ itemIds }, canvas) {
      const groups = groupsOf(itemIds)
      const groupItemIds = groups.map(({ id }) => id)
      accepted(ungroupItems({ groupItemIds, frame: earliestStart(groups), canvas }))
    },
  },
  set_group_style: {
    check: ({ itemId }) => void groupsOf([itemId]),
    describe: ({ itemId }) => `Restyle ${clipName(itemId)}`,
    apply({ itemId, style, fitToLayers }, canvas) {
      const group = firstOf(groupsOf([itemId]))
      const merged = mergedStyle(group.groupStyle, style)
      styleGroup(group, merged)
      // A layout takes precedence: with one in the merged style, fitToLayers has no effect.
      if (merged.layout || !fitToLayers) return
      if (!fitGroup({ groupItemId: group.id, canvas, frame: group.from })) {
        refuseInvalid('The box cannot refit: the group has no layers or its size is keyframed.')
      }
    },
  },
  set_parent: {
    check: checkParent,
    describe: ({ itemIds, parentItemId }) =>
      parentItemId === null
        ? `Detach ${countLayers(itemIds)} from their parents`
        : `Make ${countLayers(itemIds)} follow ${clipName(parentItemId)}`,
    apply({ itemIds, parentItemId, keep, atFrame }, canvas) {
      const layers = findEditableClips(itemIds, { compound: true })
      const isSet = setTransformParentForItems({
        childItemIds: layers.map(({ id }) => id),
        parentItemId: parentItemId === null ? undefined : findClip(parentItemId).id,
        behavior: keep === 'world' ? 'preserve-world' : 'restore-local',
        frame: atFrame ?? earliestStart(layers),
        canvas,
      })
      if (!isSet) {
        refuseInvalid('That layer moves one of these already by links or a rig, which would count twice.')
      }
    },
  },
}

/**
 * The child layers are tested before the early return, so detaching is held to the same rule.
 * Cameras and lights may be children but not parents, which is why the two tests differ.
 */
function checkParent({ itemIds, parentItemId }: Operation<'set_parent'>): void {
  const layers = findEditableClips(itemIds, { compound: true })
  // Cameras and lights follow nulls.
  if (layers.some(({ type }) => type === 'audio')) {
    refuseInvalid('Only visual layers and controllers can follow a parent.')
  }
  if (parentItemId === null) return
  const parent = findClip(parentItemId)
  if (drawsNothing(parent)) refuseInvalid('A parent must be a visual layer or a controller.')
  // This compares objects, not ids, so it needs both lookups to return the same stored item.
  if (layers.includes(parent)) refuseInvalid('A layer cannot follow itself.')
  const { getItem, getKeyframes } = openLookUps()
  // Looks for a loop from the other side: does the new parent already depend on a layer that is to
  // follow it? With hand under arm and arm under group, binding group to hand is refused, because
  // hand reaches group through arm.
  const leading = layers.find(({ id }) => dependsThroughParentsOrLinks(id, parent.id, getItem, getKeyframes))
  if (!leading) return
  refuseInvalid(`${parent.id} already depends on ${leading.id}, so ${leading.id} cannot follow it.`)
}

function groupsOf(itemIds: readonly string[]): TimelineItem[] {
  const groups = findEditableClips(itemIds, { compound: true })
  // One item that is not a group refuses the whole list.
  return groups.every(isGroupController) ? groups : refuseInvalid('Choose groups: group_clips makes one.')
}

/** A null takes away what a field holds, and so does a false. */
function mergedStyle(current: GroupStyle = {}, requested: RequestedGroupStyle = {}): GroupStyle {
  // These two leave the general fields because they are merged by hand: cornerRadius is stored as
  // cornerRadii, and for both an undefined keeps the current value while a null is passed on to
  // normalizeGroupStyle. Requested values come after the current ones and win.
  const { cornerRadius, layout, ...fields } = requested
  return normalizeGroupStyle({
    ...current,
    ...withoutGaps(fields),
    ...(cornerRadius !== undefined && { cornerRadii: cornerRadius }),
    ...(layout !== undefined && { layout }),
  })
}

/**
 * Needs at least one layer, since the minimum of nothing is Infinity.
 */
function earliestStart(layers: readonly TimelineItem[]): number {
  return Math.min(...layers.map(({ from }) => from))
}
