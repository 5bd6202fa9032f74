/*
 * Decides which numbers and colours of a layer can be animated, which lanes an editor lists for
 * it, and what limits their values have. The catalogue gives the plain properties for a kind of
 * layer, and what the layer has switched on narrows them. List entries, effects, text animators,
 * rigs and graphic controls add keys built from their ids or places. Those keys are parsed again
 * when limits or colours are asked for, so the building and the parsing must agree on their form.
 * The tables lower down are filled on load, so the functions must not run before that.
 */
import { audioMixProperty } from '@quobrix/agent-core/catalogue/audio-effects'
import {
  COLOR_PROPERTY_DEFINITIONS,
  COLOR_PROPERTY_KEYS,
} from '@quobrix/agent-core/catalogue/color-properties'
import {
  numericProperty,
  PROPERTY_DEFINITIONS,
  type PropertyDefinition,
  propertyDefinition,
  STYLED,
} from '@quobrix/agent-core/catalogue/properties'
import {
  effectPropertyKey,
  LISTED_COLOR_LISTS,
  parsePropertyKey,
} from '@quobrix/agent-core/catalogue/property-keys'
import { SELECTOR_LIMITS } from '@quobrix/agent-core/catalogue/setting-limits'
import type { LayerKind } from '@quobrix/agent-core/records'
import { getGpuEffect } from '@/document/core/effect-registry'
import { is3DByType } from '@/document/core/item-rules'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { isAnimatableEffectParam } from '@/document/values/effect-params'
import { type FieldPath, plainFieldPath, readField } from '@/document/values/field-paths'
import { listPropertyKeysOf } from '@/document/values/list-keys'
import { isEffectParamActing } from '../values/effect-values'
import { laneIndexOf } from '../values/lane-index'
import { nestedLimits } from './nested-limits'
import { propertyAccess } from './property-access'
import { isVectorProperty, vectorPropertyOf } from './vector-components'

/**
 * A property as its kind of layer has it, with the conditions that a single layer must still meet.
 * `hasWhatItNeeds` checks them, so the list itself can be shared by all layers of the kind.
 */
export interface AnimatableKey {
  key: string
  /** Acts while the layer's 3D switch is on. */
  needs3D?: true
  /** The setting that must be switched on first. */
  needsFeature?: FieldPath
}

type Limits = [low: number, high: number]

/** The keys of a kind of layer, marked where they need something of the layer. */
export function animatableKeysForType(type: LayerKind): readonly AnimatableKey[] {
  // Depends on nothing but the kind, so it is worked out once and then shared. Nothing from a
  // single layer may be put in here.
  const known = keysByType.get(type)
  if (known) return known
  const keys = PROPERTY_DEFINITIONS.filter(({ appliesTo }) => appliesTo.includes(type)).map(
    (definition): AnimatableKey => {
      const feature = featureOf(definition)
      // Kinds that are 3D by nature have no switch to wait for, so they are not marked.
      const needs3D = THREE_D_GROUPS.has(definition.group) && !is3DByType({ type })
      return {
        key: definition.key,
        ...(needs3D && { needs3D }),
        ...(feature && { needsFeature: feature }),
      }
    },
  )
  keysByType.set(type, keys)
  return keys
}

/** Every number and colour that the layer can animate now, list entries and effect parameters included. */
export function animatablePropertiesOf(item: TimelineItem): string[] {
  // Filters the shared list by this layer's settings. The keys added below depend on its entries
  // and cannot be cached by kind.
  const own = animatableKeysForType(item.type)
    .filter((entry) => hasWhatItNeeds(item, entry))
    .map(({ key }) => key)
  // Missing lists count as empty, so a bare layer simply gets fewer keys. Vertices count only
  // while the shape is a path, even if another shape still carries some.
  return [
    ...own,
    ...(item.type === 'shape' && item.shapeType === 'path' ? pathKeysOf(item) : []),
    ...listPropertyKeysOf(item),
    ...effectKeysOf(item),
    ...Object.keys(item.fontAxes ?? {}).map((tag) => `fontAxis:${tag}`),
    ...textAnimatorKeysOf(item),
    ...(item.rig?.ik ? ['rigIk:weight'] : []),
    ...(item.rig?.parents ?? []).map(({ id }) => `rigParent:${id}:weight`),
    ...(item.puppet?.pins ?? []).flatMap(({ id }) => [`puppetPin:${id}:x`, `puppetPin:${id}:y`]),
    ...graphicControlKeysOf(item, 'number'),
    ...(item.audioEffects ?? []).map(({ id }) => audioMixProperty(id)),
    ...animatableColorKeys(item),
  ]
}

