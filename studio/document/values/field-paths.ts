/*
 * Turns a property key into the chain of fields that leads to its value in an item, and reads or
 * writes at the end of such a chain. `fieldPathOf` asks the table of exceptions first, then the
 * catalogue, whose group decides which record holds the value; `fieldOf` needs just the top-level
 * field and so also serves keys of list entries and nested settings. The finished path goes to
 * `readField` or `writeField`, which know nothing of keys. Records are never changed in place: a
 * write copies those along the path, and writing the value that is already there gives back the
 * same object.
 */
import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import { type PropertyDefinition, propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import {
  type NestedList,
  type PropertyKey,
  parsePropertyKey,
} from '@quobrix/agent-core/catalogue/property-keys'
import type { TimelineItem } from '../records'

/** The fields that lead from an item to a value. */
export type FieldPath = readonly string[]

/** Settings that an item may lack and still take a value for; others are switched on first. */
const MADE_WHEN_MISSING = new Set([
  'transform',
  'material',
  'crop',
  'model',
  'surface',
  'layerStyles',
  'fontAxes',
  'wordStyles',
  'default',
  'active',
  'emphasis',
])

/** Where the field is not called as the property. */
const OWN_PATHS: ReadonlyMap<string, FieldPath> = new Map(
  Object.entries({
    lightIntensity: ['light', 'intensity'],
    falloffRadius: ['light', 'radius'],
    extrusionDepth: ['extrusion', 'depth'],
    extrusionBevelDepth: ['extrusion', 'bevelDepth'],
    textShadowOffsetX: ['textShadow', 'offsetX'],
    textShadowOffsetY: ['textShadow', 'offsetY'],
    textShadowBlur: ['textShadow', 'blur'],
    strokeWidth: ['stroke', 'width'],
    counterValue: ['textCounter', 'value'],
    fillOpacity: ['layerStyles', 'fillOpacity'],
    gradientOverlayAngle: ['layerStyles', 'gradientOverlay', 'gradientAngle'],
    gradientOverlayCenterX: ['layerStyles', 'gradientOverlay', 'gradientCenterX'],
    gradientOverlayCenterY: ['layerStyles', 'gradientOverlay', 'gradientCenterY'],
    gradientOverlayRadius: ['layerStyles', 'gradientOverlay', 'gradientRadius'],
    textColor: ['color'],
    textBackgroundColor: ['backgroundColor'],
    textStrokeColor: ['stroke', 'color'],
    textShadowColor: ['textShadow', 'color'],
    captionColor: ['captionPresentation', 'wordStyles', 'default', 'color'],
    captionActiveColor: ['captionPresentation', 'wordStyles', 'active', 'color'],
    captionEmphasisColor: ['captionPresentation', 'wordStyles', 'emphasis', 'color'],
    groupFillColor: ['groupStyle', 'fillColor'],
    groupStrokeColor: ['groupStyle', 'strokeColor'],
    lightColor: ['light', 'color'],
    extrusionSideColor: ['extrusion', 'sideColor'],
    extrusionBevelColor: ['extrusion', 'bevelColor'],
    extrusionBackColor: ['extrusion', 'backColor'],
    materialColor: ['model', 'surface', 'color'],
    emissiveColor: ['model', 'surface', 'emissive'],
    imageAssetId: ['mediaId'],
    videoAssetId: ['mediaId'],
  }),
)

/**
 * Groups without an entry keep their values on the item itself. The key becomes the last field
 * unchanged, so a property whose field has another name needs a line in `OWN_PATHS`.
 */
const HOLDER_OF_GROUP: Partial<Record<PropertyDefinition['group'], FieldPath>> = {
  transform: ['transform'],
  transform3d: ['transform'],
  camera: ['camera'],
  light: ['light'],
  material: ['material'],
  geometry: ['extrusion'],
  model: ['model', 'surface'],
}

/**
 * The full `Record` makes the compiler ask for a field as soon as a new kind of list is added.
 */
export const LIST_FIELDS: Record<NestedList, keyof TimelineItem> = {
  gradientStop: 'gradientStops',
  extraFill: 'extraFills',
  extraStroke: 'extraStrokes',
  shapeOperator: 'shapeOperators',
  shapeBoolean: 'shapeBooleans',
}

/**
 * Kinds without an entry fall through to the plain path in `fieldOf`. Several kinds may share one
 * field, as both rig kinds do.
 */
const FIELD_OF_KIND: Partial<Record<PropertyKey['kind'], string>> = {
  effect: 'effects',
  pathVertex: 'pathVertices',
  fontAxis: 'fontAxes',
  textAnimator: 'textAnimators',
  audioMix: 'audioEffects',
  graphicControl: 'values',
  rigIk: 'rig',
  rigParent: 'rig',
  puppetPin: 'puppet',
  morph: 'model',
  modelMaterial: 'model',
}

/** The field of an item that holds the property, however deep. */
export function fieldOf(property: string): string {
  const key = parsePropertyKey(property)
  // `gradientStop:0:opacity` gives `gradientStops`: the index and the inner field play no part
  // here.
  if (key?.kind === 'listField' || key?.kind === 'listColor') return LIST_FIELDS[key.list]
  if (key?.kind === 'settingField') return key.setting
  // A key that neither table nor catalogue knows comes back as its own field name, so there is a
  // result for every string.
  return (key && FIELD_OF_KIND[key.kind]) ?? fieldPathOf(property)?.[0] ?? property
}

/** Undefined for keys that are no plain field of an item. */
export function fieldPathOf(key: string): FieldPath | undefined {
  // Must come before the general rules, which would give a different path: by its prefix,
  // `gradientOverlayAngle` would end in `angle`, while the stored field is `gradientAngle`.
  const own = OWN_PATHS.get(key)
  if (own) return own
  const definition = propertyDefinition(key) ?? discretePropertyDefinition(key)
  // A colour key may be absent from both catalogues and still be a plain field: in a layer style
  // if it starts with the name of one, otherwise directly on the item.
  if (!definition) return parsePropertyKey(key)?.kind === 'color' ? (stylePath(key) ?? [key]) : undefined
  if (definition.group === 'style') return stylePath(key)
  if (definition.group === 'crop') return ['crop', lowerFirst(key.slice('crop'.length))]
  if (definition.group === 'cornerPin') {
    // The last letter is the axis and what stands before it the corner: `cornerPinTopLeftX`
    // becomes `cornerPin`, `topLeft`, `x`.
    return ['cornerPin', lowerFirst(key.slice('cornerPin'.length, -1)), key.slice(-1).toLowerCase()]
  }
  return [...(HOLDER_OF_GROUP[definition.group] ?? []), key]
}

/** As `fieldPathOf`, for keys that are known to be plain fields. */
export function plainFieldPath(key: string): FieldPath {
  const path = fieldPathOf(key)
  if (!path) throw new Error(`The property "${key}" is no plain field.`)
  return path
}

/** The layer style that a key such as `dropShadowAngle` belongs to. */
function layerStyleOf(key: string): string | undefined {
  // No name in the list is the start of another, so the first match is the only one. A new name
  // has to keep that true, or the order begins to matter.
  const name = STYLE_NAMES.find((prefix) => key.startsWith(prefix))
  // Keys say `layerStroke` because `strokeWidth` and `textStrokeColor` already lead to the item's
  // own `stroke`.
  return name === 'layerStroke' ? 'stroke' : name
}

export function readField(item: TimelineItem, path: FieldPath): unknown {
  let value: unknown = item
  for (const field of path) {
    // Only own fields count, so a name such as `constructor` is not found on the prototype. A
    // missing holder ends the walk with undefined instead of an error.
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, field)) return undefined
    value = (value as Record<string, unknown>)[field]
  }
  return value
}

