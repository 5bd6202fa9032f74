/*
 * Plans shader operations one at a time, in the order of the call, as steps on a shared
 * ShaderWork; the stores are read here but not written. Each operation sees the shaders as the
 * earlier ones left them, because definitions go into the work's map as soon as they are planned.
 * References, kinds, values and layers are checked before the step is pushed, so a refused
 * operation adds no step for its own use. What an update demands of existing uses can be settled
 * by another operation of the same call, so that check is separate and needs the complete list of
 * steps.
 */
import type { ShaderOperation } from '@quobrix/agent-core/operations/shaders'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { newId } from '@/base/ids'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { CustomShaderDefinition, EffectValues } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { firstUnboundInput, shaderEffectUses, shaderTransitionUses } from '@/gpu/shaders/shader-uses'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, distinctLayers, drawsPicture, editableClip } from '../edit-targets'
import { refuseField } from '../refusals'
import { changedShader, newShader, renamedFields } from './shader-sources'
import { checkBoundInputs, checkControlValues, checkLayerInputs } from './shader-values'
import {
  addWorkShader,
  findWorkShader,
  presentShader,
  type ShaderWork,
  type TransitionTarget,
} from './shader-work'

type Operation<Type extends ShaderOperation['type']> = Extract<ShaderOperation, { type: Type }>

/**
 * The refusal in planApply spells this number out, so the two have to change together.
 */
const MAX_EFFECTS = 32
const MAX_SHOWN = 80

/** Turns an operation into the steps of the commit; `imported` is what its code was translated to. */
export function planShaderOperation(
  work: ShaderWork,
  operation: ShaderOperation,
  index: number,
  imported: CustomShaderDefinition | undefined,
): void {
  switch (operation.type) {
    case 'create':
    case 'import': {
      // The assertion rests on the caller, which must pass the translated definition for every
      // import.
      const shader = operation.type === 'create' ? newShader(operation) : imported!
      addWorkShader(work, shader, index)
      // From here on, later operations can refer to the shader by this name. If two operations
      // give the same name, the later one takes it over.
      if (operation.clientId) work.clientIds.set(operation.clientId, shader.id)
      return
    }
    case 'update': {
      const before = findWorkShader(work, operation, index)
      const definition = changedShader(before, operation)
      work.shaders.set(definition.id, definition)
      work.compile.add(definition.id)
      // A shader changed twice is traced to its latest update, which is where checkUsesAfter
      // points when a layer is missing.
      work.sourceOf.set(definition.id, index)
      work.steps.push({ type: 'update', definition, renamed: renamedFields(before, definition) })
      return
    }
    case 'apply':
      planApply(work, operation, index)
      return
    case 'add_layer': {
      const { at, durationFrames, name } = operation
      const shader = layerShader(work, operation, index)
      // No item ids are passed because the layer does not exist yet, so nothing can read it back.
      const params = paramsFor(shader, operation)
      checkBoundInputs(shader, params)
      work.steps.push({ type: 'add_layer', shaderId: shader.id, params, at, durationFrames, name })
      return
    }
    case 'set_values':
      planValues(work, operation)
      return
    case 'set_transition': {
      const target = transitionTarget(operation)
      const shader = findWorkShader(work, operation, index)
      if (shader.kind !== 'transition') refuseKind(shader, true)
      // Just control values are taken, as checkDeclarations keeps layer inputs out of transition
      // shaders.
      const params = checkControlValues(shader, operation.values)
      const { durationFrames } = operation
      work.steps.push({ type: 'set_transition', target, shaderId: shader.id, params, durationFrames })
      return
    }
    case 'duplicate': {
      const shader = findWorkShader(work, operation, index)
      const { name = cutText(`${shader.name} copy`, 64), forItemId } = operation
      // The copy joins the map under its own id but not the compile set, since its code is the
      // same as that of the shader it came from.
      const copy = { ...shader, id: newId(), name }
      work.shaders.set(copy.id, copy)
      const item = forItemId === undefined ? undefined : editableClip(forItemId)
      const step = { shaderId: shader.id, newId: copy.id, name, ...(item && { forItemId: item.id }) }
      work.steps.push({ type: 'duplicate', ...step })
      return
    }
    case 'remove':
      planRemoval(work, operation, index)
  }
}

