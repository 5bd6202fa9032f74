import { newId } from '@/base/ids'
import { translate } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { defaultLayerDurationFrames } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CustomShaderDefinition } from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import type { TransitionPlacement } from '@/editing/records'
import {
  addShaderLayer,
  applyShader,
  registerShader,
  setTransitionShader,
} from '@/gpu/shaders/shader-commands'
import { addLayer, templateCanvas } from '@/ui/shell/editor/add-layer'
import { freeName } from './shader-edits'
import { ShaderEditorStore } from './shader-editor-store'

const EFFECT_CODE = `fn shade() -> vec4f {
  let color = source(fx.uv);
  let light = fx_luma(color.rgb);
  return mix(color, vec4f(params.tint.rgb * light, color.a), params.amount);
}
`

const TRANSITION_CODE = `fn transition() -> vec4f {
  let place = fx.uv * vec2f(fx.size.x / fx.size.y, 1.0) * params.detail;
  let edge = mix(-params.softness, 1.0 + params.softness, fx.progress);
  let stays = smoothstep(edge - params.softness, edge + params.softness, fx_fbm(place));
  let color = mix(getToColor(fx.uv), getFromColor(fx.uv), stays);
  let glow = 4.0 * stays * (1.0 - stays) * color.a;
  return vec4f(color.rgb + params.glow.rgb * glow, color.a);
}
`

/** A tint over what is selected, else over all below the playhead; its code is there to be changed. */
export function createShaderEffect(): void {
  placeShader({
    ...newShader('effect', translate('shaderEditor.starter.effectName'), EFFECT_CODE),
    controls: [
      { name: 'amount', type: 'number', min: 0, max: 1, default: 1 },
      { name: 'tint', type: 'color', default: '#3b9bff' },
    ],
  })
}

/** False when the cut can't take it. */
export function createShaderTransition(place: TransitionPlacement): boolean {
  const shader: CustomShaderDefinition = {
    ...newShader('transition', translate('shaderEditor.starter.transitionName'), TRANSITION_CODE),
    description: translate('shaderEditor.starter.transitionDescription'),
    controls: [
      { name: 'detail', type: 'number', min: 1, max: 20, default: 5 },
      { name: 'softness', type: 'number', min: 0.01, max: 0.5, default: 0.1 },
      { name: 'glow', type: 'color', default: '#ffb066' },
    ],
  }
  const { existingTransitionId, leftClipId, rightClipId, suggestedDurationInFrames, alignment } = place
  const target = existingTransitionId
    ? { transitionId: existingTransitionId }
    : { leftClipId, rightClipId, durationInFrames: suggestedDurationInFrames, alignment }
  const transitionId = HistoryStore.getState().group({ type: 'CREATE_SHADER_TRANSITION' }, () => {
    const id = setTransitionShader(target, shader.id, {})
    if (id) registerShader(shader)
    return id
  })
  if (!transitionId) return false
  SelectionStore.getState().selectTransition(transitionId)
  ShaderEditorStore.getState().open({ shaderId: shader.id, transitionId })
  return true
}

/** Into the project and onto a picture, then into the editor. */
export function placeShader(shader: CustomShaderDefinition): void {
  const { id: shaderId, kind, name } = shader
  const { itemById } = ItemsStore.getState()
  const selected = SelectionStore.getState().selectedItemIds.filter((id) => {
    const item = itemById.get(id)
    return item && item.type !== 'audio'
  })
  const { fps } = useTimelineStore.getState()
  const use = HistoryStore.getState().group({ type: 'CREATE_SHADER_EFFECT' }, () => {
    registerShader(shader)
    if (kind === 'generator') {
      const { item, effect } = addShaderLayer({
        ...{ shaderId, name, params: {} },
        canvas: { ...templateCanvas({ itemType: 'shape' }), fps },
        at: PlaybackStore.getState().currentFrame,
        durationInFrames: defaultLayerDurationFrames(fps),
      })
      SelectionStore.getState().selectItems([item.id])
      return { itemId: item.id, effectId: effect.id }
    }
    const [effect] = applyShader(selected, shaderId, {})
    if (effect) {
      const item = selected.find((id) => ItemsStore.getState().itemById.get(id)?.effects?.includes(effect))
      return { itemId: item, effectId: effect.id }
    }
    const entry = {
      id: newId(),
      effect: { type: 'gpu-effect', gpuEffectType: effectTypeOfShader(shaderId), params: {} },
    } as const
    addLayer({ itemType: 'adjustment', label: name, effects: [entry] })
    return {}
  })
  ShaderEditorStore.getState().open({ shaderId, ...use })
}

function newShader(
  kind: CustomShaderDefinition['kind'],
  name: string,
  source: string,
): CustomShaderDefinition {
  const names = new Set(ShadersStore.getState().shaders.map((shader) => shader.name))
  return {
    ...{ id: newId(), name: freeName(name, names, ' '), description: '', kind, source },
    ...{ form: 'function', space: 'display', alpha: 'premultiplied', controls: [], inputs: [] },
  }
}
