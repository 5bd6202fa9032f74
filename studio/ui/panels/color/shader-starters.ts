/*
 * Builds a new custom shader from ready starter code, puts it to use in the document and opens it
 * in the shader editor. The kind of the shader decides the place: selected clips or a new
 * adjustment layer, a layer of its own, or cuts on the timeline. Placing answers with a target
 * that tells the editor what to work on, and a null target stops both the registering and the
 * opening. Placing and registering run inside one history group; the editor is opened after it.
 */
import { freeName } from '@/base/free-name'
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
import { addShaderLayer, applyShader, registerShader } from '@/gpu/shaders/shader-commands'
import { addLayer, templateCanvas } from '@/ui/shell/editor/add-layer'
import { tellNoCut, transitionPlacesAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import { drawCuts } from '../library/library-shaders'
import { selectedClips } from '../library/selected-clips'
import { ShaderEditorStore, type ShaderTarget } from './shader-editor-store'

type ShaderKind = CustomShaderDefinition['kind']
type Starter = Pick<CustomShaderDefinition, 'source' | 'controls'>

/** Working code of each kind, there to be changed. */
const STARTERS: Record<ShaderKind, Starter> = {
  effect: {
    source: `fn shade() -> vec4f {
  let color = source(fx.uv);
  let light = fx_luma(color.rgb);
  return mix(color, vec4f(params.tint.rgb * light, color.a), params.amount);
}
`,
    controls: [
      { name: 'amount', type: 'number', min: 0, max: 1, default: 1 },
      { name: 'tint', type: 'color', default: '#3b9bff' },
    ],
  },
  generator: {
    source: `fn shade() -> vec4f {
  let place = fx.uv * vec2f(fx.size.x / fx.size.y, 1.0) * params.detail;
  let cloud = fx_fbm(place + vec2f(fx.layerTime * 0.3, 0.0));
  return vec4f(mix(params.low.rgb, params.high.rgb, cloud), 1.0);
}
`,
    controls: [
      { name: 'detail', type: 'number', min: 1, max: 20, default: 4 },
      { name: 'low', type: 'color', default: '#10243f' },
      { name: 'high', type: 'color', default: '#ffb066' },
    ],
  },
  transition: {
    source: `fn transition() -> vec4f {
  let place = fx.uv * vec2f(fx.size.x / fx.size.y, 1.0) * params.detail;
  let edge = mix(-params.softness, 1.0 + params.softness, fx.progress);
  let stays = smoothstep(edge - params.softness, edge + params.softness, fx_fbm(place));
  let color = mix(getToColor(fx.uv), getFromColor(fx.uv), stays);
  let glow = 4.0 * stays * (1.0 - stays) * color.a;
  return vec4f(color.rgb + params.glow.rgb * glow, color.a);
}
`,
    controls: [
      { name: 'detail', type: 'number', min: 1, max: 20, default: 5 },
      { name: 'softness', type: 'number', min: 0.01, max: 0.5, default: 0.1 },
      { name: 'glow', type: 'color', default: '#ffb066' },
    ],
  },
}

export function createShader(kind: ShaderKind): void {
  const isTransition = kind === 'transition'
  // Effects and generators share one starter name; only transitions have their own.
  const name = translate(`shaderEditor.starter.${isTransition ? 'transitionName' : 'effectName'}`)
  const names = new Set(ShadersStore.getState().shaders.map((shader) => shader.name))
  // The starter is cloned because STARTERS is shared: without that, a change made in place to the
  // controls of one new shader would show up in the next one of the same kind.
  editNewShader({
    id: newId(),
    name: freeName(name, names, ' '),
    kind,
    form: 'function',
    space: 'display',
    alpha: 'premultiplied',
    inputs: [],
    description: isTransition ? translate('shaderEditor.starter.transitionDescription') : '',
    ...structuredClone(STARTERS[kind]),
  })
}

/** Where it can't draw it is not kept either. */
export function editNewShader(shader: CustomShaderDefinition): void {
  // A generator is recorded as an effect too, since only transitions have a separate type.
  const type = shader.kind === 'transition' ? 'CREATE_SHADER_TRANSITION' : 'CREATE_SHADER_EFFECT'
  // The group hands back what its callback returns, so the target found inside is still at hand
  // for the editor.
  const target = HistoryStore.getState().group({ type }, () => {
    const placed = applyProjectShader(shader)
    // Registering hangs on the placing: a transition that finds no cut answers null, and its
    // definition is then never added.
    if (placed) registerShader(shader)
    return placed
  })
  // An empty target is truthy, so a shader on an adjustment layer opens as well, just without an
  // item or effect id.
  if (target) ShaderEditorStore.getState().open({ shaderId: shader.id, ...target })
}

/**
 * An effect goes to what is selected, else over all below the playhead; a generator gets a layer, and a transition
 * goes to the selected ones, else to the nearest cut. Null when there is none.
 */
export function applyProjectShader({
  id: shaderId,
  kind,
  name,
}: CustomShaderDefinition): ShaderTarget | null {
  if (kind === 'transition') return drawTransitions(shaderId)
  if (kind === 'generator') {
    // The same frame rate goes into the canvas and into the default duration, so both speak of the
    // same frames.
    const { fps } = useTimelineStore.getState()
    const { item, effect } = addShaderLayer({
      shaderId,
      name,
      params: {},
      canvas: { ...templateCanvas({ itemType: 'shape' }), fps },
      at: PlaybackStore.getState().currentFrame,
      durationInFrames: defaultLayerDurationFrames(fps),
    })
    SelectionStore.getState().selectItems([item.id])
    return { itemId: item.id, effectId: effect.id }
  }
  // Audio clips are dropped here. With nothing but audio selected the list is empty, as it is with
  // no selection at all.
  const selected = selectedClips().flatMap(({ id, type }) => (type === 'audio' ? [] : id))
  // Of all the effects that were added, only the first is handed to the editor.
  const [effect] = applyShader(selected, shaderId, {})
  if (effect) {
    // The items are read after the shader was applied; a state taken earlier would not hold the
    // new effect. The clip is then found by identity, as includes compares the effect object
    // itself and not its id.
    const { itemById } = ItemsStore.getState()
    return {
      itemId: selected.find((id) => itemById.get(id)?.effects?.includes(effect)),
      effectId: effect.id,
    }
  }
  // Reached when no clip took the effect. The adjustment layer carries the shader instead.
  const layerEffect = { type: 'gpu-effect', gpuEffectType: effectTypeOfShader(shaderId), params: {} } as const
  addLayer({ itemType: 'adjustment', label: name, effects: [{ id: newId(), effect: layerEffect }] })
  // Not null: the shader does draw, so the caller must go on to register it.
  return {}
}

/** Of several transitions that are selected the first is edited. */
function drawTransitions(shaderId: string): ShaderTarget | null {
  // Without a place at the playhead the user is told, and drawCuts still runs with the empty list.
  // The check on the ids covers that case along with cuts that took no transition.
  const places = transitionPlacesAtPlayhead({ presentation: 'shader' })
  if (places.length === 0) tellNoCut()
  const ids = drawCuts(places, shaderId, {})
  if (ids.length === 0) return null
  SelectionStore.getState().selectTransitions(ids)
  return { transitionId: ids[0] }
}
