/*
 * Draws chosen layers alone on a transparent ground and answers a PNG cut to what they cover. The
 * layers are looked up in the review timeline, one or more frames are picked, and each is drawn
 * from a copy holding just those layers until one shows something. Requests that can't be met are
 * answered as refusals, including the case where every tried frame stays blank.
 */
import { context2D } from '@/base/canvas-pool'
import {
  checkSoloFrame,
  drawnBounds,
  findSoloLayers,
  soloCopyAlongPath,
} from '@/executor/perception/solo-layers'
import type { CropRect, EngineRefusal, HarnessApi } from '../records'
import { chosenFrame, drawFrames, preparePicture } from './picture'
import { dataAddressOf } from './pixels'
import { compositionOf } from './render-data'
import { reviewTimelineOf } from './review-timeline'

/** Where in the time that it shows a nested layer has most likely come to rest. */
const RESTING_SHARES = [0.5, 0.75, 1]

/** Some layers alone on nothing, cut to what they draw. */
export const soloRender: HarnessApi['soloRender'] = async (input) => {
  const { itemIds, padding = 16 } = input
  const { view, composition, warnings } = await preparePicture(input)
  const timeline = reviewTimelineOf(view)
  const scope = findSoloLayers(timeline, itemIds)
  if ('refused' in scope) return refuse(scope.refused)

  // The first range in which the layers show, with its end excluded. Without any range, frame 0 is
  // the one left to try.
  const [from, end] = scope.showing[0] ?? [0, 1]
  const isChosen = input.frame !== undefined || input.atSeconds !== undefined
  // For a range from 30 to 90 the shares give frames 60, 75 and 89: the last would be 90, which is
  // no longer shown, so it is held at the end minus one. In a very short range they coincide, and
  // the set below drops the repeats.
  const resting = RESTING_SHARES.map((share) => Math.min(end - 1, Math.floor(from + (end - from) * share)))
  const frames =
    isChosen || scope.path.length === 0 ? [chosenFrame(input, composition)] : [...new Set(resting)]
  const refusal = checkSoloFrame(scope, frames[0]!)
  if (refusal) return refuse(refusal)

  for (const frame of frames) {
    const { compositionById, ...solo } = soloCopyAlongPath(timeline, scope.path, scope.ids, frame)
    const compositions = [...compositionById.values()]
    // The ground must be transparent, or the project's background would count as drawn and the cut
    // would span the whole canvas.
    const alone = compositionOf({ ...view, ...solo, compositions, backgroundColor: 'transparent' })
    const picture = await drawFrames(
      { composition: alone, warnings },
      async (orchestrator, canvas, context) => {
        await orchestrator.renderFrame(frame)
        const measured = drawnBounds(context.getImageData(0, 0, canvas.width, canvas.height))
        // A blank frame isn't a failure yet: null sends the loop on to the next frame.
        if (!measured) return null
        const crop = growWithin(measured, padding, canvas)
        return { measured, crop, png: await cutOut(canvas, crop) }
      },
    )
    if (picture) return { frame, renderedItemIds: scope.ids, ...picture, warnings }
  }
  return refuse(
    `Nothing of ${itemIds.join(', ')} is drawn at frame ${frames.join(', ')} (transparent there, or hidden by its own mask): try a frame where it rests, between ${from} and ${end - 1}.`,
  )
}

function growWithin(
  { left, top, width, height }: CropRect,
  padding: number,
  canvas: { width: number; height: number },
): CropRect {
  // Padding stops at the canvas edge. With left 10, width 50 and padding 16 on a canvas 320 wide,
  // x is 0 and right is 76, so the width is 76, not 82. Right is counted from the original left,
  // so what is lost on one side isn't added to the other.
  const x = Math.max(0, left - padding)
  const y = Math.max(0, top - padding)
  const right = Math.min(canvas.width, left + width + padding)
  const bottom = Math.min(canvas.height, top + height + padding)
  return { left: x, top: y, width: right - x, height: bottom - y }
}

async function cutOut(canvas: OffscreenCanvas, { left, top, width, height }: CropRect): Promise<string> {
  const cut = new OffscreenCanvas(width, height)
  // The negative offset puts the crop's corner at 0, 0; whatever reaches past the small canvas is
  // dropped.
  context2D(cut).drawImage(canvas, -left, -top)
  return dataAddressOf(await cut.convertToBlob({ type: 'image/png' }))
}

function refuse(message: string): EngineRefusal {
  return { ok: false, code: 'invalid_input', message }
}
