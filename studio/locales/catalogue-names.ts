import { type EasingId, easingDefinition } from '@quobrix/agent-core/catalogue/easings'
import { translate } from '@/base/translate'
import type {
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
      ...{ row: Number(row) + 1, column: Number(column) + 1, axis },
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
