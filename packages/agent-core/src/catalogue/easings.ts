/*
 * Holds the table of easings and resolves names against it. The id list comes first and yields the
 * `EasingId` type; the definitions repeat that order, partly written out and partly generated
 * three at a time for each curve family. Two maps are then derived from the table, one by id and
 * one by alias of the tweening library, and their names together feed the suggestions for misspelt
 * input. The constants build on one another as the module loads, so their order matters.
 */
import { capitalized } from '../wording/capitalized'
import { nearestText } from '../wording/nearest-text'

/**
 * The order is a contract: the tests compare it with the order of `EASING_DEFINITIONS`, so a new
 * id goes at the same place in both.
 */
export const EASING_IDS = [
  'linear',
  'hold',
  'ease-in',
  'ease-out',
  'ease-in-out',
  'cubic-bezier',
  'spring',
  'ease-in-sine',
  'ease-out-sine',
  'ease-in-out-sine',
  'ease-in-quad',
  'ease-out-quad',
  'ease-in-out-quad',
  'ease-in-cubic',
  'ease-out-cubic',
  'ease-in-out-cubic',
  'ease-in-quart',
  'ease-out-quart',
  'ease-in-out-quart',
  'ease-in-quint',
  'ease-out-quint',
  'ease-in-out-quint',
  'ease-in-expo',
  'ease-out-expo',
  'ease-in-out-expo',
  'ease-in-circ',
  'ease-out-circ',
  'ease-in-out-circ',
  'ease-in-back',
  'ease-out-back',
  'ease-in-out-back',
  'ease-in-elastic',
  'ease-out-elastic',
  'ease-in-out-elastic',
  'ease-in-bounce',
  'ease-out-bounce',
  'ease-in-out-bounce',
  'steps',
  'custom',
] as const

export type EasingId = (typeof EASING_IDS)[number]

export type EasingDirection = 'in' | 'out' | 'in-out' | 'none'

/**
 * `kind` tells the variants apart. A "points" parameter carries neither a range nor a default.
 */
type EasingParameter =
  | { name: string; kind: 'number'; min: number; max: number; default: number }
  | { name: string; kind: 'enum'; values: readonly string[]; default: string }
  | { name: string; kind: 'points' }

export interface EasingDefinition {
  id: EasingId
  label: string
  family: string
  direction: EasingDirection
  parameters?: readonly EasingParameter[]
  /**
   * One easing may have several aliases, as "linear" does with "none" and "linear", or none, as
   * with "hold".
   */
  gsapAliases?: readonly string[]
}

/**
 * The parameter lists must stand above `EASING_DEFINITIONS`, which reads them while loading; a
 * `const` cannot be read before its line has run.
 */
const BACK_EASING_PARAMETERS: readonly EasingParameter[] = [
  { name: 'overshoot', kind: 'number', min: 0, max: 10, default: 1.70158 },
]

const ELASTIC_EASING_PARAMETERS: readonly EasingParameter[] = [
  { name: 'amplitude', kind: 'number', min: 1, max: 10, default: 1 },
  { name: 'period', kind: 'number', min: 0.01, max: 10, default: 0.3 },
]

const STEPS_EASING_PARAMETERS: readonly EasingParameter[] = [
  { name: 'count', kind: 'number', min: 1, max: 100, default: 1 },
  { name: 'jump', kind: 'enum', values: ['start', 'end', 'none', 'both'], default: 'end' },
]

const CUSTOM_EASING_PARAMETERS: readonly EasingParameter[] = [{ name: 'points', kind: 'points' }]

const SPRING_EASING_PARAMETERS: readonly EasingParameter[] = [
  { name: 'tension', kind: 'number', min: 0, max: 500, default: 170 },
  { name: 'friction', kind: 'number', min: 0, max: 100, default: 26 },
  { name: 'mass', kind: 'number', min: 0.1, max: 10, default: 1 },
]

/**
 * The plain "ease-in", "ease-out" and "ease-in-out" share their aliases with the quad family.
 * Because that family follows them, "power1.in" resolves to "ease-in-quad"; moving the rows would
 * change what aliases mean.
 */
