/*
 * Turns an ISF shader, whose inputs are described by JSON in its opening comment, into a plan for
 * the import. The header is read first; two checks then list what header and code ask for that an
 * import can't give; planning makes controls and pictures of the inputs and puts the host's
 * globals in the plan's opening. Reading and planning stop at their first fault and return that
 * one issue, while the checks gather several. Planning doesn't run the checks itself, so they are
 * up to the caller.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { JsonLimits } from '@/assets/bounded-reading'
import { formatHexColor } from '@/base/color'
import { type Fields, isNumber } from '@/document/values/stored-fields'
import { declarationQualifier } from './glsl-source'
import { checkImportedCode, importIssue, unsupported } from './import-issues'
import { parseImportJson } from './import-json'
import { ImportedControls, type ImportedRange } from './imported-controls'
import type { GlslSource, ImportIssue, ImportPlan } from './records'
import { globalName } from './taken-names'

export interface IsfHeader {
  json: Fields
  /**
   * Where the comment opens; issues about the header point there, as places inside the JSON aren't
   * kept.
   */
  line: number
}

/**
 * `maxLength` is held against the UTF-8 bytes of the header, not its characters.
 */
const HEADER_LIMITS: JsonLimits = { maxLength: 65_536, maxDepth: 8, maxValues: 10_000 }

const REFUSED_NAMES: ReadonlySet<string> = new Set([
  ...['samplerCube', 'sampler3D', 'sampler2DRect', 'textureCube', 'texture2DRect', 'texture3D'],
])

/** What a host gives every shader. */
const GLOBALS = `
float TIME = fx_time;
float TIMEDELTA = 1.0 / fx_fps;
vec2 RENDERSIZE = fx_size;
int FRAMEINDEX = fx_frame;
vec4 DATE = vec4(2000.0, 1.0, 1.0, fx_time);
int PASSINDEX = 0;
vec2 isf_FragNormCoord = fx_coord.xy / fx_size;
vec2 vv_FragNormCoord = isf_FragNormCoord;
vec4 IMG_NORM_PIXEL(texture2D t, sampler s, vec2 p) { return fx_texture(t, s, p); }
vec4 IMG_PIXEL(texture2D t, sampler s, vec2 p) { return fx_texture(t, s, p / vec2(fx_textureSize(t, s, 0))); }
vec4 IMG_THIS_NORM_PIXEL(texture2D t, sampler s) { return fx_texture(t, s, isf_FragNormCoord); }
vec4 IMG_THIS_PIXEL(texture2D t, sampler s) { return fx_texture(t, s, isf_FragNormCoord); }
vec2 IMG_SIZE(texture2D t, sampler s) { return vec2(fx_textureSize(t, s, 0)); }
`

/** The JSON in the comment that opens the file. */
export function readIsfHeader({ comments, tokens, directives }: GlslSource): IsfHeader | ImportIssue {
  const [comment] = comments
  // Infinity stands for code that isn't there, so a file with nothing but a comment still has its
  // header read.
  const start = Math.min(tokens[0]?.offset ?? Infinity, directives[0]?.offset ?? Infinity)
  const text = comment?.text.startsWith('/*') ? comment.text.slice(2, -2).trim() : ''
  // Just the first comment is looked at: it must precede the code and be a block comment, since a
  // `//` one leaves `text` empty.
  if (!comment || comment.offset > start || !text.startsWith('{')) {
    const message = 'An ISF shader starts with its JSON header in a /* … */ comment.'
    return importIssue('import_parse_error', message, { line: comment?.line ?? 1, column: 1 })
  }
  const place = { line: comment.line, column: 1 }
  try {
    const json = parseImportJson(text, HEADER_LIMITS)
    if (isRecord(json)) return { json, line: comment.line }
    return importIssue('import_parse_error', 'The ISF header must be a JSON object.', place)
  } catch (error) {
    return importIssue('import_parse_error', `ISF header: ${(error as Error).message}`, place)
  }
}

export function checkIsfHeader({ json, line }: IsfHeader): ImportIssue[] {
  const { PASSES, PERSISTENT_BUFFERS, IMPORTED } = json
  const place = { line, column: 1 }
  const passes = Array.isArray(PASSES) ? PASSES.filter(isRecord) : []
  // A single pass is fine when it is plain; one with a target or size of its own is refused even
  // alone.
  const hasTargets = passes.some((pass) =>
    ['TARGET', 'WIDTH', 'HEIGHT', 'FLOAT'].some((key) => pass[key] !== undefined),
  )
  const issues: ImportIssue[] = []
  if (PASSES !== undefined && (!Array.isArray(PASSES) || PASSES.length > 1 || hasTargets)) {
    issues.push(unsupported('Shaders of more than one pass come later.', 'PASSES', place))
  }
  if (passes.some(({ PERSISTENT }) => PERSISTENT) || isFilled(PERSISTENT_BUFFERS)) {
    const message = 'Persistent buffers keep state between frames; they come later.'
    issues.push(unsupported(message, 'PERSISTENT', place))
  }
  if (isFilled(IMPORTED)) {
    const message =
      'IMPORTED images are files the shader loads itself; bind a layer as an image input instead.'
    issues.push(unsupported(message, 'IMPORTED', place))
  }
  return issues
}

