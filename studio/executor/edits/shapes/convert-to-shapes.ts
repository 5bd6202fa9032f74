/*
 * Plans the conversion of one layer into shape layers, either from its letters, drawing or
 * picture, or from the stroke of a shape. The geometry is worked out while planning, so the
 * summary can tell what will come out, and the commit applies those same drafts in one agent edit.
 * Nothing in the document changes until commit is called. The layer may have gone by then, so the
 * commit has a refusal of its own.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { reasonOf } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { convertToShapes as commitShapes, outlineShapeStroke } from '@/render/shapes/convert-to-shapes'
import { canConvertToShapes } from '@/render/shapes/convertible-layers'
import { hasStroke } from '@/render/shapes/draw-shape'
import {
  type PreparedConversion,
  prepareShapeConversion,
  USUAL_TRACE,
} from '@/render/shapes/shape-conversion'
import { outlineStrokeDrafts, STROKE_REFUSALS, strokeOutlineBlocker } from '@/render/shapes/stroke-to-fill'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { editableClip } from '../edit-targets'
import { workingCanvas } from '../families'

const GONE = 'The layer changed or is gone; nothing was converted.'
const ONE_STEP = 'No source files change. One undo step.'

/**
 * Each text completes "becomes …" in the plan's details.
 */
const SOURCES: Record<PreparedConversion['source'], string> = {
  text: 'the outlines of its letters',
  svg: 'the drawn elements of its SVG',
  picture: 'its colours, traced',
}

export async function convertToShapes(
  call: ToolCall<'convert_to_shapes'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { itemId, mode, trace } = call.args
  const item = editableClip(itemId)
  // A shape layer goes this way whatever the mode says, as its stroke is what can be converted. A
  // text layer with outline_stroke comes here too and is refused there.
  if (mode === 'outline_stroke' || item.type === 'shape') return outlineStrokePlan(item, call)
  if (!canConvertToShapes(item)) {
    return refuseInvalid('Choose a text layer or a still image layer (not a GIF) to turn into shapes.')
  }
  const canvas = workingCanvas(call.scope.compositionId)
  // Trace settings from the call override the usual ones field by field. A failed preparation
  // becomes a refusal that carries its reason.
  const prepared = await prepareShapeConversion(item, item.from, canvas, { ...USUAL_TRACE, ...trace }).catch(
    (error: Error) => refuseInvalid(reasonOf(error)),
  )
  // Preparing is asynchronous, and the project may have moved on meanwhile, so this stands before
  // the plan is built.
  context.assertCurrent()
  const { drafts, box, skipped, source } = prepared
  const count = drafts.length
  const summary = `Turn ${nameOf(item, 80)} into ${count === 1 ? 'a shape layer' : `${count} shape layers`}`
  const result =
    count === 1
      ? 'one shape that keeps its id, box, timing and transform animation'
      : `a group that keeps its id, box, timing and transform animation, holding ${count} shape layers on new tracks above it`
  return {
    summary,
    details: [
      `${nameOf(item, 100)} (${item.id}) becomes ${SOURCES[source]}: ${result}.`,
      ...(skipped.length > 0 ? [`Not kept: ${skipped.join(', ')}.`] : []),
      ONE_STEP,
    ],
    commit: () =>
      runAgentEdit(call.callId, summary, () => {
        const made = commitShapes({ itemId: item.id, drafts, box, frame: item.from, canvas })
        if (!made) return refuseInvalid(GONE)
        // Losses come from two stages: what the preparation skipped, which the details already
        // list, and what the commit itself dropped.
        return { itemIds: made.itemIds, notKept: [...skipped, ...made.dropped] }
      }),
  }
}

function outlineStrokePlan(
  item: TimelineItem,
  { callId, scope }: Pick<CapabilityCall, 'callId' | 'scope'>,
): ToolPlan {
  // This also turns away layers that are not shapes, which arrive here through the outline_stroke
  // mode.
  if (item.type !== 'shape' || !item.strokeColor || !hasStroke(item)) {
    return refuseInvalid('Choose one stroked shape layer to outline its stroke.')
  }
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const parent = ItemsStore.getState().itemById.get(item.transformParent?.parentItemId ?? '')
  // Keyframes and the transform parent are looked at as well as the item, since either may rule
  // the outline out.
  const blocker = strokeOutlineBlocker(item, keyframes, parent)
  if (blocker) refuseInvalid(STROKE_REFUSALS[blocker].message)
  const [draft] = outlineStrokeDrafts(item, keyframes)
  if (!draft) return refuseInvalid('This stroke has no outline to convert.')
  const canvas = workingCanvas(scope.compositionId)
  const summary = `Outline ${nameOf(item, 80)} stroke`
  return {
    summary,
    details: [`${nameOf(item, 100)} (${item.id}) becomes filled outline shape geometry.`, ONE_STEP],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // The draft was made from the item as it was at planning time; the commit gets the id and
        // looks for the layer again.
        const made = outlineShapeStroke({ itemId: item.id, draft, frame: item.from, canvas })
        if (!made) return refuseInvalid(GONE)
        return { itemIds: made.itemIds, notKept: made.dropped }
      }),
  }
}

function nameOf({ label, type }: TimelineItem, length: number): string {
  // A layer without a label is called by its type. The summary allows 80 characters and the
  // details 100.
  return outsideText(label || type, length)
}
