/*
 * Compiles a small part of the expression language into nested closures, so that such scripts run
 * without the sandbox. Compiling happens once per program, and a part that is not supported makes
 * the whole result null, which leaves the script to the sandbox. Each run builds one `SimpleRun`
 * that is handed down through all the steps, so they share its time, value and random numbers. A
 * step without a usable number gives NaN, and `runStep` checks the final result before it becomes
 * a value.
 */
import type { AnyNode, Program } from 'acorn'
import { seededRandom } from '@/base/seeded-random'
import type { DrivenValue, ExpressionRunContext } from '../records'
import { isDrivenValue } from '../values/axes'
import { valueNoise } from '../values/value-noise'

/** A number, or the numbers of a list. What is not a number here is left to the sandbox. */
type Operand = number | readonly number[]
type Step = (run: SimpleRun) => Operand

interface SimpleRun {
  context: ExpressionRunContext
  seed: number
  value: Operand
  time: number
  random(): number
}

/** An expression that runs without the sandbox. Null leaves it to the sandbox after all. */
export type SimpleExpression = (context: ExpressionRunContext, seed: number) => DrivenValue | null

const GOLDEN = 2654435761
const MOST_OCTAVES = 10

/**
 * An operator that is absent here, such as `%` or `**`, leaves the script to the sandbox.
 */
const OPERATIONS: Readonly<Record<string, (a: number, b: number) => number>> = {
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '*': (a, b) => a * b,
  '/': (a, b) => a / b,
}
/**
 * The loose `==` and `!=` are absent, so scripts that use them are not compiled.
 */
const COMPARISONS: Readonly<Record<string, (a: number, b: number) => boolean>> = {
  '<': (a, b) => a < b,
  '>': (a, b) => a > b,
  '<=': (a, b) => a <= b,
  '>=': (a, b) => a >= b,
  '===': (a, b) => a === b,
  '!==': (a, b) => a !== b,
}
/**
 * `Math.random` is not among them, so a script that calls it goes to the sandbox.
 */
const MATHS = new Set([
  'abs',
  'ceil',
  'cos',
  'floor',
  'max',
  'min',
  'pow',
  'round',
  'sign',
  'sin',
  'sqrt',
  'tan',
] as const)

/** Arithmetic, conditions, `Math`, `wiggle`, `random` and `prop`; null for any script that needs more. */
export function simpleExpression(program: Program): SimpleExpression | null {
  // A declaration, a second statement or an empty script gives null.
  const [statement, ...others] = program.body
  if (statement?.type !== 'ExpressionStatement' || others.length > 0) return null
  const step = compile(statement.expression)
  return step && ((context, seed) => runStep(step, context, seed))
}

function runStep(step: Step, context: ExpressionRunContext, seed: number): DrivenValue | null {
  const { preValue, globalFrame, fps } = context
  let draw: (() => number) | undefined
  // A point goes in as the list [x, y], so arithmetic treats it like a list written in the script.
  // Frame 45 at 30 fps gives a time of 1.5; an fps of 0 counts as 1, which avoids dividing by
  // zero.
  const result = step({
    context,
    seed,
    value: typeof preValue === 'number' ? preValue : [preValue.x, preValue.y],
    time: globalFrame / Math.max(1, fps),
    random() {
      // Created at the first draw and kept for the run, so two calls of `random` draw successive
      // numbers, and the same seed and frame repeat them. `Math.imul` keeps the low 32 bits exact
      // for large frames.
      draw ??= seededRandom(seed ^ Math.imul(Math.round(globalFrame), GOLDEN))
      return draw()
    },
  })
  // The result must fit the shape of `preValue`: where that is a number, 5 and [5] both give 5,
  // and [5, 6] gives null.
  const [x, y] = typeof result === 'number' ? [result] : result
  if (typeof preValue === 'number') {
    return x !== undefined && y === undefined && Number.isFinite(x) ? x : null
  }
  const point = { x, y }
  return isDrivenValue(point) ? point : null
}

function compile(node: AnyNode): Step | null {
  switch (node.type) {
    case 'Literal': {
      const { value } = node
      return typeof value === 'number' ? () => value : null
    }
    case 'Identifier':
      if (node.name === 'time') return (run) => run.time
      if (node.name === 'frame') return (run) => run.context.globalFrame
      return node.name === 'value' ? (run) => run.value : null
    case 'UnaryExpression': {
      // The second operand 0 is ignored; going through `each` negates lists too, so -[1, 2]
      // becomes [-1, -2].
      const operand = node.operator === '-' ? compile(node.argument) : null
      return operand && ((run) => each(operand(run), 0, (a) => -a))
    }
    case 'BinaryExpression': {
      const operation = OPERATIONS[node.operator]
      if (!operation) return null
      const [left, right] = [compile(node.left), compile(node.right)]
      return left && right && ((run) => each(left(run), right(run), operation))
    }
    case 'ConditionalExpression': {
      const test = compileTest(node.test)
      const [yes, no] = [compile(node.consequent), compile(node.alternate)]
      // Both branches must compile, but only the chosen one runs, so a `random` in the other draws
      // nothing.
      return test && yes && no && ((run) => (test(run) ? yes(run) : no(run)))
    }
    case 'ArrayExpression': {
      const elements = compileAll(node.elements)
      return elements && ((run) => elements.map((element) => numberOf(element(run))))
    }
    case 'MemberExpression':
      return compileMember(node)
    case 'CallExpression':
      return compileCall(node)
    default:
      return null
  }
}

function compileTest(node: AnyNode): ((run: SimpleRun) => boolean) | null {
  // Only a single comparison can be a condition; a bare value or tests joined by `&&` go to the
  // sandbox.
  if (node.type !== 'BinaryExpression') return null
  const comparison = COMPARISONS[node.operator]
  if (!comparison) return null
  const [left, right] = [compile(node.left), compile(node.right)]
  return left && right && ((run) => comparison(numberOf(left(run)), numberOf(right(run))))
}