export function checkIsfSource(source: GlslSource): ImportIssue[] {
  const { functions, uses, statements, tokens } = source
  const issues: ImportIssue[] = []
  // A mere prototype has no body and doesn't count as the entry.
  if (!functions.some(({ name, body }) => name === 'main' && body >= 0)) {
    issues.push(importIssue('shader_missing_entry', 'An ISF shader defines void main().'))
  }
  for (const [name, [first]] of uses) {
    if (REFUSED_NAMES.has(name)) issues.push(unsupported(`${name} is not supported.`, name, first))
  }
  // One issue for each qualifier, at its first declaration: ten uniforms give one message, not
  // ten.
  const refused = new Set<string>()
  for (const statement of statements) {
    const qualifier = declarationQualifier(source, statement)?.qualifier
    if (!qualifier || refused.has(qualifier)) continue
    refused.add(qualifier)
    const place = tokens[statement.start]
    if (qualifier === 'in' || qualifier === 'varying' || qualifier === 'attribute') {
      const message = 'Values from a custom vertex shader (.vs) are not supported.'
      issues.push(unsupported(message, 'custom vertex shader', place))
    } else {
      const message = `${qualifier} declarations are made by the host in ISF; declare inputs in the header.`
      issues.push(unsupported(message, `${qualifier} declaration`, place))
    }
  }
  return [...issues, ...checkImportedCode(source, ['gl_FragColor', 'gl_FragCoord'])]
}

/** An effect is what takes the `inputImage`. */
export function planIsf({ json, line }: IsfHeader, { uses }: GlslSource): ImportPlan | ImportIssue {
  const controls = new ImportedControls()
  const plan: ImportPlan = {
    kind: 'generator',
    alpha: 'straight',
    controls: [],
    pictures: [],
    opening: GLOBALS,
    ending: 'fx_user_main();\nfx_out = fx_result;',
  }
  // A missing or malformed `INPUTS` reads as an empty list, and entries that aren't objects are
  // passed over.
  for (const input of listOf(json.INPUTS).filter(isRecord)) {
    const { NAME: name, TYPE: type, DEFAULT: value, MIN: min, MAX: max, LABEL } = input
    const label = typeof LABEL === 'string' ? LABEL : undefined
    const place = { line, column: 1 }
    if (name === undefined) {
      return importIssue('import_parse_error', 'ISF header: an input has no NAME.', place)
    }
    if (type === undefined) {
      return importIssue('import_parse_error', `ISF header: the input ${String(name)} has no TYPE.`, place)
    }
    // The name becomes part of the generated GLSL, so it must be an identifier and keep off the
    // engine's and the language's prefixes: `fx_size` and `2nd` are refused.
    if (typeof name !== 'string' || !/^(?!fx_|gl_|__)[A-Za-z_]\w*$/.test(name)) {
      return importIssue('import_parse_error', `ISF header: ${String(name)} is no name for an input.`, place)
    }
    // A bound that isn't a number is left out rather than passed on, so the defaults of
    // `ImportedControls` apply.
    const range: ImportedRange = {
      label,
      ...(isNumber(min) && { min }),
      ...(isNumber(max) && { max }),
      ...(isNumber(value) && { default: value }),
    }
    if (type === 'image') {
      if (name === 'inputImage') plan.kind = 'effect'
      // The null marks a picture without an input record of its own; other images get one with a
      // picked name.
      plan.pictures.push(
        name === 'inputImage' ? { name, input: null } : controls.picture(name, 'clamp', label),
      )
    } else if (type === 'float') plan.controls.push(controls.number(name, range))
    else if (type === 'long') {
      const values = listOf(input.VALUES).filter(Number.isInteger) as number[]
      const labels = listOf(input.LABELS).map(String)
      // Without whole numbers in `VALUES` there is nothing to choose from, so a plain integer
      // control is made. A missing `DEFAULT` turns into NaN, for which `choice` takes the first
      // value.
      plan.controls.push(
        values.length > 0
          ? controls.choice(name, [...new Set(values)], labels, Number(value), label)
          : controls.whole(name, range),
      )
    } else if (type === 'bool' || type === 'event') {
      plan.controls.push(controls.checkbox(name, value === true || value === 1, label))
    } else if (type === 'color') plan.controls.push(controls.color(name, 'vec4', hexOf(value), label))
    else if (type === 'point2D') {
      // Anything but two numbers becomes undefined, which leaves `point` to its own corners and
      // middle.
      const [low, high, start] = [min, max, value].map((pair) =>
        Array.isArray(pair) && pair.length === 2 && pair.every(isNumber) ? pair : undefined,
      )
      plan.controls.push(controls.point(name, { low, high, value: start, label }))
    } else
      return unsupported(`${name} is of type ${type}: inputs are values and 2D layers.`, String(type), place)
  }
  // Written only for names the code uses, and after the shared globals, since `IMG_SIZE` must be
  // declared before it is called.
  for (const { name } of plan.pictures) {
    if (uses.has(`_${name}_imgRect`)) plan.opening += `vec4 _${name}_imgRect = vec4(0.0, 0.0, 1.0, 1.0);\n`
    if (uses.has(`_${name}_imgSize`)) {
      plan.opening += `vec2 _${name}_imgSize = IMG_SIZE(${globalName(name)});\n`
    }
  }
  return plan
}

function hexOf(value: unknown): string {
  // Entries that aren't numbers are dropped first; if fewer than three are left, the colour is
  // white.
  const channels = listOf(value).filter(isNumber)
  return channels.length < 3 ? '#ffffff' : formatHexColor(channels as [number, number, number])
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

function isFilled(value: unknown): boolean {
  // An empty list or object counts as nothing, and so do numbers and booleans, which have no keys.
  return value !== undefined && value !== null && Object.keys(value).length > 0
}
