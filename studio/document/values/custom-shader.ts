/*
 * Reads stored custom shader records into definitions with bounded fields, explains what is wrong
 * with a control, a name or a compute region, and turns controls into effect parameters.
 * normalizeCustomShader drops list entries it cannot use and cuts or defaults most other fields,
 * so only a bad id, source or kind costs the whole record. The same issue functions serve both
 * paths: normalizing discards what they object to, while other callers get the sentence or Reason
 * itself. Names link the parts, because a point occupies three of them, and both the normalizer
 * and checkShaderNames count these through controlNames.
 */
import { webLinkSchema } from '@quobrix/agent-core/fields'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { parseHexColor } from '@/base/color'
import { newReason } from '@/base/text-error'
import type {
  CustomShaderDefinition,
  EffectParamSpec,
  ShaderControl,
  ShaderInput,
  ShaderOrigin,
  ShaderPass,
} from '../records'
import { ENGINE_NAMES, PASS_HELPER_NAMES, WGSL_WORDS } from './shader-names'
import { type Fields, isNumber, knownChoice } from './stored-fields'

/**
 * Texts are cut at these lengths and lists after these counts, so too much input shortens a record
 * and does not reject it. The source limit depends on the form, and loopBudget holds the lowest
 * and highest value.
 */
const LIMITS = {
  controls: 32,
  inputs: 8,
  passes: 4,
  name: 64,
  description: 500,
  source: { function: 65_536, module: 262_144 },
  originText: 500,
  loopBudget: [1024, 65_536],
} as const

const SHADER_KINDS = ['effect', 'generator', 'transition'] as const
const SHADER_ID = /^[A-Za-z0-9_-]{1,40}$/
/**
 * One lower-case letter and up to 31 more characters, so 32 in all.
 */
const FIELD_NAME = /^[a-z][A-Za-z0-9_]{0,31}$/
const EFFECT_PREFIX = 'shader-'

/** The record as a project may hold it; null without a sound id, source or kind. Never fails. */
export function normalizeCustomShader(raw: unknown): CustomShaderDefinition | null {
  if (!isRecord(raw) || typeof raw.source !== 'string') return null
  const { id, source } = raw
  const kind = knownChoice(SHADER_KINDS, raw.kind)
  if (typeof id !== 'string' || !SHADER_ID.test(id) || !kind) return null
  // Controls and inputs share one set of names. Controls claim theirs first, so an input with the
  // name of a control is dropped, and of two controls with the same name the earlier one stays.
  const claimed = new Set<string>()
  const claim = (names: readonly string[]) => {
    // All names are tested before one is added, so a refused point leaves nothing behind. If
    // `posX` is taken, a point `pos` fails and `pos` and `posY` stay free.
    if (names.some((name) => claimed.has(name))) return false
    for (const name of names) claimed.add(name)
    return true
  }
  const controls = listOf(raw.controls)
    .flatMap((entry) => normalizeControl(entry) ?? [])
    .filter((control) => claim(controlNames(control)))
  // A transition keeps neither inputs nor passes, whatever is stored.
  const layered = kind !== 'transition'
  const inputs = layered ? listOf(raw.inputs).flatMap((entry) => normalizeInput(entry) ?? []) : []
  const passes = layered ? listOf(raw.passes).flatMap((entry) => normalizePass(entry) ?? []) : []
  const origin = normalizeOrigin(raw.origin)
  // Settled before the source is cut, since a module may have 262,144 characters and a function
  // 65,536. Anything but 'module' counts as a function.
  const form = raw.form === 'module' ? 'module' : 'function'
  // Controls and inputs are present even when empty, while passes, loopBudget and origin are left
  // out when there is nothing to keep. Readers of `passes` must therefore expect undefined, as
  // checkShaderNames does.
  return {
    id,
    name: cutText(raw.name, LIMITS.name).trim() || 'Shader',
    description: cutText(raw.description, LIMITS.description),
    kind,
    form,
    source: source.slice(0, LIMITS.source[form]),
    space: knownChoice(['display', 'linear'], raw.space) ?? 'display',
    alpha: knownChoice(['premultiplied', 'straight', 'opaque'], raw.alpha) ?? 'premultiplied',
    controls: controls.slice(0, LIMITS.controls),
    inputs: inputs.filter((input) => claim([input.name])).slice(0, LIMITS.inputs),
    ...(passes.length > 0 && { passes: passes.slice(0, LIMITS.passes) }),
    ...(isNumber(raw.loopBudget) && { loopBudget: clampBudget(raw.loopBudget) }),
    ...(origin && { origin }),
  }
}

export function effectTypeOfShader(shaderId: string): string {
  return `${EFFECT_PREFIX}${shaderId}`
}

