/*
 * Lays out a shader's controls as fields of a uniform block and packs their values into its bytes.
 * `layoutControls` fixes type and offset of each field once; `packShaderUniforms` then writes the
 * frame's values first and the controls after them at those offsets. Offsets count from the end of
 * the frame's part, so `FRAME_BYTES` has to be added wherever a control is written.
 */
import { clamp, wrap } from '@/base/clamp'
import { parseHexColor, type RgbUnit, srgbToDisplayP3, srgbToLinear } from '@/base/color'
import type { CustomShaderDefinition, EffectValues, ShaderControl } from '@/document/records'
import type { ShaderUniformField, WrappedShader } from '../records'

/** Bytes before the controls: the values of the frame. */
export const FRAME_BYTES = 48
const VECTOR_BYTES = 16

const FIELD_TYPES: Record<ShaderControl['type'], ShaderUniformField['type']> = {
  number: 'f32',
  int: 'i32',
  angle: 'f32',
  checkbox: 'u32',
  select: 'i32',
  point: 'vec2f',
  color: 'vec4f',
}

/**
 * For these types the size is also the alignment that WGSL asks for, which `layoutControls` relies
 * on. A `vec3f`, with 12 bytes aligned to 16, would break that.
 */
const FIELD_BYTES: Record<ShaderUniformField['type'], number> = {
  f32: 4,
  i32: 4,
  u32: 4,
  vec2f: 8,
  vec4f: 16,
}

interface ShaderFrameValues {
  width: number
  height: number
  /** Render pixels for one of the project. */
  scale: number
  /** Seconds, as `layerTime`. */
  time: number
  layerTime: number
  frame: number
  fps: number
  progress: number
  seed: number
}

/** Imported code divides colours by their alpha, which so never is 0. */
export const FAINTEST_IMPORTED_ALPHA = 0.00001

/** How the shader sees colours: encoded or as light, with the numbers of the render's colour space. */
interface ShaderColors {
  space: CustomShaderDefinition['space']
  colorSpace: PredefinedColorSpace
  /** The least alpha that a colour gets. */
  faintest: number
}

export function layoutControls(controls: readonly ShaderControl[]): WrappedShader['layout'] {
  let end = 0
  const fields = controls.map((control): ShaderUniformField => {
    const type = FIELD_TYPES[control.type]
    const size = FIELD_BYTES[type]
    // Rounds up to the next multiple of the field's size. A number, a colour and a checkbox land
    // at 0, 16 and 32 and end at 36. The frame's 48 bytes are a multiple of 16, so the alignment
    // still holds behind them.
    const offset = Math.ceil(end / size) * size
    end = offset + size
    return { name: control.name, type, offset, control }
  })
  return { fields }
}

/** Bytes of the whole block. */
export function uniformBlockSize({ fields }: WrappedShader['layout']): number {
  // Fields lie in ascending order, so the last one marks the end. An end at 36 gives 48 + 36 = 84
  // bytes, rounded up to 96; without controls the block has 48.
  const last = fields.at(-1)
  const controls = last ? last.offset + FIELD_BYTES[last.type] : 0
  return Math.ceil((FRAME_BYTES + controls) / VECTOR_BYTES) * VECTOR_BYTES
}

/** A value that is missing or unusable gives the control's default. */
export function packShaderUniforms(
  layout: WrappedShader['layout'],
  values: EffectValues,
  frame: ShaderFrameValues,
  colors: ShaderColors,
): Float32Array<ArrayBuffer> {
  const data = new DataView(new ArrayBuffer(uniformBlockSize(layout)))
  const { width, height, scale, time, layerTime, fps, progress } = frame
  // Eight floats fill bytes 0 to 31 in this order and the seed follows at 32; bytes 36 to 47 stay
  // zero.
  setFloats(data, 0, [width, height, scale, time, layerTime, frame.frame, fps, progress])
  data.setUint32(32, frame.seed, true)
  for (const { control, offset, type } of layout.fields) {
    const start = FRAME_BYTES + offset
    const packed = packControl(control, values, frame, colors)
    // Integers are written as such, because the shader reads the bits by the field's type.
    if (type === 'i32') data.setInt32(start, packed[0]!, true)
    else if (type === 'u32') data.setUint32(start, packed[0]!, true)
    else setFloats(data, start, packed)
  }
  // A view of the same bytes, not a conversion: integer fields make no sense when read as floats
  // here.
  return new Float32Array(data.buffer)
}

function packControl(
  control: ShaderControl,
  values: EffectValues,
  { width, height, scale }: ShaderFrameValues,
  { space, colorSpace, faintest }: ShaderColors,
): number[] {
  const { name } = control
  const numberOf = (key: string, fallback: number) => {
    const value = values[key]
    return typeof value === 'number' && Number.isFinite(value) ? value : fallback
  }
  switch (control.type) {
    case 'number': {
      // Lengths come in render pixels, their limits in those of the project.
      const unit = control.unit === 'px' ? scale : 1
      // A stored value is taken as it is, while default and limits are scaled. At a scale of 0.5,
      // a default of 20 becomes 10 and a maximum of 100 becomes 50.
      return [clamp(numberOf(name, control.default * unit), control.min * unit, control.max * unit)]
    }
    case 'int':
      return [clamp(Math.round(numberOf(name, control.default)), control.min, control.max)]
    case 'angle': {
      const degrees = numberOf(name, control.default)
      const { range } = control
      const turned = Array.isArray(range) ? clamp(degrees, range[0], range[1]) : wrap(degrees, 360)
      return [(turned * Math.PI) / 180]
    }
    case 'checkbox':
      return [(values[name] ?? control.default) === true ? 1 : 0]
    case 'select': {
      const indexOf = (value: unknown) => control.options.findIndex((option) => option.value === value)
      const chosen = indexOf(values[name] ?? control.default)
      // An unknown value falls back to the default's index, and an unknown default to 0.
      return [chosen < 0 ? Math.max(0, indexOf(control.default)) : chosen]
    }
    case 'point':
      // Points are stored as fractions of the picture: 0.5 at a width of 1920 gives 960.
      return [
        numberOf(`${name}X`, control.default[0]) * width,
        numberOf(`${name}Y`, control.default[1]) * height,
      ]
    case 'color': {
      // A missing value turns into the text `undefined`, which is no hex colour, so the default
      // takes over.
      const [red, green, blue, alpha] = parseHexColor(String(values[name])) ??
        parseHexColor(control.default) ?? [0, 0, 0, 1]
      const written: RgbUnit = [red, green, blue]
      const shown = colorSpace === 'display-p3' ? srgbToDisplayP3(written) : written
      const channels = space === 'linear' ? shown.map(srgbToLinear) : shown
      const cover = Math.max(faintest, alpha)
      // Multiplying by alpha comes last, since the conversions above aren't linear. The raised
      // alpha is also the factor, so dividing by it gives the colour back even where the written
      // alpha was 0.
      return [...channels.map((value) => value * cover), cover]
    }
  }
}

function setFloats(data: DataView, start: number, values: readonly number[]): void {
  for (const [index, value] of values.entries()) data.setFloat32(start + index * 4, value, true)
}
