/*
 * Plans the edits that let a clip's subject hide or reveal the layers above it. Both tools resolve
 * the layers, find the clips whose subjects count, and pass the edit through `withMattes`, which
 * adds person mattes where footage has none. `planMatteEdit` runs this preparation once for the
 * wording and again at the commit, so the closures must only read; writing belongs in `apply`.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { matteSourceKey } from '@/document/core/matte-sources'
import { resolveTracks } from '@/document/core/tracks'
import type { Occlusion, TimelineItem } from '@/document/records'
import { idsOf } from '@/editing/clips/item-ids'
import { setLayerOcclusion, setSubjectMatte, subjectMatteRefusal } from '@/editing/clips/subject-matte'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid, requireVisionFramework } from '../../core/errors'
import type { ToolPlan } from '../../records'
import { visualClips } from '../edit-targets'
import { checkMatteClip, type MatteEdit, planMatteEdit } from './matted-clips'

const MAX_NAME = 60

const UNTIL_READY = 'Until the matte is worked out the layers show whole.'

/**
 * The type asks for a sentence for each mode but front, so a mode added to `Occlusion` does not
 * compile until it has one here.
 */
const MODE_SENTENCES: Record<Exclude<Occlusion['mode'], 'front'>, string> = {
  behind: 'Each layer shows only where the subject is not.',
  inside: 'Each layer shows only over the subject.',
  around: 'Each layer shows only in a halo around the subject.',
  partial: 'Each layer is hidden behind one part of the subject and stays in front of the rest.',
}

export async function placeBehindSubject({
  callId,
  args,
}: ToolCall<'place_behind_subject'>): Promise<ToolPlan> {
  const { itemIds, subjectId } = args
  return planMatteEdit(callId, () => {
    const layers = visualClips(itemIds)
    // Bringing layers out needs no subject, so neither a matte nor the vision framework is asked
    // for.
    if (subjectId === null) {
      return {
        summary: `Bring ${counted(layers.length, 'layer')} out from behind their subject`,
        details: ['The layers draw whole, in front of the subject.'],
        apply: () => setLayerOcclusion(idsOf(layers)),
      }
    }
    const subject = checkMatteClip(findClip(subjectId))
    // `includes` compares objects, not ids, so this relies on both lookups handing out the same
    // stored clip.
    if (layers.includes(subject)) refuseInvalid('A clip cannot sit behind its own subject.')
    return withMattes([subject], {
      summary: `Place ${counted(layers.length, 'layer')} behind the subject of ${subjectId}`,
      details: [
        'Each layer shows only where the subject is not. Keep the layers above the clip on the timeline.',
        UNTIL_READY,
      ],
      apply: () => setLayerOcclusion(idsOf(layers), { mode: 'behind', sourceId: subject.id }),
    })
  })
}

export async function occludeLayers({ callId, args }: ToolCall<'occlude_layers'>): Promise<ToolPlan> {
  // What is left in `settings` is written to the layers as their occlusion, so the revision and
  // the ids must be taken out first.
  const { expectedRevision: _, itemIds, sourceId, ...settings } = args
  return planMatteEdit(callId, () => {
    const layers = visualClips(itemIds)
    if (settings.mode === 'front') {
      return { ...occlusionWording(undefined, layers.length), apply: () => setLayerOcclusion(idsOf(layers)) }
    }
    const sources = checkOcclusionTargets(sourceId, layers)
    // `sourceId` is stored only when the caller named a clip. Without it the layer is not tied to
    // the clips found here, and the subject is chosen frame by frame.
    const occlusion = {
      ...withoutGaps(settings),
      ...(sourceId !== undefined && { sourceId: firstOf(sources).id }),
    }
    return withMattes(sources, {
      ...occlusionWording(occlusion, layers.length),
      apply: () => setLayerOcclusion(idsOf(layers), occlusion),
    })
  })
}