/** Whether the layer can animate it now, without a look at all that it can. */
export function canAnimate(item: TimelineItem, property: string): boolean {
  const own = animatableKeysForType(item.type).find(({ key }) => key === property)
  // A plain key is settled by its own conditions. Only the others, such as effect parameters, need
  // the full list to be built.
  return own ? hasWhatItNeeds(item, own) : animatablePropertiesOf(item).includes(property)
}

/** The lanes that an editor lists. */
export function visibleAnimatableProperties(item: TimelineItem, keyframes?: ItemKeyframes): string[] {
  const index = keyframes && laneIndexOf(keyframes)
  // Keys on the remap lane are what turns the remap on; without keyframes it counts as off.
  const isRemapped = index?.lanes.has('timeRemap') ?? false
  const listed = animatablePropertiesOf(item).filter((key) => {
    // A remap is listed only when keyed and when the layer does not play in reverse.
    if (key === 'timeRemap') return isRemapped && !item.isReversed
    // The speed ramp is listed only when keyed and only while no remap takes its place.
    return key !== 'speedRamp' || (index?.lanes.has(key) && !isRemapped)
  })
  if (!index) return listed
  const known = new Set(listed)
  // Gathers the keyed lanes of all three sorts: single numbers, pairs and values that switch
  // without steps between.
  const keyed = [...index.lanes.keys(), ...index.vectors.keys(), ...index.discrete.keys()]
  // Keeps keyed lanes in sight when their setting is off, such as `z` on a flat layer. Time lanes
  // are left out, or one hidden above would come back here. Names that do not parse are dropped.
  const extra = keyed.filter((key) => !known.has(key) && !isTimeLane(key) && parsePropertyKey(key))
  return [...listed, ...extra]
}

/** What the layer accepts for a number; null for other keys. */
export function propertyLimits(item: TimelineItem, key: string): Limits | null {
  const parsed = parsePropertyKey(key)
  switch (parsed?.kind) {
    case 'number':
      // Copied, so that a caller cannot change the catalogue's own limits.
      return [...numericProperty(key).limits]
    case 'effect': {
      const { effectType, effectId, param } = parsed
      const entry = item.effects?.find(({ id }) => id === effectId)
      const spec = getGpuEffect(effectType)?.params[param]
      const isMoving = isAnimatableEffectParam(effectType, param)
      // The effect must be on the layer, and the parameter must be a number that can be animated
      // and that acts with the effect's present settings. Otherwise the key has no limits.
      if (!entry || spec?.type !== 'number' || !isMoving || !isEffectParamActing(entry, param)) return null
      // A bound that the effect does not give stays open.
      return [spec.min ?? Number.NEGATIVE_INFINITY, spec.max ?? Number.POSITIVE_INFINITY]
    }
    case 'listField':
    case 'settingField':
      return nestedLimits(item, parsed)
    case 'textAnimator':
      return textAnimatorPropertyMeta(key)?.limits ?? null
    case 'graphicControl': {
      // A colour control has no range of numbers, and other kinds of layer have no scene to
      // search.
      if (item.type !== 'graphic' || parsed.isColor) return null
      const control = item.scene.controls.find(({ id }) => id === parsed.controlId)
      return control?.kind === 'number' ? [control.min, control.max] : null
    }
    case 'modelMaterial':
      // Takes the limits of the property that the material field is named after, or 0 to 1 if
      // there is none.
      return [...(propertyDefinition(parsed.field)?.limits ?? [0, 1])]
    case 'audioMix':
    case 'rigIk':
    case 'rigParent':
    case 'morph':
      return [0, 1]
    case 'puppetPin':
      return [-10, 10]
    case 'behaviourProgress':
      return [0, 100]
    case 'pathVertex':
      return [-100, 100]
    case 'fontAxis':
      return [-32_768, 32_767]
    default:
      return null
  }
}

