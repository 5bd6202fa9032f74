import type { ShaderBinding, ShaderToken } from '../records'
import { tokenizeShader } from '../shader-guard'
import { closingIndex, isMember, joinTokens, nextIndex, type Tokens } from '../token-search'

interface WgslResource extends Pick<ShaderBinding, 'binding'> {
  name: string
  kind: 'uniform' | 'sampler' | 'texture' | 'other'
}

/** Derivatives down the picture: GLSL counts its lines from the bottom. */
const UPSIDE_DOWN: ReadonlySet<string> = new Set(['dpdy', 'dpdyCoarse', 'dpdyFine'])

const LINE_LENGTH = 100

const ENTRY =
  /struct (\w+) \{\s*@location\(0\)\s*\w+ : [^}]*\}\s*@fragment\s*fn \w+\((?:@builtin\(position\) (\w+) : [\w<>]+)?\) -> \1 \{([^}]*)return \1\((\w+)\);\s*\}\s*$/

/** The translator's code as a module of the engine's form, or what it holds that the engine has no place for. */
export function moduleFromTranslation(wgsl: string): { source: string } | { error: string } {
  const entry = ENTRY.exec(wgsl)
  if (!entry) return { error: 'The translated shader has no entry that draws one colour.' }
  const [written, , position = 'fx_position', body, color] = entry
  const functions = wgsl.slice(0, -written.length)
  const shade = `fn fx_shade(${position} : vec4f) -> vec4f {${body}return ${color};\n}\n`
  const turned = negateMarkedCalls(shortenTypes(inlineUniformArray(functions + shade)))
  if ('error' in turned) return turned
  const resources = readWgslResources(tokenizeShader(turned.text).tokens)
  if (typeof resources === 'string') return { error: resources }
  const foreign = resources.find(({ kind }) => kind === 'other')
  return foreign
    ? { error: `The engine binds nothing like ${foreign.name}.` }
    : { source: compactCode(turned.text) }
}

/** What the code expects to be bound, or what is wrong with a declaration. */
function readWgslResources(tokens: Tokens): WgslResource[] | string {
  const resources: WgslResource[] = []
  for (let at = 0; at < tokens.length; at++) {
    if (tokens[at]!.text !== '@' || tokens[at + 1]?.text !== 'group') continue
    const end = nextIndex(tokens, ';', at)
    const declaration = /^@group\((\d+)[iu]?\)@binding\((\d+)[iu]?\)var(?:<(\w+)(?:,\w+)?>)?(\w+):(.+)$/.exec(
      joinTokens(tokens, at, end),
    )
    if (!declaration) return 'A resource declaration the importer does not write.'
    const [, group, binding, space, name = '', type = ''] = declaration
    if (Number(group) !== 0) {
      return `Resource ${name} is in group ${group}; the engine binds group 0 only.`
    }
    resources.push({ binding: Number(binding), name, kind: resourceKind(space, type) })
    at = end
  }
  return resources
}

function negateMarkedCalls(wgsl: string): { text: string } | { error: string } {
  const { tokens, error } = tokenizeShader(wgsl)
  if (error) return { error: error.message }
  const insertions = tokens.flatMap((token, index) => {
    const isCall = UPSIDE_DOWN.has(token.text) && tokens[index + 1]?.text === '('
    if (!isCall || isMember(tokens, index) || tokens[index - 1]?.text === 'fn') return []
    const close: ShaderToken | undefined = tokens[closingIndex(tokens, index + 1)]
    return [
      { at: token.offset, text: '(-' },
      { at: close ? close.offset + 1 : wgsl.length, text: ')' },
    ]
  })
  const text = insertions
    .sort((one, other) => other.at - one.at)
    .reduce((code, { at, text: inserted }) => code.slice(0, at) + inserted + code.slice(at), wgsl)
  return { text }
}

