/*
 * Turns the colour effects of a clip into the text of a `.cube` LUT and offers it as a download.
 * The clip and playhead come from the stores, the keyframes and expressions are resolved for one
 * frame, and the effects are then split into those a LUT can carry and those left out. The first
 * group runs on a GPU pipeline that lives for one bake; the names of the second reach the person
 * in the success notice. Failures while baking or downloading end up as an error notice.
 */
import { applyAnimatedEffectParams } from '@/animation/drivers/effect-parameters'
import type { ExpressionContext } from '@/animation/records'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, TextError } from '@/base/text-error'
import type { translate as translateText } from '@/base/translate'
import { getGpuEffect } from '@/document/core/effect-registry'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { EffectEntry, ItemKeyframes, TimelineItem } from '@/document/records'
import { openExpressionContext } from '@/editing/keys/evaluation-context'
import { buildGpuEffectList } from '@/effects/effect-list'
import { bakeLutLattice, splitLutEffects, writeCubeLut } from '@/effects/lut'
import { EffectsPipeline } from '@/effects/pipeline'

const EXPORT_SIZE = 33

const log = createLogger('GradeLut')

/** Saves the clip's grade at the playhead as a `.cube` file and tells how it went; never throws. */
export async function exportClipGradeLut(itemId: string, translate: typeof translateText): Promise<void> {
  const item = ItemsStore.getState().itemById.get(itemId)
  if (!item) return
  const { currentFrame } = PlaybackStore.getState()
  // With the playhead outside the clip, its first frame is baked instead.
  const bakeFrame = coversFrame(item, currentFrame) ? currentFrame : item.from
  const title = item.label.trim() || 'Grade'
  // The LUT keeps the full title, while the file name loses characters that file systems refuse:
  // "A/B" gives "A B.cube", and "???" leaves nothing, so "Grade" steps in.
  const fileName = `${title.replace(/[\\/:*?"<>|]+/g, ' ').trim() || 'Grade'}.cube`
  try {
    const { text, leftOut } = await bakeClipGradeLut(item, { frame: bakeFrame, size: EXPORT_SIZE, title })
    downloadText(fileName, text)
    const description =
      leftOut.length > 0
        ? translate('timeline.contextMenu.gradeLutLeftOut', { effects: leftOut.join(', ') })
        : undefined
    notices.success(translate('timeline.contextMenu.gradeLutSaved', { fileName }), { description })
  } catch (error) {
    log.warn('Export grade as LUT failed', itemId, error)
    notices.error(translate('timeline.contextMenu.gradeLutFailed'), {
      description: errorText(error as Error),
    })
  }
}

/** The grade of a clip of the open timeline, at a frame of that timeline. */
export function bakeClipGradeLut(
  { id, from, effects = [] }: TimelineItem,
  { frame, size, title }: { frame: number; size: number; title: string },
): ReturnType<typeof bakeGradeLutFile> {
  const expressions = openExpressionContext(frame)
  const { fps } = expressions.canvas
  const keyframes = KeyframesStore.getState().keyframesByItemId.get(id)
  // Keyframes count from the start of the clip, time from the start of the timeline. For a clip
  // from 100 at frame 130 and 30 fps, the frame is 30 but the time is 130 / 30, about 4.33
  // seconds.
  const moment = { frame: frame - from, fps, timeSeconds: frame / fps }
  return bakeGradeLutFile({ effects, keyframes, ...moment, size, title, expressions })
}

/** A grade as it stands at one frame of the clip; the names of its effects come along. */
export async function bakeGradeLutFile(request: {
  effects: readonly EffectEntry[]
  keyframes: ItemKeyframes | undefined
  frame: number
  fps: number
  timeSeconds: number
  /** Points an axis. */
  size: number
  title: string
  expressions?: ExpressionContext
}): Promise<{ text: string; baked: string[]; leftOut: string[] }> {
  const { effects, keyframes, frame, fps, timeSeconds, size, title, expressions } = request
  // Animation is resolved before the split, so both the choice of effects and the baked colours
  // rest on the values at this frame.
  const resolved = applyAnimatedEffectParams(effects, keyframes, frame, fps, expressions)
  const { baked, leftOut } = splitLutEffects(resolved)
  // Checked before a pipeline is created, so a clip without a usable effect costs no GPU work.
  if (baked.length === 0) throw new TextError(newReason('errors.noLut'))
  const pipeline = await EffectsPipeline.create()
  if (!pipeline) throw new TextError(newReason('errors.lutGpu'))
  // From here on the pipeline is destroyed however the bake ends, also when preparing fails or no
  // colours come back.
  try {
    const chain = buildGpuEffectList(baked, timeSeconds)
    await pipeline.prepare(chain)
    const colors = bakeLutLattice(pipeline, chain, size)
    if (!colors) throw new TextError(newReason('errors.lutFailed'))
    return { text: writeCubeLut(title, size, colors), baked: baked.map(nameOf), leftOut: leftOut.map(nameOf) }
  } finally {
    pipeline.destroy()
  }
}

function nameOf({ effect: { gpuEffectType } }: EffectEntry): string {
  return getGpuEffect(gpuEffectType)?.name ?? gpuEffectType
}

function downloadText(fileName: string, text: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([text], { type: 'text/plain' }))
  link.download = fileName
  link.click()
  // The object URL would hold the text in memory, so it is released, but in a later task, once the
  // click has been handled.
  setTimeout(() => URL.revokeObjectURL(link.href))
}
