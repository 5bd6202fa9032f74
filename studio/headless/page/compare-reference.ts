/*
 * Compares one frame of a project with a picture, given either by address or as an image layer.
 * The request is checked before the costly preparation; then the frame is rendered through
 * compareFrame, and its comparison is spread into the answer beside the report and warnings.
 */
import { ToolCallError } from '@/executor/core/errors'
import { compareFrame } from '@/executor/review/reference/compare-frame'
import type { HarnessApi, Refusal } from '../records'
import { frameRenderer, framesRenderer } from './layout-report'
import { chosenFrame, preparePicture } from './picture'
import { reviewTimelineOf } from './review-timeline'

/** What to move, resize or recolour, so that a frame comes nearer to a picture. */
export const compareReference: HarnessApi['compareReference'] = async (input) => {
  const { itemIds, referenceUrl: url, referenceItemId: itemId } = input
  // Only undefined counts as not given. With both given the address is picked here, but the next
  // check refuses that request.
  const reference = url !== undefined ? { url } : itemId !== undefined ? { itemId } : undefined
  if (!reference || (url !== undefined && itemId !== undefined)) {
    return refuse('Name one reference: a picture or an image layer.')
  }
  const picture = await preparePicture(input)
  const frame = chosenFrame(input, picture.composition)
  const view = reviewTimelineOf(picture.view)
  try {
    const request = { frame, reference, itemIds }
    const { comparison, report } = await compareFrame(view, request, frameRenderer(framesRenderer(picture)))
    return { frame, report, ...comparison, warnings: picture.warnings }
  } catch (error) {
    // A ToolCallError is a fault of the request and becomes a refusal; other errors go on to the
    // caller.
    if (error instanceof ToolCallError) return refuse(error.message)
    throw error
  }
}

function refuse(message: string): Refusal {
  return { ok: false, code: 'invalid_input', message }
}
