/*
 * Decides before a render whether its custom shaders can be drawn. Items and transitions are
 * reduced to a list of shader uses; an export then refuses missing things, has each shader
 * admitted by the device, and checks the tiling of each effect with its own parameters. A preview
 * stops after admission and reports nothing, as it may leave a shader out. The order goes from
 * cheap lookups to GPU work.
 */
import type { Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry, TimelineItem, Transition } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import type { CompiledShader } from '../records'
import { shaderTransitionKey, shaderTransitions } from '../transitions/shader-transitions'
import { CustomShaderError } from './custom-shader-error'
import { shaderTransitionIssue } from './custom-shaders'
import { ShaderAdmission } from './shader-admission'
import { firstUnboundInput } from './shader-inputs'

interface ShaderUse {
  shaderId: string
  /** Missing when the project lacks it. */
  shader?: CompiledShader
}

interface EffectUse extends ShaderUse {
  item: TimelineItem
  effect: EffectEntry['effect']
}

/**
 * Tries every custom shader that a render will draw. Call it before the first frame: an export throws for the first one that
 * its film would lack.
 */
export async function ensureCustomEffectsReady(
  device: GPUDevice | null,
  items: readonly TimelineItem[],
  { width, height }: Size,
  mode: 'preview' | 'export',
  transitions: readonly Transition[],
): Promise<void> {
  const effects = items.flatMap(shaderEffectsOf)
  const uses = [...effects, ...transitions.flatMap(shaderOfTransition)]
  // Later steps rely on this: `refuseMissing` takes the first use for its message.
  if (uses.length === 0) return
  if (mode === 'export') refuseMissing(uses, effects, device)
  if (!device) return

  const admission = ShaderAdmission.forDevice(device)
  // Uses without a shader fall away, and one used by ten items is tried once.
  const shaders = new Set(uses.flatMap(({ shader }) => shader ?? []))
  const reports = await Promise.all(
    [...shaders].map((shader) => admission.admit(shader, width, height, mode)),
  )
  if (mode === 'preview') return
  // Effects were listed before transitions, so the first refusal in this order belongs to an
  // effect if one was refused.
  const refused = reports.find(({ state }) => state !== 'ready')
  if (refused) {
    const { name, code = 'shader_not_ready', message = `${name} cannot render.` } = refused
    // The message should name the shader once: "Mist is too slow" stays, while "too slow" becomes
    // "Mist: too slow".
    const told = message.startsWith(name) ? message : `${name}: ${message}`
    throw new CustomShaderError(code, told, refused)
  }
  // Cost can depend on the parameters, so this goes by use and not by shader. The envelope is
  // awaited before the refusal is asked for.
  for (const { shader, effect } of effects) {
    // In an export `refuseMissing` has thrown for these already; the test narrows the type.
    if (!shader) continue
    await admission.prepareEnvelope(shader, effect.params)
    const refusal = admission.tilingRefusal(shader, effect.params, width, height)
    if (refusal) throw new CustomShaderError('shader_too_slow', refusal, shader.custom)
  }
}

/** Most projects have none, and need no GPU for them. */
export function usesCustomShaders(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
): boolean {
  return items.some((item) => shaderEffectsOf(item).length > 0) || transitions.some(isDrawnByShader)
}

/**
 * Throws for the first problem found. The GPU comes first, then effects without a shader, then
 * transitions, then unbound inputs.
 */
function refuseMissing(
  uses: readonly ShaderUse[],
  effects: readonly EffectUse[],
  device: GPUDevice | null,
): void {
  const refuse = (code: string, { shader, shaderId }: ShaderUse, problem: string) => {
    const custom = shader?.custom ?? { shaderId, name: `The shader "${shaderId}"` }
    throw new CustomShaderError(code, `${custom.name} ${problem}`, custom)
  }
  if (!device) refuse('gpu_required', firstOf(uses), 'needs a GPU to render, and none is available.')
  const missing = effects.find(({ shader }) => !shader)
  if (missing) refuse('shader_not_ready', missing, 'was not compiled before the export started.')
  // Effects without a shader have thrown above, so what is looked up here is a transition.
  for (const { shader, shaderId } of uses) {
    const issue = shader ? null : shaderTransitionIssue(shaderId)
    if (issue) throw new CustomShaderError(issue.code, issue.message, { shaderId })
  }
  for (const use of effects) {
    // The assertion holds because the search for missing effects has passed.
    const input = firstUnboundInput(use.shader!.custom, use.effect.params)
    if (input !== undefined) {
      refuse('input_not_bound', use, `on "${use.item.label}" needs a layer for its input "${input}".`)
    }
  }
}

function shaderEffectsOf(item: TimelineItem): EffectUse[] {
  return (item.effects ?? []).flatMap(({ enabled, effect }) => {
    const shaderId = shaderIdOfEffectType(effect.gpuEffectType)
    // An effect without an `enabled` field counts as switched on.
    if (enabled === false || shaderId === undefined) return []
    return [
      { item, effect, shaderId, shader: getGpuEffect(effect.gpuEffectType) as CompiledShader | undefined },
    ]
  })
}

function isDrawnByShader({ presentation }: Transition): boolean {
  return presentation === 'shader'
}

function shaderOfTransition(transition: Transition): ShaderUse[] {
  if (!isDrawnByShader(transition)) return []
  const { shaderId = '' } = transition
  // A use is kept when no definition is found, so that an export can refuse it instead of going on
  // without the transition.
  return [{ shaderId, shader: shaderTransitions.get(shaderTransitionKey(shaderId))?.definition }]
}
