/*
 * Turns a batch of edits to placed graphic clips into one plan that can be shown before it is
 * committed. Planning is asynchronous: it finds each clip, reads its scene and makes a step with
 * texts, a changed flag and an apply function. Committing is synchronous and runs those functions
 * in order within one edit. Because each one reads its clip from the store again, later steps
 * build on earlier ones. Part edits and retimes share the same calculation between plan and
 * commit, so both follow the same rules.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { GraphicEditOperation } from '@quobrix/agent-core/tools/graphics'
import { firstOf } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { clipSourceTiming } from '@/document/core/source-window'
import type { GraphicItem } from '@/document/records'
import { rateStretchItem } from '@/editing/clips/clip-modes'
import { runAgentEdit } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { workingCanvas } from '@/executor/edits/families'
import { accepted } from '@/executor/edits/refusals'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { graphicSceneSourceFrame } from '@/media/export/graphic-frames'
import { type ClipBeat, clipBeats } from './clip-beats'
import { editableGraphic } from './graphic-clips'
import { changePart } from './part-changes'
import { refusingMistakes } from './requested-source'
import { buildBeatRetime, markerBeatTriggers } from './scene-beats'
import { graphicSceneParts, type SceneBeat } from './scene-content'
import type { GraphicPart } from './scene-parts'

type Operation<Type extends GraphicEditOperation['type']> = Extract<GraphicEditOperation, { type: Type }>

/**
 * Read once while planning and held by the step, so that commit has nothing to wait for.
 */
interface SceneFacts {
  parts: readonly GraphicPart[]
  beats: readonly SceneBeat[]
}

interface Step {
  details: string[]
  /**
   * Judged against the clip as it stood at planning time, by comparing JSON text; a missing field
   * counts as an empty one.
   */
  isChange: boolean
  apply(): object
}

/** Changes the parts and beats of placed graphics, as a person does by hand. */
export async function editGraphic(
  call: ToolCall<'edit_graphic'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { operations } = call.args
  const { fps } = workingCanvas(call.scope.compositionId)
  const steps: Step[] = []
  for (const operation of operations) {
    const clip = editableGraphic(operation.itemId)
    const scene = await refusingMistakes(context, graphicSceneParts(clip))
    // Loading the scene takes time, in which the call may have been overtaken, so this is asked
    // after every wait.
    context.assertCurrent()
    steps.push(
      operation.type === 'set_parts'
        ? partsStep(clip, operation, scene)
        : retimeStep(clip, operation, scene, fps),
    )
  }
  const single = firstOf(operations).type === 'set_parts' ? 'Edit graphic parts' : 'Retime a graphic'
  const summary = operations.length === 1 ? single : `Make ${operations.length} graphic edits`
  return {
    summary,
    details: [...steps.flatMap((step) => step.details), 'Only these graphic clips change. One Undo step.'],
    ...(steps.every(({ isChange }) => !isChange) && {
      noOp: { changed: false, summary: 'The graphics already have these edits.' },
    }),
    commit: () => runAgentEdit(call.callId, summary, () => ({ results: steps.map((step) => step.apply()) })),
  }
}

function partsStep(clip: GraphicItem, { parts }: Operation<'set_parts'>, scene: SceneFacts): Step {
  const name = clip.label || clip.id
  const known = scene.parts.map(({ id }) => id)
  // A reset is let through for a part that the scene doesn't declare, so that an override left
  // under such an ID can still be cleared.
  const unknown = parts.find(({ partId, reset }) => !reset && !known.includes(partId))
  if (unknown) {
    const list = known.length > 0 ? known.join(', ') : 'none (mark elements with data-part)'
    refuseInvalid(`The scene has no part ${unknown.partId}. Parts: ${list}.`)
  }
  // Folds the requested parts over the clip's overrides in the order given, so a second entry for
  // the same part starts from the result of the first. It takes the clip as an argument because it
  // runs on the planned clip and again on the stored one.
  const partsOf = (current: GraphicItem) =>
    parts.reduce((changed, { partId, reset, ...given }) => {
      const change = withoutGaps(given)
      // Takes the part's entry out under its computed key. A reset hands on only the others, so
      // nothing of the former entry carries over.
      const { [partId]: _, ...others } = changed ?? {}
      return changePart(reset ? others : changed, partId, change)
    }, current.parts)
  return {
    details: parts.map(({ partId, reset, ...given }) => {
      // Names the given fields only: a text with an undefined color is told as "text".
      const fields = Object.entries(given).flatMap(([field, value]) => (value === undefined ? [] : field))
      return reset
        ? `Clear every edit of ${partId} on ${name}.`
        : `Edit ${partId} on ${name}: ${fields.join(', ')}.`
    }),
    isChange: JSON.stringify(partsOf(clip) ?? {}) !== JSON.stringify(clip.parts ?? {}),
    apply() {
      const changed = partsOf(editableGraphic(clip.id))
      ItemsStore.getState()._updateItem(clip.id, { parts: changed })
      return { type: 'set_parts', itemId: clip.id, parts: changed ?? {} }
    },
  }
}

