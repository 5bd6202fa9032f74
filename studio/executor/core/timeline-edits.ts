/*
 * Turns a batch of timeline operations into a plan. Each operation finds its entry in a table, is
 * checked against the timeline and described, and the edits wait for the plan's `commit`. The
 * commit walks through the batch in order inside one agent edit and checks each operation again
 * right before applying it. Checks and edits share small lookups that return the clips or refuse;
 * a refusal goes through `refuseInvalid`, which must not return, as the code after it counts on
 * that. Places and lengths are in frames.
 */
import type { EditBatch, EditOperation } from '@quobrix/agent-core/operations/timeline'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { addItem, removeItems, updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { firstOverlap } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { createTextItem } from '@/document/core/new-items'
import { resolveTracks, trackKindOf } from '@/document/core/tracks'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TextItem, TimelineItem } from '@/document/records'
import { restyleText } from '@/document/values/text-spans'
import { designedTextLines, findTextStylePreset } from '@/document/values/text-style-presets'
import { moveItem } from '@/editing/clips/move'
import { splitItem } from '@/editing/clips/split'
import { addTransition } from '@/editing/clips/transition-commands'
import { trimItem } from '@/editing/clips/trim'
import { updateTransforms } from '@/editing/keys/auto-keyframes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { ToolPlan } from '../records'
import { findEditableClips, runAgentEdit } from './edit-transaction'
import { refuseInvalid } from './errors'

/**
 * Picks the one member of the union with this `type`, so `Operation<'move_clip'>` has the fields
 * of a move alone.
 */
type Operation<Type extends EditOperation['type']> = Extract<EditOperation, { type: Type }>

interface OperationFamily<Type extends EditOperation['type']> {
  /**
   * Runs at planning and again in the commit, so it may only read and refuse.
   */
  check(operation: Operation<Type>): void
  /**
   * Worded at planning, so it names the clips as they are before any operation of the batch has
   * run.
   */
  describe(operation: Operation<Type>): string
  /** Follows its check at once: an earlier operation of the batch may have taken the place. */
  apply(operation: Operation<Type>): void
}

/**
 * Partial, because an operation type may have no entry; `familyOf` refuses those. The mapped type
 * ties each entry to the fields of its own operation.
 */
