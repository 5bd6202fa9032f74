/*
 * Packs the state of a layer into short text codes for a compact listing. Each exported function
 * returns an array that is empty when there is nothing to tell, so the results can be joined
 * without checks. layerFlags reads the layer itself, while keyframeFlag and driverFlags read its
 * keyframe container, which may be absent. The code tables and the order of the flags are an
 * output format: whoever reads the codes needs a legend that agrees with them.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { Constraints, ItemKeyframes, LightType, TimelineItem, TrackMatte } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { discretePropertyValue } from '@/document/values/list-keys'

/**
 * Properties without an entry here go through parsePropertyKey in shortPropertyName and may keep
 * their full name.
 */
const SHORT_PROPERTY_NAMES: Record<string, string> = {
  rotation: 'rot',
  skew: 'skew',
  skewAxis: 'skewAx',
  opacity: 'op',
  width: 'w',
  height: 'h',
  cornerRadius: 'rad',
}

/**
 * Keyed by the full union, so a new light type does not compile until it has a code.
 */
const LIGHT_CODES: Record<LightType, string> = {
  directional: 'd',
  spot: 's',
  point: 'p',
  ambient: 'a',
  environment: 'e',
}

const MATTE_CODES: Record<TrackMatte['mode'], string> = {
  alpha: 'a',
  'alpha-inverted': 'ai',
  luma: 'l',
  'luma-inverted': 'li',
}

/**
 * Scale is x because s already stands for stretch. The vertical table uses the same letters for
 * center, stretch and scale.
 */
const HORIZONTAL_CODES: Record<NonNullable<Constraints['horizontal']>, string> = {
  left: 'l',
  right: 'r',
  center: 'c',
  stretch: 's',
  scale: 'x',
}

const VERTICAL_CODES: Record<NonNullable<Constraints['vertical']>, string> = {
  top: 't',
  bottom: 'b',
  center: 'c',
  stretch: 's',
  scale: 'x',
}

/** What a layer is and has, in the order of the legend. */
export function layerFlags(item: TimelineItem, handleOf: (id: string) => string): string[] {
  const { effects = [], masks = [], light, trackMatte, transformParent, ownership } = item
  const { blendMode = 'normal', constraints, groupStyle } = item
  // A light casts shadows by its own switch. Any other layer must be 3D, and then every value but
  // 'off' counts.
  const castsShadows =
    light?.castsShadows || (item.threeD && discretePropertyValue(item, 'castsShadows') !== 'off')
  const manual = Object.keys(ownership?.manual ?? {})
  const flags = [
    effects.length > 0 && 'fx',
    shaderFlag(item),
    masks.length > 0 && 'm',
    item.threeD && '3d',
    light && `lt:${LIGHT_CODES[light.lightType]}`,
    castsShadows && 'cs',
    item.extrusion && item.extrusion.depth > 0 && 'ext',
    item.perCharacter3D && 'pc3d',
    blendMode !== 'normal' && `b:${blendMode}`,
    transformParent?.parentItemId && `^${handleOf(transformParent.parentItemId)}`,
    trackMatte && `tm:${handleOf(trackMatte.itemId)}:${MATTE_CODES[trackMatte.mode]}`,
    ownership?.madeByAgent && 'a',
    ownership?.protected && 'p',
    manual.length > 0 && `u:${manual.join(',')}`,
    item.recipe && 'R',
    groupStyle?.layout && `L:${groupStyle.layout.direction}`,
    groupStyle?.compositeAsOne && 'one',
    constraints && `C:${constraintCodes(constraints)}`,
    item.textCounter && 'ctr',
    item.textChanges?.length && 'tc',
    item.textPath && `tp:${item.textPath.shape}`,
  ]
  // The conditions above can leave false, undefined or 0 in the list, for example 0 for an empty
  // textChanges; only strings are flags.
  return flags.filter((flag) => typeof flag === 'string')
}

/** `k:` with each keyed property once; effects and points go by their short names. */
export function keyframeFlag(container: ItemKeyframes | undefined): string[] {
  if (!container) return []
  const { properties, vectorProperties = [], discreteProperties = [] } = container
  // A property whose keyframes were all removed may still have its entry, and that does not count
  // as keyed.
  const keyed = [...vectorProperties, ...properties, ...discreteProperties].filter(
    ({ keyframes }) => keyframes.length > 0,
  )
  // The set works on the short names: several keyed path vertices give a single path, and two
  // effects with the same parameter name give one fx entry. Keyed opacity and rotation, in that
  // order, give k:op,rot.
  const names = new Set(keyed.map(({ property }) => shortPropertyName(property)))
  return names.size > 0 ? [`k:${[...names].join(',')}`] : []
}

export function driverFlags(container: ItemKeyframes | undefined): string[] {
  return [
    ...(container?.expressions?.length ? ['ex'] : []),
    ...(container?.propertyLinks?.length ? ['ln'] : []),
    ...(container?.behaviours?.length ? ['bh'] : []),
  ]
}

function shortPropertyName(property: string): string {
  const short = SHORT_PROPERTY_NAMES[property]
  if (short) return short
  const key = parsePropertyKey(property)
  switch (key?.kind) {
    case 'effect':
      return `fx.${key.param}`
    case 'pathVertex':
      return 'path'
    case 'puppetPin':
      return 'puppet'
    default:
      return property
  }
}

/** `shd!` when one of its custom shaders can't draw. */
function shaderFlag({ effects = [] }: TimelineItem): string | false {
  const types = effects
    .map((entry) => entry.effect.gpuEffectType)
    .filter((type) => shaderIdOfEffectType(type) !== undefined)
  // No custom shader at all is no flag, which must be settled first because every is true for an
  // empty list.
  if (types.length === 0) return false
  return types.every((type) => getGpuEffect(type)) ? 'shd' : 'shd!'
}

function constraintCodes({ horizontal, vertical }: Constraints): string {
  // A dash holds the place of an axis without a constraint, so the first code is always the
  // horizontal one: only top gives -,t.
  const across = horizontal ? HORIZONTAL_CODES[horizontal] : '-'
  return `${across},${vertical ? VERTICAL_CODES[vertical] : '-'}`
}