/** Whether a link to `linkTarget` drives the lane: a link to the position drives x as well. */
export function propertyMatches(linkTarget: string, lane: string): boolean {
  // Works both ways: `position` matches `x` and `x` matches `position`. Two parts of one pair do
  // not match, as `x` leads to `position` and not to `y`.
  return linkTarget === lane || vectorPropertyOf(lane) === linkTarget || vectorPropertyOf(linkTarget) === lane
}

/** Both numbers, or both pairs. */
export function sameValueShape(a: string, b: string): boolean {
  // Keyframes can move between lanes only where this holds, as a pair does not fit a single
  // number: `position` goes with `scale` but not with `x`.
  return isVectorProperty(a) === isVectorProperty(b)
}

/** Reads a colour and tells who has it; null for a property that is no colour. */
export function colorPropertyReader(
  key: string,
): { read(item: TimelineItem): string | undefined; appliesTo: readonly LayerKind[] } | null {
  const parsed = parsePropertyKey(key)
  const access = propertyAccess(key)
  // The key must parse as a colour as well as have an accessor; an accessor alone would also let
  // numbers through.
  const appliesTo = parsed && colorKindsOf(key, parsed)
  if (!access || !appliesTo) return null
  return {
    appliesTo,
    read(item) {
      const value = access.read(item)
      // Anything but a string counts as no colour, which `animatableColorKeys` uses to leave out
      // colours that are not set.
      return typeof value === 'string' ? value : undefined
    },
  }
}

/** The colours that the layer shows and that can be keyed. */
export function animatableColorKeys(item: TimelineItem): string[] {
  // The key has the singular name and the place, the layer the plural: `extraFill:0:color` stands
  // for the first entry of `extraFills`. Only shapes are searched for them.
  const listed = LISTED_COLOR_LISTS.flatMap((list) => {
    const entries = item.type === 'shape' ? item[`${list}s`] : undefined
    return (entries ?? []).map((_, index) => `${list}:${index}:color`)
  })
  const keys = [...COLOR_PROPERTY_KEYS, ...listed, ...graphicControlKeysOf(item, 'color')]
  // All candidates pass the same test: the colour must apply to this kind of layer and have a
  // value on it now.
  return keys.filter((key) => {
    const reader = colorPropertyReader(key)
    return reader?.appliesTo.includes(item.type) && reader.read(item) !== undefined
  })
}

/**
 * `min` and `max` are the range of the slider, while `limits` is what a value may really be. The
 * two can differ widely, so values must be held to `limits`.
 */
export interface TextAnimatorPropertyMeta {
  property: string
  min: number
  max: number
  unit: string
  decimals: number
  limits: Limits
}

/** How a number of a text animator is shown and held; null for other keys. */
export function textAnimatorPropertyMeta(key: string): TextAnimatorPropertyMeta | null {
  const parsed = parsePropertyKey(key)
  if (parsed?.kind !== 'textAnimator') return null
  const { field, selectorId } = parsed
  // Selector and animator fields have separate tables, because the key alone tells which of the
  // two the field belongs to.
  const own = selectorId ? SELECTOR_FIELDS[field] : ANIMATOR_FIELDS[field]
  if (own) {
    const [min, max, unit] = own
    // Selector fields such as `amount` are held to their slider. Animator fields and the open
    // selector fields may go far past it: `positionX` slides from -500 to 500 but accepts up to
    // 100000 either way.
    return {
      property: field,
      min,
      max,
      unit,
      decimals: 1,
      limits: selectorId && !OPEN_SELECTOR_FIELDS.has(field) ? [min, max] : [...WIDE_LIMITS],
    }
  }
  // Fields in neither table, such as `rotation`, borrow the layer property of the same name.
  const definition = propertyDefinition(field)
  if (!definition) return null
  const { min, max, unit, decimals, limits } = definition
  // Shows one or two decimals, never more or fewer: a definition with 0 gives 1, one with 3 gives
  // 2.
  return { property: field, min, max, unit, decimals: decimals >= 2 ? 2 : 1, limits: [...limits] }
}

/**
 * Lives as long as the module and is never cleared, which is fine as there are only so many kinds
 * of layer.
 */
const keysByType = new Map<LayerKind, readonly AnimatableKey[]>()

