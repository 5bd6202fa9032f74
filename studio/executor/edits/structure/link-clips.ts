/*
 * Links clips into one group or takes groups apart, with one planning path for both directions and
 * a flag to tell them apart. The preparation widens the named clips to their whole groups, and
 * these drive the guards, the wording and the receipt, while the edit commands get only the named
 * ids. It runs for the plan and again inside the edit. The receipt is then read back from the
 * stores, so it tells what the edit really left.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import { linkedAudioItemOf, linkedGroupMembers } from '@/document/core/linked-clips'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { canLinkItems, linkItems, unlinkItems } from '@/editing/clips/links'
import { findClips, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { accepted } from '../refusals'
import { isImplicitlyLinked } from './block-guards'

interface LinkPreparation {
  /**
   * Just the clips named in the call; linkItems and unlinkItems are given these.
   */
  itemIds: string[]
  /** With all members of the groups that the clips are in. */
  targets: TimelineItem[]
  /** Pictures whose sound is a clip of the same group. */
  mutedIds: string[]
  /**
   * When false, the plan carries a noOp summary.
   */
  changed: boolean
}

/**
 * Counted after widening to whole groups, so a single named clip in a group of 201 is already too
 * many.
 */
const MAX_TARGETS = 200
const MAX_NAME = 100

export function linkClips(call: ToolCall<'link_clips'>): Promise<ToolPlan> {
  return planLinkEdit(call, true)
}

export function unlinkClips(call: ToolCall<'unlink_clips'>): Promise<ToolPlan> {
  return planLinkEdit(call, false)
}

/**
 * Being async, it turns a refusal during preparation into a rejected promise instead of a throw at
 * the caller.
 */
async function planLinkEdit(
  { callId, args }: ToolCall<'link_clips' | 'unlink_clips'>,
  linking: boolean,
): Promise<ToolPlan> {
  const { itemIds } = args
  const { targets, mutedIds, changed } = prepareLinkEdit(itemIds, linking)
  const summary = `${linking ? 'Link' : 'Unlink'} ${counted(targets.length, 'clip')}`
  return {
    summary,
    details: [
      ...targets.map(
        ({ label, id, trackId, linkedGroupId }) =>
          `${outsideText(label || id, MAX_NAME)} (${id}) on ${trackId}; current group ${linkedGroupId ?? 'independent'}.`,
      ),
      'All members of the named groups are included, regardless of linked-selection mode. Affected clips will be selected. Timing, sources, captions, effects, playhead, markers and in/out points stay unchanged.',
      linking
        ? 'One shared group is created. Explicit embedded-audio mute is cleared on included video clips; the normal linked-audio routing applies. This does not align or synchronize recordings.'
        : `${mutedIds.length} videos with audio companions retain embedded-audio mute. Audio clips are kept, not deleted or extracted. Each clip becomes independent.`,
      'No file access, uploads, saves or paid work. One undo step; redo restores the same IDs.',
    ],
    ...(!changed && {
      noOp: {
        summary: linking ? 'These clips already share a link group.' : 'These clips are already independent.',
      },
    }),
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // The ids for the receipt must come from this reading, before the edit: once unlinked, a
        // named clip no longer leads to its former companions.
        const current = prepareLinkEdit(itemIds, linking)
        accepted(linking ? linkItems(current.itemIds) : unlinkItems(current.itemIds))
        return { linked: linking, ...readLinks(current.targets.map(({ id }) => id)) }
      }),
  }
}

function prepareLinkEdit(names: readonly string[], linking: boolean): LinkPreparation {
  const named = findClips(names)
  // Fewer clips than names is taken to mean that a name was given twice.
  if (named.length < names.length) refuseInvalid('Choose each clip only once.')
  const itemIds = named.map(({ id }) => id)
  const { items, tracks } = ItemsStore.getState()
  const groups = itemIds.map((id) => linkedGroupMembers(items, id))
  // Naming both clips of one pair yields that pair twice, and the set brings it back to two ids.
  const ids = [...new Set(groups.flat().map(({ id }) => id))]
  if (ids.length > MAX_TARGETS) {
    refuseInvalid('Choose smaller link groups, with at most 200 affected clips.')
  }
  // Companions that nobody named must be editable too, since the edit changes their links as well.
  const targets = findEditableClips(ids, { compound: true })
  if (targets.some(isImplicitlyLinked)) {
    refuseInvalid('Legacy implicit links need explicit repair in the manual editor first.')
  }
  if (tracks.some(({ id, isGroup }) => isGroup && targets.some(({ trackId }) => trackId === id))) {
    refuseInvalid('Group headers cannot own linked clips. Choose clips on media tracks.')
  }
  // Audio clips are left out, as the question is whether some other clip has its sound in a linked
  // one.
  const hasSoundClip = (item: TimelineItem) =>
    item.type !== 'audio' && linkedAudioItemOf(items, item) !== undefined
  // Linking asks canLinkItems about the named clips alone. Unlinking has something to do as soon
  // as one named clip has company: group sizes 1 and 1 change nothing, 1 and 2 do.
  return {
    itemIds,
    targets,
    mutedIds: targets.filter(hasSoundClip).map(({ id }) => id),
    changed: linking ? canLinkItems(items, itemIds) : groups.some((members) => members.length > 1),
  }
}

/**
 * The groups come in the order of the store, not of the ids. A video without a mute flag is
 * reported as false, and other types get no such field.
 */
function readLinks(ids: readonly string[]): object {
  const { items } = ItemsStore.getState()
  return {
    groups: items
      .filter(({ id }) => ids.includes(id))
      .map((item) => ({
        itemId: item.id,
        groupId: item.linkedGroupId,
        ...(item.type === 'video' && { embeddedAudioMuted: item.embeddedAudioMuted === true }),
      })),
    selectedItemIds: SelectionStore.getState().selectedItemIds,
  }
}
