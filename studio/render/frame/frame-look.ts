import { buildItemDrawRequest } from '../layers/draw-request'
import { layerLook } from '../layers/gpu-layer'
import { clippingGroupsOf } from '../layers/group-box'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { numberOf } from '../layers/surface-cache'
import type { LayerStack } from '../records'
import type { FrameToCompose } from './compose-frame'
import type { LayerTask } from './layer-tasks'
import { keepsAlpha } from './occlusion'

/** Equal for frames that show the same, as long as titles and photos stand still; null where something may move. */
export async function frameLook({ stack, tasks, background }: FrameToCompose): Promise<string | null> {
  const looks = [JSON.stringify(background)]
  for (const task of tasks) {
    const look = await taskLook(task, stack)
    if (look === null) return null
    looks.push(look)
  }
  return looks.join('\n')
}

/** The same for one layer. */
export async function taskLook(task: LayerTask, stack: LayerStack): Promise<string | null> {
  if (task.type !== 'item' || task.readsBelow || task.blendMode === 'dancing-dissolve') return null
  const { type, trackMatte, occlusion, threeD, motionBlur } = task.item
  const isStillKind = type === 'image' || type === 'text' || type === 'shape' || type === 'subtitle'
  if (!isStillKind || trackMatte || occlusion || threeD || motionBlur) return null
  const { rctx } = stack
  const request = resolveLayerRenderRequest(task.item, task.trackOrder, stack)
  const { item, transform, effects, masks, renderFrame } = request
  const cuts = masks.map((mask) => mask.look)
  if (!effects.every(keepsAlpha) || cuts.includes(null)) return null
  if (clippingGroupsOf(item, rctx.canvasSettings).length > 0) return null
  const look = await layerLook(
    buildItemDrawRequest(item, transform, renderFrame, rctx, { masksAbove: masks }),
  )
  return look && JSON.stringify([look, transform.opacity, task.blendMode, effects.map(numberOf), cuts])
}