function retimeStep(
  clip: GraphicItem,
  operation: Operation<'retime'>,
  { beats }: SceneFacts,
  fps: number,
): Step {
  const name = clip.label || clip.id
  // Run here for the texts and for its refusals, which thus come before anything is committed.
  const { target, result } = retimed(clip, operation, beats, fps)
  const { durationInFrames, speed = 1 } = target
  // Asking for the length that the clip already has is no stretch.
  const isStretched = durationInFrames !== clip.durationInFrames
  const placed = clipBeats(result, beats, fps)
  return {
    details: [
      ...(isStretched
        ? [`Stretch ${name} to ${durationInFrames} frames (speed ${Math.round(speed * 1000) / 1000}).`]
        : []),
      ...placed.map(tellBeat),
    ],
    isChange: isStretched || JSON.stringify(result.retime ?? []) !== JSON.stringify(clip.retime ?? []),
    apply() {
      const current = editableGraphic(clip.id)
      const next = retimed(current, operation, beats, fps)
      // The stretch goes before the retime, which was worked out for the clip at its new length. A
      // refused stretch therefore leaves the beats unwritten.
      if (next.target.durationInFrames !== current.durationInFrames) {
        const { durationInFrames: length, speed: pace = 1 } = next.target
        accepted(rateStretchItem(clip.id, current.from, length, pace), {
          'no-room': 'The stretch was blocked by the clips beside it.',
        })
      }
      ItemsStore.getState()._updateItem(clip.id, { retime: next.result.retime })
      // Read back from the stored clip, so the answer tells where the beats really ended up.
      const beatsNow = clipBeats(editableGraphic(clip.id), beats, fps)
      return {
        type: 'retime',
        itemId: clip.id,
        durationInFrames: next.target.durationInFrames,
        beats: beatsNow,
      }
    },
  }
}

/** The clip as it is stretched, and with its beats moved. */
function retimed(
  clip: GraphicItem,
  { beats: wanted, durationFrames, reset }: Operation<'retime'>,
  declared: readonly SceneBeat[],
  fps: number,
): { target: GraphicItem; result: GraphicItem } {
  if (!wanted && durationFrames === undefined && !reset) refuseInvalid('Give beats, durationFrames or reset.')
  // The order matters: the length is settled first, then a reset drops the old retime, and only
  // then are beats measured against the result.
  const stretched = durationFrames === undefined ? clip : stretch(clip, durationFrames)
  const target = reset ? withRetime(stretched, undefined) : stretched
  if (!wanted) return { target, result: target }
  // Wanted frames count from the start of the stretched clip. With the clip at 100, beat frame 12
  // is looked up at timeline frame 112. A clip of 60 frames takes beats up to 59, and 60 is
  // refused.
  const moves = Object.entries(wanted).map(([id, frame]) => {
    if (frame < target.durationInFrames)
      return [id, graphicSceneSourceFrame(target, target.from + frame, fps)]
    return refuseInvalid(`Beat ${id} at ${frame} lands past the clip's ${target.durationInFrames} frames.`)
  })
  const triggers = markerBeatTriggers(MarkersStore.getState().markers, clip)
  try {
    const retime = buildBeatRetime(target, declared, Object.fromEntries(moves), triggers)
    return { target, result: withRetime(target, retime) }
  } catch (error) {
    // Whatever the builder throws becomes a refusal that lists the declared beats, so the caller
    // can pick a valid ID.
    const ids = declared.length > 0 ? declared.map(({ id }) => id).join(', ') : 'none (declare a storyboard)'
    return refuseInvalid(`${(error as Error).message} Beats: ${ids}.`)
  }
}

/**
 * Keeps speed times length constant, so the clip covers the same stretch of its source: 60 frames
 * at speed 1 become 30 frames at speed 2, or 120 at 0.5.
 */
function stretch(clip: GraphicItem, durationInFrames: number): GraphicItem {
  const { speed } = clipSourceTiming(clip)
  return { ...clip, durationInFrames, speed: (speed * clip.durationInFrames) / durationInFrames }
}

function withRetime(clip: GraphicItem, retime: GraphicItem['retime']): GraphicItem {
  return patchItem(clip, { retime }) as GraphicItem
}

function tellBeat({ title, id, clipFrame, onMarker }: ClipBeat): string {
  return `${title} (${id}) at clip frame ${clipFrame}${onMarker ? ', on its marker' : ''}.`
}