/**
 * Undoes effectTypeOfShader. Only the first prefix is removed, so the id `shader-a` survives the
 * round trip through `shader-shader-a`.
 */
export function shaderIdOfEffectType(type: string): string | undefined {
  return type.startsWith(EFFECT_PREFIX) ? type.slice(EFFECT_PREFIX.length) : undefined
}

/** The keys under which a control's values and keyframes are stored; a point has two, `…X` and `…Y`. */
export function controlToEffectParams(control: ShaderControl): Record<string, EffectParamSpec> {
  const { name } = control
  const label = control.label || labelFromName(name)
  switch (control.type) {
    case 'number': {
      // Without a step the range is divided into a hundred: 0 to 50 gives 0.5.
      const { min, max, step = (max - min) / 100, unit } = control
      const spec: EffectParamSpec = { type: 'number', label, default: control.default, min, max, step }
      // The unit matters beyond display, as effectParamsAtScale multiplies values in px by the
      // drawing scale.
      return { [name]: unit === 'px' ? { ...spec, unit } : spec }
    }
    case 'int': {
      const { min, max } = control
      return { [name]: { type: 'number', label, default: control.default, min, max, step: 1 } }
    }
    case 'angle': {
      // An angle turns on by default. It still gets the bounds 0 and 360, but `wrap` makes
      // effectParamsAtScale leave a value such as 400 alone; with an explicit pair it would be
      // held within that pair.
      const wraps = control.range === undefined || control.range === 'wrap'
      const [min, max] = Array.isArray(control.range) ? control.range : [0, 360]
      const spec: EffectParamSpec = { type: 'number', label, default: control.default, min, max, step: 1 }
      return { [name]: wraps ? { ...spec, wrap: true } : spec }
    }
    case 'color':
      return { [name]: { type: 'color', label, default: control.default } }
    case 'checkbox':
      return { [name]: { type: 'boolean', label, default: control.default } }
    case 'select':
      return {
        [name]: {
          type: 'select',
          label,
          default: control.default,
          options: control.options,
          animatable: false,
        },
      }
    case 'point': {
      const axis = (letter: 'X' | 'Y', value: number): EffectParamSpec => ({
        type: 'number',
        label: `${label} ${letter}`,
        default: value,
        min: -1,
        max: 2,
        step: 0.001,
      })
      // A point `center` with the default [0.5, 0.25] becomes `centerX` at 0.5 and `centerY` at
      // 0.25. No value is stored under `center` itself.
      return { [`${name}X`]: axis('X', control.default[0]), [`${name}Y`]: axis('Y', control.default[1]) }
    }
  }
}

/** What is wrong with a control's values, in a sentence; null when it is good. */
export function controlIssue(control: ShaderControl): string | null {
  // normalizeControl passes in controls that are only cast to their type, so the values are tested
  // at run time even where the types seem to settle them.
  switch (control.type) {
    case 'number': {
      const { min, max, step } = control
      // Equal bounds fail too, which keeps the derived step in controlToEffectParams above zero.
      if (!(isNumber(min) && isNumber(max) && min < max)) return 'min must be below max.'
      if (!isWithin(control.default, min, max)) return 'default must lie between min and max.'
      // Written as a negation so that NaN is refused along with zero and negative steps.
      return step !== undefined && !(step > 0) ? 'step must be positive.' : null
    }
    case 'int': {
      const { min, max } = control
      if (![min, max, control.default].every(Number.isInteger)) {
        return 'min, max and default must be whole numbers.'
      }
      // This also settles the order of the bounds, as no default can lie between them when min is
      // above max. Equal bounds pass here: 3, 3 and default 3 are good.
      return isWithin(control.default, min, max) ? null : 'default must lie between min and max.'
    }
    case 'angle': {
      const { range } = control
      if (!isNumber(control.default)) return 'default must be a number of degrees.'
      const isUsable = range === undefined || range === 'wrap' || (isPair(range) && range[0] < range[1])
      return isUsable ? null : 'range must be "wrap" or [low, high].'
    }
    case 'color':
      return typeof control.default === 'string' && parseHexColor(control.default)
        ? null
        : 'default must be #rrggbb or #rrggbbaa.'
    case 'point':
      return isPair(control.default) && control.default.every((value) => Math.abs(value) <= 10)
        ? null
        : 'default must be [x, y] fractions of the layer.'
    case 'checkbox':
      return typeof control.default === 'boolean' ? null : 'default must be true or false.'
    case 'select': {
      // Options that are not a list count as none, and so give the message about their number.
      const values = listOf(control.options).map((option) => (isRecord(option) ? option.value : undefined))
      if (values.length < 1 || values.length > 64) return 'select needs 1 to 64 options.'
      if (new Set(values).size < values.length) return 'option values must be unique.'
      return values.includes(control.default) ? null : 'default must be one of the option values.'
    }
  }
}

