/*
 * Turns a text or image clip into shapes, and the stroke of a shape into an outline. Both commands
 * import the conversion code only when they are used, and both work at the playhead's frame, held
 * within the clip. The first tells its progress, success or failure through one notice that
 * follows a promise; the second shows a notice only when the stroke is refused.
 */
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { ImageItem, ShapeItem, TextItem, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { hasStroke } from '@/render/shapes/draw-shape'
import { keyframePropertyLabel } from '../keyframes/property-labels'

/**
 * The fill must be false itself, so a shape with fillEnabled undefined does not pass. As a type
 * guard it also narrows the item to what outlineClipStroke takes.
 */
export function hasStrokeAlone(item: TimelineItem): item is ShapeItem {
  return item.type === 'shape' && item.fillEnabled === false && hasStroke(item)
}

/** As the layer shows under the playhead. */
export async function convertClipToShapes(item: TextItem | ImageItem): Promise<void> {
  const work = notices.promise(convert(item), {
    loading: translate('timeline.toShapes.working'),
    success: ({ count }) => translate('timeline.toShapes.done', { count }),
    error: (error) => errorText(reasonOf(error, 'errors.shapesFailed')),
  })
  // The notice has told of a failure.
  const names = (await work.catch(() => null))?.notKept ?? []
  // The list is empty after a failure as well, so this second notice can only follow a success.
  if (names.length > 0) notices.info(translate('timeline.toShapes.notKept', { names: names.join(', ') }))
}

export async function outlineClipStroke(item: ShapeItem): Promise<void> {
  const [{ outlineShapeStroke }, { outlineStrokeDrafts, STROKE_REFUSALS, strokeOutlineBlocker }] =
    await Promise.all([import('@/render/shapes/convert-to-shapes'), import('@/render/shapes/stroke-to-fill')])
  // Keyframes and parent are read after the imports, so they are current at the time of the edit,
  // while the item is the one that was passed in.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const parent = ItemsStore.getState().itemById.get(item.transformParent?.parentItemId ?? '')
  const blocker = strokeOutlineBlocker(item, keyframes, parent)
  const [draft] = outlineStrokeDrafts(item, keyframes)
  // The blocker decides first, so a refused stroke is never outlined even if there is a draft.
  // With neither of the two, nothing happens.
  if (blocker) notices.error(errorText(STROKE_REFUSALS[blocker]))
  else if (draft) {
    outlineShapeStroke({ itemId: item.id, draft, frame: shownFrame(item), canvas: openTimelineCanvas() })
  }
}

async function convert(item: TextItem | ImageItem): Promise<{ count: number; notKept: string[] }> {
  const [{ prepareShapeConversion }, { convertToShapes }] = await Promise.all([
    import('@/render/shapes/shape-conversion'),
    import('@/render/shapes/convert-to-shapes'),
  ])
  const canvas = openTimelineCanvas()
  // Taken once before the asynchronous preparation, so that the drafts and the final edit use the
  // same frame even if the playhead moves meanwhile.
  const frame = shownFrame(item)
  const { drafts, box, skipped } = await prepareShapeConversion(item, frame, canvas)
  const made = convertToShapes({ itemId: item.id, drafts, box, frame, canvas })
  // Throwing is what turns the notice from working to failed.
  if (!made) throw new TextError(newReason('errors.shapesFailed'))
  return { count: drafts.length, notKept: [...skipped, ...made.dropped.map(keyframePropertyLabel)] }
}

function shownFrame(item: TimelineItem): number {
  const { currentFrame } = PlaybackStore.getState()
  // The end is the first frame after the clip, hence the minus one. For a clip from 30 with its
  // end at 90, a playhead at 10 gives 30, one at 45 gives 45 and one at 200 gives 89.
  return Math.min(itemEnd(item) - 1, Math.max(item.from, currentFrame))
}
