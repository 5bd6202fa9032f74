/*
 * Checks, describes and carries out edits on sequences and compound clips, and reports what became
 * of the sequences. An entry's check refuses by throwing, its describe words the step for the
 * plan, and its apply changes the document and may push notes about effects the user might not
 * expect. Names or ids of sequences go through findSequence, which turns down main and compound
 * clips. sequenceOutcome then compares the sequence tabs from before the call with those in the
 * store now and adds the difference to the result.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { lookUp } from '@/base/known-entries'
import { isSameName } from '@/base/names'
import {
  countItemReferences,
  createSequence,
  deleteComposition,
  duplicateSequence,
  getTimelineForComposition,
  renameCompoundClip,
} from '@/document/compositions/compositions'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import type { Composition } from '@/document/records'
import {
  type CompoundChange,
  type CompoundLoss,
  changesInCompoundClip,
  layersBoundTo,
  lostWithCompoundClip,
} from '@/editing/structure/compound-changes'
import { dissolveClip } from '@/editing/structure/compound-requests'
import { findEditableClips } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { resolveTimeline } from '../core/timelines'
import type { ToolResult } from '../records'
import { clipName, editableClip } from './edit-targets'
import type { FamiliesOf } from './operation-family'

/**
 * Typed by CompoundChange, so a new kind of change does not compile until it has a sentence here.
 * The sentences end without a full stop.
 */
const CHANGES: Record<CompoundChange, string> = {
  order: 'Layers that lay between these now lie above the compound clip',
  below: 'Its adjustment layers and backdrop looks now act inside the compound clip alone',
  scene: 'Its 3D layers no longer share cameras, lights and depth with those outside',
}

const LOSSES: Record<CompoundLoss, string> = {
  look: 'Place, size, opacity, effects and motion of the compound clip are gone',
  sound: 'Its volume, fades and sound effects are gone',
  timing: 'Its speed changes are gone, and motion inside plays forward',
  bonds: 'Layers that used it as a parent, a matte or a link have lost it',
}

export const SEQUENCE_OPERATIONS: FamiliesOf<EditOperation> = {
  create_sequence: {
    // The lookup runs only for its refusal: an unknown or unsuitable source stops the call here,
    // and the id found is thrown away.
    check: ({ from }) => void (from === undefined || sourceTimeline(from)),
    describe({ name, from }) {
      const source =
        from === undefined
          ? ''
          : ` from ${quoteOutside(getTimelineForComposition(sourceTimeline(from)).name)}`
      return `Make a sequence tab${name ? ` “${name}”` : ''}${source}`
    },
    apply({ name, from }) {
      // sourceTimeline may give null, which stands for main, so a missing source has to be told
      // apart by undefined, not by a falsy id.
      if (from === undefined) createSequence(name, false)
      else duplicateSequence(sourceTimeline(from), name, false)
    },
  },
  rename_sequence: {
    check({ sequenceId, name }) {
      const { id } = findSequence(sequenceId)
      const { compositions } = CompositionsStore.getState()
      // The sequence itself is left out, so giving it a name that counts as the same as its
      // present one is not a clash. Compound clips are in this list too, so their names are taken
      // as well.
      const isTaken = compositions.some((other) => other.id !== id && isSameName(other.name, name))
      // Main is reserved apart from the list because a name that resolves to main yields null
      // instead of a composition, and findSequence would then refuse it.
      if (isTaken || isSameName(name, 'main')) {
        refuseInvalid(`Another timeline is named "${name}": choose a name of its own.`)
      }
    },
    describe: ({ sequenceId, name }) => `Rename ${renaming(findSequence(sequenceId), name)}`,
    apply({ sequenceId, name }, _canvas, { notes }) {
      const sequence = findSequence(sequenceId)
      // The note uses the record fetched before the rename, so it still has the old name to set
      // against the new one.
      if (renameCompoundClip(sequence.id, name)) notes.push(`Renamed ${renaming(sequence, name)}`)
    },
  },
  delete_sequence: {
    check({ sequenceId }) {
      const { id, name } = findSequence(sequenceId)
      const { breadcrumbs } = CompositionNavigationStore.getState()
      // The breadcrumbs hold the path to the open timeline, so a sequence is refused also when the
      // user has stepped from it into something nested.
      if (!breadcrumbs.some(({ compositionId }) => compositionId === id)) return
      refuseInvalid(`${quoteOutside(name)} is open: delete it from another timeline (add --sequence main).`)
    },
    describe: ({ sequenceId }) => `Delete ${deletion(findSequence(sequenceId))}`,
    apply({ sequenceId }, _canvas, { notes }) {
      const sequence = findSequence(sequenceId)
      // Worded before the deletion, because deletion() counts the clips that play the sequence and
      // those go with it.
      const note = `Deleted ${deletion(sequence)}`
      if (!deleteComposition(sequence.id))
        refuseInvalid(`${quoteOutside(sequence.name)} could not be deleted.`)
      notes.push(note)
    },
  },
  create_compound_clip: {
    check({ itemIds }) {
      const clips = findEditableClips(itemIds, { linked: true, compound: true })
      if (clips.some(({ type }) => type === 'subtitle')) {
        refuseInvalid('Caption segments stay with their media; leave them out of the compound clip.')
      }
      // Looks for layers outside the selection that depend on it. Moving only one side would break
      // the tie, so the refusal lists the ids to add.
      const boundIds = layersBoundTo(itemIds)
      if (boundIds.length === 0) return
      refuseInvalid(
        `Other layers are tied to these by a parent, a matte or a link, and would come apart. Add them to the compound clip too: ${boundIds.join(', ')}.`,
      )
    },
    describe: ({ itemIds, name }) =>
      `Move ${itemIds.length} clips into a new compound clip${name ? ` “${name}”` : ''}`,
    apply({ itemIds, name }, _canvas, { notes }) {
      const ids = findEditableClips(itemIds, { compound: true }).map(({ id }) => id)
      // Has to run before createCompoundClip: it compares the clips with their neighbours while
      // they still lie on this timeline.
      notes.push(...changesInCompoundClip(ids).map((change) => CHANGES[change]))
      if (createCompoundClip(name, ids)) return
      refuseInvalid(
        'These clips cannot become a compound clip here: one of them contains the open composition, which would loop.',
      )
    },
  },
  dissolve_compound_clip: {
    check({ itemId }) {
      if (editableClip(itemId).type === 'composition') return
      refuseInvalid('Choose a compound clip wrapper to dissolve. Read list_compositions for them.')
    },
    describe: ({ itemId }) => `Dissolve ${clipName(itemId)} back onto this timeline`,
    apply({ itemId }, _canvas, { notes }) {
      // Read while the wrapper still exists, since its look, sound, timing and bonds can't be
      // examined once it is dissolved.
      notes.push(...lostWithCompoundClip(itemId).map((loss) => LOSSES[loss]))
      if (dissolveClip(editableClip(itemId).id)) return
      refuseInvalid('This compound clip could not be dissolved.')
    },
  },
}

