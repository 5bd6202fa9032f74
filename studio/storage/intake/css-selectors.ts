/*
 * Reads CSS selectors and matches them against the elements of an XML tree. A selector becomes a
 * list of steps, from the element itself outwards, each with tests that must all pass, and a
 * summed specificity. Matching starts at the element and climbs through its parents. Tests for the
 * first or last of a type share a cache of children by name, filled once for each parent, so the
 * children must not change once matching has begun.
 */
import { lookUp } from '@/base/known-entries'
import { splitOutsideBrackets } from './css-text'
import type { XmlElement } from './xml-document'

export interface CssSelector {
  specificity: number
  /** From the element itself outwards. */
  steps: readonly SelectorStep[]
}

type ElementTest = (element: XmlElement) => boolean

interface SelectorStep {
  tests: readonly ElementTest[]
  /** How the step before it, which is further in, hangs on this one. */
  isDirectParent: boolean
}

/** One part of a step, as `.a` or `:first-child`. */
interface Mark {
  specificity: number
  test: ElementTest
}

const MAX_STEPS = 8
const LONGEST_SELECTOR = 1000
/**
 * Weights that are summed over all steps: `#a .b c` comes to 10,000 + 100 + 1 = 10,101.
 */
const SPECIFICITY = { id: 10_000, mark: 100, name: 1 }

/**
 * Brackets are taken whole, so that a space or `>` inside them doesn't end a step. Round ones may
 * hold one more level.
 */
const BRACKETS = String.raw`\[[^\]]*\]|\((?:[^()]|\([^()]*\))*\)`
const PART = new RegExp(String.raw`>|(?:${BRACKETS}|[^\s>])+`, 'g')
const MARK = String.raw`[.#][\w-]+|:[\w-]+(?:\((?:[^()]|\([^()]*\))*\))?|\[[^\]]*\]`
const MARKS = new RegExp(MARK, 'g')
/**
 * Must fit the whole step. In `a + b` the `+` is a part of its own that doesn't fit, so the
 * selector is refused instead of being read as something else.
 */
const STEP = new RegExp(String.raw`^([a-zA-Z][\w-]*|\*)?((?:${MARK})*)$`)

const ATTRIBUTE_TESTS: Readonly<Record<string, (own: string, value: string) => boolean>> = {
  '=': (own, value) => own === value,
  '~=': (own, value) => own.split(/\s+/).includes(value),
  '|=': (own, value) => own === value || own.startsWith(`${value}-`),
  '^=': (own, value) => value !== '' && own.startsWith(value),
  '$=': (own, value) => value !== '' && own.endsWith(value),
  '*=': (own, value) => value !== '' && own.includes(value),
}

/** What a selector may ask of the place among the others. */
const PLACES: Readonly<Record<string, ElementTest>> = {
  ':root': ({ parent }) => !parent,
  ':first-child': (element) => element.parent?.children[0] === element,
  ':last-child': (element) => element.parent?.children.at(-1) === element,
  ':first-of-type': (element) => alikeBeside(element)[0] === element,
  ':last-of-type': (element) => alikeBeside(element).at(-1) === element,
}

/** Null for one that this reader can't match. */
export function parseSelector(text: string): CssSelector | null {
  // Comes before the patterns run, which bounds their work.
  if (text.length > LONGEST_SELECTOR) return null
  const steps: SelectorStep[] = []
  let specificity = 0
  let isDirectParent = false
  // Read backwards, `a > b c` gives c, b, `>`, a. The `>` is met just before the outer step it
  // belongs to, so a is marked as the direct parent of b.
  for (const part of (text.match(PART) ?? []).reverse()) {
    if (part === '>') {
      isDirectParent = true
      continue
    }
    const marks = parseStep(part)
    if (!marks) return null
    steps.push({ tests: marks.map(({ test }) => test), isDirectParent })
    specificity += specificityOf(marks)
    // A `>` counts for one step only.
    isDirectParent = false
  }
  return steps.length > 0 && steps.length <= MAX_STEPS ? { specificity, steps } : null
}

export function matchesSelector(element: XmlElement, { steps }: CssSelector): boolean {
  return matchesSteps(element, steps)
}

