/*
 * Judges shader source before it may be compiled, by reading it into tokens and running sets of
 * rules over them. Both entry points go through `readSource`, which stops at the first of a
 * foreign character, too much text, an unreadable token or too many functions; that one issue is
 * then the whole answer. Source that passes goes on as one token list, and the issues of the rules
 * are joined. The latest list is remembered in `lastRead` and shared between callers, so it must
 * not be altered. `checkPassList` stands apart, as it looks at the pass records and not at code.
 */
import type { CustomShaderDefinition, ShaderPass } from '@/document/records'
import { controlNameIssue, passNameIssue, regionIssue } from '@/document/values/custom-shader'
import type { ShaderIssue } from '../records'
import {
  complexityIssues,
  entryIssues,
  forbiddenConstructs,
  hashLint,
  issueAt,
  reservedNames,
} from './guard-rules'
import {
  type ModuleSurroundings,
  moduleConstructs,
  moduleEntryIssues,
  moduleReservedNames,
} from './module-rules'
import { checkPassFunctions, checkWorkgroupMemory } from './pass-rules'
import type { ShaderToken } from './records'
import { functionsOf, isWord } from './token-search'

const FUNCTION_LIMITS = { characters: 65_536, lines: 4000, functions: 64 }
const MODULE_LIMITS = { characters: 262_144, lines: 16_000, functions: 128 }
const MAX_PASSES = 4

/**
 * Sticky, like the patterns below, so that `take` tests at one offset and doesn't search ahead.
 * `\r\n` comes first to count as one line break instead of two.
 */
const LINE_BREAK = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/y
const BLANK = /[^\S\n\v\f\r\u0085\u2028\u2029]+/y
const LINE_COMMENT = /\/\/[^\n\v\f\r\u0085\u2028\u2029]*/y
/**
 * Hexadecimal is tried first, or `0x1F` would be read as the number 0 and the word x1F. A leading
 * sign is not part of the number: `-1` gives two tokens.
 */
