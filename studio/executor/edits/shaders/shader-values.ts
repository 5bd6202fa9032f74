/*
 * Checks the control values and layer inputs that an operation gives against what the shader
 * declares, and turns them into the flat params that an effect stores. Values pass three gates in
 * turn: the control exists, the kind fits, and the number lies in range. Inputs must be declared,
 * name a known layer and not lead back to the layer that the effect sits on. Both checks cover
 * just the entries given and fill in no defaults, so whether every needed input has a layer is a
 * separate question, asked for new effects.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { parseHexColor } from '@/base/color'
import { ItemsStore } from '@/document/core/items-store'
import type { CustomShaderDefinition, EffectValues, ShaderControl } from '@/document/records'
import { firstUnboundInput, inputReach } from '@/gpu/shaders/shader-uses'
import { refuseField } from '../refusals'

type Given = number | boolean | string | [number, number]

const MAX_SHOWN = 80

/** The values as an effect stores them; a point has two. */
export function checkControlValues(
  { name: shaderName, controls }: CustomShaderDefinition,
  values: Readonly<Record<string, Given>> = {},
): EffectValues {
  const params: EffectValues = {}
  // The first entry that fails stops the operation, and its pointer names that entry.
  for (const [name, value] of Object.entries(values)) {
    const pointer = `/values/${name}`
    const control = controls.find((candidate) => candidate.name === name)
    if (!control) {
      const suggestion = nearest(
        name,
        controls.map((candidate) => candidate.name),
      )
      refuseField({
        code: 'control_invalid',
        pointer,
        message: `${shaderName} has no control ${name}.`,
        ...(suggestion && { suggestion }),
      })
    }
    // The kind is settled before the range, so a string for a number control is told what it takes
    // instead of slipping past the range check.
    const expected = expectedValue(control, value)
    if (expected) {
      refuseField({ code: 'control_invalid', pointer, message: `${name} takes ${expected}.` })
    }
    const range = rangeOf(control)
    // Both ends are allowed: with a range of 0 to 1, the value 1 passes and 1.01 is refused.
    if (range && typeof value === 'number' && (value < range[0] || value > range[1])) {
      const message = `${name} is ${value}; it takes ${range[0]} to ${range[1]}.`
      refuseField({ code: 'value_out_of_range', pointer, message })
    }
    // A point named center with [0.5, 0.25] is stored as centerX 0.5 and centerY 0.25, with
    // nothing under center itself.
    if (Array.isArray(value)) [params[`${name}X`], params[`${name}Y`]] = value
    else params[name] = value
  }
  return params
}

/** Which layers the effect reads; one that reads this layer back would never be drawn. */
export function checkLayerInputs(
  { name: shaderName, inputs }: CustomShaderDefinition,
  given: Readonly<Record<string, string>> = {},
  ownItemIds: readonly string[] = [],
): EffectValues {
  const { itemById } = ItemsStore.getState()
  for (const [name, layerId] of Object.entries(given)) {
    const pointer = `/inputs/${name}`
    const names = inputs.map((input) => input.name)
    if (!names.includes(name)) {
      const suggestion = nearest(name, names)
      refuseField({
        code: 'control_invalid',
        pointer,
        message: `${shaderName} has no input ${name}.`,
        ...(suggestion && { suggestion }),
      })
    }
    if (layerId === '') continue
    if (!itemById.has(layerId)) {
      const suggestion = nearest(layerId, [...itemById.keys()])
      refuseField({
        code: 'input_not_layer',
        pointer,
        message: `No layer ${cutText(layerId, MAX_SHOWN)} to read as ${name}.`,
        hint: 'Give a layer ID from read_project_snapshot.',
        ...(suggestion && { suggestion }),
      })
    }
    // If the effect goes on A and is to read B, it is refused when the reach of B contains A, and
    // also when B is A itself. Without own ids, as for a new layer, no cycle can be found.
    const reach = inputReach(layerId)
    if (!ownItemIds.some((id) => id === layerId || reach.has(id))) continue
    refuseField({
      code: 'input_cycle',
      pointer,
      message: `${name} would read a layer that reads this one back.`,
      hint: 'Read a different layer, or pre-compose one of them.',
    })
  }
  // The caller gets a copy, so changing the params later does not alter the operation.
  return { ...given }
}

/** For an effect that is new, which no later operation has to bind. */
export function checkBoundInputs(shader: CustomShaderDefinition, params: EffectValues): void {
  // Of several inputs without a layer, one is reported at a time.
  const input = firstUnboundInput(shader, params)
  if (!input) return
  refuseField({
    code: 'input_not_bound',
    pointer: `/inputs/${input}`,
    message: `${shader.name} needs a layer for its input ${input}.`,
    hint: 'Name it in inputs, or make the input required: false.',
  })
}

/** What the control takes, when this value is of another kind. */
function expectedValue(control: ShaderControl, value: Given): string | null {
  // Null means that the value fits; otherwise the text completes "takes …" in the refusal. For an
  // int, a string is answered with "a number" and 2.5 with "a whole number".
  switch (control.type) {
    case 'number':
      return typeof value === 'number' ? null : 'a number'
    case 'int':
      if (typeof value !== 'number') return 'a number'
      return Number.isInteger(value) ? null : 'a whole number'
    case 'angle':
      return typeof value === 'number' ? null : 'degrees'
    case 'color':
      return typeof value === 'string' && parseHexColor(value) ? null : '#rrggbb or #rrggbbaa'
    case 'point':
      return Array.isArray(value) ? null : '[x, y] fractions of the layer'
    case 'checkbox':
      return typeof value === 'boolean' ? null : 'true or false'
    case 'select': {
      const options = control.options.map((option) => option.value)
      // The comparison is strict, so the string "1" does not match an option with the number 1.
      return options.some((option) => option === value) ? null : `one of ${options.join(', ')}`
    }
  }
}

/**
 * Undefined means that no limits are checked. An angle has them just when its control declares a
 * range, whereas number and int controls bring their min and max.
 */
function rangeOf(control: ShaderControl): readonly [low: number, high: number] | undefined {
  if (control.type === 'number' || control.type === 'int') return [control.min, control.max]
  return control.type === 'angle' && Array.isArray(control.range) ? control.range : undefined
}