const OPERATIONS: { [Type in EditOperation['type']]?: OperationFamily<Type> } = {
  move_clip: {
    // Without a `trackId` the clip stays on its track. The clip is passed along so that its
    // present place does not count as taken: 60 frames at 100 may move to 130, although the old
    // and new spans cross.
    check({ itemId, atFrame, trackId }) {
      const clip = editableClip(itemId)
      checkPlacement(trackId ?? clip.trackId, atFrame, clip.durationInFrames, clip)
    },
    describe: ({ itemId, atFrame }) => `Move ${nameOf(itemId)} to frame ${atFrame}`,
    apply({ itemId, atFrame, trackId }) {
      moveItem(editableClip(itemId).id, atFrame, trackId)
      // Reads the clip again, since the check covered this clip alone and the move can still end
      // elsewhere. Any start other than `atFrame` is refused.
      if (editableClip(itemId).from !== atFrame) {
        refuseInvalid('A clip linked with this one has no room there. Choose an empty span or another track.')
      }
    },
  },
  split_clip: {
    check({ itemId, atFrame }) {
      const { from, durationInFrames } = editableClip(itemId)
      // Both parts need at least one frame. A clip of 50 frames from 100 can be split at 101 to
      // 149; 100 and 150 are refused.
      if (atFrame <= from || atFrame >= from + durationInFrames) {
        refuseInvalid('Split inside the clip, after its first frame and before its end.')
      }
    },
    describe: ({ itemId, atFrame }) => `Split ${nameOf(itemId)} at frame ${atFrame}`,
    apply({ itemId, atFrame }) {
      if (splitItem(editableClip(itemId).id, atFrame)) return
      refuseInvalid('This clip cannot be split there: a transition covers the frame.')
    },
  },
  trim_clip: {
    check({ itemId, frames }) {
      // At least one frame has to remain: a clip of 50 frames can lose 49 at most.
      if (frames < editableClip(itemId).durationInFrames) return
      refuseInvalid('Trim fewer frames than the clip has, or delete the clip.')
    },
    describe: ({ itemId, edge, frames }) => `Remove ${frames} frames from the ${edge} of ${nameOf(itemId)}`,
    apply({ itemId, edge, frames }) {
      const { id, durationInFrames } = editableClip(itemId)
      // The amount is how far the edge travels along the timeline: 10 frames off the start is 10,
      // off the end is -10.
      trimItem(id, edge, edge === 'start' ? frames : -frames)
      // The old length was read before the trim, so the difference is what really went. If 10
      // frames were asked for and only 6 went, the operation is refused, not kept short.
      if (durationInFrames - editableClip(id).durationInFrames !== frames) {
        refuseInvalid(
          'This clip cannot be trimmed by that many frames: a transition or a linked clip needs them.',
        )
      }
    },
  },
  delete_clips: {
    // Only the refusal matters here, so `void` drops the clips. The options must match those in
    // `apply`, or it could remove clips that were not checked.
    check: ({ itemIds }) => void findEditableClips(itemIds, { linked: true, compound: true }),
    describe: ({ itemIds }) => `Delete ${itemIds.length} clips, leaving gaps`,
    apply: ({ itemIds }) =>
      removeItems(findEditableClips(itemIds, { linked: true, compound: true }).map(({ id }) => id)),
  },
  set_volume: {
    check: ({ itemIds }) => void audibleClips(itemIds),
    describe: ({ itemIds, volumeDb }) =>
      `Set base volume on ${itemIds.length} clips to ${volumeDb} dB. Existing volume keyframes remain.`,
    apply({ itemIds, volumeDb }) {
      for (const { id } of audibleClips(itemIds)) updateItem(id, { volume: volumeDb })
    },
  },
  update_text: {
    check({ itemId, text }) {
      // A text without designed parts takes any number of lines. One with 3 parts needs exactly 3,
      // and an empty line counts as one.
      const parts = designedTextLines(titleOf(itemId))
      if (!parts || parts.length === text.split('\n').length) return
      refuseInvalid(
        `This text is laid out in ${parts.length} parts, one per line: give update_text ${parts.length} lines of text, separated by line breaks.`,
      )
    },
    describe: ({ itemId, text }) => `Change ${nameOf(itemId)} text to “${text}”`,
    apply({ itemId, text }) {
      const title = titleOf(itemId)
      updateItem(title.id, restyleText(title, text) as ItemPatch)
    },
  },
  set_transform: {
    check: ({ itemIds }) => void visualClips(itemIds),
    describe: ({ itemIds, transform }) =>
      `Adjust base transform on ${itemIds.length} visual clips: ${JSON.stringify(transform)}. Existing keyframe animation remains.`,
    // All clips get the same transform, handed over as one map in a single call.
    apply: ({ itemIds, transform }) =>
      updateTransforms(new Map(visualClips(itemIds).map(({ id }) => [id, transform]))),
  },
  add_transition: {
    // The clips are looked up only for the refusal. `shader` is tested before the catalogue, so
    // that its message names the tool that draws such a transition.
    check({ leftItemId, rightItemId, presentation }) {
      findEditableClips([leftItemId, rightItemId], { compound: true })
      if (presentation === 'shader') {
        refuseInvalid('Draw a transition with a project shader through edit_shader set_transition.')
      }
      if (!transitionDefinition(presentation)) {
        refuseInvalid('Choose a transition ID from list_finishing_options.')
      }
    },
    describe: ({ presentation, durationFrames }) =>
      `Add ${presentation} between two clips for ${durationFrames} frames`,
    apply({ leftItemId, rightItemId, presentation, durationFrames }) {
      // Relies on the lookup returning the clips in the order of the ids, left before right.
      const [left, right] = findEditableClips([leftItemId, rightItemId], { compound: true })
      const clips = { leftClipId: left!.id, rightClipId: right!.id }
      const id = addTransition({ ...clips, presentation, durationInFrames: durationFrames })
      if (!id) refuseInvalid('These clips cannot support the requested transition.')
      // An id does not prove the length, so the stored transition is read back: one of 20 frames
      // where 30 were asked for is refused.
      const added = TransitionsStore.getState().transitions.find((transition) => transition.id === id)
      if (added?.durationInFrames === durationFrames) return
      refuseInvalid('The transition needs more source handles for that duration.')
    },
  },
  add_title: {
    check({ trackId, atFrame, durationFrames, stylePresetId }) {
      // No clip is passed, so the track must be of the video kind and every clip on it counts as
      // an obstacle.
      checkPlacement(trackId, atFrame, durationFrames)
      if (!stylePresetId || findTextStylePreset(stylePresetId)) return
      refuseInvalid('Choose a text style ID from list_finishing_options.')
    },
    describe: ({ text, atFrame, durationFrames, stylePresetId }) =>
      `Add “${text}”${stylePresetId ? ` in the ${stylePresetId} style` : ''} at frame ${atFrame} for ${durationFrames} frames`,
    apply({ text, trackId, atFrame, durationFrames, stylePresetId }) {
      const { width, height } = openTimelineCanvas()
      const placement = { trackId, from: atFrame, durationInFrames: durationFrames }
      // Without a preset id the spread below adds nothing, and the item gets no
      // `textStylePresetId` field.
      const style = stylePresetId && { textStylePresetId: stylePresetId }
      addItem(
        createTextItem({
          ...placement,
          canvasWidth: width,
          canvasHeight: height,
          text,
          label: text,
          ...style,
        }),
      )
    },
  },
}

