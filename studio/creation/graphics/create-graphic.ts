/*
 * Turns one tool call into graphic clips on the timeline, from a single source, a placeholder or a
 * sequence file. Planning settles tracks, frames and values and refuses what does not fit. The
 * returned plan then has two steps: `validate` stores the scenes and puts the finished clips into
 * `ready`, and `commit` applies `ready` as one edit. Without `validate` first, `commit` would
 * place the clips as planned, without their stored scenes.
 */
import { type GraphicValues, resolveGraphicValues } from '@quobrix/agent-core/graphics/controls'
import {
  type GraphicScene,
  type GraphicSource,
  runtimeHtmlGraphicSchema,
} from '@quobrix/agent-core/graphics/records'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { firstOf, lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem, Track } from '@/document/records'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { runAgentEdit } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { workingCanvas } from '@/executor/edits/families'
import { checkFreeSpan } from '@/executor/edits/layer-placement'
import { refusingErrors } from '@/executor/edits/refusals'
import { applySourceEdit } from '@/executor/edits/source/insert-media'
import { checkPlacementImpact, resolvePlacementTrack } from '@/executor/edits/source/placement'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { makeGraphicItem, sceneLengthIn } from './graphic-clips'
import { lottieInstance, makeLottieItem } from './lottie-clips'
import { parseSource } from './parse-source'
import { requestedSource } from './requested-source'
import { buildHtmlSceneRevision } from './scene-revision'
import { loadSequence } from './source-files'

/** A scene and the clip that will show it. */
interface PlannedClip {
  /** In its sequence. */
  sceneId?: string
  source: GraphicSource
  values: GraphicValues
  /**
   * Has its track and frames from planning on; `storeClip` later lays the stored scene or
   * animation over it.
   */
  item: TimelineItem
}

interface Planned {
  clips: PlannedClip[]
  /** With the new ones. */
  tracks: Track[]
}

type WorkingCanvas = ReturnType<typeof workingCanvas>

/** Places scenes as clips, one undo step for all of them. */
export async function createGraphic(
  call: ToolCall<'create_graphic'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const args = call.args
  const { projectId, compositionId } = call.scope
  const { summary } = args
  const canvas = workingCanvas(compositionId)
  const planned = args.sequenceFile
    ? await planCreateGraphicSequence(args, args.sequenceFile, projectId, canvas, context)
    : await planCreateGraphic(args, projectId, canvas, context)
  // Comes before `validate` stores the scenes, so a placement refused here costs no such work.
  checkPlacementImpact(placementOf(planned, canvas))
  let ready = planned
  return {
    summary,
    details: [
      ...planned.clips.map(
        ({ item: { label, from, durationInFrames, trackId } }) =>
          `New graphic “${label}” on ${planned.tracks.find(({ id }) => id === trackId)?.name}, frames ${from}–${from + durationInFrames}`,
      ),
      'The scenes run in a sandbox with no network or file access. One Undo step. No uploads or paid work.',
    ],
    async validate() {
      const clips: PlannedClip[] = []
      // One after another, and `ready` changes only once all are stored: a failure midway leaves
      // the planned clips in it.
      for (const clip of planned.clips) clips.push({ ...clip, item: await storeClip(clip, call, context) })
      ready = { ...planned, clips }
    },
    commit: () =>
      runAgentEdit(call.callId, summary, () => {
        applySourceEdit(placementOf(ready, canvas))
        const first = firstOf(ready.clips)
        // Only clips of a sequence have a scene id. A single graphic answers with its item id, a
        // sequence with a map from scene ids to item ids.
        if (first.sceneId === undefined) return { itemId: first.item.id }
        return { itemIds: Object.fromEntries(ready.clips.map(({ sceneId, item }) => [sceneId, item.id])) }
      }),
  }
}

async function planCreateGraphic(
  { placeholder, target, atFrame, values: given, ...request }: ToolArgs<'create_graphic'>,
  projectId: string,
  canvas: WorkingCanvas,
  context: HandlerContext,
): Promise<Planned> {
  // A placeholder goes first: with one, the other source fields of the request are not read.
  const source = placeholder
    ? placeholderScene(placeholder, canvas)
    : ((await requestedSource(request, projectId, context)) ?? refuseInvalid('Supply a graphic source.'))
  const { trackId, tracks } = resolvePlacementTrack(target, 'video', ItemsStore.getState().tracks)
  const durationInFrames = sceneLengthIn(canvas.fps, source)
  checkFreeSpan(trackId, atFrame, durationInFrames, ItemsStore.getState().items)
  const values = valuesOf(source, given)
  const place = { trackId, from: atFrame, durationInFrames }
  const item: TimelineItem =
    source.kind === 'html'
      ? makeGraphicItem(source, { ...place, projectId, values })
      : makeLottieItem(source, place, canvas)
  // Set even when the placeholder names no beats, with an empty list, so the clip still counts as
  // pending.
  const pending = placeholder && { pending: { beats: placeholder.beats ?? [] } }
  return { tracks, clips: [{ source, values, item: { ...item, ...pending } as TimelineItem }] }
}