/** Changed shaders may ask for a layer that their uses do not name yet. */
export function checkUsesAfter(work: ShaderWork): void {
  // An update followed by a remove leaves no uses to check, so such shaders are skipped.
  const removed = new Set(work.steps.flatMap((step) => (step.type === 'remove' ? step.shaderId : [])))
  for (const step of work.steps) {
    if (step.type !== 'update' || removed.has(step.definition.id)) continue
    const { definition, renamed } = step
    for (const use of shaderEffectUses(definition.id)) {
      // Stored params still carry the old input names. If the update renames input a to b, the
      // layer stored under a is looked up as b, as it will be after the commit.
      const params: EffectValues = Object.fromEntries(
        Object.entries(use.params).map(([name, value]) => [renamed.inputs[name] ?? name, value]),
      )
      // The whole list is searched, so a set_values step counts whether it stands before or after
      // the update. Where several set the same input, the last one wins.
      for (const other of work.steps) {
        if (other.type !== 'set_values' || other.itemId !== use.itemId) continue
        if (other.effectId === use.effectId) Object.assign(params, other.params)
      }
      const input = firstUnboundInput(definition, params)
      if (!input) continue
      const { label } = ItemsStore.getState().itemById.get(use.itemId) ?? {}
      const at = work.sourceOf.get(definition.id) ?? 0
      // The other refusals point inside the operation being planned. This check runs over the
      // whole call, so its pointer has to name the operation itself.
      refuseField({
        code: 'input_not_bound',
        pointer: `/operations/${at}/inputs/${input}`,
        message: `${definition.name} is used on ${outsideText(label || use.itemId)}, which binds no layer for its input ${input}.`,
        hint: 'Bind it there with set_values inputs in the same call, or make the input required: false.',
      })
    }
  }
}

function planApply(work: ShaderWork, operation: Operation<'apply'>, index: number): void {
  const shader = layerShader(work, operation, index)
  const layers = distinctLayers(operation.itemIds)
  if (!layers.every(drawsPicture)) {
    refuseInvalid(
      'Shaders apply to visual or adjustment layers, and to groups that draw their layers as one.',
    )
  }
  // A layer with 31 effects can take one more; one with 32 is refused, and with it the whole
  // operation, even if the other layers have room.
  if (layers.some(({ effects = [] }) => effects.length >= MAX_EFFECTS)) {
    refuseInvalid('This layer already has 32 effects.')
  }
  const itemIds = layers.map(({ id }) => id)
  // The target layers go along so that an input that reads any of them back is refused. One set of
  // params serves every layer.
  const params = paramsFor(shader, operation, itemIds)
  checkBoundInputs(shader, params)
  work.steps.push({ type: 'apply', shaderId: shader.id, itemIds, params, at: operation.at })
}

function planValues(work: ShaderWork, operation: Operation<'set_values'>): void {
  const { id: itemId, effects } = editableClip(operation.itemId)
  const { effectId } = operation
  const type = effects?.find(({ id }) => id === effectId)?.effect.gpuEffectType
  // A missing effect, one that no shader draws, and one whose shader an earlier step removes end
  // in the same refusal. The shader comes from the work, so values are checked against the
  // controls as updates earlier in the call left them.
  const shader = presentShader(work, shaderIdOfEffectType(type ?? '') ?? '')
  if (!shader) {
    refuseField({
      code: 'missing_reference',
      pointer: '/effectId',
      message: `${clipName(itemId)} has no shader effect ${cutText(effectId, MAX_SHOWN)}.`,
      hint: 'Read inspect_finishing for its effects; built-in ones change with update_effect.',
    })
  }
  // These params hold just what the operation names, so unbound inputs are not checked here: the
  // rest may already be stored on the effect.
  work.steps.push({ type: 'set_values', itemId, effectId, params: paramsFor(shader, operation, [itemId]) })
}

