/*
 * Gathers warnings about a composition before it is rendered, without changing it. The root and
 * the compositions it plays are brought to one shape, and each then goes through the same
 * transition, parent and font checks. Those checks answer in their own forms, which toWarning
 * brings to a code, a message and details. Only the root is tested for an empty end, since the
 * asked range belongs to it.
 */
import { itemEnd } from '@/document/core/item-rules'
import type { Composition, TimelineItem } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import { playedCompositions } from '@/media/export/played-timelines'
import type { ExportComposition } from '@/media/records'
import type { RenderWarning } from '../records'
import { checkFontSettings } from './font-findings'
import { checkTransformParents } from './parent-findings'
import {
  checkTransitionClips,
  checkTransitionDrawable,
  checkTransitionPresentation,
} from './transition-findings'

type CheckedTimeline = Pick<Composition, 'transitions'> & { items: readonly TimelineItem[] }

/** What would look other than it was meant, in the timeline and all that it plays. */
export async function compositionFindings(composition: ExportComposition): Promise<RenderWarning[]> {
  // The root keeps its items inside its tracks, so they are flattened to match the played
  // compositions.
  const root = { ...composition, items: composition.tracks.flatMap((track) => track.items) }
  const timelines: CheckedTimeline[] = [root, ...playedCompositions(composition)]
  const hasTransitions = timelines.some(({ transitions = [] }) => transitions.length > 0)
  // A device is asked for only when some timeline has a transition. Without one the flag is false,
  // which does no harm, as it is read only for transitions.
  const gpuAvailable = hasTransitions && (await requestCachedDevice()) !== null
  return [...emptyEnd(root), ...timelines.flatMap((timeline) => timelineFindings(timeline, gpuAvailable))]
}

/** A part may be asked for that goes on after the film. */
function emptyEnd({ items, durationInFrames, fps }: ExportComposition & CheckedTimeline): RenderWarning[] {
  // The 0 covers a timeline without items, where Math.max would otherwise give −Infinity. With 300
  // frames and a last layer ending at 240, 60 frames are empty, told as 2 s at 30 fps.
  const empty = durationInFrames - Math.max(0, ...items.map(itemEnd))
  if (empty <= 0) return []
  const message = `The video has ended ${Number((empty / fps).toFixed(2))} s before the end of this range: nothing plays there.`
  return [toWarning('EMPTY_END', message, { emptyFrames: empty })]
}

function timelineFindings(
  { items, transitions = [] }: CheckedTimeline,
  gpuAvailable: boolean,
): RenderWarning[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  // Two of the checks give one finding or nothing, the other gives a list; the empty arrays and
  // flat() bring them to one list without gaps.
  const aboutTransitions = transitions.flatMap((transition) =>
    [
      checkTransitionClips(transition, itemById) ?? [],
      checkTransitionPresentation(transition),
      checkTransitionDrawable(transition, gpuAvailable) ?? [],
    ].flat(),
  )
  // Font findings know only a path within the item, so the item's id is added here.
  const aboutFonts = items.flatMap((item) =>
    item.type === 'text'
      ? checkFontSettings(item, '').map((finding) => ({ itemId: item.id, ...finding }))
      : [],
  )
  // The kinds are lower case and get a prefix for their group; toWarning then raises them, so
  // “cycle” becomes TRANSFORM_PARENT_CYCLE.
  return [
    ...aboutTransitions.map(({ kind, message, ...details }) =>
      toWarning(`TRANSITION_${kind}`, message, details),
    ),
    ...checkTransformParents(items).map(({ kind, message, ...details }) =>
      toWarning(`TRANSFORM_PARENT_${kind}`, message, details),
    ),
    ...aboutFonts.map(({ code, message, ...details }) => toWarning(code, message, details)),
  ]
}

function toWarning(code: string, message: string, details: Record<string, unknown>): RenderWarning {
  return { code: code.toUpperCase(), message, details }
}
