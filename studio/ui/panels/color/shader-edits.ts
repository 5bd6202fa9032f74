/*
 * Edits a custom shader's code together with the records that describe it, without changing the
 * objects it is given. Renames go through replaceTokens, which asks a small rule about each
 * identifier; the rule looks at the neighbouring tokens to tell a reference from another use of
 * the same word. Adding a pass puts a function into the source and an entry into the list in one
 * step. Comparing two imports touches no code and only pairs names.
 */
import { freeName } from '@/base/free-name'
import type { CustomShaderDefinition, ShaderControl, ShaderPass } from '@/document/records'
import type { ShaderToken } from '@/gpu/shaders/records'
import { shaderFunctionNames, tokenizeShader } from '@/gpu/shaders/shader-guard'
import type { ShaderRename } from '@/gpu/shaders/stored-shader-uses'

/**
 * The pass that gives the layer counts too.
 */
const MAX_PASSES = 4

const CONTROL_DEFAULTS = {
  number: { min: 0, max: 1, default: 0.5 },
  int: { min: 0, max: 10, default: 1 },
  angle: { default: 0, range: 'wrap' },
  color: { default: '#ffffff' },
  point: { default: [0.5, 0.5] },
  checkbox: { default: true },
  select: {
    options: [
      { value: 'a', label: 'A' },
      { value: 'b', label: 'B' },
    ],
    default: 'a',
  },
} as const

/** The same control as another type: it keeps its name and words. */
export function defaultShaderControl(
  type: ShaderControl['type'],
  { name, label, description }: Pick<ShaderControl, 'name' | 'label' | 'description'>,
): ShaderControl {
  // An empty label or description is left out altogether, not stored as an empty string.
  const words = { ...(label && { label }), ...(description && { description }) }
  // The clone gives each control its own nested values; without it, all new point controls would
  // share one [0.5, 0.5] array.
  return { name, ...words, type, ...structuredClone(CONTROL_DEFAULTS[type]) } as ShaderControl
}

/** Code that can't be read stays as it is. */
export function renameShaderReferences(
  source: string,
  area: 'control' | 'input',
  from: string,
  to: string,
): string {
  return replaceTokens(source, (tokens, at) => {
    const { text } = tokens[at]!
    // An input is read through a function: for size, input_size(uv) is renamed, while input_size.x
    // is not, as no bracket follows.
    if (area === 'input') return text === `input_${from}` && isCall(tokens, at) ? `input_${to}` : null
    const isOfParams = tokens[at - 1]?.text === '.' && tokens[at - 2]?.text === 'params'
    return text === from && isOfParams ? to : null
  })
}

/** Runs before the last pass, which stays the layer. */
export function addShaderPass(
  shader: CustomShaderDefinition,
  kind: ShaderPass['kind'],
): CustomShaderDefinition {
  const passes = shader.passes ?? []
  if (passes.length >= MAX_PASSES) return shader
  const { tokens } = tokenizeShader(shader.source)
  // Functions that are no pass count as taken as well, so a helper named stage makes the new pass
  // stage2.
  const taken = new Set([...shaderFunctionNames(tokens), ...passes.map(({ name }) => name)])
  const name = freeName(kind === 'compute' ? 'work' : 'stage', taken)
  // A shader without passes has shade as its only one, so the first call lists two: the new pass
  // and shade.
  const last = passes.at(-1) ?? { name: 'shade', kind: 'fragment' }
  const at = tokens.findIndex(({ text }, index) => text === 'fn' && tokens[index + 1]?.text === last.name)
  // If the last pass has no function in the source, findIndex gives -1 and the new function goes
  // at the end.
  const offset = tokens[at]?.offset ?? shader.source.length
  const before = shader.source.slice(0, offset)
  const body =
    kind === 'compute'
      ? `fn ${name}() {\n  store(fx.px, source(fx.uv));\n}`
      : `fn ${name}() -> vec4f {\n  return source(fx.uv);\n}`
  return {
    ...shader,
    source: `${before}${before && !before.endsWith('\n') ? '\n' : ''}${body}\n\n${shader.source.slice(offset)}`,
    passes: [...passes.slice(0, -1), { name, kind }, last],
  }
}

/** The function, its calls and whatever reads its result follow. */
export function renameShaderPass(
  shader: CustomShaderDefinition,
  index: number,
  to: string,
): CustomShaderDefinition {
  const from = shader.passes?.[index]?.name
  if (!shader.passes || from === undefined || from === to) return shader
  // For blur to soft this covers blur, pass_blur, pass_blur_load and pass_blur_size.
  const names = new Map([
    [from, to],
    ...['', '_load', '_size'].map((end) => [`pass_${from}${end}`, `pass_${to}${end}`] as const),
  ])
  const source = replaceTokens(shader.source, (tokens, at) => {
    const isFunction = tokens[at - 1]?.text === 'fn' || isCall(tokens, at)
    // A member is ruled out even before a bracket, and a miss becomes null, which replaceTokens
    // takes as no change.
    return (isFunction && tokens[at - 1]?.text !== '.' && names.get(tokens[at]!.text)) || null
  })
  return {
    ...shader,
    source,
    passes: shader.passes.map((pass, at) => (at === index ? { ...pass, name: to } : pass)),
  }
}

/** What got another name in the code that was imported again: values and keys follow it. */
export function remapControlOrigins(
  before: Pick<CustomShaderDefinition, 'controls' | 'inputs'>,
  after: Pick<CustomShaderDefinition, 'controls' | 'inputs'>,
): ShaderRename {
  return {
    controls: movedNames(before.controls, after.controls),
    inputs: movedNames(before.inputs, after.inputs),
  }
}

function movedNames(
  before: readonly { name: string; type?: string }[],
  after: readonly { name: string; type?: string }[],
): Record<string, string> {
  const isNamed = (list: typeof before, name: string) => list.some((entry) => entry.name === name)
  return Object.fromEntries(
    before.flatMap(({ name, type }, index) => {
      const next = after[index]
      // Pairs entries by their place in the list. The old name must be gone, the new one must not
      // have existed before, and the types must agree; two entries without a type count as equal.
      // A name that only moved to another place is no rename.
      const isMoved = next && !isNamed(after, name) && !isNamed(before, next.name) && next.type === type
      return isMoved ? [[name, next.name]] : []
    }),
  )
}

function isCall(tokens: readonly ShaderToken[], at: number): boolean {
  return tokens[at + 1]?.text === '('
}

/** From the last to the first, so that the places before stay right. */
function replaceTokens(
  source: string,
  replacement: (tokens: readonly ShaderToken[], at: number) => string | null,
): string {
  const { tokens, error } = tokenizeShader(source)
  if (error) return source
  // Offsets refer to the original source. Going backwards, a longer or shorter name shifts only
  // text that is already done.
  return tokens.reduceRight((code, { kind, text, offset }, at) => {
    const next = kind === 'ident' ? replacement(tokens, at) : null
    return next === null ? code : code.slice(0, offset) + next + code.slice(offset + text.length)
  }, source)
}