function planRemoval(work: ShaderWork, operation: Operation<'remove'>, index: number): void {
  const { id, name } = findWorkShader(work, operation, index)
  const { detach } = operation
  // Steps planned earlier in this call would use the shader too, although the stores do not show
  // them yet.
  const planned = work.steps.filter(
    (step) =>
      ['apply', 'add_layer', 'set_transition'].includes(step.type) &&
      'shaderId' in step &&
      step.shaderId === id,
  )
  // One stored effect, one stored transition and one planned apply make 3. A planned apply counts
  // once, however many layers it names.
  const uses = shaderEffectUses(id).length + shaderTransitionUses(id).length + planned.length
  if (uses > 0 && !detach) {
    refuseField({
      code: 'shader_in_use',
      pointer: '/shaderId',
      message: `${name} is in use ${uses === 1 ? 'once' : `${uses} times`}.`,
      hint: 'Set detach to remove it together with its uses.',
    })
  }
  // Once this step is pushed, presentShader hides the shader from later operations.
  work.steps.push({ type: 'remove', shaderId: id, detach })
}

function paramsFor(
  shader: CustomShaderDefinition,
  { values, inputs }: Pick<Operation<'apply'>, 'values' | 'inputs'>,
  ownItemIds?: readonly string[],
): EffectValues {
  // Controls and inputs share one flat record keyed by name; an input would overwrite a control of
  // the same name.
  return { ...checkControlValues(shader, values), ...checkLayerInputs(shader, inputs, ownItemIds) }
}

function layerShader(
  work: ShaderWork,
  operation: Operation<'apply' | 'add_layer'>,
  index: number,
): CustomShaderDefinition {
  const shader = findWorkShader(work, operation, index)
  return shader.kind === 'transition' ? refuseKind(shader, false) : shader
}

/**
 * The never return type lets layerShader use the call as a branch of its result.
 */
function refuseKind({ name, kind }: CustomShaderDefinition, forTransition: boolean): never {
  const rule = forTransition
    ? 'set_transition needs a transition shader'
    : 'only effect and generator shaders go on layers'
  return refuseField({
    code: 'kind_mismatch',
    pointer: '/shaderId',
    message: `${name} is a ${kind} shader; ${rule}.`,
    hint: forTransition
      ? 'Create one with kind transition (fn transition() -> vec4f).'
      : 'Draw a transition shader with set_transition.',
  })
}

function transitionTarget({
  transitionId,
  leftItemId,
  rightItemId,
  durationFrames,
}: Operation<'set_transition'>): TransitionTarget {
  // An existing transition is named by its id alone, and a new one by the two clips at a cut.
  // Mixing the two is refused rather than giving one of them priority.
  if (transitionId !== undefined) {
    if (leftItemId !== undefined || rightItemId !== undefined) {
      refuseField({
        code: 'invalid_target',
        pointer: '/transitionId',
        message: 'Give transitionId, or leftItemId and rightItemId, not both.',
      })
    }
    const ids = TransitionsStore.getState().transitions.map(({ id }) => id)
    if (ids.includes(transitionId)) return { transitionId }
    const suggestion = nearest(transitionId, ids)
    refuseField({
      code: 'not_found',
      pointer: '/transitionId',
      message: `No transition ${cutText(transitionId, MAX_SHOWN)} on the open timeline.`,
      hint: 'Read the clips’ transitions with inspect_finishing.',
      ...(suggestion && { suggestion }),
    })
  }
  if (leftItemId === undefined || rightItemId === undefined) {
    refuseField({
      code: 'invalid_target',
      pointer: leftItemId === undefined ? '/leftItemId' : '/rightItemId',
      message: 'Give transitionId, or both leftItemId and rightItemId.',
    })
  }
  const left = findClip(leftItemId)
  const right = findClip(rightItemId)
  // The order of the clips matters. If the left one ends at frame 120, the right one must start at
  // exactly 120; a gap, an overlap or swapped clips are refused.
  if (left.trackId !== right.trackId || itemEnd(left) !== right.from) {
    refuseField({
      code: 'not_adjacent',
      pointer: '/rightItemId',
      message: `${outsideText(right.label)} does not start where ${outsideText(left.label)} ends on the same track.`,
      hint: 'A transition joins two clips that meet at a cut.',
    })
  }
  // Without a duration this is false, and spreading false adds no key.
  const length = durationFrames !== undefined && { durationInFrames: durationFrames }
  return { leftClipId: left.id, rightClipId: right.id, ...length }
}
