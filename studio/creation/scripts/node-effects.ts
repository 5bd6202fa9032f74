/*
 * Checks the effects that plan nodes carry and turns the references animations make to them into
 * stored property keys. Both passes name an effect through effectNameOf, so the name tested for
 * duplicates is the same one a reference is matched against. Problems are collected as issues with
 * a pointer into the plan, not thrown, so one pass can report several. The resolving pass returns
 * a new plan and leaves a reference it cannot resolve as it was written.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { getGpuEffect, gpuEffectRegistry } from '@/document/core/effect-registry'
import { isAnimatableEffectParam } from '@/document/values/effect-params'
import { checkEffectParam, tellUnknownParam } from '@/effects/param-checks'
import type { PlanIssue } from '../records'
import type { PlanCall } from './call-schema'
import type { PlanNode, ScenePlan } from './plan-schema'

type NodeEffect = NonNullable<PlanNode['effects']>[number]

const TAKES_EFFECTS: readonly PlanNode['kind'][] = [
  ...(['text', 'shape', 'image', 'video', 'svg', 'group', 'precomp'] as const),
]
const REFERENCE = /^effect:([^:]+):([^:]+)$/

/** The name by which a script's keys find the effect, and the entry's id. */
export function effectNameOf({ id, type }: NodeEffect, at: number): string {
  // Without an id, the name comes from the type and the one-based position among all of the node's
  // effects: type “a.b” in second place becomes “a-b-2”. The replacement also removes colons,
  // which REFERENCE uses as separators.
  return id ?? `${type.replace(/[^\w-]/g, '-')}-${at + 1}`
}

export function checkNodeEffects(node: PlanNode, index: number): PlanIssue[] {
  const { id, kind, effects = [] } = node
  if (effects.length === 0) return []
  const place = `/nodes/${index}/effects`
  if (!TAKES_EFFECTS.includes(kind)) {
    const message = `Effects go on text, shape, image, video, svg, group and precomp nodes; “${id}” is a ${kind}.`
    return [{ pointer: place, message }]
  }
  // Svg is in TAKES_EFFECTS, so the extruded case needs its own refusal after the check by kind.
  if (node.kind === 'svg' && node.extrude) {
    const message = `An extruded svg’s solids are lit one by one, not drawn as one picture, so “${id}” takes no effects: put it in a precomp and give the precomp the effects.`
    return [{ pointer: place, message }]
  }
  const names = new Set<string>()
  return effects.flatMap((effect, at): PlanIssue[] => {
    const { type, params } = effect
    const name = effectNameOf(effect, at)
    const issues: PlanIssue[] = []
    // Derived names count too: an id “blur-2” on the first entry clashes with a second entry of
    // type “blur” that has no id.
    if (names.has(name)) {
      issues.push({ pointer: `${place}/${at}/id`, message: `“${id}” has two effects called ${name}.` })
    }
    names.add(name)
    const definition = getGpuEffect(type)
    if (!definition) {
      const meant = nearest(type, [...gpuEffectRegistry.keys()])
      const advice = meant
        ? `Did you mean ${meant}?`
        : 'list_finishing_options with the category effects has them.'
      const message = `${type} is not an effect. ${advice}`
      // Without a definition there are no parameters to check against, so this entry ends here,
      // keeping a duplicate-name issue found above.
      return [...issues, { pointer: `${place}/${at}/type`, message }]
    }
    for (const [param, value] of Object.entries(params)) {
      // Own keys only, so a parameter named like an inherited member, such as “toString”, counts
      // as unknown.
      const isKnown = Object.hasOwn(definition.params, param)
      const message = isKnown
        ? checkEffectParam(param, definition.params[param]!, value)
        : tellUnknownParam(type, param, definition.params)
      if (message) issues.push({ pointer: `${place}/${at}/params/${param}`, message })
    }
    return issues
  })
}

/** `effect:<name>:<param>` of a call as the key under which the parameter is stored. */
export function resolveEffectPropertyRefs(plan: ScenePlan): { plan: ScenePlan; issues: PlanIssue[] } {
  const nodeById = new Map(plan.nodes.map((node) => [node.id, node]))
  const issues: PlanIssue[] = []
  const resolve = (node: string, property: string, pointer: string): string => {
    // An ordinary property does not match, leaves both parts undefined and passes through
    // unchanged.
    const [, name, param] = REFERENCE.exec(property) ?? []
    if (name === undefined || param === undefined) return property
    const effect = nodeById.get(node)?.effects?.find((entry, at) => effectNameOf(entry, at) === name)
    if (!effect) issues.push({ pointer, message: `“${node}” has no effect called ${name}.` })
    else if (isAnimatableEffectParam(effect.type, param)) return effectPropertyKey(effect.type, name, param)
    else issues.push({ pointer, message: `${param} of ${effect.type} does not animate.` })
    return property
  }
  const animations = plan.animations.map((call, at): PlanCall => {
    if (call.recipe === 'keyframes' || call.recipe === 'expression') {
      return { ...call, property: resolve(call.node, call.property, `/animations/${at}/property`) }
    }
    if (call.recipe !== 'behaviour') return call
    const pointer = `/animations/${at}/behaviour/targetProperty`
    const targetProperty = resolve(call.node, call.behaviour.targetProperty, pointer)
    return { ...call, behaviour: { ...call.behaviour, targetProperty } }
  })
  return { plan: { ...plan, animations }, issues }
}
