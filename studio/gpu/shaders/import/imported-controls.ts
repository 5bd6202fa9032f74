/*
 * Turns the inputs of imported code into shader controls and picture inputs. For a control, the
 * default and range are first brought into a valid form; then the shared private method picks a
 * name and pairs the control with `declare`, which writes the GLSL global the code reads. Where
 * the stored value differs from what the code expects, an `express` callback converts it in that
 * declaration. The set of taken names is shared by controls and pictures, so one shader's inputs
 * must go through one instance.
 */
import { clamp } from '@/base/clamp'
import type { ShaderControl, ShaderInput } from '@/document/records'
import { FAINTEST_IMPORTED_ALPHA } from '../uniform-block'
import { pickControlName } from './control-names'
import type { ImportedControl, ImportedPicture } from './records'
import { globalName } from './taken-names'

export interface ImportedRange {
  label?: string
  min?: number
  max?: number
  default?: number
}

interface ImportedPlace {
  label?: string
  low?: readonly number[]
  high?: readonly number[]
  value?: readonly number[]
}

/** Makes controls for the globals that the code reads; their names stay apart. */
export class ImportedControls {
  private readonly taken = new Set<string>()

  number(code: string, { label, min = 0, max = 1, default: value = (min + max) / 2 }: ImportedRange = {}) {
    // An empty or reversed range becomes one unit wide: 5 to 2 turns into 5 to 6, and the middle,
    // 3.5, is clamped to 5.
    const range = min < max ? { min, max } : { min, max: min + 1 }
    const fields = { type: 'number', ...range, default: clamp(value, range.min, range.max) } as const
    return this.control('float', code, label, fields)
  }

  whole(code: string, { label, min = 0, max = 10, default: value = 1 }: ImportedRange = {}) {
    const [low, high] = [Math.round(min), Math.max(Math.round(min), Math.round(max))]
    const fields = { type: 'int', min: low, max: high, default: clamp(Math.round(value), low, high) } as const
    return this.control('int', code, label, fields)
  }

  checkbox(code: string, value: boolean, label?: string) {
    return this.control('bool', code, label, { type: 'checkbox', default: value })
  }

  /** `values` are what the code reads for each option. */
  choice(code: string, values: readonly number[], labels: readonly string[], value: number, label?: string) {
    const options = values.map((option, index) => ({
      value: String(option),
      label: labels[index] || String(option),
    }))
    // A default outside the list, NaN included, falls back to the first option, so `values` must
    // not be empty.
    const chosen = values.includes(value) ? value : values[0]!
    const fields = { type: 'select', options, default: String(chosen) } as const
    // The control is read as the option's index, not its value: for 2 and 5 this writes `read == 0
    // ? 2 : read == 1 ? 5 : 2`, the last 2 catching any other index.
    return this.control('int', code, label, fields, (read) => {
      const cases = values.map((option, index) => `${read} == ${index} ? ${option} : `)
      return cases.join('') + values[0]
    })
  }

  /** Four channels, or the three without the alpha. */
  color(code: string, type: 'vec3' | 'vec4', value = '#ffffff', label?: string) {
    return this.control(type, code, label, { type: 'color', default: value }, (read) => {
      // Dividing undoes a colour multiplied by its alpha; the lower bound keeps a clear one from
      // dividing by zero.
      const straight = `${read}.rgb / max(${read}.a, ${FAINTEST_IMPORTED_ALPHA})`
      // What stands for nothing reads as nothing again.
      const alpha = `(${read}.a > ${2 * FAINTEST_IMPORTED_ALPHA} ? ${read}.a : 0.0)`
      return type === 'vec3' ? straight : `vec4(${straight}, ${alpha})`
    })
  }

  /** From `low` in the bottom left corner of the layer to `high` in the top right one. */
  point(code: string, { low = [0, 0], high = [1, 1], value, label }: ImportedPlace = {}) {
    const share = (axis: 0 | 1) => {
      const [from, to] = [low[axis] ?? 0, high[axis] ?? 1]
      // With 0 to 200 and a value of 50 the share is 0.25. Equal ends would divide by zero, so
      // they give the middle, as a missing value does.
      return from === to || value?.[axis] === undefined ? 0.5 : (value[axis] - from) / (to - from)
    }
    // The vertical share is turned over, 0.25 becoming 0.75, since points count from the top. The
    // declaration turns it back.
    const place: [number, number] = [clamp(share(0), -10, 10), clamp(1 - share(1), -10, 10)]
    return this.control('vec2', code, label, { type: 'point', default: place }, (read) => {
      return `mix(${glslPair(low)}, ${glslPair(high)}, ${upright(read)} / fx_size)`
    })
  }

  /** Render pixels; in the bottom left corner, where it starts, no button is held. */
  mouse(code: string, type: 'vec2' | 'vec4') {
    return this.control(type, code, 'Mouse', { type: 'point', default: [0, 1] }, (read) =>
      type === 'vec2' ? upright(read) : `vec4(${upright(read)}, ${upright(read)})`,
    )
  }

  picture(code: string, wrap: ShaderInput['wrap'], label?: string): ImportedPicture {
    const name = pickControlName(code, this.taken)
    const reading = { required: false, consume: true, filter: 'linear', wrap } as const
    return { name: code, input: { name, ...labelOf(name, code, label), ...reading } }
  }

  private control(
    type: string,
    code: string,
    label: string | undefined,
    fields: Fields,
    express = (read: string) => read,
  ): ImportedControl {
    const name = pickControlName(code, this.taken)
    return {
      code,
      control: { name, ...labelOf(name, code, label), ...fields },
      declare: (read) => `${type} ${globalName(code)} = ${express(read)};`,
    }
  }
}

/**
 * Distributes over the union, so each kind of control keeps its own fields; a plain `Omit` would
 * leave just the shared ones.
 */
type Fields = ShaderControl extends infer Control
  ? Control extends { name: string }
    ? Omit<Control, 'name' | 'label' | 'description'>
    : never
  : never

const MAX_LABEL = 64

function labelOf(name: string, code: string, label: string | undefined): { label?: string } {
  const shown = label?.trim() || (name === code ? '' : code)
  return shown ? { label: shown.slice(0, MAX_LABEL) } : {}
}

/** Points count from the top, GLSL from the bottom. */
function upright(point: string): string {
  return `vec2(${point}.x, fx_size.y - ${point}.y)`
}

function glslPair([x = 0, y = 0]: readonly number[]): string {
  return `vec2(${x}, ${y})`
}
