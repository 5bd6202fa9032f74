/*
 * Checks the code of a shader with several passes against the list of those passes, and measures
 * its workgroup memory. checkPassFunctions() looks for each pass's function, its signature, calls
 * that are out of place, and reads of results that do not exist yet. checkWorkgroupMemory() walks
 * the tokens once and has sizeOfType() work out each type by the layout rules of WGSL. Both answer
 * with lists of issues, so one run can tell several faults.
 */
import type { ShaderPass } from '@/document/records'
import type { ShaderIssue } from '../records'
import { closedTypes, issueAt, returnsColor, wholeNumber } from './guard-rules'
import {
  callsBetween,
  functionsOf,
  isWord,
  joinTokens,
  type ShaderFunction,
  type Tokens,
} from './token-search'
import { COMPUTE_CALLS } from './wgsl-names'

const PASS_RULE = 'shader_pass_invalid'
const MAX_WORKGROUP_BYTES = 16_384
const SCALAR = /^[fiu]32$/

/** Whether the code has a function for each pass, and whether each reads only what ran before it. */
export function checkPassFunctions(tokens: Tokens, passes: readonly ShaderPass[]): ShaderIssue[] {
  const functions = functionsOf(tokens)
  const functionOf = (name: string) => functions.find((entry) => entry.name === name)
  const callsOf = ({ bodyStart, bodyEnd }: ShaderFunction) => callsBetween(tokens, bodyStart, bodyEnd)
  const passOf = new Map(passes.map((pass) => [pass.name, pass]))

  const missing = passes.flatMap(({ name, kind }) => {
    if (functionOf(name)) return []
    const shape = kind === 'compute' ? `fn ${name}()` : `fn ${name}() -> vec4f`
    const message = `The pass ${name} has no function: define ${shape}.`
    return [issueAt({ line: 0, column: 0 }, 'shader_missing_entry', message)]
  })

  const misshapen = passes.flatMap((pass) => {
    const entry = functionOf(pass.name)
    // A pass without a function was reported above and is passed over here.
    const message = entry && shapeFault(tokens, entry, pass)
    return message ? [issueAt(tokens[entry.start]!, 'shader_missing_entry', message)] : []
  })

  const misplaced = functions.flatMap((entry) =>
    callsOf(entry).flatMap(({ name, index }) => {
      // Looks at direct calls in every function, helpers included: a compute call inside a helper
      // is refused even if only a compute pass uses that helper.
      const message =
        COMPUTE_CALLS.has(name) && passOf.get(entry.name)?.kind !== 'compute'
          ? `${name}() may be called only in a compute pass's own function, not in ${entry.name}.`
          : passOf.has(name)
            ? `${entry.name} calls ${name}, a pass's function; passes run once each, from the engine. Move the shared code into a helper.`
            : null
      return message ? [issueAt(tokens[index]!, PASS_RULE, message)] : []
    }),
  )

  const reads = passes.flatMap((pass, order) => {
    const entry = functionOf(pass.name)
    if (!entry) return []
    // Follows helpers too, so a read hidden in one counts for each pass that reaches it. The issue
    // points at the call inside the helper and names the pass.
    return reachable(entry).flatMap((reached) =>
      callsOf(reached).flatMap(({ name, index }) => {
        const message = readFault(pass, order, name, passes)
        return message ? [issueAt(tokens[index]!, PASS_RULE, message)] : []
      }),
    )
  })
  function reachable(entry: ShaderFunction): ShaderFunction[] {
    const reached = new Set([entry])
    // A Set that grows while it is iterated also visits what was added, so this walks the whole
    // call graph. Functions already in it are not added twice, which lets the walk end even when
    // functions call each other in a circle.
    for (const caller of reached) {
      for (const { name } of callsOf(caller)) {
        const callee = functionOf(name)
        if (callee) reached.add(callee)
      }
    }
    return [...reached]
  }

  return [...missing, ...misshapen, ...misplaced, ...reads]
}

function shapeFault(tokens: Tokens, entry: ShaderFunction, { name, kind }: ShaderPass): string | null {
  if (kind === 'fragment') {
    return returnsColor(tokens, entry)
      ? null
      : `The pass ${name} must be declared exactly as fn ${name}() -> vec4f, with no parameters.`
  }
  // The signature is joined without spaces, so a compute pass with neither parameters nor result
  // leaves just the two brackets.
  return joinTokens(tokens, entry.start + 2, entry.bodyStart) === '()'
    ? null
    : `The compute pass ${name} must be declared exactly as fn ${name}(), with no parameters or result; it writes with store(px, color).`
}

function readFault(
  { name, kind }: ShaderPass,
  order: number,
  call: string,
  passes: readonly ShaderPass[],
): string | null {
  if (call === 'store') {
    return kind === 'fragment'
      ? `store() writes a compute pass's texture; the fragment pass ${name} returns its colour instead.`
      : null
  }
  const read = passes.findIndex((pass) =>
    [`pass_${pass.name}`, `pass_${pass.name}_load`, `pass_${pass.name}_size`].includes(call),
  )
  // Also covers -1, for a call that reads no pass at all. For the pass at order 1, index 0 is an
  // earlier result, 1 its own and 2 a later one.
  if (read < order) return null
  return read === order
    ? `The pass ${name} reads ${call}, its own result; a pass reads only the passes before it.`
    : `The pass ${name} reads ${call}, which runs after it; a pass reads only the passes before it.`
}

