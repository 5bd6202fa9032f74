/*
 * Carries out the basic edits of clips: moving, splitting, trimming, deleting, volume, transform
 * and transitions. For each, `check` refuses what can be known beforehand, `describe` words the
 * edit, and `apply` looks the clips up again before it acts. Results that only show while editing
 * are refused in `apply`, through `accepted` or, for a trim, by comparing lengths. Effects worth
 * telling, such as layers that stay behind, go into the shared `notes`.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { allCompositions } from '@/document/compositions/compositions'
import { removeItems, updateItems } from '@/document/core/item-commands'
import { transitionDefinition, transitionDefinitions } from '@/document/core/transition-catalogue'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { moveItem } from '@/editing/clips/move'
import { splitItem, splitRefusal } from '@/editing/clips/split'
import { addTransition } from '@/editing/clips/transition-commands'
import { rippleTrimItem, trimItem } from '@/editing/clips/trim'
import { updateTransforms } from '@/editing/keys/auto-keyframes'
import { findEditableClips } from '../core/edit-transaction'
import { refuseInvalid, refuseUnknownId } from '../core/errors'
import {
  audibleClips,
  clipName,
  editableClip,
  layersStayNotes,
  linkedNote,
  visualClips,
  watchCutNotes,
} from './edit-targets'
import { checkLayerPlacement } from './layer-placement'
import type { FamiliesOf } from './operation-family'
import { hiddenValueNote } from './properties'
import { accepted, refuseFor } from './refusals'
import { checkTransitionComposition } from './transition-compositions'

/** Deleting takes the linked clips along. */
const DELETED = { linked: true, compound: true }

