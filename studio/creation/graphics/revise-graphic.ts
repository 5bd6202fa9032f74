/*
 * Plans a new version of the scene in one placed clip, HTML or Lottie. Planning finds the next
 * source and refuses what can't work, without touching the clip. `validate` then runs the slower
 * `prepare` of the plan and leaves its result in a variable that `commit` writes to the clip, so
 * `validate` has to finish before `commit`. For HTML scenes the person's own changes are rebased
 * onto the new source, and those that are dropped or in conflict are listed in the plan's details.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import {
  type GraphicScene,
  type GraphicSource,
  runtimeHtmlGraphicSchema,
} from '@quobrix/agent-core/graphics/records'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { mapTuple } from '@/base/map-tuple'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceTiming } from '@/document/core/source-window'
import type { GraphicItem, TimelineItem } from '@/document/records'
import { findEditableClip, runAgentEdit } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { clipName } from '@/executor/edits/edit-targets'
import { workingCanvas } from '@/executor/edits/families'
import { checkLayerPlacement } from '@/executor/edits/layer-placement'
import { refusingErrors } from '@/executor/edits/refusals'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { validateGeneratedLottie } from './generated-lottie'
import { sceneFields, sceneLengthIn } from './graphic-clips'
import { lottieInstance } from './lottie-clips'
import { type OverrideReport, rebaseGraphicOverrides } from './override-rebase'
import { graphicPorts } from './ports'
import { refusingMistakes, requestedSource } from './requested-source'
import { buildHtmlSceneRevision } from './scene-revision'
import { applyGraphicSourceEdits } from './source-edits'

/** What becomes of the clip, worked out once the person agrees. */
interface Revision {
  /**
   * Further details for the person to read, beside the summary.
   */
  lines: string[]
  /**
   * Set for HTML clips only; `commit` returns it as `overrides`.
   */
  report?: OverrideReport
  /**
   * Gives the fields to patch on the clip; it changes nothing on the clip itself.
   */
  prepare(): Promise<Partial<TimelineItem>>
}

/** Of a clip that was cut at a fraction of a scene frame. */
const ROUNDING_SLACK = 1e-3

type LottieItem = Extract<TimelineItem, { type: 'lottie' }>

/** Changes the scene of one placed clip, which keeps its trim, its place and what the person changed. */
export async function planReviseGraphic(
  call: ToolCall<'revise_graphic'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { itemId, summary, sourceEdits, values, ...request } = call.args
  const clip = findEditableClip(itemId)
  const given = await requestedSource(request, call.scope.projectId, context)
  // A whole source given by the call wins over edits. With neither, the current source comes back
  // as it is, so a call can change the values alone.
  const nextOf = (current: GraphicSource) => {
    if (given) return given
    return sourceEdits ? refusingErrors(() => applyGraphicSourceEdits(current, sourceEdits)) : current
  }
  const revision =
    clip.type === 'graphic'
      ? await planReviseGraphicClip(clip, nextOf, values, call, context)
      : reviseLottie(clip, nextOf, values, call, context)
  // Filled by `validate` and read by `commit`; until then it is an empty patch.
  let change: Partial<TimelineItem> = {}
  return {
    summary,
    details: [
      `Change the graphic ${clipName(clip.id)}`,
      ...revision.lines,
      'Only this clip changes. One Undo step. No uploads or paid work.',
    ],
    async validate() {
      change = await revision.prepare()
    },
    commit() {
      const revise = () => {
        ItemsStore.getState()._updateItem(clip.id, change)
        return { itemId: clip.id, ...(revision.report && { overrides: revision.report }) }
      }
      // What the person changed has been carried over.
      return runAgentEdit(call.callId, summary, revise, undefined, { allowOverride: true })
    },
  }
}

async function planReviseGraphicClip(
  clip: GraphicItem,
  nextOf: (current: GraphicSource) => GraphicSource,
  agentValues: GraphicValues,
  call: CapabilityCall,
  context: HandlerContext,
): Promise<Revision> {
  // The stored version is needed three times: as the base for edits, as the old side of the
  // rebase, and to check that shared files are still the same.
  const previous = await refusingMistakes(context, graphicPorts.readScene(clip.scene))
  context.assertCurrent()
  const next = nextOf(previous.source)
  if (next.kind !== 'html') return refuseInvalid('Keep this clip an HTML scene.')
  const isSameSource = isSameScene(previous.source, next)
  // A placeholder counts as filled only when the source really differs; new values alone leave it
  // pending.
  const isFilled = clip.pending !== undefined && !isSameSource
  const isSameClock = next.fps === clip.scene.fps && next.durationFrames === clip.scene.durationFrames
  // Trim and retiming count in frames of the scene, so a placed clip can't go from, say, 30 to 24
  // fps. A placeholder being filled may, as it takes its length from the new scene.
  if (!isFilled && !isSameClock) {
    refuseInvalid('Keep the scene source clock unchanged; edit its timeline span separately.')
  }
  // Worked out while planning, so that a scene with no room is refused before `prepare` builds
  // anything.
  const span = isFilled ? filledSpan(clip, next, call.scope.compositionId) : {}
  if (!isFilled) assertClipWithinSource(clip)
  const { values, overrides, report } = rebase(clip, previous.source, next, agentValues)
  const { parts, editedControls, retime } = overrides
  return {
    report,
    lines: [
      ...report.dropped.map(({ target, reason }) => `Drops your change of ${target}: ${reason}`),
      ...report.conflicts.map(({ target, note }) => `Your change of ${target}: ${note}`),
    ],
    async prepare() {
      // An override that the rebase didn't give back is present here as undefined, not missing, so
      // the patch names all four fields.
      const kept = { values, parts, editedControls, retime }
      // With the source unchanged the stored scene stays, and no new revision is built for a
      // change of values.
      if (isSameSource) return kept
      const scene = await buildHtmlSceneRevision(call.scope.projectId, next, values, context, previous)
      if (isFilled) return { ...kept, ...span, ...sceneFields(scene), pending: undefined }
      return { ...kept, scene, sourceWidth: next.width, sourceHeight: next.height }
    },
  }
}