/** What is wrong with the name of a control, input or pass, whatever stands beside it. */
export function controlNameIssue(name: string): Reason | null {
  // The pattern comes first, so the later tests and their messages deal only with well-formed
  // names.
  if (!FIELD_NAME.test(name)) {
    return newReason('errors.shaderName')
  }
  if (name.startsWith('fx')) return newReason('errors.shaderNameReserved')
  if (WGSL_WORDS.has(name)) return newReason('errors.shaderNameWord', { name })
  if (!ENGINE_NAMES.has(name)) return null
  // The message points to a member of `fx` as the alternative: `fx.progress` for the name
  // `progress`, `fx.time` for the other engine names.
  const others = `fx.${name === 'progress' ? 'progress' : 'time'}`
  return newReason('errors.shaderNameBuiltIn', { name, others })
}

/** The same for a name in its place, where others may have taken it. */
export function checkShaderNames(
  shader: CustomShaderDefinition,
  field: { list: 'controls' | 'inputs' | 'passes'; index: number },
  name: string,
): Reason | null {
  const issue = controlNameIssue(name)
  if (issue) return issue
  // Leaves out the field that is being named, which would otherwise clash with its own present
  // name. The same index in another list still counts.
  const isOther = (list: typeof field.list) => (_: unknown, index: number) =>
    list !== field.list || index !== field.index
  // Passes are compared with each other only, so a pass may share its name with a control or an
  // input.
  if (field.list === 'passes') {
    const passIssue = passNameIssue(name)
    if (passIssue) return passIssue
    const others = (shader.passes ?? []).filter(isOther('passes'))
    return others.some((pass) => pass.name === name) ? newReason('errors.shaderNameTwice', { name }) : null
  }
  const taken = new Set([
    ...shader.controls.filter(isOther('controls')).flatMap(controlNames),
    ...shader.inputs.filter(isOther('inputs')).map((input) => input.name),
  ])
  // A control is tried with its type under the new name, so renaming a point to `pos` also asks
  // for `posX` and `posY`. An input, or an index without a control, asks for the plain name alone.
  const control = field.list === 'controls' ? shader.controls[field.index] : undefined
  const wanted = control ? controlNames({ ...control, name }) : [name]
  // The message names the part that clashes, for example `posX`, which may differ from the name
  // that was typed.
  const clash = wanted.find((own) => taken.has(own))
  return clash ? newReason('errors.shaderNameTwice', { name: clash }) : null
}

/** What is wrong with a pass's name, beside the rule for all names. */
export function passNameIssue(name: string): Reason | null {
  if (PASS_HELPER_NAMES.has(name)) return newReason('errors.shaderPassHelper', { name })
  // Only the endings with an underscore are refused: `blur_size` fails, `blurSize` passes.
  if (!/_(?:load|size)$/.test(name)) return null
  return newReason('errors.shaderPassEnding', { name })
}

/** What is wrong with the texels that one workgroup of a compute pass covers. */
export function regionIssue(region: unknown): string | null {
  const isSide = (side: unknown) => Number.isInteger(side) && isWithin(side, 1, 4096)
  if (!isPair(region) || !region.every(isSide)) {
    return 'region must be [width, height], whole numbers from 1 to 4096.'
  }
  // Both sides can be fine and the area still wrong: [7, 9] covers 63 texels and is too small, [8,
  // 8] just fits, and [4096, 17] covers 69,632 and is too large.
  const texels = region[0] * region[1]
  if (texels < 64) return 'region must cover at least 64 texels, one for each invocation of a workgroup.'
  return texels > 65_536
    ? 'region may cover at most 65536 texels (for example [4096, 16] or [256, 256]).'
    : null
}

/** A point claims the names of its two parts too. */
function controlNames({ name, type }: Pick<ShaderControl, 'name' | 'type'>): string[] {
  return type === 'point' ? [name, `${name}X`, `${name}Y`] : [name]
}

/**
 * The fields that normalizeControl copies for each type; others are dropped. The keys also serve
 * as its list of known types, so a new type needs an entry here to be read from a project.
 */
const CONTROL_FIELDS: Record<ShaderControl['type'], readonly string[]> = {
  number: ['min', 'max', 'default', 'step', 'unit'],
  int: ['min', 'max', 'default'],
  angle: ['default', 'range'],
  color: ['default'],
  point: ['default'],
  checkbox: ['default'],
  select: ['default', 'options'],
}