export const CLIP_OPERATIONS: FamiliesOf<EditOperation> = {
  move_clip: {
    check({ itemId, atFrame, trackId }) {
      const clip = editableClip(itemId)
      // Captions are refused only when their time would change; a move to another track at the
      // same frame goes on to the placement check.
      if (atFrame !== clip.from) refuseCaptionTime(clip)
      // The placement is tested on a copy with the new frame and track, so nothing moves yet.
      checkLayerPlacement({ ...clip, from: atFrame, trackId: trackId ?? clip.trackId })
    },
    describe: ({ itemId, atFrame }) => `Move ${clipName(itemId)} to frame ${atFrame}${linkedNote([itemId])}`,
    apply({ itemId, atFrame, trackId }, _canvas, { notes }) {
      // Gathered before the move, while the clip is still at its old frame.
      if (atFrame !== editableClip(itemId).from) notes.push(...layersStayNotes([itemId]))
      accepted(moveItem(itemId, atFrame, trackId, { isExact: true }))
    },
  },
  split_clip: {
    check: ({ itemId, atFrame }) => refuseFor(splitRefusal(editableClip(itemId).id, atFrame)),
    describe: ({ itemId, atFrame }) => `Split ${clipName(itemId)} at frame ${atFrame}${linkedNote([itemId])}`,
    apply: ({ itemId, atFrame }) => void accepted(splitItem(editableClip(itemId).id, atFrame)),
  },
  trim_clip: {
    check({ itemId, frames }) {
      const clip = editableClip(itemId)
      refuseCaptionTime(clip)
      if (frames === 0) refuseInvalid('Say by how many frames: a negative number makes the clip longer.')
      // Lengthening passes here, as negative frames are always below the duration. Of a clip of
      // 100 frames, 99 can be removed but not 100, so at least one frame remains.
      if (frames < clip.durationInFrames) return
      refuseInvalid('Trim fewer frames than the clip has, or delete the clip.')
    },
    describe: ({ itemId, edge, frames, ripple }) =>
      `${frames > 0 ? `Remove ${frames} frames from` : `Add ${-frames} frames at`} the ${edge} of ${clipName(itemId)}${ripple ? `, and ${frames > 0 ? 'close the gap' : 'make room'}` : ''}${linkedNote([itemId])}`,
    apply({ itemId, edge, frames, ripple }, _canvas, { notes }) {
      // `frames` is positive for shortening at either edge, while the trim commands count the way
      // the edge moves along the timeline. Removing 10 frames is 10 at the start and -10 at the
      // end.
      const shortened = edge === 'start' ? frames : -frames
      const { id, durationInFrames } = editableClip(itemId)
      // Has to be set up before the trim; the function it returns is called afterwards, and only
      // for a ripple trim.
      const findCuts = watchCutNotes([id])
      if (ripple) accepted(rippleTrimItem(id, edge, shortened))
      else trimItem(id, edge, shortened, { isExact: true })
      if (ripple) notes.push(...findCuts())
      // Measures what the trim really did. If 30 frames were to go and the clip went from 100 to
      // 80, `trimmed` is 20 and the refusal names 20. When growing, both numbers are negative: -30
      // asked and 100 to 110 gives -10, worded as 10.
      const trimmed = durationInFrames - editableClip(id).durationInFrames
      if (trimmed === frames) return
      refuseInvalid(
        frames > 0
          ? `This clip can lose at most ${counted(trimmed, 'frame')} there: a transition or a linked clip needs the others, or clips behind it would run into one that stays.`
          : `This clip can grow by at most ${counted(-trimmed, 'frame')} there: its source or that of a linked clip ends before, or another clip is in the way.`,
      )
    },
  },
  delete_clips: {
    check: ({ itemIds }) => void findEditableClips(itemIds, DELETED),
    describe: ({ itemIds }) => `Delete ${itemIds.length} clips, leaving gaps${linkedNote(itemIds)}`,
    apply({ itemIds }, _canvas, { notes }) {
      // The notes come first, as the clips are gone after the removal.
      notes.push(...layersStayNotes(itemIds))
      removeItems(findEditableClips(itemIds, DELETED).map(({ id }) => id))
    },
  },
  set_volume: {
    check: ({ itemIds }) => void audibleClips(itemIds),
    describe: ({ itemIds, volumeDb }) =>
      `Set base volume on ${itemIds.length} clips to ${volumeDb} dB. Existing volume keyframes remain.`,
    apply({ itemIds, volumeDb }) {
      updateItems(audibleClips(itemIds).map(({ id }) => [id, { volume: volumeDb }]))
    },
  },
  set_transform: {
    check: ({ itemIds }) => void visualClips(itemIds),
    describe: ({ itemIds, transform }) =>
      `Adjust base transform on ${itemIds.length} visual clips: ${JSON.stringify(transform)}. Existing keyframe animation remains.`,
    apply({ itemIds, transform }, _canvas, { notes }) {
      const clips = visualClips(itemIds)
      updateTransforms(new Map(clips.map(({ id }) => [id, transform])))
      const properties = Object.keys(transform)
      // Asks for each clip and each property given, so two clips and three properties make six
      // questions. Those without a note drop out through the empty list.
      notes.push(...clips.flatMap((clip) => properties.flatMap((name) => hiddenValueNote(clip, name) ?? [])))
    },
  },
  add_transition: {
    check({ leftItemId, rightItemId, presentation, compositionId }) {
      findEditableClips([leftItemId, rightItemId], { compound: true })
      // Comes before the catalogue lookup, so that a shader gets directions to its own tool and
      // not a list of ids.
      if (presentation === 'shader') {
        refuseInvalid('Draw a transition with a project shader through edit_shader set_transition.')
      }
      if (!transitionDefinition(presentation)) {
        const ids = transitionDefinitions.map(({ id }) => id)
        refuseUnknownId('Choose a transition ID.', presentation, ids)
      }
      checkTransitionComposition(presentation, compositionId)
    },
    describe({ presentation, durationFrames, compositionId }) {
      // A composition that is found gives the transition its name in the sentence; otherwise the
      // presentation id stands in.
      const composition = allCompositions().find(({ id }) => id === compositionId)
      const what = composition ? `the composition ${quoteOutside(composition.name)}` : presentation
      return `Add ${what} between two clips for ${durationFrames} frames`
    },
    apply({ leftItemId, rightItemId, presentation, durationFrames, compositionId }) {
      const ids = findEditableClips([leftItemId, rightItemId], { compound: true }).map(({ id }) => id)
      // Left and right are told apart by position alone, so the ids have to keep the order in
      // which they were asked for.
      const cut = { leftClipId: firstOf(ids), rightClipId: ids[1] ?? '' }
      accepted(addTransition({ ...cut, presentation, durationInFrames: durationFrames, compositionId }))
    },
  },
}

/**
 * Captions take their time from their clip, so they cannot be moved in time or trimmed by
 * themselves.
 */
function refuseCaptionTime(clip: TimelineItem): void {
  if (followsItsClip(clip)) refuseFor({ ok: false, reason: 'captions' })
}