/** The clips whose subjects occlude the layers; refuses layers that nothing could occlude. */
function checkOcclusionTargets(
  sourceId: string | undefined,
  layers: readonly TimelineItem[],
): TimelineItem[] {
  // Two layers can lie over the same clip. The set keeps it from being counted twice among the
  // clips that get a matte.
  if (sourceId === undefined) return [...new Set(layers.flatMap(footageUnder))]
  const source = checkMatteClip(findClip(sourceId))
  // The source key is compared because a piece of the same clip has an id of its own. One such
  // layer is enough to refuse the whole edit.
  const piece = layers.find((layer) => matteSourceKey(layer) === matteSourceKey(source))
  if (!piece) return [source]
  return refuseInvalid(
    `${piece.id} is a piece of ${source.id}: a clip cannot be occluded by its own subject.`,
  )
}

function occlusionWording(
  occlusion: Occlusion | undefined,
  count: number,
): Pick<MatteEdit, 'summary' | 'details'> {
  const layers = counted(count, 'layer')
  // Leaving early for front also narrows the mode to those that have an entry in `MODE_SENTENCES`.
  if (!occlusion || occlusion.mode === 'front') {
    return {
      summary: `Bring ${layers} in front of their subject`,
      details: ['The layers draw whole, in front of the subject.'],
    }
  }
  const { mode, sourceId } = occlusion
  const whose = sourceId === undefined ? 'the subject under them' : `the subject of ${sourceId}`
  return {
    summary: `Occlude ${layers} by ${whose} (${mode})`,
    details: [
      MODE_SENTENCES[mode],
      ...(sourceId === undefined
        ? ['At each frame the topmost clip under the layer with a subject matte occludes it.']
        : []),
      UNTIL_READY,
    ],
  }
}

/** The clips under a layer that have a matte; if none has, those on the highest track below it. */
function footageUnder(layer: TimelineItem): TimelineItem[] {
  // An item counts if its track is lower, it shares a frame with the layer and it can carry a
  // matte. Ends are exclusive: under a layer with frames 0–99, an item from frame 99 counts and
  // one from frame 100 does not.
  const { items, tracks } = ItemsStore.getState()
  const orderOf = new Map(resolveTracks(tracks).map(({ id, order }) => [id, order]))
  // A larger order means a lower track. A track that is not found counts as 0.
  const depthOf = ({ trackId }: TimelineItem) => orderOf.get(trackId) ?? 0
  const footage = items.filter(
    (item) =>
      depthOf(item) > depthOf(layer) &&
      item.from < itemEnd(layer) &&
      itemEnd(item) > layer.from &&
      !subjectMatteRefusal(item),
  )
  // Refusing here also keeps the minimum below from being taken over an empty list, which would
  // give Infinity.
  if (footage.length === 0) {
    const name = `${outsideText(layer.label || layer.type, MAX_NAME)} (${layer.id})`
    refuseInvalid(
      `No video clip from the library is under ${name} while it shows: name --source-id or put the layer on a track above the footage.`,
    )
  }
  // One matted clip is enough to leave all bare footage alone, even on a higher track. Only when
  // none has a matte does the highest track count: with footage at orders 1, 1 and 2, the two at 1
  // are returned.
  const matted = footage.filter(({ subjectMatte }) => subjectMatte)
  const highest = Math.min(...footage.map(depthOf))
  return matted.length > 0 ? matted : footage.filter((item) => depthOf(item) === highest)
}

/** Footage without a matte gets one of its people, as part of the edit. */
function withMattes(sources: readonly TimelineItem[], edit: MatteEdit): MatteEdit {
  // A bare clip has no kind and so needs the framework as well, since it is about to get a person
  // matte. Only when all sources have object mattes is the check skipped.
  if (sources.some(({ subjectMatte }) => subjectMatte?.kind !== 'object')) requireVisionFramework()
  const bare = sources.filter(({ subjectMatte }) => !subjectMatte)
  if (bare.length === 0) return edit
  return {
    summary: edit.summary,
    details: [...edit.details, `${counted(bare.length, 'clip')} without a matte: a person matte is added.`],
    // Mattes and occlusion are written in one `apply`, and so in the single agent edit that
    // `planMatteEdit` opens.
    apply() {
      setSubjectMatte(idsOf(bare), { kind: 'person' })
      edit.apply()
    },
  }
}
