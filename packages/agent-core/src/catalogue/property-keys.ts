/*
 * Reads the string key of a keyframe lane into a typed description, and builds the regular
 * expressions by which schemas accept such keys. Plain keys are looked up in a map; keys with
 * colons are tried against a table of forms, whose named groups become the fields of the result.
 * Parser and schema patterns share the sources in that table, so a new form is added there once,
 * together with its member of the union. The table is built on load from the constants above it.
 */
import { COLOR_PROPERTY_KEYS } from './color-properties'
import { DISCRETE_PROPERTY_KEYS } from './discrete-properties'
import { PROPERTY_KEYS } from './properties'

/** What the key of a keyframe lane names. */
export type PropertyKey =
  | { kind: 'number' }
  | { kind: 'discrete' }
  | { kind: 'color' }
  | { kind: 'vector' }
  | { kind: 'effect'; effectType: string; effectId: string; param: string }
  | { kind: 'listField'; list: NestedList; index: number; field: string }
  | { kind: 'listColor'; list: ColorList; index: number }
  | { kind: 'settingField'; setting: NestedSetting; field: string }
  | { kind: 'fontAxis'; tag: string }
  | { kind: 'textAnimator'; animatorId: string; selectorId?: string; field: string }
  | { kind: 'audioMix'; effectId: string }
  | { kind: 'graphicControl'; controlId: string; isColor: boolean }
  | { kind: 'rigIk' }
  | { kind: 'rigParent'; itemId: string }
  | { kind: 'puppetPin'; pinId: string; axis: 'x' | 'y' }
  | { kind: 'morph'; mesh: string; target: string }
  | { kind: 'modelMaterial'; material: string; field: string }
  | { kind: 'pathVertex'; index: number; component: string }
  | { kind: 'behaviourProgress'; behaviourId: string }

/** The lists of a shape whose entries have numbers that can be keyed. */
export const NESTED_LIST_FIELDS = {
  gradientStop: ['position', 'opacity'],
  extraFill: ['opacity'],
  extraStroke: ['width', 'opacity', 'dash', 'gap', 'dashOffset'],
  shapeOperator: [
    'amount',
    'miterLimit',
    'radius',
    'size',
    'ridges',
    'angle',
    'centerX',
    'centerY',
    'detail',
    'speed',
    'correlation',
  ],
  shapeBoolean: ['x', 'y', 'width', 'height', 'rotation'],
} as const

export type NestedList = keyof typeof NESTED_LIST_FIELDS

/**
 * Settings a shape holds once, so their keys carry no index: 'shapeRepeater:copies', against
 * 'extraStroke:7:width' for a list.
 */
export const NESTED_SETTING_FIELDS = {
  shapeRepeater: [
    'copies',
    'offset',
    'positionX',
    'positionY',
    'rotation',
    'scale',
    'anchorX',
    'anchorY',
    'startOpacity',
    'endOpacity',
  ],
  shapeMorph: ['x', 'y', 'width', 'height', 'rotation'],
} as const

export type NestedSetting = keyof typeof NESTED_SETTING_FIELDS

/** The lists whose entries have a colour that can be keyed. */
export const LISTED_COLOR_LISTS = ['gradientStop', 'extraFill', 'extraStroke'] as const

export type ColorList = (typeof LISTED_COLOR_LISTS)[number]

/** The properties keyed as a pair of numbers. */
export const VECTOR_PROPERTY_KEYS = ['position', 'scale', 'anchor'] as const

/**
 * Some forms put no bound on their ids, so this caps the key as a whole. The pattern from
 * propertyKeyPattern does not contain the cap; whoever uses it checks the length separately.
 */
export const MAX_PROPERTY_KEY_LENGTH = 400

/**
 * Leaves out the colon, as NAME does, so a part can't swallow its neighbour and a key splits in
 * one way only.
 */
const ID = '[a-zA-Z0-9_.-]+'
/**
 * One or two digits, so 0 to 99. The group name is fixed, so a form can use this once.
 */
const INDEX = '(?<index>\\d{1,2})'
const NAME = '[^:]{1,64}'
const CONTROL_ID = '(?<controlId>[A-Za-z][A-Za-z0-9_]{0,63})'

const TEXT_ANIMATOR_FIELDS = [
  'positionX',
  'positionY',
  'positionZ',
  'scaleX',
  'scaleY',
  'rotation',
  'rotationX',
  'rotationY',
  'skew',
  'skewAxis',
  'opacity',
  'strokeWidth',
  'tracking',
  'blur',
  'anchorPointX',
  'anchorPointY',
  'anchorPointZ',
]

/**
 * Kept apart from the animator fields because the two sets differ: 'opacity' is refused after a
 * selector, and 'amount' without one.
 */
const TEXT_SELECTOR_FIELDS = [
  'start',
  'end',
  'offset',
  'amount',
  'maxAmount',
  'minAmount',
  'wigglesPerSecond',
  'correlation',
  'temporalPhase',
  'spatialPhase',
]

const MATERIAL_FIELDS = ['metalness', 'roughness', 'emissiveIntensity']
const VERTEX_COMPONENTS = ['positionX', 'positionY', 'inX', 'inY', 'outX', 'outY']

/**
 * The source stays without anchors so that several can be joined into one expression; the pattern
 * is the same source anchored at both ends.
 */
interface KeyForm {
  kind: PropertyKey['kind']
  source: string
  pattern: RegExp
  /** What the form alone tells, beside the groups of its pattern. */
  fixed?: { isColor: boolean }
}

