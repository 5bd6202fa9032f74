/*
 * Plans and commits a change to which clips a graphic reads its matte, track, words and beats
 * from. Planning works on a copy of the current inputs, checks the requested sources and, for
 * beats, analyses the sound, so that the slow work is over before the edit. The commit then checks
 * the linked sources against the document as it is by then, and writes the planned inputs in one
 * edit.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { soundBeats } from '@/audio/analysis/clip-beats'
import { ItemsStore } from '@/document/core/items-store'
import type { GraphicItem, GraphicSceneInputs, TimelineItem } from '@/document/records'
import { findClip, runAgentEdit } from '@/executor/core/edit-transaction'
import { findCaption } from '@/executor/edits/caption-styles'
import { refuseFor } from '@/executor/edits/refusals'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { editableGraphic } from './graphic-clips'
import { refusingMistakes } from './requested-source'
import { checkGraphicInput, type GraphicInput } from './scene-inputs'

/**
 * Also fixes the order in which inputs are handled and compared.
 */
const INPUTS: readonly GraphicInput[] = ['matte', 'track', 'words', 'beats']

/** Chooses what the scene of a graphic reads from other clips. */
export async function setGraphicInputs(
  { callId, args }: ToolCall<'set_graphic_inputs'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const request = args
  const graphic = editableGraphic(request.itemId)
  // A shallow copy, so deleting or replacing an input here leaves the stored graphic as it is.
  const inputs: GraphicSceneInputs = { ...graphic.sceneInputs }
  const details: string[] = []
  for (const input of INPUTS) {
    const named = request[input]
    // Undefined leaves an input as it was, while null removes it.
    if (named === undefined) continue
    if (named === null) {
      delete inputs[input]
      details.push(`Stop reading ${input}.`)
      continue
    }
    const source = sourceOf(input, named)
    checkInput(input, graphic, source)
    const name = source.label || source.id
    if (input === 'beats') {
      context.onProgress(`Finding the beats of ${source.label || named}`)
      const found = await refusingMistakes(context, soundBeats(source, context.signal))
      // The analysis takes time, so the plan must still be current before its result is used.
      context.assertCurrent()
      // The found beats are stored with the link, so the commit needs no second analysis.
      inputs.beats = { itemId: source.id, ...found }
      // Rounds to one decimal: 119.96 becomes 1199.6, then 1200, and reads as 120.
      details.push(`Read ${found.beats.length} beats at ${Math.round(found.bpm * 10) / 10} BPM from ${name}.`)
    } else {
      inputs[input] = { itemId: source.id }
      details.push(`Read ${input} from ${name}.`)
    }
  }
  const summary = `Set the inputs of ${graphic.label || graphic.id}`
  // Compares after the beats are found, so the same clip with different beats still counts as a
  // change.
  const isSame = JSON.stringify(sorted(inputs)) === JSON.stringify(sorted(graphic.sceneInputs ?? {}))
  return {
    summary,
    details: [...details, 'Only this graphic clip changes. One Undo step.'],
    ...(isSame && { noOp: { changed: false, summary: 'The graphic already reads these inputs.' } }),
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Clips may have changed between plan and commit, so the graphic is looked up again and
        // every linked source is checked, including links that this request didn't touch.
        const current = editableGraphic(graphic.id)
        for (const input of INPUTS) {
          const { itemId } = inputs[input] ?? {}
          if (itemId) checkInput(input, current, findClip(itemId))
        }
        // With no input left, the field is cleared rather than kept as an empty object.
        const sceneInputs = Object.keys(inputs).length > 0 ? inputs : undefined
        ItemsStore.getState()._updateItem(current.id, { sceneInputs })
        return { itemId: current.id, inputs: receiptOf(inputs) }
      }),
  }
}

function sourceOf(input: GraphicInput, itemId: string): TimelineItem {
  const named = findClip(itemId)
  // For words, a caption found for the named clip takes its place; without one the clip itself is
  // used.
  return (input === 'words' && findCaption(named.id)) || named
}

function checkInput(input: GraphicInput, graphic: GraphicItem, source: TimelineItem): void {
  refuseFor(checkGraphicInput(input, graphic, source) ?? undefined)
}

/**
 * Reports the number of beats in place of the whole list, and the other inputs by the id of their
 * clip.
 */
function receiptOf({ beats, ...links }: GraphicSceneInputs): object {
  const sources = Object.entries(links).map(([input, link]) => [input, link?.itemId])
  return {
    ...Object.fromEntries(sources),
    ...(beats && { beats: { itemId: beats.itemId, bpm: beats.bpm, count: beats.beats.length } }),
  }
}

/**
 * Puts inputs in a fixed order, so that the order of keys doesn't count; a missing one becomes
 * null in the JSON on both sides.
 */
function sorted(inputs: GraphicSceneInputs) {
  return INPUTS.map((input) => inputs[input])
}