const THREE_D_GROUPS: ReadonlySet<string> = new Set(['transform3d', 'material', 'geometry'])

const WIDE_LIMITS: Limits = [-100_000, 100_000]

type FieldRange = readonly [min: number, max: number, unit: string]

/**
 * Slider ranges only; the values themselves are held to `WIDE_LIMITS`. Adding a field here also
 * offers it for animation, since the names below are built from these keys.
 */
const ANIMATOR_FIELDS: Readonly<Record<string, FieldRange>> = {
  positionX: [-500, 500, 'px'],
  positionY: [-500, 500, 'px'],
  positionZ: [-2000, 2000, 'px'],
  scaleX: [0, 400, '%'],
  scaleY: [0, 400, '%'],
  tracking: [-100, 200, 'px'],
  blur: [0, 100, 'px'],
  anchorPointX: [-500, 500, 'px'],
  anchorPointY: [-500, 500, 'px'],
  anchorPointZ: [-2000, 2000, 'px'],
}

/**
 * Lists the fields of every type of selector together. Which of them a given selector has is found
 * out by reading it.
 */
const SELECTOR_FIELDS: Readonly<Record<string, FieldRange>> = {
  start: [-100, 200, '%'],
  end: [-100, 200, '%'],
  offset: [-200, 200, '%'],
  amount: [...SELECTOR_LIMITS.amount, '%'],
  maxAmount: [...SELECTOR_LIMITS.maxAmount, '%'],
  minAmount: [...SELECTOR_LIMITS.minAmount, '%'],
  wigglesPerSecond: [...SELECTOR_LIMITS.wigglesPerSecond, '%'],
  correlation: [...SELECTOR_LIMITS.correlation, '%'],
  temporalPhase: [-36_000, 36_000, '%'],
  spatialPhase: [-36_000, 36_000, '%'],
}

/** These count units or degrees, so that their range is only that of the slider. */
const OPEN_SELECTOR_FIELDS: ReadonlySet<string> = new Set([
  'start',
  'end',
  'offset',
  'temporalPhase',
  'spatialPhase',
])

/** Settings that a number or colour belongs to; without them there is nothing to animate. */
const FEATURES: Readonly<Record<string, FieldPath>> = {
  textStyleScale: ['textStylePresetId'],
  textShadowOffsetX: ['textShadow'],
  textShadowOffsetY: ['textShadow'],
  textShadowBlur: ['textShadow'],
  strokeWidth: ['stroke'],
  counterValue: ['textCounter'],
  textPathOffset: ['textPath'],
  morphProgress: ['shapeMorph'],
  strokeGap: ['strokeDash'],
  strokeDash2: ['strokeDash'],
  strokeGap2: ['strokeDash2'],
  strokeDash3: ['strokeDash2'],
  strokeGap3: ['strokeDash3'],
  strokeDashOffset: ['strokeDash'],
}

function featureOf({ key, group }: PropertyDefinition): FieldPath | undefined {
  // The order matters: the group decides first, and the table is asked only for what is left.
  if (group === 'geometry') return ['extrusion']
  // The first two steps of the path lead to the style itself, so `dropShadowSize` needs the drop
  // shadow to be there. `fillOpacity` is in the same group but belongs to no single style.
  if (group === 'style' && key !== 'fillOpacity') return plainFieldPath(key).slice(0, 2)
  return FEATURES[key]
}

function hasWhatItNeeds(item: TimelineItem, { key, needs3D, needsFeature }: AnimatableKey): boolean {
  if (needs3D && !item.threeD) return false
  // The switched-on setting and the shape are separate conditions, and both must hold.
  return (!needsFeature || isSwitchedOn(item, needsFeature)) && fitsShape(item, key)
}

function isSwitchedOn(item: TimelineItem, feature: FieldPath): boolean {
  const setting = readField(item, feature)
  // Only undefined and null count as off, so a setting of 0 or an empty string still counts as
  // there.
  return setting !== undefined && setting !== null
}

