/*
 * Validates and stores the named arrangements of a group's layers, with the timed changes between
 * them. Check and apply both go through requestedStates, which resolves the group, tests the IDs,
 * builds one arrangement per state and then makes sure that no child's vector keyframes would hide
 * the result. Check throws the built value away; apply builds it again from the stores and writes
 * it to the group item. Leaving out the states removes those that the group has.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { stateAnimationKeys } from '@/animation/drivers/behaviours'
import { animatableColorKeys } from '@/animation/properties/animatable-properties'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { updateItem } from '@/document/core/item-commands'
import { isGroupController } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type {
  GroupState,
  GroupStateLayer,
  GroupStates,
  TimelineItem,
  VectorProperty,
} from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { captureGroupState } from '@/editing/structure/groups'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { refuseField } from '../refusals'

type SetGroupStates = Extract<FinishingOperation, { type: 'set_group_states' }>
type RequestedState = NonNullable<SetGroupStates['states']>[number]

export const GROUP_STATE_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_group_states: {
    check: (operation) => void requestedStates(operation),
    describe: ({ itemId, states, changes = [] }) =>
      states
        ? `Give ${clipName(itemId)} ${counted(states.length, 'state')} and ${counted(changes.length, 'move')} between them`
        : `Remove the states of ${clipName(itemId)}`,
    // An undefined result is written as well, and that is what clears the group's states.
    apply: (operation) =>
      updateItem(groupOf(operation.itemId).id, { groupStates: requestedStates(operation) }),
  },
}

function groupOf(itemId: string): TimelineItem {
  const group = editableClip(itemId)
  return isGroupController(group)
    ? group
    : refuseInvalid('Only groups have states. Read list_clips for group IDs.')
}

/**
 * Refusals come in a fixed order: group, IDs of states, targets of changes, layers, then vector
 * keys. Later steps rely on the earlier ones, so a change can be stored knowing that its state
 * exists.
 */
function requestedStates(operation: SetGroupStates): GroupStates | undefined {
  const { itemId, states, changes = [] } = operation
  const group = groupOf(itemId)
  if (!states) {
    // Neither states nor changes means removal, while changes alone have nothing to move between.
    if (changes.length === 0) return undefined
    refuseField({ code: 'invalid', pointer: '/changes', message: 'Changes need states.' })
  }
  // Takes direct children alone; a layer parented to one of these children does not count as a
  // layer of the group.
  const children = ItemsStore.getState().items.filter(
    (item) => item.transformParent?.parentItemId === group.id,
  )
  const ids = states.map(({ id }) => id)
  // Finds the later of two equal IDs: for a, b, a the last has index 2 but indexOf gives 0, so the
  // pointer names state 2.
  const repeated = ids.findIndex((id, index) => ids.indexOf(id) < index)
  if (repeated >= 0) {
    refuseField({
      code: 'invalid',
      pointer: `/states/${repeated}/id`,
      message: `Two states share the ID ${ids[repeated]}.`,
    })
  }
  const unknown = changes.findIndex(({ stateId }) => !ids.includes(stateId))
  if (unknown >= 0) {
    refuseField({
      code: 'missing_reference',
      pointer: `/changes/${unknown}/stateId`,
      message: `No state has the ID ${changes[unknown]!.stateId}.`,
    })
  }
  // Changes are numbered in the order of the request and sorted afterwards. Requested at frames 30
  // and 10, they become change-1 and change-2, and are stored as change-2, then change-1.
  const groupStates: GroupStates = {
    states: states.map((state, index) => arrangement(group, children, state, `/states/${index}/layers`)),
    changes: changes
      .map((change, index) => ({
        ...change,
        id: `change-${index + 1}`,
        easing: change.easing ?? ('ease-in-out' as const),
      }))
      .sort((a, b) => a.frame - b.frame),
  }
  // Has to follow the build, because the test asks which properties the finished states would
  // animate.
  for (const child of children) refuseVectorKeys(groupStates, group.from, child)
  return groupStates
}

/** How the layers show at the captured frame, with the given settings laid over it. */
function arrangement(
  group: TimelineItem,
  children: readonly TimelineItem[],
  { layers = {}, captureFrame, ...state }: RequestedState,
  pointer: string,
): GroupState {
  // The capture frame counts from the start of the group: with the group at 100, a capture frame
  // of 12 reads timeline frame 112. Without one the arrangement starts empty.
  const captured = captureFrame === undefined ? [] : captureGroupState(group.id, group.from + captureFrame)
  const arranged: Record<string, GroupStateLayer> = Object.fromEntries(captured)
  for (const [layerId, settings] of Object.entries(layers)) {
    // The resolved ID is the key of the stored layer, so settings meet the captured entry even if
    // the request wrote the ID differently. Pointers keep the request's own spelling.
    const { id } = findClip(layerId)
    const child = children.find((item) => item.id === id)
    if (!child) {
      refuseField({
        code: 'not_allowed',
        pointer: `${pointer}/${layerId}`,
        message: `${layerId} is no layer of this group: parent it with set_parent first.`,
      })
    }
    const colorKeys = animatableColorKeys(child)
    const unknown = Object.keys(settings.colors ?? {}).find((key) => !colorKeys.includes(key))
    if (unknown !== undefined) {
      const known = colorKeys.length > 0 ? `it has ${colorKeys.join(', ')}` : 'it has none'
      refuseField({
        code: 'invalid_value',
        pointer: `${pointer}/${layerId}/colors/${unknown}`,
        message: `${layerId} has no colour ${unknown}: ${known}.`,
      })
    }
    // Values and colours merge key by key, the request winning: captured x 10 and y 20 with a
    // requested x of 50 give x 50 and y 20. Other fields come from the settings alone.
    const { values, colors } = arranged[id] ?? {}
    arranged[id] = {
      ...settings,
      ...((values || settings.values) && { values: { ...values, ...settings.values } }),
      ...((colors || settings.colors) && { colors: { ...colors, ...settings.colors } }),
    }
  }
  return { ...state, ...(captureFrame !== undefined && { captureFrame }), layers: arranged }
}

/**
 * A child is refused only if a property is stored as a vector lane and the states animate one of
 * its components. Vector keys on properties that the states leave alone do no harm.
 */
function refuseVectorKeys(states: GroupStates, groupStart: number, child: TimelineItem): void {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(child.id)
  const hidden = (Object.keys(VECTOR_COMPONENTS) as VectorProperty[]).find(
    (property) =>
      findKeyframeLane(keyframes, property)?.kind === 'vector' &&
      VECTOR_COMPONENTS[property].some((part) =>
        stateAnimationKeys(states, groupStart, child, part, 'scalar'),
      ),
  )
  if (!hidden) return
  refuseField({
    code: 'not_allowed',
    pointer: '/states',
    message: `${outsideText(child.label || child.id)} has ${hidden} keyframes as one value, which would hide the states. Separate its dimensions first.`,
  })
}
