/*
 * Works out how large GLSL becomes once its macros are expanded, by arithmetic alone. Each macro
 * body is reduced once to a cost vector, and an invocation adds that vector's own tokens plus each
 * argument's cost times the number of uses. The walk over the code and the costing of macros call
 * each other, sharing the remembered costs, the macros now open and a flag for nesting that went
 * too deep. Work therefore stays small even where every macro doubles the one before it.
 */
import { lookUp } from '@/base/known-entries'
import type { GlslToken } from './records'

interface Macro {
  /** Absent when it takes none. */
  params?: string[]
  body: readonly GlslToken[]
}

/** The tokens that a list stands for, then how often it repeats each parameter of its macro. */
type Cost = number[]

/** Far past every limit, and far from where numbers lose precision. */
const UNBOUNDED = 1e12
const MAX_PARAMETERS = 64
const MAX_CALL_DEPTH = 128

/** How many tokens the code has once its macros are written out, without writing them out. */
export function expandedTokenCount(tokens: readonly GlslToken[]): number {
  // Collected before the walk, because the walk looks at names only and skips every directive's
  // tokens.
  const macros = collectMacros(tokens)
  const costs = new Map<string, Cost>()
  const open = new Set<string>()
  let isTooDeep = false

  const costOf = (name: string, depth: number): Cost => {
    const known = costs.get(name)
    if (known) return known
    const { params = [], body } = lookUp(macros, name)
    // While its own body is costed a macro counts as a plain name, as in the preprocessor, so a
    // macro that mentions itself ends here.
    open.add(name)
    // The single-element vector has no parameter counts; the walk reads those as 0, and the capped
    // first element already decides the total.
    const cost = params.length > MAX_PARAMETERS ? [UNBOUNDED] : walk(body, 0, params, depth, false).cost
    open.delete(name)
    costs.set(name, cost)
    return cost
  }

  /** An argument ends at the comma or bracket behind it. */
  const walk = (
    list: readonly GlslToken[],
    start: number,
    params: readonly string[],
    depth: number,
    isArgument: boolean,
  ): { cost: Cost; end: number } => {
    // For `#define D(x) x + x` the body costs [1, 2]: one token of its own and two uses of x. `D(a
    // * b)` then costs 1 + 3 * 2 = 7.
    const cost: Cost = new Array(params.length + 1).fill(0)
    const add = (element: number, count: number) => {
      // The cap holds after every addition, so a product of two counts stays at or below 1e24 and
      // never reaches Infinity.
      cost[element] = Math.min(UNBOUNDED, cost[element]! + count)
    }
    if (depth > MAX_CALL_DEPTH) {
      // The partial cost is of no use, but the flag overrides the total at the end. Returning the
      // list's end lets the callers' loops finish.
      isTooDeep = true
      return { cost, end: list.length }
    }
    let brackets = 0
    let at = start
    while (at < list.length) {
      const { text, kind } = list[at]!
      // A comma inside nested brackets belongs to the inner call, so only one at depth 0 separates
      // arguments.
      if (isArgument && brackets === 0 && (text === ',' || text === ')')) break
      if (text === '(') brackets++
      else if (text === ')') brackets--
      // A parameter is tested before the macros, so it hides a macro of the same name.
      const param = kind === 'ident' ? params.indexOf(text) : -1
      const macro = macros.get(text)
      at++
      if (param >= 0) add(param + 1, 1)
      else if (!macro || open.has(text) || (macro.params && list[at]?.text !== '(')) add(0, 1)
      else {
        const own = costOf(text, depth + 1)
        add(0, own[0]!)
        if (!macro.params) continue
        let parameter = 1
        do {
          // `at` stands on the opening bracket or a comma, hence the + 1. The argument is costed
          // in the caller's parameters, which keeps the result valid inside another macro's body.
          const argument = walk(list, at + 1, params, depth + 1, true)
          const uses = own[parameter] ?? 0
          argument.cost.forEach((count, element) => {
            add(element, count * uses)
          })
          at = argument.end
          parameter++
        } while (list[at]?.text === ',')
        at++
      }
    }
    return { cost, end: at }
  }

  const code = tokens.filter(({ directive }) => directive < 0)
  const count = walk(code, 0, [], 0, false).cost[0]!
  return isTooDeep ? UNBOUNDED : count
}

function collectMacros(tokens: readonly GlslToken[]): Map<string, Macro> {
  const macros = new Map<string, Macro>()
  for (let at = 0; at < tokens.length; at++) {
    const { text, directive } = tokens[at]!
    // Only a `define` that comes first among its directive's tokens starts a definition.
    if (directive < 0 || text !== 'define' || tokens[at - 1]?.directive === directive) continue
    let end = at + 1
    while (tokens[end]?.directive === directive) end++
    const [name, ...rest] = tokens.slice(at + 1, end)
    at = end - 1
    if (!name) continue
    const opening = rest[0]
    // The bracket must touch the name: `A(x)` takes a parameter, while `A (x)` has the three
    // tokens `(x)` as its body.
    const takesParameters = opening?.text === '(' && opening.offset === name.offset + name.text.length
    const close = takesParameters ? rest.findIndex((token) => token.text === ')') : -1
    // Empty brackets give an empty list, which is still truthy, so such a macro is expanded only
    // when a bracket follows its name.
    const params = rest.slice(1, Math.max(1, close)).filter(({ kind }) => kind === 'ident')
    macros.set(
      name.text,
      close < 0 ? { body: rest } : { params: params.map((token) => token.text), body: rest.slice(close + 1) },
    )
  }
  return macros
}
