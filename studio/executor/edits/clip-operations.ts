import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { allCompositions } from '@/document/compositions/compositions'
import { removeItems, updateItem } from '@/document/core/item-commands'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { splitItem } from '@/editing/clips/split'
import { addTransition } from '@/editing/clips/transition-commands'
import { updateTransforms } from '@/editing/keys/auto-keyframes'
import { findEditableClips } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { audibleClips, clipName, editableClip, linkedNote, visualClips } from './edit-targets'
import { moveClipTo, shortenClip } from './exact-edits'
import type { FamiliesOf } from './operation-family'
import { checkLayerPlacement } from './source/placement'
import { checkTransitionComposition } from './transition-compositions'

/** Deleting takes the linked clips along. */
const DELETED = { linked: true, compound: true }

export const CLIP_OPERATIONS: FamiliesOf<EditOperation> = {
  move_clip: {
    check({ itemId, atFrame, trackId }) {
      const clip = editableClip(itemId)
      if (atFrame !== clip.from) refuseCaptionTime(clip)
      checkLayerPlacement({ ...clip, from: atFrame, trackId: trackId ?? clip.trackId })
    },
    describe: ({ itemId, atFrame }) => `Move ${clipName(itemId)} to frame ${atFrame}${linkedNote([itemId])}`,
    apply({ itemId, atFrame, trackId }) {
      if (moveClipTo(editableClip(itemId).id, atFrame, trackId)) return
      refuseInvalid('A clip linked with this one has no room there. Choose an empty span or another track.')
    },
  },
  split_clip: {
    check({ itemId, atFrame }) {
      const { from, durationInFrames } = editableClip(itemId)
      if (atFrame > from && atFrame < from + durationInFrames) return
      refuseInvalid('Split inside the clip, after its first frame and before its end.')
    },
    describe: ({ itemId, atFrame }) => `Split ${clipName(itemId)} at frame ${atFrame}${linkedNote([itemId])}`,
    apply({ itemId, atFrame }) {
      if (splitItem(editableClip(itemId).id, atFrame)) return
      refuseInvalid('This clip cannot be split there: a transition covers the frame.')
    },
  },
  trim_clip: {
    check({ itemId, frames }) {
      const clip = editableClip(itemId)
      refuseCaptionTime(clip)
      if (frames < clip.durationInFrames) return
      refuseInvalid('Trim fewer frames than the clip has, or delete the clip.')
    },
    describe: ({ itemId, edge, frames }) =>
      `Remove ${frames} frames from the ${edge} of ${clipName(itemId)}${linkedNote([itemId])}`,
    apply({ itemId, edge, frames }) {
      if (shortenClip(editableClip(itemId).id, edge, frames)) return
      refuseInvalid(
        'This clip cannot be trimmed by that many frames: a transition or a linked clip needs them.',
      )
    },
  },
  delete_clips: {
    check: ({ itemIds }) => void findEditableClips(itemIds, DELETED),
    describe: ({ itemIds }) => `Delete ${itemIds.length} clips, leaving gaps${linkedNote(itemIds)}`,
    apply: ({ itemIds }) => removeItems(findEditableClips(itemIds, DELETED).map(({ id }) => id)),
  },
  set_volume: {
    check: ({ itemIds }) => void audibleClips(itemIds),
    describe: ({ itemIds, volumeDb }) =>
      `Set base volume on ${itemIds.length} clips to ${volumeDb} dB. Existing volume keyframes remain.`,
    apply({ itemIds, volumeDb }) {
      for (const { id } of audibleClips(itemIds)) updateItem(id, { volume: volumeDb })
    },
  },
  set_transform: {
    check: ({ itemIds }) => void visualClips(itemIds),
    describe: ({ itemIds, transform }) =>
      `Adjust base transform on ${itemIds.length} visual clips: ${JSON.stringify(transform)}. Existing keyframe animation remains.`,
    apply: ({ itemIds, transform }) =>
      updateTransforms(new Map(visualClips(itemIds).map(({ id }) => [id, transform]))),
  },
  add_transition: {
    check({ leftItemId, rightItemId, presentation, compositionId }) {
      findEditableClips([leftItemId, rightItemId], { compound: true })
      if (presentation === 'shader') {
        refuseInvalid('Draw a transition with a project shader through edit_shader set_transition.')
      }
      if (!transitionDefinition(presentation)) {
        refuseInvalid('Choose a transition ID from list_finishing_options.')
      }
      checkTransitionComposition(presentation, compositionId)
    },
    describe({ presentation, durationFrames, compositionId }) {
      const composition = allCompositions().find(({ id }) => id === compositionId)
      const what = composition ? `the composition ${quoteOutside(composition.name)}` : presentation
      return `Add ${what} between two clips for ${durationFrames} frames`
    },
    apply({ leftItemId, rightItemId, presentation, durationFrames, compositionId }) {
      const [left, right] = findEditableClips([leftItemId, rightItemId], { compound: true })
      const id =
        left &&
        right &&
        addTransition({
          leftClipId: left.id,
          rightClipId: right.id,
          presentation,
          durationInFrames: durationFrames,
          ...(compositionId && { compositionId }),
        })
      if (!id) refuseInvalid('These clips cannot support the requested transition.')
      const added = TransitionsStore.getState().transitions.find((transition) => transition.id === id)
      if (added?.durationInFrames !== durationFrames) {
        refuseInvalid('The transition needs more source handles for that duration.')
      }
      if (added.compositionId === compositionId) return
      refuseInvalid('The transition could not take that composition. The batch was rolled back.')
    },
  },
}

function refuseCaptionTime(clip: TimelineItem): void {
  if (followsItsClip(clip))
    refuseInvalid('Captions follow their clip. Move or trim the clip that they belong to.')
}
