/*
 * Turns a property key into the words shown for its row. The key is parsed, and its kind decides
 * which text is looked up; where that yields nothing, the lane label made from the key stands in.
 * The full label adds the effect's name to the short one, and some kinds borrow the label of
 * another property by calling back into it.
 */
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { laneLabelOf } from '@/animation/properties/lane-labels'
import { type TextKey, translate, translateOr } from '@/base/translate'
import { getGpuEffect } from '@/document/core/effect-registry'
import { effectName, effectParamLabel, fontAxisName } from '@/locales/catalogue-names'

/** What a row is called anywhere. */
export function keyframePropertyLabel(property: string): string {
  const parsed = parsePropertyKey(property)
  const param = keyframePropertyShortLabel(property)
  if (parsed?.kind !== 'effect') return param
  const effect = getGpuEffect(parsed.effectType)
  // The name goes in front only if the effect is registered and knows the parameter: "Blur:
  // Radius", but plain "amount" for an unknown effect.
  return effect?.params[parsed.param] ? `${effectName(effect)}: ${param}` : param
}

/** What it is called where the group above it already names the effect. */
export function keyframePropertyShortLabel(property: string): string {
  const parsed = parsePropertyKey(property)
  // Both a key that cannot be parsed and a kind without words end at the lane label.
  return (parsed && wordsOf(property, parsed)) ?? laneLabelOf(property)
}

/** Undefined where the key's own names are all that there is to say. */
function wordsOf(property: string, parsed: PropertyKey): string | undefined {
  switch (parsed.kind) {
    case 'effect': {
      const effect = getGpuEffect(parsed.effectType)
      const spec = effect?.params[parsed.param]
      // Undefined for an unknown effect or parameter, which sends the caller to its fallback.
      return spec && effectParamLabel(effect, parsed.param, spec)
    }
    case 'number':
    case 'discrete':
    case 'color':
    case 'vector':
      // The whole property key is looked up, and the lane label stands in where it has no text.
      return translateOr(`keyframes.properties.${property}`, laneLabelOf(property))
    case 'listField':
      // Indexes count from 0 and labels from 1, so gradientStop:0:position reads "Stop 1:
      // Position".
      return `${translate(LIST_ENTRIES[parsed.list], { number: parsed.index + 1 })}: ${fieldWord(parsed.field)}`
    case 'listColor':
      return `${translate(LIST_ENTRIES[parsed.list], { number: parsed.index + 1 })}: ${translate('common.color')}`
    case 'settingField':
      return `${translate(SETTINGS[parsed.setting])}: ${fieldWord(parsed.field)}`
    case 'textAnimator':
      // A selector id means that the field belongs to a selector of the animator, whose texts are
      // kept apart from those of the animator's own properties.
      return parsed.selectorId ? selectorWord(parsed.field) : animatorWord(parsed.field)
    case 'fontAxis':
      return fontAxisName(parsed.tag)
    case 'pathVertex':
      return translateOr(`keyframes.lanes.${parsed.component}`, parsed.component, {
        number: parsed.index + 1,
      })
    case 'puppetPin':
      return `${translate('keyframes.lanes.puppetPin')} ${parsed.axis.toUpperCase()}`
    case 'audioMix':
    case 'behaviourProgress':
    case 'rigIk':
    case 'rigParent':
      return translate(`keyframes.lanes.${parsed.kind}`)
    case 'modelMaterial':
      // The field is itself a property key, so it goes through the full label again.
      return `${parsed.material}: ${keyframePropertyLabel(parsed.field)}`
    case 'graphicControl':
      return translate('keyframes.lanes.graphicControl', { name: parsed.controlId })
  }
}

/**
 * The record is typed by the lists a key can name, so a new one does not compile until it has a
 * text here.
 */
const LIST_ENTRIES: Record<Extract<PropertyKey, { kind: 'listField' }>['list'], TextKey> = {
  gradientStop: 'editor.shapePaints.stop',
  extraFill: 'editor.shapePaints.extraFill',
  extraStroke: 'editor.shapePaints.extraStroke',
  shapeOperator: 'keyframes.lanes.shapeOperator',
  shapeBoolean: 'keyframes.lanes.shapeBoolean',
}

const SETTINGS: Record<Extract<PropertyKey, { kind: 'settingField' }>['setting'], TextKey> = {
  shapeRepeater: 'editor.shapeOperators.repeater',
  shapeMorph: 'editor.shapeOperators.morph',
}

/** The properties that lend their words to what the inspector's shape rows do not name. */
const FIELD_PROPERTIES: Readonly<Record<string, string>> = {
  position: 'position',
  opacity: 'opacity',
  dash: 'strokeDash',
  gap: 'strokeGap',
  dashOffset: 'strokeDashOffset',
}

/**
 * Fields in FIELD_PROPERTIES take the label of a whole property, as dash does that of strokeDash.
 * Others are looked up by name and read as that name where there is no text.
 */
function fieldWord(field: string): string {
  const property = FIELD_PROPERTIES[field]
  return property ? keyframePropertyLabel(property) : translateOr(`editor.shapeOperators.${field}`, field)
}

function animatorWord(field: string): string {
  // Splits a field with an axis, so both axes share one text: positionX gives position and X, and
  // the axis is put back after the translated name. A field that does not match leaves both parts
  // undefined and is looked up whole.
  const [, pair, axis] = /^(position|scale|anchorPoint)([XY])$/.exec(field) ?? []
  const name = translateOr(`textAnimators.properties.${pair ?? field}`, field)
  return axis ? `${name} ${axis}` : name
}

function selectorWord(field: string): string {
  // A setting without a text reads as its own field name.
  return translateOr(`textAnimators.selectorSettings.${field}`, field)
}