/** The tool `edit_timeline`: all operations or none, as one undo step. */
export async function editTimeline({ callId, args }: CapabilityCall): Promise<ToolPlan> {
  const { summary, operations } = args as EditBatch
  // Finds every entry first, so one unsupported type refuses the batch before any check.
  const steps = operations.map((operation) => ({ operation, family: familyOf(operation) }))
  // All these checks see the timeline before the batch. An operation has to fit there and also fit
  // what the earlier ones leave.
  for (const { operation, family } of steps) family.check(operation)
  return {
    summary,
    details: [
      ...steps.map(({ operation, family }) => family.describe(operation)),
      'Only the open timeline changes, as one Undo step. No media file, upload or paid work is involved.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Check and apply alternate on purpose. Two titles of 50 frames at 0 and 20 on an empty
        // track both pass planning; here the second meets the first and is refused.
        for (const { operation, family } of steps) {
          family.check(operation)
          family.apply(operation)
        }
        return {}
      }),
  }
}

function familyOf(operation: EditOperation): OperationFamily<EditOperation['type']> {
  // The cast lets an entry take any operation; it holds because the key is the operation's own
  // type.
  const family = OPERATIONS[operation.type] as OperationFamily<EditOperation['type']> | undefined
  if (family) return family
  return refuseInvalid(
    `${operation.type} does not come with this version of Quobrix Studio. Nothing was changed. edit_timeline takes ${Object.keys(OPERATIONS).join(', ')}.`,
  )
}

/**
 * Looks the clip up afresh on each call, so callers see what earlier operations changed. The `!`
 * needs the lookup to refuse an unknown id, not to return fewer clips.
 */
function editableClip(itemId: string): TimelineItem {
  return findEditableClips([itemId], { compound: true })[0]!
}

function nameOf(itemId: string): string {
  const { label, type } = editableClip(itemId)
  return `“${cutText(label || type, 80)}”`
}

/**
 * One clip of another type refuses the whole list, so a volume is not set on some of the clips
 * only.
 */
function audibleClips(itemIds: readonly string[]): TimelineItem[] {
  const clips = findEditableClips(itemIds, { compound: true })
  const isAudible = ({ type }: TimelineItem) => ['video', 'audio', 'composition'].includes(type)
  return clips.every(isAudible) ? clips : refuseInvalid('Only video, audio and compound clips have a volume.')
}

function visualClips(itemIds: readonly string[]): TimelineItem[] {
  const clips = findEditableClips(itemIds, { compound: true })
  if (clips.every(({ type }) => type !== 'audio')) return clips
  return refuseInvalid('Audio clips have no place on the canvas. Choose visual clips.')
}

function titleOf(itemId: string): TextItem {
  const item = editableClip(itemId)
  // Captions are text items too, so the type alone does not tell a title; `textRole` does.
  if (item.type === 'text' && item.textRole !== 'caption') return item
  return refuseInvalid('Use set_caption_text for captions; update_text applies only to native text layers.')
}

/** `moved` is the clip itself; a title has none. */
function checkPlacement(trackId: string, from: number, durationInFrames: number, moved?: TimelineItem): void {
  const { items, tracks, itemsByTrackId } = ItemsStore.getState()
  const track = resolveTracks(tracks).find((entry) => entry.id === trackId)
  // Only a moved audio clip needs an audio track; everything else, titles included, needs a video
  // track.
  const kind = moved?.type === 'audio' ? 'audio' : 'video'
  if (!track || track.locked || track.isGroup || trackKindOf(track, items) !== kind) {
    refuseInvalid('Choose an unlocked compatible track.')
  }
  // A track may have no list yet, which counts as empty. Without the filter a short shift would
  // collide with the clip's own old place.
  const others = (itemsByTrackId.get(trackId) ?? []).filter((item) => item.id !== moved?.id)
  if (!firstOverlap(others, from, from + durationInFrames)) return
  refuseInvalid('The requested placement overlaps a clip. Choose an empty span or another track.')
}
