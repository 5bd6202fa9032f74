/*
 * Defines the settings that a graphic scene offers for editing and checks values against them. A
 * list of controls is parsed for shape first and then for contradictions within and between
 * controls. Resolving starts from the defaults, lays the given values over them and throws at the
 * first misfit, while the filtering variant drops misfits silently. Both judge a value by the same
 * test, so they agree on what a control takes. Checked lists are remembered by identity.
 */
import { z } from 'zod'
import { colorSchema, keyedRecord } from '../fields'
import { nearestText } from '../wording/nearest-text'
import { fitsAsJson } from './json-budget'

/**
 * Bounds the list of controls and the record of values alike.
 */
const MAX_CONTROLS = 24
const NUMBER_CONTROL_LIMIT = 1e12

const MAX_TEXT_VALUE = 2000
const MAX_VALUES_CHARACTERS = 64 * 1024
/**
 * Shared by the count and the size check, so a caller sees the same text whichever limit is hit.
 */
const VALUES_TOO_LARGE = 'Graphic values exceed the editable controls budget.'

/** Names a control or a beat of a scene. */
export const controlIdSchema = z.string().regex(/^[A-Za-z][A-Za-z0-9_]{0,63}$/)

const controlNumber = z.number().min(-NUMBER_CONTROL_LIMIT).max(NUMBER_CONTROL_LIMIT)
const textValue = z.string().max(MAX_TEXT_VALUE)
const controlName = { id: controlIdSchema, label: z.string().trim().min(1).max(80) }

/**
 * Strict objects refuse a key of another kind, such as min on a text control. Whether a default
 * lies in its range or among its options is left to settingFault.
 */
const controlSchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...controlName, kind: z.literal('text'), default: textValue }),
  z.strictObject({ ...controlName, kind: z.literal('color'), default: colorSchema }),
  z.strictObject({ ...controlName, kind: z.literal('boolean'), default: z.boolean() }),
  z.strictObject({
    ...controlName,
    kind: z.literal('number'),
    default: controlNumber,
    min: controlNumber,
    max: controlNumber,
    step: z.number().positive().max(NUMBER_CONTROL_LIMIT).optional(),
  }),
  z.strictObject({
    ...controlName,
    kind: z.literal('enum'),
    default: z.string().max(100),
    options: z.array(z.string().min(1).max(100)).min(1).max(20),
  }),
])

export type GraphicControl = z.infer<typeof controlSchema>

export const graphicControlsSchema = z
  .array(controlSchema)
  .max(MAX_CONTROLS, { abort: true })
  .superRefine((controls, context) => {
    const ids = new Set<string>()
    for (const [index, control] of controls.entries()) {
      // The later control of a pair is the one reported. It still goes through settingFault, so
      // one control can yield two issues.
      if (ids.has(control.id)) {
        context.addIssue({ code: 'custom', path: [index, 'id'], message: 'Control IDs must be unique.' })
      }
      ids.add(control.id)
      const message = settingFault(control)
      if (message) context.addIssue({ code: 'custom', path: [index], message })
    }
  })

/** Values by control id. */
export const graphicValuesSchema = keyedRecord(
  controlIdSchema,
  z.union([textValue, z.number(), z.boolean()]),
  MAX_CONTROLS,
  VALUES_TOO_LARGE,
).refine((values) => fitsAsJson(values, MAX_VALUES_CHARACTERS), VALUES_TOO_LARGE)

export type GraphicValues = z.infer<typeof graphicValuesSchema>

/** A scene's controls stay the same from frame to frame. */
const checkedControls = new WeakMap<readonly GraphicControl[], GraphicControl[]>()

/** Every control's default, overlaid with the given values; throws when one does not fit its control. */
export function resolveGraphicValues(
  controls: readonly GraphicControl[],
  values: GraphicValues,
): GraphicValues {
  // The key is the array itself, so a changed list must be a new array; one altered in place would
  // keep the result of its first parse. A list that fails throws here and is not remembered.
  const checked = checkedControls.get(controls) ?? graphicControlsSchema.parse(controls)
  checkedControls.set(controls, checked)
  // A Map keeps the place of a key that is set again, so the result follows the order of the
  // controls, not that of the values.
  const resolved = new Map(checked.map((control) => [control.id, control.default]))
  for (const [id, value] of Object.entries(values)) {
    const control = checked.find((candidate) => candidate.id === id)
    if (!control) {
      // Only known ids are ever set, so the keys are still exactly the declared ones.
      const meant = nearestText(id, resolved.keys(), 1)
      throw new Error(`Unknown graphic control: ${id}${meant ? ` (did you mean ${meant}?)` : ''}`)
    }
    if (!fitsControl(control, value)) throw new Error(`Invalid graphic control value: ${id}`)
    resolved.set(id, value)
  }
  // Values that fit one by one can still exceed the budget together once JSON escapes their
  // characters, so the whole is checked again.
  return graphicValuesSchema.parse(Object.fromEntries(resolved))
}

/** Those of the values that their controls take. */
export function fittingGraphicValues(
  controls: readonly GraphicControl[],
  values: GraphicValues,
): GraphicValues {
  // Unknown ids and unfit values are left out without an error, and defaults are not added.
  const fits = ([id, value]: [string, unknown]) =>
    controls.some((control) => control.id === id && fitsControl(control, value))
  return Object.fromEntries(Object.entries(values).filter(fits))
}

function fitsControl(control: GraphicControl, value: unknown): boolean {
  switch (control.kind) {
    case 'text':
      return typeof value === 'string' && value.length <= MAX_TEXT_VALUE
    case 'color':
      return colorSchema.safeParse(value).success
    case 'boolean':
      return typeof value === 'boolean'
    case 'enum':
      // Compares without conversion, so the number 1 does not match the option "1".
      return control.options.some((option) => option === value)
    case 'number':
      // NaN fails both comparisons. The step plays no part: with min 0, max 10 and step 5, a value
      // of 3 fits.
      return typeof value === 'number' && value >= control.min && value <= control.max
  }
}

function settingFault(control: GraphicControl): string | undefined {
  if (control.kind === 'enum') {
    const { options } = control
    // A Set drops repeats, so ['a', 'a'] has size 1 against a length of 2.
    if (options.includes(control.default) && new Set(options).size === options.length) return undefined
    return 'Enum options must be unique and contain the default.'
  }
  if (control.kind !== 'number') return undefined
  // No default can pass both comparisons when min is above max, so a reversed range never returns
  // here.
  if (control.default >= control.min && control.default <= control.max) return undefined
  const [min, max, value] = [control.min, control.max, control.default].map(inEnglish)
  // Comes before the message about the default, since no default could satisfy a reversed range.
  if (control.min > control.max) return `Setting “${control.id}” has min ${min} above max ${max}.`
  const limit = inEnglish(NUMBER_CONTROL_LIMIT)
  return `Setting “${control.id}” defaults to ${value}, outside its min ${min} and max ${max}: give min and max that hold it (up to ±${limit}).`
}

/** Not in the person's locale: the agent reads it. */
function inEnglish(value: number): string {
  // Groups thousands and rounds to six decimals: 1500 becomes "1,500" and 0.1234567 becomes
  // "0.123457".
  return value.toLocaleString('en-US', { maximumFractionDigits: 6 })
}