/** The keys made of several parts. The groups of a pattern are the fields of its `PropertyKey`. */
const KEY_FORMS: readonly KeyForm[] = [
  form('effect', `effect:(?<effectType>${ID}):(?<effectId>${ID}):(?<param>[a-zA-Z0-9_]+)`),
  form('fontAxis', 'fontAxis:(?<tag>[A-Za-z0-9]{4})'),
  form('textAnimator', `textAnimator:(?<animatorId>${ID}):${oneOf('field', TEXT_ANIMATOR_FIELDS)}`),
  form(
    'textAnimator',
    `textAnimator:(?<animatorId>${ID}):selector:(?<selectorId>${ID}):${oneOf('field', TEXT_SELECTOR_FIELDS)}`,
  ),
  form('audioMix', 'audioMix:(?<effectId>[a-zA-Z0-9_.-]{1,64})'),
  form('graphicControl', `graphicControl:${CONTROL_ID}`, { isColor: false }),
  form('graphicControl', `graphicColor:${CONTROL_ID}`, { isColor: true }),
  form('rigIk', 'rigIk:weight'),
  form('rigParent', `rigParent:(?<itemId>${ID}):weight`),
  form('puppetPin', `puppetPin:(?<pinId>${ID}):(?<axis>[xy])`),
  form('morph', `morph:(?<mesh>${NAME}):(?<target>${NAME})`),
  form('modelMaterial', `modelMaterial:(?<material>${NAME}):${oneOf('field', MATERIAL_FIELDS)}`),
  form('listColor', `${oneOf('list', LISTED_COLOR_LISTS)}:${INDEX}:color`),
  ...Object.entries(NESTED_LIST_FIELDS).map(([list, fields]) =>
    form('listField', `(?<list>${list}):${INDEX}:${oneOf('field', fields)}`),
  ),
  ...Object.entries(NESTED_SETTING_FIELDS).map(([setting, fields]) =>
    form('settingField', `(?<setting>${setting}):${oneOf('field', fields)}`),
  ),
  form('pathVertex', `pathVertex:(?<index>\\d{1,4}):${oneOf('component', VERTEX_COMPONENTS)}`),
  form('behaviourProgress', `behaviour:(?<behaviourId>${ID}):progress`),
]

/**
 * A Map finds nothing for words like 'constructor', which a plain object would inherit. If two
 * lists held the same key, the later one would set its kind. Lookups hand out these shared
 * objects, so callers must not change them.
 */
const PLAIN_KEYS: ReadonlyMap<string, PropertyKey> = new Map<string, PropertyKey>([
  ...PROPERTY_KEYS.map((key) => [key, { kind: 'number' }] as const),
  ...DISCRETE_PROPERTY_KEYS.map((key) => [key, { kind: 'discrete' }] as const),
  ...COLOR_PROPERTY_KEYS.map((key) => [key, { kind: 'color' }] as const),
  ...VECTOR_PROPERTY_KEYS.map((key) => [key, { kind: 'vector' }] as const),
])

/** What a lane key names; null when no lane may have that key. */
export function parsePropertyKey(key: string): PropertyKey | null {
  const plain = PLAIN_KEYS.get(key)
  if (plain) return plain
  // Must come before the loop, so that a huge string never reaches a regular expression.
  if (key.length > MAX_PROPERTY_KEY_LENGTH) return null
  for (const { kind, pattern, fixed } of KEY_FORMS) {
    const match = pattern.exec(key)
    if (!match) continue
    // Groups arrive as strings, so the index is taken out to be converted. Forms without groups,
    // such as 'rigIk:weight', give undefined here, hence the fallback.
    const { index, ...fields } = match.groups ?? {}
    // The string '0' is truthy, so index 0 is kept. 'extraStroke:07:width' gives list
    // 'extraStroke', field 'width' and index 7. The cast hides mismatches from the compiler: a
    // misspelt group name would show only at run time.
    return { kind, ...fixed, ...fields, ...(index && { index: Number(index) }) } as PropertyKey
  }
  return null
}

/**
 * Joins the parts unchecked, in the order the effect form reads them. A part with a colon in it
 * would not be read back as it was given.
 */
export function effectPropertyKey(effectType: string, effectId: string, param: string): string {
  return `effect:${effectType}:${effectId}:${param}`
}

/** Whether the lane's values are colours. */
export function isColorProperty(key: string): boolean {
  // Both control prefixes share one kind, so the flag decides. A key that can't be parsed counts
  // as no colour.
  const parsed = parsePropertyKey(key)
  if (parsed?.kind === 'graphicControl') return parsed.isColor
  return parsed?.kind === 'color' || parsed?.kind === 'listColor'
}

/** The pattern of all keys of these kinds, for schemas. */
export function propertyKeyPattern(kinds: readonly PropertyKey['kind'][]): RegExp {
  // A kind may bring several sources, as textAnimator does with and without a selector. Plain
  // kinds such as 'number' have no form and add nothing.
  const sources = KEY_FORMS.filter(({ kind }) => kinds.includes(kind)).map(({ source }) => source)
  // Group names such as 'field' recur across forms, and repeating a name in one expression can be
  // a syntax error, so each named group becomes a plain one: '(?<tag>' turns into '(?:'.
  return new RegExp(`^(?:${sources.join('|').replaceAll(/\(\?<\w+>/g, '(?:')})$`)
}

function form(kind: PropertyKey['kind'], source: string, fixed?: KeyForm['fixed']): KeyForm {
  return { kind, source, pattern: new RegExp(`^${source}$`), fixed }
}

/**
 * The brackets keep the alternatives from splitting the whole pattern. Names go in unescaped, so
 * they must hold no special characters. 'rotation' may stand before 'rotationX': the end anchor
 * makes the match go on to the longer name.
 */
function oneOf(group: string, names: readonly string[]): string {
  return `(?<${group}>${names.join('|')})`
}