/** The same item when the setting that holds the field is not switched on. */
export function writeField<T extends object>(record: T, path: FieldPath, value: unknown): T {
  // The cast relies on a path of at least one field, which is what `fieldPathOf` yields whenever
  // it finds one.
  const [field, ...rest] = path as [string, ...string[]]
  const fields = record as Record<string, unknown>
  if (rest.length === 0) return fields[field] === value ? record : { ...record, [field]: value }
  const inner = fields[field]
  if (typeof inner !== 'object' || inner === null) {
    // Writing `model`, `surface`, `color` to an item without a model builds both records on the
    // way down, while `light`, `color` on an item without a light returns the item untouched.
    return MADE_WHEN_MISSING.has(field) ? { ...record, [field]: writeField({}, rest, value) } : record
  }
  // An unchanged inner record comes back as the same object, and this passes up level by level, so
  // the outer records are not copied either.
  const next = writeField(inner, rest, value)
  return next === inner ? record : { ...record, [field]: next }
}

/**
 * Declared below its users, which works because they read it when called, not while the module
 * loads.
 */
const STYLE_NAMES = [
  'backgroundBlur',
  'dropShadow',
  'innerShadow',
  'outerGlow',
  'innerGlow',
  'colorOverlay',
  'gradientOverlay',
  'patternOverlay',
  'satin',
  'layerStroke',
  'bevel',
]

function stylePath(key: string): FieldPath | undefined {
  const prefix = STYLE_NAMES.find((name) => key.startsWith(name))
  const style = layerStyleOf(key)
  if (!prefix || !style) return undefined
  // Cut by the prefix of the key, not by the style's name, as the two differ in length for the
  // stroke: `layerStrokeSize` becomes `layerStyles`, `stroke`, `size`.
  const field = key.slice(prefix.length)
  return ['layerStyles', style, lowerFirst(field)]
}

function lowerFirst(name: string): string {
  return name.charAt(0).toLowerCase() + name.slice(1)
}