/** What only some shapes, or only models made of a primitive, have. */
function fitsShape(item: TimelineItem, key: string): boolean {
  if (item.type === 'model') {
    // Properties of the model group need a primitive as the source; a model from elsewhere keeps
    // all its other properties.
    return propertyDefinition(key)?.group !== 'model' || item.source.kind === 'primitive'
  }
  if (item.type !== 'shape') return true
  // A missing fill type counts as solid. Overlay keys start with the same word but belong to a
  // layer style, which `featureOf` has already seen to.
  if (key.startsWith('gradient') && !key.startsWith('gradientOverlay')) {
    return item.fillType !== undefined && item.fillType !== 'solid'
  }
  if (key.startsWith('star')) return item.shapeType === 'star'
  // Single corners exist only on rectangles; any other key that has come this far passes.
  return !/^corner(?:Top|Bottom)/.test(key) || item.shapeType === 'rectangle'
}

function pathKeysOf(item: TimelineItem): string[] {
  // Six keys for each vertex, named by its place: two vertices give twelve, from
  // `pathVertex:0:positionX` to `pathVertex:1:outY`.
  return (item.pathVertices ?? []).flatMap((_, index) =>
    ['positionX', 'positionY', 'inX', 'inY', 'outX', 'outY'].map((name) => `pathVertex:${index}:${name}`),
  )
}

function effectKeysOf(item: TimelineItem): string[] {
  return (item.effects ?? []).flatMap((entry) => {
    const type = entry.effect.gpuEffectType
    // An effect that the registry does not know adds no keys instead of failing.
    return Object.keys(getGpuEffect(type)?.params ?? {})
      .filter((param) => isAnimatableEffectParam(type, param) && isEffectParamActing(entry, param))
      .map((param) => effectPropertyKey(type, entry.id, param))
  })
}

function textAnimatorKeysOf(item: TimelineItem): string[] {
  return (item.textAnimators ?? []).flatMap(({ id, selectors }) => {
    // Every field is tried as a candidate; the filter below keeps those that are set.
    const animatorKeys = ANIMATOR_FIELD_NAMES.map((field) => `textAnimator:${id}:${field}`)
    const selectorKeys = selectors.flatMap((selector) =>
      Object.keys(SELECTOR_FIELDS).map((field) => `textAnimator:${id}:selector:${selector.id}:${field}`),
    )
    // Tests for a number and not for truth, so an opacity of 0 stays listed while an unset one is
    // dropped.
    return [...animatorKeys, ...selectorKeys].filter(
      (key) => typeof propertyAccess(key)?.read(item) === 'number',
    )
  })
}

/**
 * Must stay below `ANIMATOR_FIELDS`, which it reads on load. The names added by hand have no range
 * there and take it from the general definitions.
 */
const ANIMATOR_FIELD_NAMES = [
  ...Object.keys(ANIMATOR_FIELDS),
  'rotation',
  'rotationX',
  'rotationY',
  'skew',
  'skewAxis',
  'opacity',
  'strokeWidth',
]

function graphicControlKeysOf(item: TimelineItem, kind: 'number' | 'color'): string[] {
  if (item.type !== 'graphic') return []
  const prefix = kind === 'color' ? 'graphicColor' : 'graphicControl'
  // The prefix must follow the kind, because the parser tells a colour control from a number by
  // it.
  return item.scene.controls.filter((control) => control.kind === kind).map(({ id }) => `${prefix}:${id}`)
}

function colorKindsOf(
  key: string,
  parsed: NonNullable<ReturnType<typeof parsePropertyKey>>,
): readonly LayerKind[] | null {
  switch (parsed.kind) {
    case 'color':
      // Relies on the parser calling a key a colour only if the catalogue defines it; otherwise
      // this would throw.
      return COLOR_PROPERTY_DEFINITIONS.find((definition) => definition.key === key)!.appliesTo
    case 'listColor':
      return ['shape']
    case 'graphicControl':
      return parsed.isColor ? ['graphic'] : null
    case 'effect':
      // Only the registry knows whether a parameter is a colour, as the key looks the same for
      // numbers.
      return getGpuEffect(parsed.effectType)?.params[parsed.param]?.type === 'color'
        ? [...STYLED, 'adjustment', 'subtitle']
        : null
    default:
      return null
  }
}

/**
 * These lanes change when footage plays and not how the layer looks, so
 * `visibleAnimatableProperties` has its own rules for them.
 */
function isTimeLane(key: string): boolean {
  return key === 'timeRemap' || key === 'speedRamp'
}