/** Tells which sequences came and which were renamed or deleted; the next commands work in the one that it opened. */
export function sequenceOutcome(
  result: ToolResult,
  sequenceIdsBefore: readonly string[],
  notes: readonly string[],
): ToolResult {
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const { getComposition } = CompositionsStore.getState()
  // Only ids that were absent before count as made. With s1 and s2 before and s2 and s3 now, made
  // holds s3 alone, and s1 counts as gone.
  const made = topLevelSequenceIds
    .filter((id) => !sequenceIdsBefore.includes(id))
    .map((id) => ({ id, name: getComposition(id)?.name ?? '' }))
  if (!result.changed || (made.length === 0 && notes.length === 0)) return result
  const isOneGone = sequenceIdsBefore.some((id) => !topLevelSequenceIds.includes(id))
  const { activeCompositionId } = CompositionNavigationStore.getState()
  // The last sequence made wins. If none was made but one is gone, the timeline now active is
  // passed on, as the earlier one may no longer exist. A plain rename leaves this undefined, so
  // the result gets no opened field.
  const opened = made.at(-1)?.id ?? (isOneGone ? activeCompositionId : undefined)
  const sentences = [
    ...notes,
    ...(made.length > 0 ? [`Made ${made.map(({ name }) => `"${outsideText(name)}"`).join(', ')}`] : []),
  ]
  // The join supplies the full stops, so notes must come without one. Existing data is kept and
  // sequences is added beside it.
  return {
    ...result,
    summary: `${result.summary} ${sentences.join('. ')}.`,
    ...(made.length > 0 && { data: { ...(result.data as object), sequences: made } }),
    ...(opened !== undefined && { opened }),
  }
}

function renaming({ name }: Composition, newName: string): string {
  return `sequence ${quoteOutside(name)} to ${quoteOutside(newName)}`
}

function deletion({ id, name }: Composition): string {
  // No reference gives just the name, one gives “and the clip that played it”, and three give “and
  // the 3 clips that played it”.
  const { totalReferenceCount: count } = countItemReferences([id])
  const clips = count === 1 ? ' and the clip that played it' : ` and the ${count} clips that played it`
  return `sequence ${quoteOutside(name)}${count > 0 ? clips : ''}`
}

/**
 * Resolves a name or id to a sequence tab or throws. Null means main, which can't be renamed or
 * deleted; a composition outside the top-level list is a compound clip and is refused by name.
 */
function findSequence(nameOrId: string): Composition {
  const id = resolveTimeline(nameOrId)
  if (id === null) refuseInvalid('Main always stays as it is. Choose a sequence tab.')
  const composition = lookUp(CompositionsStore.getState().compositionById, id)
  if (TopLevelSequencesStore.getState().topLevelSequenceIds.includes(id)) return composition
  return refuseInvalid(
    `${quoteOutside(composition.name)} is a compound clip. Choose a sequence: quobrix sequence list.`,
  )
}

/** Main or a sequence, to copy. */
function sourceTimeline(nameOrId: string): string | null {
  // Main is let through as null here, because it may be copied although findSequence refuses it.
  return resolveTimeline(nameOrId) === null ? null : findSequence(nameOrId).id
}