function parseStep(text: string): Mark[] | null {
  const [whole, name, list = ''] = STEP.exec(text) ?? []
  // An empty text fits the pattern too, as both of its halves are optional, and is refused here.
  if (!whole) return null
  const marks = (list.match(MARKS) ?? []).map(parseMark)
  // `*` adds neither a test nor weight; alone it leaves an empty list, which every element passes.
  if (name && name !== '*') {
    marks.push({ specificity: SPECIFICITY.name, test: (element) => element.name === name })
  }
  return marks.every((mark) => mark !== null) ? marks : null
}

function parseMark(text: string): Mark | null {
  const wanted = text.slice(1)
  const specificity = SPECIFICITY.mark
  switch (text[0]) {
    case '#':
      return { specificity: SPECIFICITY.id, test: ({ attributes }) => attributes.get('id') === wanted }
    case '.': {
      const isOne = ATTRIBUTE_TESTS['~=']!
      return { specificity, test: ({ attributes }) => isOne(attributes.get('class') ?? '', wanted) }
    }
    case '[':
      return { specificity, test: parseAttributeTest(text) }
    default:
      if (text.endsWith(')')) return parseChoice(text)
      // A pseudo-class that isn't listed, such as `:hover`, gives null, and with it the whole
      // selector.
      return Object.hasOwn(PLACES, text) ? { specificity, test: PLACES[text]! } : null
  }
}

/** `:is()` and its like, of selectors for the element alone. */
function parseChoice(text: string): Mark | null {
  const [, kind, list = ''] = /^:(is|where|not)\((.*)\)$/s.exec(text) ?? []
  if (!kind) return null
  const all = splitOutsideBrackets(list, ',').map((option) => parseStep(option.trim()))
  // Inside `:is()` and `:where()` an unreadable option is dropped and the others still count.
  const options = all.filter((option) => option !== null)
  // As in browsers, only `:not()` fails with one of its parts.
  if (kind === 'not' && options.length < all.length) return null
  // The weightiest option decides, whichever one matches: `:is(.a, #b)` counts 10,000. The 0
  // covers a list with no option left.
  return {
    specificity: kind === 'where' ? 0 : Math.max(0, ...options.map(specificityOf)),
    // The comparison turns the result round for `:not()`. Without options, `:is()` matches
    // nothing.
    test: (element) => options.some((marks) => marks.every(({ test }) => test(element))) === (kind !== 'not'),
  }
}

function specificityOf(marks: readonly Mark[]): number {
  return marks.reduce((sum, { specificity }) => sum + specificity, 0)
}

function parseAttributeTest(mark: string): ElementTest {
  const [, name = '', operator, text = ''] = /^\[\s*([\w:-]+)\s*(?:([~|^$*]?=)(.*))?\]$/s.exec(mark) ?? []
  const value = text.replaceAll(/['"]/g, '').trim()
  return ({ attributes }) => {
    const own = attributes.get(name)
    // Without an operator it is enough that the attribute exists. The pattern above lets through
    // just the operators that have an entry in the table, so the two must change together.
    return own !== undefined && (!operator || ATTRIBUTE_TESTS[operator]!(own, value))
  }
}

function matchesSteps(element: XmlElement, [step, ...outer]: readonly SelectorStep[]): boolean {
  if (!step || !matchesStep(element, step)) return false
  const next = outer[0]
  if (!next) return true
  // Only the nearest match is tried, so that no selector makes its search explode.
  let around = element.parent
  // Under a direct parent the loop doesn't climb at all; the parent is then tested by the
  // recursive call, and fails there if it doesn't fit.
  while (around && !next.isDirectParent && !matchesStep(around, next)) around = around.parent
  return around !== null && matchesSteps(around, outer)
}

function matchesStep(element: XmlElement, { tests }: SelectorStep): boolean {
  return tests.every((test) => test(element))
}

/** Of each parent, sorted once by their names. */
const childrenByName = new WeakMap<XmlElement, Map<string, XmlElement[]>>()

function alikeBeside({ name, parent }: XmlElement): readonly XmlElement[] {
  // A root has no neighbours to compare, so it is neither the first nor the last of its type.
  if (!parent) return []
  let byName = childrenByName.get(parent)
  if (!byName) {
    // Every name gets its empty list first, so that the pushes below find one. Asking for each of
    // many siblings then costs one pass over them, not one for each.
    byName = new Map(parent.children.map((child) => [child.name, []]))
    for (const child of parent.children) lookUp(byName, child.name).push(child)
    childrenByName.set(parent, byName)
  }
  return lookUp(byName, name)
}
