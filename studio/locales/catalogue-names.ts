import type { AudioEffectDefinition, AudioEffectParameter } from '@quobrix/agent-core/catalogue/audio-effects'
import { type EasingId, easingDefinition } from '@quobrix/agent-core/catalogue/easings'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { interfaceLanguage, translate, translateOr } from '@/base/translate'
import type {
  CaptionRecipe,
  EffectParamSpec,
  GpuEffectDefinition,
  TransitionDefinition,
  TransitionParameter,
} from '@/document/records'
import type { TextStylePreset } from '@/document/values/text-style-preset-list'
import type { LibraryShader } from '@/gpu/records'

/** What people choose from is written in English where it is defined; the other languages know it by its id. */

/** The name of a shader of the project is the person's own. */
export function effectName({ id, name, custom }: GpuEffectDefinition): string {
  return custom ? name : translateOr(`effects.names.${id}`, name)
}

/** One key serves several effects; those that call it otherwise have a text of their own. */
export function effectParamLabel(
  { id, custom }: GpuEffectDefinition,
  param: string,
  { label }: EffectParamSpec,
): string {
  if (custom) return label
  const point = /^mesh(\d)(\d)([XY])$/.exec(param)
  if (point) {
    const [, row, column, axis] = point
    return translateOr('effects.params.meshPoint', label, {
      row: Number(row) + 1,
      column: Number(column) + 1,
      axis,
    })
  }
  const english = translateOr(`effects.params.${param}`, label)
  return translateOr(`effects.paramsOf.${id}.${param}`, english)
}

export function effectParamOptions(
  { id, custom }: GpuEffectDefinition,
  { options = [] }: EffectParamSpec,
): [value: string, name: string][] {
  return options.map(({ value, label }) => {
    if (custom) return [value, label]
    const english = translateOr(`effects.options.${value}`, label)
    return [value, translateOr(`effects.optionsOf.${id}.${value}`, english)]
  })
}

export function transitionName({ id, label }: TransitionDefinition): string {
  return translateOr(`transitions.names.${id}`, label)
}

export function transitionDescription({ id, description }: TransitionDefinition): string {
  return translateOr(`transitions.descriptions.${id}`, description)
}

export function transitionParameterLabel({ key, label }: TransitionParameter): string {
  return translateOr(`transitions.params.${key}`, label)
}

export function audioEffectTexts({ type, label, description }: AudioEffectDefinition): {
  name: string
  description: string
} {
  return {
    name: translateOr(`audioEffects.names.${type}`, label),
    description: translateOr(`audioEffects.descriptions.${type}`, description),
  }
}

export function audioEffectParamLabel({ key, label }: AudioEffectParameter): string {
  return translateOr(`audioEffects.params.${key}`, label)
}

export function captionStyleName({ id, label }: { id: string; label: string }): string {
  return translateOr(`captionStyles.names.${id}`, label)
}

export function captionStyleDescription({ id, description }: CaptionRecipe): string {
  return translateOr(`captionStyles.descriptions.${id}`, description)
}

export function textStyleName({ id, label }: TextStylePreset): string {
  return translateOr(`textStyles.names.${id}`, label)
}

export function libraryShaderTexts({ id, name, description = '' }: LibraryShader): {
  name: string
  description: string
} {
  return {
    name: translateOr(`shaderLibrary.names.${id}`, name),
    description: translateOr(`shaderLibrary.descriptions.${id}`, description),
  }
}

/** Names of tools, and advice. */
const FOR_AGENTS = / \((?:set_\w+ \w+|shapeMorph)\)| Animate this, never [^.]+\./

/** What a number does, in the inspector's tooltips; empty where its name says all. */
export function propertyHint(property: string): string {
  // The English sentences stand in the catalogue that agents read too.
  const description = interfaceLanguage() === 'en' ? propertyDefinition(property)?.description : undefined
  const english = description?.replace(FOR_AGENTS, '') ?? ''
  return translateOr(`keyframes.hints.${property}`, english)
}

/** An axis of a variable typeface. */
export function fontAxisName(tag: string): string {
  return translateOr(`keyframes.fontAxes.${tag}`, tag)
}

export function easingLabel(id: EasingId): string {
  const { label } = easingDefinition(id)!
  const [, direction, family] = /^ease-(in-out|in|out)-(?!out$)(\w+)$/.exec(id) ?? []
  // Only curves without a family have names of their own.
  if (!family) return translateOr(`timeline.keyframeEditor.easing.${id as string}`, label)
  return translate('presets.ease.curve', {
    family: translateOr(`presets.ease.families.${family}`, family),
    direction: translateOr(`presets.ease.directions.${direction}`, String(direction)),
  })
}

/** Details come in English, as those of the compiler do; a sentence in the person's language stands before them. */
export function shaderFaultText({ code = '', message = '' }: { code?: string; message?: string }): string {
  const sentence = translateOr(`shaderFaults.${code}`, '')
  return sentence ? `${sentence} ${message}` : message
}
