/*
 * Turns an image clip or a library asset into a composition of traced layers, by way of a plan
 * with separate steps. The trace is worked out first, so that the summary and details can describe
 * the real outcome. Then validate imports the pictures that the trace needs, commit lands
 * everything as one agent edit, and dispose discards the pictures if nothing was placed. These
 * steps share the picture list and a flag.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { reasonOf } from '@/base/text-error'
import {
  discardTracePictures,
  importTracePictures,
  landTrace,
  prepareTrace,
  type TracedPicture,
  type TracePreparation,
  TraceRefusal,
} from '@/render/shapes/trace-picture'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { executorPorts } from '../../core/ports'
import { openAssetReadSet } from '../../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../../records'
import { editableClip } from '../edit-targets'

export async function traceIntoLayers(
  { callId, args, scope }: ToolCall<'trace_into_layers'>,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const { itemId, assetId, as, colors, detail, text, cutouts } = args
  const clip = itemId === undefined ? undefined : editableClip(itemId)
  // Opened and disposed at once, as nothing is read through it here. If opening it for this scope
  // throws, the trace does not begin.
  if (assetId !== undefined) openAssetReadSet(scope, [assetId], signal).dispose()
  // With `as` on auto the option is left out altogether, and the kind is read from the finished
  // plan.
  const preparation = await prepareTrace(
    { itemId: clip?.id, mediaId: assetId },
    {
      colors,
      detail,
      text,
      cutouts,
      signal,
      read: executorPorts.readStillPicture,
      ...(as !== 'auto' && { as }),
    },
  ).catch(refuseTrace)
  assertCurrent()
  const { summary, details } = tracePlanWording(preparation)
  let pictures: TracedPicture[] = []
  let isPlaced = false
  return {
    summary,
    details,
    // Has to run before commit, which lands the list filled here. The list is assigned before
    // assertCurrent, so that dispose still knows the pictures if that check throws.
    async validate() {
      pictures = await importTracePictures(preparation).catch(refuseTrace)
      assertCurrent()
    },
    commit() {
      const { shapes, texts } = preparation.plan
      const result = runAgentEdit(callId, summary, () => ({
        ...land(preparation, pictures),
        colors: shapes.map(({ color }) => color),
        texts: texts.map(({ text: words, fontSize, fontWeight, color }) => {
          // Rounded for the report only; the layers are landed from the preparation itself.
          return { text: words, fontSize: Math.round(fontSize), fontWeight, color }
        }),
      }))
      // Reached only if the edit did not throw, so after a failed commit dispose still discards
      // the pictures.
      isPlaced = true
      return result
    },
    dispose: () => (isPlaced ? undefined : discardTracePictures(preparation, pictures, scope.projectId)),
  }
}

function tracePlanWording({
  name,
  target,
  plan,
  cutouts,
  notes,
}: Pick<TracePreparation, 'name' | 'target' | 'plan' | 'cutouts' | 'notes'>): {
  summary: string
  details: string[]
} {
  const { kind, shapes, texts, coverage } = plan
  const isVector = kind === 'vector'
  // Outside flat art, the picture and its cutouts are layers too: no shapes, one text and two
  // cutouts make 0 + 1 + 1 + 2 = 4.
  const count = shapes.length + texts.length + (isVector ? 0 : 1 + cutouts.length)
  const lines = texts.map(({ text, fontSize, fontWeight, color }) => {
    return `"${cutText(text, 60)}" ${Math.round(fontSize)} px ${fontWeight} ${color}`
  })
  // Coverage is a fraction, so 0.934 reads as 93 %. Lines with nothing to tell are left out.
  return {
    summary: `Trace ${outsideText(name, 80)} into ${count === 1 ? 'a layer' : `${count} layers`}`,
    details: [
      `Traced as ${isVector ? 'flat art' : 'a picture'} (${Math.round(coverage * 100)} % of it within a hair of ${
        isVector ? `its ${shapes.length} colours` : 'a few colours'
      }).`,
      ...(isVector ? [`Colours, bottom first: ${shapes.map(({ color }) => color).join(', ')}.`] : []),
      ...(texts.length > 0 ? [`Text layers in Inter: ${lines.join('; ')}.`] : []),
      ...(cutouts.length > 0 ? [`Objects cut out above the picture: ${cutouts.length}.`] : []),
      ...notes.map(({ message }) => message),
      target.itemId === undefined
        ? 'A composition of these layers is added beside the picture. One undo step.'
        : 'The clip becomes a composition of these layers in its place, keeping its id, box, timing, look and transform animation. One undo step.',
    ],
  }
}

/**
 * Landing is synchronous, so a try block does here what .catch does for the awaited steps.
 */
function land(preparation: TracePreparation, pictures: readonly TracedPicture[]) {
  try {
    return landTrace(preparation, pictures)
  } catch (error) {
    return refuseTrace(error)
  }
}

/**
 * Turns a TraceRefusal into an invalid-call refusal and passes other errors on unchanged. As it
 * never returns, it can serve as a catch handler without widening the caller's result type.
 */
function refuseTrace(error: unknown): never {
  if (error instanceof TraceRefusal) refuseInvalid(reasonOf(error))
  throw error
}