function compileMember({
  object,
  property,
  computed,
}: Extract<AnyNode, { type: 'MemberExpression' }>): Step | null {
  if (!computed) {
    const isPi = isNamed(object, 'Math') && isNamed(property, 'PI')
    return isPi ? () => Math.PI : null
  }
  const list = compile(object)
  // An index that is not a literal becomes NaN, for which `elementOf` finds no element.
  const index = property.type === 'Literal' ? Number(property.value) : Number.NaN
  return list && ((run) => elementOf(list(run), index))
}

function compileCall({ callee, arguments: args }: Extract<AnyNode, { type: 'CallExpression' }>): Step | null {
  // Has to come before `compileAll`, which would give null for the string arguments of `prop`.
  if (isNamed(callee, 'prop')) return compileProp(args)
  const steps = compileAll(args)
  if (!steps) return null
  const numbers = (run: SimpleRun) => steps.map((step) => numberOf(step(run)))
  // With a single argument, `random` is left to the sandbox. For `random(10, 20)` a draw of 0.25
  // gives 10 + 10 × 0.25 = 12.5.
  if (isNamed(callee, 'random') && steps.length !== 1) {
    return (run) => {
      const [low = 0, high = 1] = numbers(run)
      return low + (high - low) * run.random()
    }
  }
  if (isNamed(callee, 'wiggle') && steps.length >= 2) {
    // The cast names the two required numbers; further ones still arrive as octaves, multiplier
    // and time.
    return (run) => wiggleHostFunction(run, ...(numbers(run) as [number, number]))
  }
  if (callee.type !== 'MemberExpression' || callee.computed || !isNamed(callee.object, 'Math')) return null
  const name = callee.property.type === 'Identifier' ? callee.property.name : ''
  if (!(MATHS as ReadonlySet<string>).has(name)) return null
  // The cast to `max` picks a signature that takes any count of numbers; the name itself was
  // checked against `MATHS`.
  const apply = Math[name as 'max']
  return (run) => apply(...numbers(run))
}

function compileProp(args: readonly AnyNode[]): Step | null {
  // Arguments that are not literals become undefined and fail the test below, so the item and
  // property are fixed when compiling. The value is looked up anew in each run.
  const [itemId, property, ...rest] = args.map((arg) => (arg.type === 'Literal' ? arg.value : undefined))
  if (typeof itemId !== 'string' || typeof property !== 'string' || rest.length > 0) return null
  return ({ context }) => {
    const value = context.resolveProperty(itemId, property)
    if (!isDrivenValue(value)) return Number.NaN
    return typeof value === 'number' ? value : [value.x, value.y]
  }
}

/** The value with smooth noise on each of its numbers, the same as the sandbox gives. */
function wiggleHostFunction(
  { value, seed, time }: SimpleRun,
  frequency: number,
  amplitude: number,
  octaves = 1,
  multiplier = 0.5,
  at = time,
): Operand {
  // Rounded and kept from 1 to 10: 0 gives one round, 2.6 gives three.
  const rounds = Math.min(MOST_OCTAVES, Math.max(1, Math.round(octaves)))
  const offsetOf = (component: number) => {
    let offset = 0
    let speed = frequency
    let size = amplitude
    for (let octave = 0; octave < rounds; octave++) {
      // Components and octaves get seeds of their own, so x and y do not move alike. With seed 1,
      // component 1 and octave 1 give 1 + 15838 + 104729 = 120568; `>>> 0` keeps the sum within
      // unsigned 32 bits.
      const octaveSeed = (seed + (component + 1) * 7919 + octave * 104729) >>> 0
      offset += size * valueNoise(octaveSeed, at * speed)
      // With frequency 2, amplitude 8 and the default multiplier, the second octave has size 4 and
      // speed 4.
      size *= multiplier
      speed *= 2
    }
    return offset
  }
  // A plain number counts as component 0, so it gets the same offset as the first element of a
  // list.
  return typeof value === 'number'
    ? value + offsetOf(0)
    : value.map((part, component) => part + offsetOf(component))
}

function compileAll(nodes: readonly (AnyNode | null)[]): Step[] | null {
  // A hole in a list is null already, and a spread does not compile; either makes the result null.
  // An empty list passes, which `random()` needs.
  const steps = nodes.map((node) => node && compile(node))
  return steps.every((step) => step !== null) ? steps : null
}

/** Element by element where one of them is a list; missing elements are 0. */
function each(a: Operand, b: Operand, apply: (a: number, b: number) => number): Operand {
  if (typeof a === 'number' && typeof b === 'number') return apply(a, b)
  // At least one operand is a list here. [1, 2] + 10 gives [11, 12], while [1, 2] + [10] gives
  // [11, 2].
  const length = Math.max(typeof a === 'number' ? 0 : a.length, typeof b === 'number' ? 0 : b.length)
  const entry = (value: Operand, index: number) => (typeof value === 'number' ? value : (value[index] ?? 0))
  return Array.from({ length }, (_, index) => apply(entry(a, index), entry(b, index)))
}

function elementOf(value: Operand, index: number): number {
  // Unlike in `each`, a missing element is NaN and not 0, and so is any element of a plain number.
  return typeof value === 'number' ? Number.NaN : (value[index] ?? Number.NaN)
}

function numberOf(value: Operand): number {
  // A list where one number is needed, such as a list inside a list, becomes NaN.
  return typeof value === 'number' ? value : Number.NaN
}

function isNamed(node: AnyNode, name: string): boolean {
  return node.type === 'Identifier' && node.name === name
}
