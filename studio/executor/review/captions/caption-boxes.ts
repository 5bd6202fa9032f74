/*
 * Works out where a caption's lines lie on the canvas at one frame. It picks the cue shown then,
 * measures a copy of the item stripped of shadow and motion, and moves the measured bounds from
 * the caption's box to canvas coordinates.
 */
import type { Canvas, CaptionItem, ItemTransform } from '@/document/records'
import { cueSecondsAt } from '@/document/values/cue-times'
import { measureSubtitleBounds } from '@/text/captions/draw-captions'
import { cuesAt, isCueShown } from '@/text/captions/pages'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import type { CaptionPlacement } from '@/text/records'

/**
 * Created at the first measurement and shared by later calls.
 */
let measures: TextMeasureCache | undefined

/** What the lines of a caption cover at a frame of their item, without their shadow and at rest. */
export function captionPlacement(
  item: CaptionItem,
  box: Pick<ItemTransform, 'x' | 'y' | 'width' | 'height'>,
  relativeFrame: number,
  canvas: Canvas,
): CaptionPlacement | undefined {
  if (typeof OffscreenCanvas === 'undefined') return undefined
  const { captionPresentation: presentation } = item
  const [cue] = cuesAt(item.cues, cueSecondsAt(relativeFrame, canvas.fps)).filter(isCueShown)
  // Between cues nothing is shown. An item without any cues is still measured.
  if (!cue && item.cues.length > 0) return undefined
  measures ??= new TextMeasureCache()
  const resting: CaptionItem = {
    ...item,
    textShadow: undefined,
    ...(presentation && { captionPresentation: { ...presentation, shadow: null, motion: undefined } }),
  }
  const bounds = measureSubtitleBounds(
    resting,
    box,
    { canvasSettings: canvas, textMeasureCache: measures },
    { relativeFrame, durationInFrames: item.durationInFrames, fps: canvas.fps },
  )
  if (!bounds || bounds.width <= 0) return undefined
  // `box.x` and `box.y` run from centre to centre. On a 320 px canvas, a centred box 100 px wide
  // starts at 160 − 50 = 110, and `bounds.x` is added to that.
  return {
    itemId: item.id,
    cueId: cue?.id ?? '',
    bounds: {
      left: canvas.width / 2 + box.x - box.width / 2 + bounds.x,
      top: canvas.height / 2 + box.y - box.height / 2 + bounds.y,
      width: bounds.width,
      height: bounds.height,
    },
    boxCentreY: canvas.height / 2 + box.y,
  }
}