/** Each scene becomes a clip; the tracks of the manifest lie above the call's own from the second on. */
async function planCreateGraphicSequence(
  { target, atFrame }: ToolArgs<'create_graphic'>,
  sequenceFile: string,
  projectId: string,
  { fps }: WorkingCanvas,
  context: HandlerContext,
): Promise<Planned> {
  const sequence = await loadSequence(projectId, sequenceFile, context)
  // Loading takes time, so this is asked again before the tracks are read from the store.
  context.assertCurrent()
  let { tracks } = ItemsStore.getState()
  const trackIds = new Map<string, string>()
  for (const [index, name] of sequence.tracks.entries()) {
    // Each pass builds on the tracks of the one before, as the store does not hold the planned
    // ones yet. Only the first track follows the target of the call.
    const placed = resolvePlacementTrack(index === 0 ? target : { type: 'new', name }, 'video', tracks)
    trackIds.set(name, placed.trackId)
    tracks = placed.tracks
  }
  const clips: PlannedClip[] = []
  for (const { id, track, atFrame: sceneStart, values: given, source } of sequence.scenes) {
    const toProject = (frame: number) => Math.round((frame * fps) / sequence.fps)
    // Both ends are rounded, not the length, so scenes that touch in the sequence still touch
    // here. From 24 to 30 frames a second, a scene of 15 frames at 10 runs from 12.5 to 31.25, so
    // 13 to 31, and one that follows at 25 starts at 31. A rounded length of 19 would overlap it
    // by a frame.
    const [start, end] = [toProject(sceneStart), toProject(sceneStart + source.durationFrames)]
    // From 60 to 24 frames a second, a scene of one frame at 2 runs from 0.8 to 1.2, and both
    // round to 1.
    if (end <= start) refuseInvalid(`Scene ${id} is shorter than one project frame.`)
    const place = { trackId: lookUp(trackIds, track), from: atFrame + start, durationInFrames: end - start }
    // Earlier scenes of this sequence are not in the store yet; without them two scenes could take
    // the same frames of a track.
    const others = [...ItemsStore.getState().items, ...clips.map(({ item }) => item)]
    checkFreeSpan(place.trackId, place.from, place.durationInFrames, others)
    const values = valuesOf(source, given)
    clips.push({
      sceneId: id,
      source,
      values,
      item: makeGraphicItem(source, { ...place, projectId, values }),
    })
  }
  return { clips, tracks }
}

/** The clip with its scene stored, or its animation in the library. */
async function storeClip(
  { source, values, item }: PlannedClip,
  call: CapabilityCall,
  context: HandlerContext,
): Promise<TimelineItem> {
  if (source.kind === 'lottie')
    return { ...item, ...(await lottieInstance(source, values, call, context)) } as TimelineItem
  const scene = await buildHtmlSceneRevision(call.scope.projectId, source, values, context)
  return { ...item, scene } as TimelineItem
}

function placementOf({ clips, tracks }: Planned, { hasLength, maxFrame }: WorkingCanvas): PreparedSourceEdit {
  const items = clips.map(({ item }) => item)
  // The clips need not be in order of time, so the span goes from the earliest start to the latest
  // end: clips at 40–60 and 10–30 give frame 10 and a length of 50.
  const atFrame = Math.min(...items.map(({ from }) => from))
  const durationFrames = Math.max(...items.map(itemEnd)) - atFrame
  return { mode: 'append', items, tracks, atFrame, durationFrames, ...(hasLength && { maxFrame }) }
}

function valuesOf(source: GraphicSource, given: GraphicValues): GraphicValues {
  // Values for Lottie pass as given; those for HTML are resolved against the controls of the
  // scene, and an error there becomes a refusal.
  if (source.kind === 'lottie') return given
  return refusingErrors(() => resolveGraphicValues(source.controls, given))
}

/** Empty, with what is planned as its storyboard. */
function placeholderScene(
  { name, durationFrames, beats = [] }: NonNullable<ToolArgs<'create_graphic'>['placeholder']>,
  { width, height, fps }: WorkingCanvas,
): GraphicScene {
  // Ids count from 1 in the order given, so the second beat is `beat2`. The title also serves as
  // the action, as a planned beat has no other text.
  const storyboard = beats.map(({ frame, title }, at) => ({
    id: `beat${at + 1}`,
    frame,
    title,
    action: title,
  }))
  return parseSource(runtimeHtmlGraphicSchema, {
    version: 1,
    kind: 'html',
    name,
    width,
    height,
    fps,
    durationFrames,
    html: '',
    css: '',
    javascript: '',
    controls: [],
    ...(storyboard.length > 0 && { storyboard }),
  })
}
