/*
 * Turns a lane key into the words shown for it. `laneLabelOf` first catches the keys of graphic
 * settings by their prefix, then has the key parsed, and `labelOf` picks the wording by the parsed
 * kind. The words come from the property catalogues or the tables below, or are built from parts
 * of the key. Where a catalogue lacks the key, the key itself is the label.
 */
import { COLOR_PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/color-properties'
import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { capitalized } from '@quobrix/agent-core/wording/capitalized'

/**
 * Names lists and single settings alike; `labelOf` adds a number only for entries of a list.
 */
const LIST_LABELS: Record<string, string> = {
  gradientStop: 'Gradient stop',
  extraFill: 'Fill',
  extraStroke: 'Stroke',
  shapeOperator: 'Operator',
  shapeBoolean: 'Boolean shape',
  shapeRepeater: 'Repeater',
  shapeMorph: 'Morph target',
}

export const FONT_AXIS_LABELS = {
  wght: 'Weight',
  wdth: 'Width',
  opsz: 'Optical size',
  slnt: 'Slant',
  ital: 'Italic',
  GRAD: 'Grade',
  ROND: 'Roundness',
  SOFT: 'Softness',
  CASL: 'Casual',
  MONO: 'Monospace',
}

const VERTEX_LABELS: Record<string, string> = {
  positionX: 'X',
  positionY: 'Y',
  inX: 'In X',
  inY: 'In Y',
  outX: 'Out X',
  outY: 'Out Y',
}

const VECTOR_LABELS: Record<string, string> = { position: 'Position', scale: 'Scale', anchor: 'Anchor Point' }

const COLOR_LABELS: ReadonlyMap<string, string> = new Map(
  COLOR_PROPERTY_DEFINITIONS.map(({ key, label }) => [key, label]),
)

/** The words for any lane key; an unknown key labels itself. */
export function laneLabelOf(key: string): string {
  // `graphicColor:accent` gives "Setting: accent". The `?? []` keeps the destructuring from
  // throwing when nothing matches, and an empty name goes on to the parser.
  const [, setting] = /^graphic(?:Control|Color):(.*)$/.exec(key) ?? []
  if (setting) return `Setting: ${setting}`
  const parsed = parsePropertyKey(key)
  return parsed ? labelOf(key, parsed) : key
}

function labelOf(key: string, parsed: PropertyKey): string {
  switch (parsed.kind) {
    case 'number':
      return propertyDefinition(key)?.label ?? key
    case 'discrete':
      return discretePropertyDefinition(key)?.label ?? key
    case 'color':
      return COLOR_LABELS.get(key) ?? key
    case 'vector':
      return VECTOR_LABELS[key] ?? key
    case 'pathVertex':
      // Indexes count from 0 and labels from 1: index 2 with `inX` reads "Vertex 3 In X".
      return `Vertex ${parsed.index + 1} ${VERTEX_LABELS[parsed.component] ?? parsed.component}`
    case 'behaviourProgress':
      return 'Behaviour progress'
    case 'fontAxis':
      // The cast lets any tag be looked up; one that the table lacks, such as `XHGT`, reads "XHGT
      // axis".
      return (FONT_AXIS_LABELS as Record<string, string>)[parsed.tag] ?? `${parsed.tag} axis`
    case 'textAnimator':
      return `Text ${parsed.selectorId ? 'selector' : 'animator'} ${inWords(parsed.field)}`
    case 'rigIk':
      return 'IK weight'
    case 'rigParent':
      return 'Parent weight'
    case 'puppetPin':
      return `Puppet pin ${parsed.axis.toUpperCase()}`
    case 'audioMix':
      return 'Audio effect mix'
    case 'graphicControl':
      return parsed.controlId
    case 'listColor':
      // Index 0 of `extraFill` reads "Fill 1 Color".
      return `${LIST_LABELS[parsed.list]} ${parsed.index + 1} Color`
    case 'listField':
      return `${LIST_LABELS[parsed.list]} ${parsed.index + 1} ${inWords(parsed.field)}`
    case 'settingField':
      return `${LIST_LABELS[parsed.setting]} ${inWords(parsed.field)}`
    case 'effect':
      return parsed.param
    case 'morph':
      return `${parsed.mesh} ${parsed.target}`
    case 'modelMaterial':
      return `${parsed.material} ${inWords(parsed.field)}`
  }
}

/** `maxAmount` gives "Max Amount". */
function inWords(field: string): string {
  // Each capital gets a space before it, so `maxAmount` is `max Amount` before `capitalized` sees
  // it.
  return capitalized(field.replaceAll(/([A-Z])/g, ' $1'))
}