const NUMBER =
  /0[xX](?:[\da-fA-F]+\.?[\da-fA-F]*|\.[\da-fA-F]+)(?:[pP][+-]?\d+)?[iufh]?|(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?[iufh]?/y
/**
 * Longer marks stand before their own beginnings, as the first alternative that fits is taken:
 * `>>=` would otherwise come out as `>>` and `=`.
 */
const PUNCTUATOR = /<<=|>>=|->|&&|\|\||[=!<>+\-*/%&|^]=|<<|>>|\+\+|--|[&{}()[\]<>;:,.+\-*/%|^!~=@]/y

/** By the code of a character, as most of a long shader is told apart by one: an expression costs ten times as much. */
const IN_WORD = codesOf(/\w/)
const DIGIT = codesOf(/\d/)
/**
 * Marks that begin no longer token here, so the one character settles them. The dot is left out
 * because `.5` is a number.
 */
const LONE_MARK = codesOf(/[{}()[\];:,@~]/)
const SPACE = 32

/**
 * Codes from 128 up, and the NaN that `charCodeAt` gives past the end, find no entry and so count
 * as false. This is what ends the loop over a word at the end of the source.
 */
function codesOf(pattern: RegExp): readonly boolean[] {
  return Array.from({ length: 128 }, (_, code) => pattern.test(String.fromCharCode(code)))
}

type ReadTokens = { tokens: ShaderToken[]; error?: { message: string; line: number; column: number } }

/** The last one, as several rules ask for the same code in turn. */
let lastRead: { source: string; read: WeakRef<ReadTokens> } | undefined

/** What may not be compiled of functions around an entry of ours. Never compile code with an error here. */
export function checkShaderFunction(
  source: string,
  { kind, passes = [] }: { kind: CustomShaderDefinition['kind']; passes?: readonly ShaderPass[] },
): ShaderIssue[] {
  const read = readSource(source, FUNCTION_LIMITS, 'The shader')
  if ('issue' in read) return [read.issue]
  const { tokens } = read
  const hasPasses = passes.length > 0
  // One compute pass is enough to change how the whole source is judged: `forbiddenConstructs` is
  // told of it, and the check of workgroup memory is added.
  const hasCompute = passes.some((pass) => pass.kind === 'compute')
  return [
    ...forbiddenConstructs(tokens, hasCompute),
    ...reservedNames(tokens, hasPasses),
    ...complexityIssues(tokens),
    ...(hasPasses ? checkPassFunctions(tokens, passes) : entryIssues(tokens, kind)),
    ...(hasCompute ? checkWorkgroupMemory(tokens).issues : []),
    ...hashLint(tokens),
  ]
}

/** The same for a whole module, which declares what it reads of the bindings itself. */
export function checkShaderModule(
  source: string,
  surroundings: ModuleSurroundings = { kind: 'effect' },
): ShaderIssue[] {
  const read = readSource(source, MODULE_LIMITS, 'The module')
  if ('issue' in read) return [read.issue]
  const { tokens } = read
  return [
    ...moduleConstructs(tokens, surroundings),
    ...moduleReservedNames(tokens),
    ...complexityIssues(tokens),
    ...moduleEntryIssues(tokens),
    ...hashLint(tokens),
  ]
}

/** What is wrong with the list of passes; the pointer leads from the shader's record to the fault. */
export function checkPassList(
  kind: string,
  passes: readonly ShaderPass[],
): { code: string; pointer: string; message: string }[] {
  const issue = (pointer: string, message: string) => ({ code: 'shader_pass_invalid', pointer, message })
  if (kind !== 'effect' && kind !== 'generator') {
    return [issue('/passes', 'Only effect and generator shaders have passes.')]
  }
  const count = passes.length
  // An empty list is a fault too, so a shader without passes can't be brought to this check.
  if (count < 1 || count > MAX_PASSES) {
    return [issue('/passes', `A shader has 1 to ${MAX_PASSES} passes; this one has ${count}.`)]
  }
  const names = passes.map(({ name }) => name)
  return passes.flatMap((pass, index) => {
    // A pass with a fault of its own is not compared by name, so it yields one issue at most.
    const fault = passIssue(pass, index === count - 1)
    if (fault) return [issue(`/passes/${index}`, fault)]
    // For the names a, b, a the third pass finds index 0, below its own 2, and is reported. The
    // first finds itself and is not.
    const isTaken = names.indexOf(pass.name) < index
    return isTaken ? [issue(`/passes/${index}/name`, `${pass.name} is used twice.`)] : []
  })
}

/** Words, numbers and punctuation with their places; after an error, those before it. */
export function tokenizeShader(source: string): Readonly<ReadTokens> {
  // The source is held but the tokens only weakly, so they may have been collected in the
  // meantime; then the same source is read again.
  const known = lastRead?.source === source && lastRead.read.deref()
  if (known) return known
  const read = readTokens(source)
  lastRead = { source, read: new WeakRef(read) }
  return read
}

function readTokens(source: string): ReadTokens {
  const tokens: ShaderToken[] = []
  let line = 1
  let lineStart = 0
  let offset = 0
  // Moves `offset` past a match and leaves it alone otherwise, so patterns can be tried in turn at
  // the same place.
  const take = (pattern: RegExp): boolean => {
    pattern.lastIndex = offset
    const isThere = pattern.test(source)
    if (isThere) offset = pattern.lastIndex
    return isThere
  }
  const takeLineBreak = (): boolean => {
    if (!take(LINE_BREAK)) return false
    line++
    lineStart = offset
    return true
  }
  /** False when the comment is never closed. */
  const takeBlockComment = (): boolean => {
    let depth = 0
    while (offset < source.length) {
      const mark = source.slice(offset, offset + 2)
      if (mark === '/*' || mark === '*/') {
        offset += 2
        depth += mark === '/*' ? 1 : -1
        if (depth === 0) return true
      } else if (!takeLineBreak()) offset++
    }
    return false
  }
  // To be called once `offset` is past the token. No token holds a line break, so `line` and
  // `lineStart` still fit its start: offset 7 on a line that starts at 4 is column 4.
  const add = (kind: ShaderToken['kind'], start: number) =>
    tokens.push({
      kind,
      text: source.slice(start, offset),
      line,
      column: start - lineStart + 1,
      offset: start,
    })

  while (offset < source.length) {
    const start = offset
    const code = source.charCodeAt(offset)
    if (code === SPACE) offset++
    else if (LONE_MARK[code]) {
      offset++
      add('punct', start)
    } else if (IN_WORD[code] && !DIGIT[code]) {
      while (IN_WORD[source.charCodeAt(offset)]) offset++
      add('ident', start)
    } else if (takeLineBreak() || take(BLANK) || take(LINE_COMMENT)) continue
    else if (source.startsWith('/*', offset)) {
      // Taken before the comment is read, as that moves `line` and `lineStart`; the error should
      // point at the opening mark.
      const place = { line, column: start - lineStart + 1 }
      if (!takeBlockComment()) {
        return { tokens, error: { message: 'A block comment is never closed.', ...place } }
      }
    } else if (take(NUMBER)) add('number', start)
    else if (take(PUNCTUATOR)) add('punct', start)
    else {
      // The code point keeps a surrogate pair whole, so an emoji is shown as itself and not as
      // half of it.
      const message = `Unexpected character "${String.fromCodePoint(source.codePointAt(offset)!)}".`
      return { tokens, error: { message, line, column: start - lineStart + 1 } }
    }
  }
  return { tokens }
}

export function shaderFunctionNames(tokens: readonly ShaderToken[]): string[] {
  return functionsOf(tokens).map(({ name }) => name)
}

/**
 * Tells the first fault only, or null. The kind is tested although its type is narrow, since a
 * record may hold something else at run time. A missing scale counts as 1, which is what the last
 * pass needs.
 */
function passIssue(pass: ShaderPass, isLast: boolean): string | null {
  const { name, kind, region } = pass
  const scale: number = pass.scale ?? 1
  const nameIssue = controlNameIssue(name) ?? passNameIssue(name)
  if (nameIssue) return nameIssue.message
  if (kind !== 'fragment' && kind !== 'compute') return 'kind must be fragment or compute.'
  if (![1, 0.5, 0.25].includes(scale)) return 'scale must be 1, 0.5 or 0.25.'
  if (isLast && scale !== 1) return 'The last pass is the layer itself, so its scale is 1.'
  if (region === undefined) return null
  return kind === 'compute' ? regionIssue(region) : 'Only compute passes have a workgroup region.'
}

function readSource(
  source: string,
  limits: { characters: number; lines: number; functions: number },
  subject: string,
): { tokens: ShaderToken[] } | { issue: ShaderIssue } {
  // Runs before the size and the tokens are looked at, so what follows deals with ASCII text
  // alone.
  const foreign = foreignCharacter(source)
  if (foreign) return { issue: foreign }
  const { length } = source
  const lines = source.split('\n').length
  if (length > limits.characters || lines > limits.lines) {
    const message = `${subject} is ${length} characters on ${lines} lines; the limit is ${limits.characters} characters and ${limits.lines} lines.`
    return { issue: { severity: 'error', code: 'shader_too_large', message } }
  }
  const { tokens, error } = tokenizeShader(source)
  if (error) return { issue: { severity: 'error', code: 'shader_compile_error', ...error } }
  const functions = tokens.filter((token) => isWord(token, 'fn'))
  if (functions.length <= limits.functions) return { tokens }
  const message = `The shader declares ${functions.length} functions; the limit is ${limits.functions}.`
  // Counting from 0, the entry at the limit is the first function too many: the 65th where 64 are
  // allowed.
  return { issue: issueAt(functions[limits.functions]!, 'shader_too_complex', message) }
}

function foreignCharacter(source: string): ShaderIssue | null {
  // A carriage return passes only right before a newline; alone it is refused like other control
  // characters.
  const offset = source.search(/(?!\r\n)[^\t\n\x20-\x7e]/)
  if (offset < 0) return null
  // Without a newline before it, `lastIndexOf` gives -1, so offset 5 on the first line becomes
  // column 6: columns count from 1.
  const before = source.slice(0, offset)
  const hex = source.codePointAt(offset)!.toString(16).toUpperCase().padStart(4, '0')
  return {
    severity: 'error',
    code: 'shader_invalid_character',
    message: `Character U+${hex} is not allowed: write shaders in printable ASCII, tabs and newlines.`,
    line: before.split('\n').length,
    column: offset - before.lastIndexOf('\n'),
  }
}
