/*
 * Gives access to the numbers and colours nested in an item's lists and settings, and to the
 * values of switching properties, with defaults filled in where nothing is stored.
 * `listPropertyAccessor` parses a key once and returns functions that work on whichever item they
 * are given; `listPropertyKeysOf` builds candidate keys and keeps those that such an accessor can
 * read. Reads of numbers meet in `readNumber` and writes to lists in `replaceEntry`, so the rules
 * for defaults and missing entries stand in one place. Writes go through `patchItem` and never add
 * an entry or a setting.
 */
import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import {
  type ColorList,
  NESTED_LIST_FIELDS,
  NESTED_SETTING_FIELDS,
  type NestedList,
  type NestedSetting,
  parsePropertyKey,
} from '@quobrix/agent-core/catalogue/property-keys'
import { formatHexColor, parseHexColor } from '@/base/color'
import { patchItem } from '../core/item-patch'
import type { DiscreteValue, ShapeOperator, TimelineItem } from '../records'
import { LIST_FIELDS } from './field-paths'

export interface ListPropertyAccessor {
  /** The item's field that holds the list or setting. */
  field: string
  /**
   * Undefined when the entry is missing, when its operator type does not use the field, or when
   * there is neither a stored number nor a default.
   */
  get(item: TimelineItem): number | undefined
  /** The same item when the entry is missing. */
  set(item: TimelineItem, value: number): TimelineItem
  /**
   * Depends on the key alone, not on an entry: null for `extraStroke:0:gap`, although `get` may
   * answer with the dash length.
   */
  defaultValue: number | null
}

export interface ListColorAccessor {
  get(item: TimelineItem): string | undefined
  set(item: TimelineItem, color: string): TimelineItem
}

/**
 * A loose view of entries, because field names are known only once a key is parsed.
 */
type Entry = Record<string, unknown>

const PART_DEFAULTS = { x: 0, y: 0, width: 100, height: 100, rotation: 0 }

/** What an entry without the field has; a field without a default reads as absent. */
const DEFAULTS: Record<NestedList | NestedSetting, Record<string, number>> = {
  gradientStop: { opacity: 1 },
  extraFill: { opacity: 1 },
  extraStroke: { opacity: 1 },
  shapeOperator: { miterLimit: 4, centerX: 50, centerY: 50, correlation: 50 },
  shapeBoolean: PART_DEFAULTS,
  shapeMorph: PART_DEFAULTS,
  shapeRepeater: {
    offset: 0,
    positionX: 0,
    positionY: 0,
    rotation: 0,
    scale: 100,
    anchorX: 0,
    anchorY: 0,
    startOpacity: 1,
    endOpacity: 1,
  },
}

/**
 * Operators of all types share one list of keys, so this decides which of them an entry really
 * has. Without it the default `centerX` of 50 would also show up on a `zigZag`.
 */
const OPERATOR_FIELDS: Record<ShapeOperator['type'], readonly string[]> = {
  offset: ['amount', 'miterLimit'],
  roundCorners: ['radius'],
  zigZag: ['size', 'ridges'],
  puckerBloat: ['amount'],
  twist: ['angle', 'centerX', 'centerY'],
  wiggle: ['size', 'detail', 'speed', 'correlation'],
}

/** Reads and writes an item through a key such as `gradientStop:0:opacity`; undefined for other keys. */
export function listPropertyAccessor(key: string): ListPropertyAccessor | undefined {
  const parsed = parsePropertyKey(key)
  if (parsed?.kind === 'listField') {
    const { list, index, field } = parsed
    const holder = LIST_FIELDS[list]
    return {
      field: holder,
      defaultValue: DEFAULTS[list][field] ?? null,
      get: (item) => readNumber(list, entryAt(item, holder, index), field),
      set: (item, value) => replaceEntry(item, holder, index, { [field]: value }),
    }
  }
  if (parsed?.kind === 'settingField') {
    const { setting, field } = parsed
    return {
      field: setting,
      defaultValue: DEFAULTS[setting][field] ?? null,
      get: (item) => readNumber(setting, item[setting] as Entry | undefined, field),
      // Spreads the stored setting first so that its other fields survive. An absent setting means
      // the item has no such feature, and a single number must not switch it on.
      set: (item, value) =>
        item[setting] ? patchItem(item, { [setting]: { ...item[setting], [field]: value } }) : item,
    }
  }
  return undefined
}

/** The colour of a list entry; a fill that is a gradient has none. */
export function listColorAccessor({ list, index }: { list: ColorList; index: number }): ListColorAccessor {
  const holder = LIST_FIELDS[list]
  return {
    get(item) {
      const entry = entryAt(item, holder, index)
      // Stops carry a colour of their own kind and skip the check; other entries count as solid
      // while they have no `fillType`.
      const isSolid = list === 'gradientStop' || (entry?.fillType ?? 'solid') === 'solid'
      return isSolid && typeof entry?.color === 'string' ? entry.color : undefined
    },
    set(item, color) {
      // Stop colours are stored exactly as given. Others are normalised, so `#ABCDEFff` is stored
      // as `#abcdef`, and text that does not parse is kept as it is.
      const parsed = list === 'gradientStop' ? null : parseHexColor(color)
      return replaceEntry(item, holder, index, { color: parsed ? formatHexColor(parsed) : color })
    },
  }
}