export const EASING_DEFINITIONS: readonly EasingDefinition[] = [
  { id: 'linear', label: 'Linear', family: 'legacy', direction: 'none', gsapAliases: ['none', 'linear'] },
  { id: 'hold', label: 'Hold', family: 'legacy', direction: 'none' },
  { id: 'ease-in', label: 'Ease in', family: 'legacy', direction: 'in', gsapAliases: ['power1.in'] },
  { id: 'ease-out', label: 'Ease out', family: 'legacy', direction: 'out', gsapAliases: ['power1.out'] },
  {
    id: 'ease-in-out',
    label: 'Ease in out',
    family: 'legacy',
    direction: 'in-out',
    gsapAliases: ['power1.inOut'],
  },
  { id: 'cubic-bezier', label: 'Cubic Bezier', family: 'custom', direction: 'none' },
  {
    id: 'spring',
    label: 'Spring',
    family: 'physics',
    direction: 'none',
    parameters: SPRING_EASING_PARAMETERS,
  },
  ...easingFamily('sine', 'sine'),
  ...easingFamily('quad', 'power1'),
  ...easingFamily('cubic', 'power2'),
  ...easingFamily('quart', 'power3'),
  ...easingFamily('quint', 'power4'),
  ...easingFamily('expo', 'expo'),
  ...easingFamily('circ', 'circ'),
  ...easingFamily('back', 'back', BACK_EASING_PARAMETERS),
  ...easingFamily('elastic', 'elastic', ELASTIC_EASING_PARAMETERS),
  ...easingFamily('bounce', 'bounce'),
  {
    id: 'steps',
    label: 'Steps',
    family: 'steps',
    direction: 'none',
    parameters: STEPS_EASING_PARAMETERS,
    gsapAliases: ['steps'],
  },
  {
    id: 'custom',
    label: 'Custom curve',
    family: 'custom',
    direction: 'none',
    parameters: CUSTOM_EASING_PARAMETERS,
  },
]

/**
 * Keyed by `string` rather than `EasingId`, so that unchecked text can be looked up without a
 * cast.
 */
const DEFINITION_BY_ID: ReadonlyMap<string, EasingDefinition> = new Map(
  EASING_DEFINITIONS.map((definition) => [definition.id, definition]),
)

/** Names of the tweening library that code layers use. Of two easings with one alias the later has it. */
export const EASING_ALIAS_TO_ID: ReadonlyMap<string, EasingId> = new Map(
  EASING_DEFINITIONS.flatMap(({ id, gsapAliases = [] }) => gsapAliases.map((alias) => [alias, id] as const)),
)

/**
 * Holds ids and aliases alike, so a near miss can be answered with either. "linear" and "steps"
 * occur twice, being both.
 */
const EASING_NAME_SUGGESTIONS = [...EASING_IDS, ...EASING_ALIAS_TO_ID.keys()]

/**
 * Accepts ids only: "power1.in" is a known alias, yet gives false here.
 */
export function isEasingId(text: string): text is EasingId {
  return DEFINITION_BY_ID.has(text)
}

export function easingDefinition(id: string): EasingDefinition | undefined {
  return DEFINITION_BY_ID.get(id)
}

/** The nearest valid name for a wrong one; an alias gives the id that it stands for. */
export function suggestEasingName(text: string): string | undefined {
  // The exact alias is tried first and gives an id. A near miss may instead return a corrected
  // alias: "Power2.InOut" gives "power2.inOut", not "ease-in-out-cubic".
  return EASING_ALIAS_TO_ID.get(text) ?? nearestText(text, EASING_NAME_SUGGESTIONS, 2)
}

/** "in-out" gives "In Out". */
export function titleFromId(id: string): string {
  return id.split('-').map(capitalized).join(' ')
}

/**
 * Distributes over the ids and keeps what follows "ease-in-out-", so "ease-in-out-sine" yields
 * "sine". The bare "ease-in-out" lacks the last hyphen and drops out.
 */
type FamilyName<Id = EasingId> = Id extends `ease-in-out-${infer Name}` ? Name : never

/**
 * Makes the in, out and in-out easings of one curve, in the order the ids have. For "cubic" and
 * "power2" the last is "ease-in-out-cubic", labelled "Cubic In Out", with the alias
 * "power2.inOut".
 */
function easingFamily(
  name: FamilyName,
  gsapName: string,
  parameters?: readonly EasingParameter[],
): EasingDefinition[] {
  // `as const` keeps the directions literal, so each composed id is checked against `EasingId`; a
  // family lacking one of its three ids would not compile.
  return (['in', 'out', 'in-out'] as const).map((direction) => ({
    id: `ease-${direction}-${name}`,
    label: `${titleFromId(name)} ${titleFromId(direction)}`,
    family: name,
    direction,
    ...(parameters && { parameters }),
    gsapAliases: [`${gsapName}.${direction === 'in-out' ? 'inOut' : direction}`],
  }))
}
