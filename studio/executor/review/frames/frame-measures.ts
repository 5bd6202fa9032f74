import type { Picture, RenderFrames } from '../../perception/backdrops'
import type { ReviewTimeline } from '../../records'

/** What a small render tells of a frame, in grey levels of 255. */
export interface FrameMeasure {
  frame: number
  luma: number
  /** The standard deviation over the picture. */
  spread: number
  /** How much a pixel changed on average in each frame since the measured one before. */
  change?: number
}

/** px */
const MEASURED_EDGE = 160

export async function measurePictures(
  frames: readonly number[],
  view: ReviewTimeline,
  renderFrames: RenderFrames,
): Promise<FrameMeasure[]> {
  const measures: FrameMeasure[] = []
  let before: { frame: number; grey: Float32Array } | undefined
  await renderFrames(frames, MEASURED_EDGE, view, (frame, picture) => {
    // A renderer that lost its GPU begins anew.
    if (frame === frames[0]) {
      measures.length = 0
      before = undefined
    }
    const grey = greyOf(picture)
    const luma = grey.reduce((sum, level) => sum + level, 0) / grey.length
    const spread = Math.sqrt(grey.reduce((sum, level) => sum + (level - luma) ** 2, 0) / grey.length)
    const change =
      before?.grey.length === grey.length
        ? meanDifference(before.grey, grey) / (frame - before.frame)
        : undefined
    measures.push({
      frame,
      luma,
      spread,
      ...(change !== undefined && { change }),
    })
    before = { frame, grey }
  })
  return measures
}

/** BT.709; what is transparent shows black. */
function greyOf({ data }: Picture): Float32Array {
  return Float32Array.from({ length: data.length / 4 }, (_, pixel) => {
    const at = pixel * 4
    const level = 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
    return (level * data[at + 3]!) / 255
  })
}

function meanDifference(first: Float32Array, second: Float32Array): number {
  return first.reduce((sum, level, at) => sum + Math.abs(level - second[at]!), 0) / first.length
}