function normalizeControl(raw: unknown): ShaderControl | null {
  if (!isRecord(raw) || typeof raw.name !== 'string' || controlNameIssue(raw.name)) return null
  const type = knownChoice(Object.keys(CONTROL_FIELDS) as ShaderControl['type'][], raw.type)
  if (!type) return null
  // Absent fields stay absent and are not copied as undefined keys.
  const fields = CONTROL_FIELDS[type].filter((field) => raw[field] !== undefined)
  // The cast proves nothing yet; controlIssue below decides whether the values fit the type.
  const control = {
    name: raw.name,
    ...wordsOf(raw),
    type,
    ...Object.fromEntries(fields.map((field) => [field, raw[field]])),
  } as ShaderControl
  // One bad value drops the whole control: a number with step 0 is not repaired.
  return controlIssue(control) ? null : control
}

function normalizeInput(raw: unknown): ShaderInput | null {
  if (!isRecord(raw) || typeof raw.name !== 'string' || controlNameIssue(raw.name)) return null
  // `required` and `consume` are on unless stored as exactly false, so a missing or odd value
  // turns them on.
  return {
    name: raw.name,
    ...wordsOf(raw),
    required: raw.required !== false,
    consume: raw.consume !== false,
    filter: knownChoice(['linear', 'nearest'], raw.filter) ?? 'linear',
    wrap: knownChoice(['clamp', 'repeat', 'mirror'], raw.wrap) ?? 'clamp',
  }
}

function normalizePass(raw: unknown): ShaderPass | null {
  // Only the pattern is tested here; the wider rules for pass names belong to checkShaderNames.
  if (!isRecord(raw) || typeof raw.name !== 'string' || !FIELD_NAME.test(raw.name)) return null
  const kind = raw.kind === 'compute' ? 'compute' : 'fragment'
  const scale = knownChoice([0.5, 0.25] as const, raw.scale)
  const { region } = raw
  // An unknown scale or an unusable region is left out and the pass stays. A region is kept for
  // compute passes only, and isPair is asked again because regionIssue returns a text and does not
  // narrow the type.
  return {
    name: raw.name,
    kind,
    ...(scale && { scale }),
    ...(kind === 'compute' && isPair(region) && !regionIssue(region) && { region: [region[0], region[1]] }),
  }
}

function normalizeOrigin(raw: unknown): ShaderOrigin | undefined {
  if (!isRecord(raw)) return undefined
  const texts = (['library', 'license', 'author'] as const).flatMap((field) => {
    const text = cutText(raw[field], LIMITS.originText)
    return text ? [[field, text]] : []
  })
  const url = cutText(raw.url, LIMITS.originText)
  const dialect = knownChoice(['shadertoy', 'isf', 'glsl'], raw.dialect)
  const originalSource = cutText(raw.originalSource, LIMITS.source.function)
  const origin: ShaderOrigin = {
    ...Object.fromEntries(texts),
    ...(webLinkSchema.safeParse(url).success && { url }),
    ...(isNumber(raw.version) && { version: raw.version }),
    ...(dialect && { dialect }),
    ...(originalSource && { originalSource }),
  }
  // An origin without one usable field becomes undefined, so the definition gets no empty
  // `origin`.
  return Object.keys(origin).length > 0 ? origin : undefined
}

/**
 * Empty words are left out, and controlToEffectParams then makes the label from the name.
 */
function wordsOf(raw: Fields): { label?: string; description?: string } {
  const label = cutText(raw.label, LIMITS.name)
  const description = cutText(raw.description, LIMITS.description)
  return { ...(label && { label }), ...(description && { description }) }
}

/** `glowSize` and `glow_size` give "Glow Size". */
export function labelFromName(name: string): string {
  // Underscores must become spaces first: they count as word characters, so `\b` in the next step
  // would not find the `s` in `glow_size`.
  const words = name.replaceAll('_', ' ').replace(/([a-z0-9])([A-Z])/g, '$1 $2')
  return words.replace(/\b[a-z]/g, (letter) => letter.toUpperCase()).trim()
}

function clampBudget(value: number): number {
  const [low, high] = LIMITS.loopBudget
  // The bounds are whole, so rounding last cannot leave the range: 100 gives 1024 and 1500.5 gives
  // 1501.
  return Math.round(Math.min(high, Math.max(low, value)))
}

/**
 * Anything but a text gives an empty one, which callers treat as missing.
 */
function cutText(value: unknown, length: number): string {
  return typeof value === 'string' ? value.slice(0, length) : ''
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/**
 * Exactly two numbers; a longer list is refused, not cut.
 */
function isPair(value: unknown): value is [number, number] {
  return Array.isArray(value) && value.length === 2 && value.every(isNumber)
}

function isWithin(value: unknown, low: number, high: number): boolean {
  return isNumber(value) && value >= low && value <= high
}
