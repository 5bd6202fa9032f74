/*
 * Writes timed changes of words into the text item of a layer. Times in seconds become frames
 * counted from the start of the layer, and are checked against its length and the changes it
 * already has. The item is replaced by a new copy only at the end, after all checks.
 */
import { endsOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { Placed, TextChange, TextItem } from '@/document/records'
import { restyleText } from '@/document/values/text-spans'
import { type AnimationRun, refuseCall, sceneTime } from './animation-run'
import type { CallOf } from './call-schema'
import { layerOf } from './keyframe-calls'

const DEFAULT_STEP_SECONDS = 1

/** Shows one text after another on one layer. */
export function changeWords(run: AnimationRun, call: CallOf<'text'>): void {
  const layer = layerOf(run, call)
  const item = layer.item as Placed<TextItem>
  const { label, from, durationInFrames, textChanges = [] } = item
  const { fps } = run.canvas
  if (item.textCounter) {
    refuseCall(`“${label}” counts a number, which shows in place of any words; anim.text changes words.`)
  }
  if (textChanges.some(({ source }) => source)) {
    refuseCall(`“${label}” decodes its words; anim.text would change them too.`)
  }
  const step = Math.max(1 / fps, call.each ?? DEFAULT_STEP_SECONDS)
  // Without a time, the first change comes one step after the layer starts: from frame 30 at 30
  // fps with a step of 1, that is second 2, or frame 30 of the layer.
  const first = call.at ?? from / fps + step
  const frames: number[] = []
  for (const at of call.texts.keys()) {
    const frame = secondsToFrames(first + at * step, fps) - from
    // Rounding may put two changes on one frame; the later one then moves on, so frames strictly
    // increase and the ids made from them differ.
    frames.push(Math.max(frame, (frames.at(-1) ?? frame - 1) + 1))
  }
  const [start, end] = endsOf(frames)
  if (start < 1 || end >= durationInFrames) {
    const spoken = (frame: number) => sceneTime(from + frame, fps)
    refuseCall(
      `anim.text changes “${label}” from ${spoken(start)} to ${spoken(end)}, outside it (after ${spoken(0)}, to ${spoken(durationInFrames - 1)}).`,
    )
  }
  if (textChanges.some(({ frame }) => frames.includes(frame))) {
    refuseCall(`Two anim.text calls change “${label}” at the same time; give them different times.`)
  }
  const { text, textSpans, spanLayout } = item
  const words = { text, ...(textSpans && { textSpans, spanLayout }) }
  const changes = frames.map(
    (frame, at): TextChange => ({ id: `t${frame}`, frame, ...restyleText(words, call.texts[at]!) }),
  )
  layer.item = { ...item, textChanges: [...textChanges, ...changes].sort((a, b) => a.frame - b.frame) }
}