/** The nested number keys that a shape has now. */
export function listPropertyKeysOf(item: TimelineItem): string[] {
  if (item.type !== 'shape') return []
  // The order is that of the catalogue's lists, then the entries, then the fields; settings follow
  // after all lists.
  const listKeys = Object.entries(NESTED_LIST_FIELDS).flatMap(([list, fields]) => {
    const entries = (item[LIST_FIELDS[list as NestedList]] ?? []) as Entry[]
    return entries.flatMap((_, index) => fields.map((field) => `${list}:${index}:${field}`))
  })
  const settingKeys = (['shapeMorph', 'shapeRepeater'] as const).flatMap((setting) =>
    item[setting] ? NESTED_SETTING_FIELDS[setting].map((field) => `${setting}:${field}`) : [],
  )
  // Filtering through the accessor keeps listing and reading in agreement: a twist keeps `angle`,
  // `centerX` and `centerY` and loses the fields of the other operators.
  return [...listKeys, ...settingKeys].filter((key) => listPropertyAccessor(key)?.get(item) !== undefined)
}

const STYLE_SWITCHES: Record<string, string> = { layerStrokeEnabled: 'stroke' }

/**
 * What a material without the field has. The shadow switches are words, since they take more than
 * on and off, such as `only`; the one for lights is a plain boolean.
 */
export const MATERIAL_SWITCHES = { castsShadows: 'on', acceptsShadows: 'on', acceptsLights: true } as const

/** The value of a switching property where no key holds it. */
export function discretePropertyValue(item: TimelineItem, key: string): DiscreteValue {
  const definition = discretePropertyDefinition(key)
  if (definition?.group === 'style') {
    // `dropShadowEnabled` looks up `dropShadow`; only the stroke is stored under a name that its
    // key does not contain in full.
    const name = STYLE_SWITCHES[key] ?? key.replace(/Enabled$/, '')
    const style = (item.layerStyles as Record<string, { enabled?: boolean } | undefined> | undefined)?.[name]
    // A style that is present counts as on unless it says otherwise, so an empty record is on.
    return style !== undefined && style.enabled !== false
  }
  switch (key) {
    case 'imageAssetId':
      // `||` and not `??`, because an item of another type makes the left side false, which must
      // not be returned.
      return (item.type === 'image' && item.mediaId) || ''
    case 'videoAssetId':
      return (item.type === 'video' && item.mediaId) || ''
    case 'falloff':
      return item.light?.falloff ?? 'none'
    case 'castsShadows':
    case 'acceptsShadows':
    case 'acceptsLights':
      return item.material?.[key] ?? MATERIAL_SWITCHES[key]
    case 'bevelStyle':
      return item.extrusion?.bevelStyle ?? 'none'
    case 'depthOfField':
      return item.camera?.depthOfField ?? false
    case 'irisShape':
      return item.camera?.irisShape ?? 'fast-rectangle'
    default: {
      // The item's own value wins, even a stored `false`, then the exceptions, then the
      // catalogue's first choice. `strokeLineCap` on an empty item gives `butt` this way.
      const own = (item as TimelineItem & Entry)[key] ?? PLAIN_DEFAULTS[key] ?? definition?.values?.[0]
      return (own as DiscreteValue | undefined) ?? false
    }
  }
}

/** Where the first choice of the catalogue is not what an item without the field has. */
const PLAIN_DEFAULTS: Record<string, DiscreteValue> = {
  fillEnabled: true,
  fontFamily: 'Inter',
}

function entryAt(item: TimelineItem, holder: keyof TimelineItem, index: number): Entry | undefined {
  return (item[holder] as Entry[] | undefined)?.[index]
}

function replaceEntry(
  item: TimelineItem,
  holder: keyof TimelineItem,
  index: number,
  patch: Entry,
): TimelineItem {
  const entries = item[holder] as Entry[] | undefined
  // Covers a missing list and an index past its end; the same item tells the caller that nothing
  // was written.
  if (!entries?.[index]) return item
  return patchItem(item, {
    [holder]: entries.map((entry, at) => (at === index ? { ...entry, ...patch } : entry)),
  })
}

function readNumber(
  holder: NestedList | NestedSetting,
  entry: Entry | undefined,
  field: string,
): number | undefined {
  if (!entry) return undefined
  if (holder === 'shapeOperator') {
    // A type that the table does not know has no fields, so all its keys read as absent.
    const fields = OPERATOR_FIELDS[entry.type as ShapeOperator['type']] ?? []
    if (!fields.includes(field)) return undefined
  }
  const stored = entry[field]
  if (typeof stored === 'number') return stored
  // A dash without a gap repeats at its own length: with `dash` 6 and nothing else stored, `gap`
  // reads 6 and `dashOffset` 0. A stroke without a dash has neither, as both lack a default.
  if (typeof entry.dash === 'number' && field === 'gap') return entry.dash
  if (typeof entry.dash === 'number' && field === 'dashOffset') return 0
  return DEFAULTS[holder][field]
}
