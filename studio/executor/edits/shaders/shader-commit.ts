/*
 * Puts planned shader steps into words and carries them out. describeStep only reads the work
 * record and serves the plan shown beforehand; applyStep runs at commit, calls the matching shader
 * command and appends ids to the outcome that the steps of a batch share. Drawing a transition is
 * the one step here that can still refuse, since the length the clips allow is known only once it
 * is made.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { findTransition, transitionBetween } from '@/document/core/transitions-store'
import type { Canvas } from '@/document/records'
import { labelFromName } from '@/document/values/custom-shader'
import {
  addShaderLayer,
  applyShader,
  duplicateShader,
  registerShader,
  removeShader,
  setShaderValues,
  setTransitionShader,
  updateShader,
} from '@/gpu/shaders/shader-commands'
import { refuseField } from '../refusals'
import { type ShaderEdit, type ShaderWork, shaderName } from './shader-work'

type Step<Type extends ShaderEdit['type']> = Extract<ShaderEdit, { type: Type }>

/** What the receipt tells. */
export interface ShaderOutcome {
  updated: object[]
  effects: object[]
  layers: object[]
  transitions: object[]
  duplicated: object[]
  removed: object[]
}

export function describeStep(step: ShaderEdit, work: ShaderWork): string {
  switch (step.type) {
    case 'create': {
      const { kind, name, form, origin } = step.definition
      // Code in the function form counts as written for the project; any other form is described
      // as an import, with its licence or a remark that it is unknown.
      if (form === 'function') return `Create the ${kind} shader “${name}”.`
      return `Import the ${kind} shader “${name}” (${origin?.license ?? 'licence unknown'}).`
    }
    case 'update':
      return `Change the shader “${step.definition.name}”.`
    case 'apply': {
      const { length } = step.itemIds
      return `Apply “${shaderName(work, step.shaderId)}” to ${counted(length, 'layer')}.`
    }
    case 'add_layer':
      return `Add a “${shaderName(work, step.shaderId)}” shader layer.`
    case 'set_values':
      // An empty set of values would leave a gap in the sentence, so it reads “Set nothing”.
      return `Set ${Object.keys(step.params).map(labelFromName).join(', ') || 'nothing'} on a shader effect.`
    case 'set_transition': {
      // The target is either an existing transition, by its id, or a pair of clips at a cut. Only
      // the shape of the target tells them apart.
      const what = 'transitionId' in step.target ? 'a transition' : 'a new transition at a cut'
      return `Draw ${what} with “${shaderName(work, step.shaderId)}”.`
    }
    case 'duplicate':
      return `Copy the shader as “${step.name}”${step.forItemId ? ' for one layer' : ''}.`
    case 'remove':
      return `Remove the shader${step.detach ? ' and its effects' : ''}.`
  }
}

export function applyStep(step: ShaderEdit, canvas: Canvas, outcome: ShaderOutcome): void {
  switch (step.type) {
    // Registers the shader without an entry in the outcome; created shaders appear there only
    // through steps that use them.
    case 'create':
      registerShader(step.definition)
      return
    case 'update': {
      const { definition, renamed } = step
      outcome.updated.push({ shaderId: definition.id, ...updateShader(definition, renamed) })
      return
    }
    case 'apply': {
      const { shaderId, itemIds, params, at } = step
      const effects = applyShader(itemIds, shaderId, params, at)
      // Effects are matched to layers by position, so applyShader has to return them in the order
      // of itemIds. For b and late, the second effect is reported with late.
      outcome.effects.push(
        ...effects.map(({ id }, index) => ({ itemId: itemIds[index], effectId: id, shaderId })),
      )
      return
    }
    case 'add_layer': {
      const { shaderId, params, at, durationFrames: durationInFrames, name } = step
      const { item, effect } = addShaderLayer({ shaderId, canvas, params, at, durationInFrames, name })
      outcome.layers.push({ itemId: item.id, effectId: effect.id, shaderId })
      return
    }
    case 'set_values':
      setShaderValues(step.itemId, step.effectId, step.params)
      return
    case 'set_transition':
      outcome.transitions.push({ transitionId: drawTransition(step), shaderId: step.shaderId })
      return
    case 'duplicate':
      duplicateShader(step.shaderId, step.newId, step.name, step.forItemId)
      outcome.duplicated.push({ from: step.shaderId, to: step.newId })
      return
    case 'remove':
      // The removal runs while this entry is being built, and its return value becomes
      // effectsRemoved.
      outcome.removed.push({
        shaderId: step.shaderId,
        effectsRemoved: removeShader(step.shaderId, step.detach),
      })
  }
}

/** A transition that was there keeps its length. */
function drawTransition({ target, shaderId, params, durationFrames }: Step<'set_transition'>): string {
  // Must be read before the command below: afterwards a transition exists at the cut either way,
  // and a new one could no longer be told from an old one.
  const isNew = 'leftClipId' in target && !transitionBetween(target.leftClipId, target.rightClipId)
  const id = setTransitionShader(target, shaderId, params)
  const transition = id ? findTransition(id) : undefined
  // Covers both no id and an id that finds no transition. The refusal comes in the middle of the
  // edit, so its promise that nothing changed rests on runAgentEdit taking back the steps already
  // applied.
  if (!transition) {
    const summary = 'These clips cannot take a transition.'
    refuseField(
      {
        code: 'no_transition',
        pointer: '/operations',
        message: 'These clips cannot take a transition; nothing changed.',
      },
      summary,
    )
  }
  const { durationInFrames } = transition
  // Compares lengths only for a new transition with a requested length. If 20 frames were asked
  // for and it came out at 12, the step is refused instead of quietly keeping 12.
  if (isNew && durationFrames !== undefined && durationInFrames !== durationFrames) {
    refuseField(
      {
        code: 'insufficient_handle',
        pointer: '/operations',
        message: `The clips’ handles hold ${durationInFrames} frames, not ${durationFrames}; nothing changed.`,
      },
      'The clips hold too few frames for that transition.',
    )
  }
  return transition.id
}