/** Whatever the order of their fields. */
function isSameScene(one: GraphicScene, other: GraphicScene): boolean {
  // Parsing writes both scenes' fields in the schema's order, so equal texts mean equal scenes.
  // The order within lists still counts.
  const [before, after] = mapTuple([one, other], (scene) =>
    JSON.stringify(runtimeHtmlGraphicSchema.parse(scene)),
  )
  return before === after
}

function rebase(clip: GraphicItem, previous: GraphicScene, next: GraphicScene, agentValues: GraphicValues) {
  const { values, parts, editedControls, retime } = clip
  const overrides = {
    ...(parts && { parts }),
    ...(editedControls && { editedControls }),
    ...(retime && { retime }),
  }
  try {
    return rebaseGraphicOverrides({ previous, next, values, overrides, agentValues })
  } catch (error) {
    // Only a plain Error carries a sentence fit for the agent. Others, such as a TypeError or a
    // schema's error, have a name of their own and get the general sentence.
    const isPlain = error instanceof Error && error.name === 'Error'
    return refuseInvalid(isPlain ? error.message : 'The control values do not fit.')
  }
}

/** A filled placeholder is as long as its scene. */
function filledSpan(clip: GraphicItem, scene: GraphicScene, compositionId: string | null) {
  const { fps, hasLength, maxFrame } = workingCanvas(compositionId)
  const durationInFrames = sceneLengthIn(fps, scene)
  // The layer is checked with the clip at its new length, which may reach further than the
  // placeholder did.
  checkLayerPlacement(patchItem(clip, { durationInFrames }))
  // A clip from frame 100 with 60 frames ends at 160: it fits a `maxFrame` of 160 and is refused
  // at 150.
  if (hasLength && clip.from + durationInFrames > maxFrame) {
    refuseInvalid('The scene is longer than what is left of the composition.')
  }
  // The undefined takes away an earlier speed, which would no longer match a length taken straight
  // from the scene.
  return { durationInFrames, speed: undefined }
}

/** A clip that shows more than its scene has would show nothing at its end. */
function assertClipWithinSource(clip: GraphicItem): void {
  const { durationFrames } = clip.scene
  // Without an end of its own the clip runs to the end of the scene.
  const { sourceStart, sourceEnd = durationFrames } = clipSourceTiming(clip)
  // In a scene of 90 frames an end of 90.0005 passes and 90.01 doesn't. An empty stretch, where
  // start and end are equal, fails too.
  if (sourceStart >= 0 && sourceStart < sourceEnd && sourceEnd <= durationFrames + ROUNDING_SLACK) return
  refuseInvalid(
    'The graphic clip extends outside its authored source. Check its source range before revising it.',
  )
}

function reviseLottie(
  clip: TimelineItem,
  nextOf: (current: GraphicSource) => GraphicSource,
  agentValues: GraphicValues,
  call: CapabilityCall,
  context: HandlerContext,
): Revision {
  // The cast only lets `graphic` be read; the next line refuses clips of other types before it is
  // used.
  const { graphic } = clip as LottieItem
  if (clip.type !== 'lottie' || !graphic) refuseInvalid('This clip has no authored graphic source.')
  const { source, values } = graphic
  const next = nextOf(source)
  // Stricter than for HTML scenes, which may change their width and height.
  const isKept = (['kind', 'width', 'height', 'fps', 'durationFrames'] as const).every(
    (field) => next[field] === source[field],
  )
  if (!isKept || next.kind !== 'lottie') {
    return refuseInvalid(
      'Keep source kind, canvas, FPS and duration unchanged for this revision. Create a new graphic for a different layout or timing.',
    )
  }
  // `requestedSource` has checked only a source that the call gave whole; one made by edits is
  // checked here for the first time.
  validateGeneratedLottie(next)
  return {
    lines: [],
    // The agent's values win and the rest stay: `{ a: 1, b: 2 }` with `{ b: 3 }` becomes `{ a: 1,
    // b: 3 }`.
    prepare: () => lottieInstance(next, { ...values, ...agentValues }, call, context),
  }
}