/** The bytes that the shader's `var<workgroup>` take, and what is wrong with them. */
export function checkWorkgroupMemory(tokens: Tokens): { bytes: number; issues: ShaderIssue[] } {
  const issues: ShaderIssue[] = []
  let bytes = 0
  // Counts open braces; anything above 0 is inside a function or structure.
  let depth = 0
  for (const [index, token] of tokens.entries()) {
    if (token.text === '{') depth++
    if (token.text === '}') depth--
    const isWorkgroup = isWord(token, 'var') && tokens[index + 1]?.text === '<'
    if (!isWorkgroup || !isWord(tokens[index + 2], 'workgroup')) continue
    // A faulty declaration adds no bytes, so the total covers only those whose size is known.
    const fault = (message: string, code = PASS_RULE) => issues.push(issueAt(token, code, message))
    if (tokens[index + 3]?.text === ',') {
      fault('Workgroup memory takes no access mode: var<workgroup> name: type.')
    } else if (depth > 0) {
      fault('Declare workgroup memory at module scope.', 'shader_forbidden_construct')
    } else if (tokens[index + 5]?.text !== ':') {
      fault('Give workgroup memory an explicit type.')
    } else {
      const type = sizeOfType(tokens, index + 6)
      // Each variable is rounded up to 16 bytes by itself: a single u32 counts as 16, and an array
      // of five as 32.
      if ('fault' in type) fault(type.fault)
      else bytes += roundUp(type.size, 16)
    }
  }
  if (bytes > MAX_WORKGROUP_BYTES) {
    const message = `Workgroup memory is ${bytes} bytes; the limit is ${MAX_WORKGROUP_BYTES} (16 KiB).`
    issues.push(issueAt({ line: 0, column: 0 }, 'shader_workgroup_too_large', message))
  }
  return { bytes, issues }
}

/** `end` is the index after the type, `extraCloses` how many surrounding types its last token closes. */
type TypeSize = { size: number; align: number; end: number; extraCloses: number } | { fault: string }

function sizeOfType(tokens: Tokens, start: number): TypeSize {
  const name = tokens[start]?.text ?? ''
  const parameter = tokens[start + 1]?.text === '<' ? (tokens[start + 2]?.text ?? '') : null
  const vector = /^vec([234])([fiu])?$/.exec(name)
  const plain = (size: number, align: number): TypeSize => ({ size, align, end: start + 1, extraCloses: 0 })
  // For types with one parameter, such as vec3<f32>: four tokens, the last of which may close
  // outer types as well.
  const wrapped = (size: number, align: number): TypeSize => {
    const extraCloses = closedTypes(tokens[start + 3]?.text) - 1
    return { size, align, end: start + 4, extraCloses }
  }
  if (SCALAR.test(name)) return plain(4, 4)
  if (vector) {
    const count = Number(vector[1])
    // A vector of three takes 12 bytes but is aligned to 16, as in WGSL.
    const align = count === 2 ? 8 : 16
    if (vector[2]) return plain(count * 4, align)
    return parameter !== null && SCALAR.test(parameter)
      ? wrapped(count * 4, align)
      : { fault: 'Vectors in workgroup memory hold f32, i32 or u32.' }
  }
  if (name === 'atomic') {
    return parameter === 'i32' || parameter === 'u32'
      ? wrapped(4, 4)
      : { fault: 'Atomics hold i32 or u32 (WGSL has no float atomics).' }
  }
  if (name !== 'array' || parameter === null) {
    return { fault: 'Workgroup variables hold f32, i32, u32, their vectors, atomics and arrays of them.' }
  }
  const element = sizeOfType(tokens, start + 2)
  if ('fault' in element) return element
  // The element must leave the array open and be followed by a comma. A token like >> that closes
  // both means that no count was given.
  if (element.extraCloses > 0 || tokens[element.end]?.text !== ',') {
    return { fault: 'Workgroup arrays need a fixed size: array<T, N>.' }
  }
  const count = wholeNumber(tokens[element.end + 1])
  const closed = closedTypes(tokens[element.end + 2]?.text)
  // Refuses a count of 0 along with anything that is not a plain number.
  if (!count || closed === 0) return { fault: 'Workgroup array sizes must be whole-number literals.' }
  // Elements lie a whole multiple of their alignment apart: array<vec3<f32>, 4> takes 4 * 16 = 64
  // bytes rather than 48, and an array of two of those takes 128.
  const size = count * roundUp(element.size, element.align)
  // Behind the element come the comma, the count and the closing token, hence 3. One closed type
  // is this array; the rest are passed on to the caller.
  return { size, align: element.align, end: element.end + 3, extraCloses: closed - 1 }
}

function roundUp(size: number, step: number): number {
  return Math.ceil(size / step) * step
}