function resourceKind(space: string | undefined, type: string): WgslResource['kind'] {
  if (space === 'uniform') return 'uniform'
  if (type === 'sampler') return 'sampler'
  return type === 'texture_2d<f32>' ? 'texture' : 'other'
}

/** The translator gives the array of the block a name of its own, and a stride that is the only one there is. */
function inlineUniformArray(wgsl: string): string {
  const plain = wgsl.replaceAll('@stride(16) ', '')
  const block = /struct fx_block \{\s*(?:\/\*.*?\*\/)?\s*fx_u : (\w+),/.exec(plain)?.[1]
  const array = block && new RegExp(`alias ${block} = (.+);`).exec(plain)?.[1]
  return array ? plain.replace(`fx_u : ${block},`, `fx_u : ${array},`) : plain
}

/** Nobody reads it, but a project keeps it: without indents, types that follow by themselves and needless blanks. */
function compactCode(wgsl: string): string {
  const compact = wgsl
    .replace(/^\s+/gm, '')
    .replace(/\blet (\w+) : [\w<>, ]+ = /g, 'let $1 = ')
    .replace(/(?<=\w) +(?=[^\w\s])|(?<=[^\w\s]) +(?=\w)|(?<=[(){},;=]) +| +(?=[(){},;])/g, '')
    .replace(/\b(\d{1,20}\.\d+)f\b/g, (_, digits: string) => `${shortestFloat(Number(digits))}f`)
  return fillLines(inlineReads(compact).replace(/=\(([^()]*)\);/g, '=$1;'))
}

/** A module may have so many lines, and the translator gives each statement one. */
function fillLines(code: string): string {
  let start = 0
  return code.replace(/(?<=[;{},])\n/g, (_, end: number) => {
    if (end - start < LINE_LENGTH) return ''
    start = end
    return '\n'
  })
}

/**
 * The translator names each reading of a variable. One that is used once moves to where it is used, as long as no
 * statement lies between that could change the variable, and none that calls a function.
 */
function inlineReads(code: string): string {
  const uses = new Map<string, number>()
  for (const [name] of code.matchAll(/\bx_\d+\b/g)) uses.set(name, (uses.get(name) ?? 0) + 1)
  const functions = new Set(Array.from(code.matchAll(/^fn (\w+)/gm), ([, name]) => name))
  const reads = new Map<string, string>()
  const lines: string[] = []
  for (const line of code.split('\n')) {
    const [, name, variable] = /^let (x_\d+)=([A-Za-z_][\w.]*);$/.exec(line) ?? []
    if (name && variable && uses.get(name) === 2) {
      const [first = '', ...members] = variable.split('.')
      reads.set(name, [reads.get(first) ?? first, ...members].join('.'))
      reads.delete(first)
      continue
    }
    const words: string[] = (reads.size > 0 && line.match(/\b[A-Za-z_]\w*/g)) || []
    const isPlain = /^if\b|^(?!for\b).*;$/.test(line) && !words.some((word) => functions.has(word))
    const moved = isPlain ? line.replace(/\bx_\d+\b/g, (word) => reads.get(word) ?? word) : line
    if (isPlain) for (const word of words) reads.delete(word)
    // Naming a value changes nothing.
    if (!isPlain || !line.startsWith('let ')) {
      for (const [read, from] of reads) lines.push(`let ${read}=${from};`)
      reads.clear()
    }
    lines.push(moved)
  }
  return lines.join('\n')
}

/** The translator writes out all digits of the nearest 32-bit number; fewer name the same one. */
function shortestFloat(value: number): string {
  const nearest = Math.fround(value)
  for (let digits = 1; digits < 9; digits++) {
    const short = Number(value.toPrecision(digits))
    if (Math.fround(short) === nearest) return String(short)
  }
  return String(value)
}

/** Large shaders would pass the limit of a module's length by their types alone. */
function shortenTypes(wgsl: string): string {
  return wgsl.replace(/\b(vec[234]|mat[234]x[234])<([fiu])(?:32)>/g, '$1$2')
}
