import type { AudioEffectDefinition, AudioEffectParameter } from '@quobrix/agent-core/catalogue/audio-effects'
import { type EasingId, easingDefinition } from '@quobrix/agent-core/catalogue/easings'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { interfaceLanguage, translate } from '@/base/translate'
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
  return custom ? name : translate(`effects.names.${id}`, { defaultValue: name })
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
    return translate('effects.params.meshPoint', {
      defaultValue: label,
      row: Number(row) + 1,
      column: Number(column) + 1,
      axis,
    })
  }
  const defaultValue = translate(`effects.params.${param}`, { defaultValue: label })
  return translate(`effects.paramsOf.${id}.${param}`, { defaultValue })
}

export function effectParamOptions(
  { id, custom }: GpuEffectDefinition,
  { options = [] }: EffectParamSpec,
): { value: string; label: string }[] {
  if (custom) return [...options]
  return options.map(({ value, label }) => {
    const defaultValue = translate(`effects.options.${value}`, { defaultValue: label })
    return { value, label: translate(`effects.optionsOf.${id}.${value}`, { defaultValue }) }
  })
}

export function transitionName({ id, label }: TransitionDefinition): string {
  return translate(`transitions.names.${id}`, { defaultValue: label })
}

export function transitionDescription({ id, description }: TransitionDefinition): string {
  return translate(`transitions.descriptions.${id}`, { defaultValue: description })
}

export function transitionParameterLabel({ key, label }: TransitionParameter): string {
  return translate(`transitions.params.${key}`, { defaultValue: label })
}

export function audioEffectTexts({ type, label, description }: AudioEffectDefinition): {
  name: string
  description: string
} {
  return {
    name: translate(`audioEffects.names.${type}`, { defaultValue: label }),
    description: translate(`audioEffects.descriptions.${type}`, { defaultValue: description }),
  }
}

export function audioEffectParamLabel({ key, label }: AudioEffectParameter): string {
  return translate(`audioEffects.params.${key}`, { defaultValue: label })
}

export function captionStyleName({ id, label }: { id: string; label: string }): string {
  return translate(`captionStyles.names.${id}`, { defaultValue: label })
}

export function captionStyleDescription({ id, description }: CaptionRecipe): string {
  return translate(`captionStyles.descriptions.${id}`, { defaultValue: description })
}

export function textStyleName({ id, label }: TextStylePreset): string {
  return translate(`textStyles.names.${id}`, { defaultValue: label })
}

export function libraryShaderTexts({ id, name, description = '' }: LibraryShader): {
  name: string
  description: string
} {
  return {
    name: translate(`shaderLibrary.names.${id}`, { defaultValue: name }),
    description: translate(`shaderLibrary.descriptions.${id}`, { defaultValue: description }),
  }
}

const TOOL_NAMES = / \((?:set_\w+ \w+|shapeMorph)\)/

/** What a number does, in the inspector's tooltips; empty where its name says all. */
export function propertyHint(property: string): string {
  // The English sentences stand in the catalogue that agents read too.
  const description = interfaceLanguage() === 'en' ? propertyDefinition(property)?.description : undefined
  const defaultValue = description?.replace(TOOL_NAMES, '') ?? ''
  return translate(`keyframes.hints.${property}`, { defaultValue })
}

/** An axis of a variable typeface. */
export function fontAxisName(tag: string): string {
  return translate(`keyframes.fontAxes.${tag}`, { defaultValue: tag })
}

export function easingName(id: EasingId): string {
  const { label } = easingDefinition(id)!
  const [, direction, family] = /^ease-(in-out|in|out)-(?!out$)(\w+)$/.exec(id) ?? []
  if (!family) return translate(`timeline.keyframeEditor.easing.${id}`, { defaultValue: label })
  return translate('presets.ease.curve', {
    defaultValue: label,
    family: translate(`presets.ease.families.${family}`),
    direction: translate(`presets.ease.directions.${direction}`),
  })
}
