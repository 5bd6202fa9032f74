import type { XmlElement } from './xml-document'

export type SvgStyle = Readonly<Record<string, string | undefined>>

export interface CssRule {
  selector: CssSelector
  declarations: SvgStyle
  /** Place among all rules of the document. */
  order: number
}

interface CssSelector {
  specificity: number
  /** From the element itself outwards. */
  steps: readonly SelectorStep[]
}

interface SelectorStep {
  name?: string
  id?: string
  classes: readonly string[]
  /** How the step before it, which is further in, hangs on this one. */
  isDirectParent: boolean
}

const MAX_RULES = 2000
const MAX_STEPS = 8

const INHERITED = [
  ...['color', 'fill', 'fill-opacity', 'fill-rule', 'clip-rule', 'visibility', 'font-size'],
  ...['stroke', 'stroke-opacity', 'stroke-width', 'stroke-linecap', 'stroke-linejoin', 'stroke-miterlimit'],
  ...['stroke-dasharray', 'stroke-dashoffset'],
]

const PRESENTATION_ATTRIBUTES = [
  ...INHERITED,
  ...['opacity', 'display', 'overflow', 'clip-path', 'mask', 'mask-type', 'filter', 'mix-blend-mode'],
  ...['isolation', 'stop-color', 'stop-opacity', 'marker-start', 'marker-mid', 'marker-end'],
  ...['vector-effect', 'transform'],
]

/** Each selector of a rule becomes one of its own; rules that this reader can't match are left out. */
export function parseCssRules(text: string, firstOrder: number): CssRule[] {
  const css = withoutComments(text)
  const rules: CssRule[] = []
  let at = 0
  while (at < css.length && rules.length < MAX_RULES) {
    while (/\s/.test(css[at] ?? '')) at++
    if (css[at] === '@') {
      at = endOfAtRule(css, at)
      continue
    }
    const open = css.indexOf('{', at)
    const close = css.indexOf('}', open)
    if (open < 0 || close < 0) break
    const declarations = parseDeclarations(css.slice(open + 1, close))
    for (const part of css.slice(at, open).split(',')) {
      const selector = parseSelector(part)
      if (selector) rules.push({ selector, declarations, order: firstOrder + rules.length })
    }
    at = close + 1
  }
  return rules
}

/** What attributes, style blocks and the `style` attribute say of the element, the last one winning. */
function computeDeclaredStyle(element: XmlElement, rules: readonly CssRule[]): SvgStyle {
  const style: Record<string, string | undefined> = {}
  for (const name of PRESENTATION_ATTRIBUTES) {
    const value = element.attributes.get(name)?.trim()
    if (value) style[name] = value
  }
  const matching = rules
    .filter(({ selector }) => matchesSteps(element, selector.steps))
    .sort((a, b) => a.selector.specificity - b.selector.specificity || a.order - b.order)
  for (const { declarations } of matching) Object.assign(style, declarations)
  return Object.assign(style, parseDeclarations(element.attributes.get('style') ?? ''))
}

/** With what the element takes over from its parent. */
export function computeStyle(element: XmlElement, rules: readonly CssRule[], parent: SvgStyle): SvgStyle {
  const declared = computeDeclaredStyle(element, rules)
  const style: Record<string, string | undefined> = {}
  for (const name of INHERITED) style[name] = parent[name]
  for (const [name, value] of Object.entries(declared)) {
    style[name] = value === 'inherit' ? parent[name] : value
  }
  return style
}

function parseDeclarations(text: string): SvgStyle {
  const declarations: Record<string, string> = {}
  for (const declaration of splitOutsideBrackets(text, ';')) {
    const colon = declaration.indexOf(':')
    const name = declaration.slice(0, colon).trim().toLowerCase()
    const value = declaration
      .slice(colon + 1)
      .replace('!important', '')
      .trim()
    if (colon > 0 && value && /^[a-z-]+$/.test(name)) declarations[name] = value
  }
  return declarations
}

/** Addresses may hold the sign themselves. */
function splitOutsideBrackets(text: string, sign: string): string[] {
  const parts: string[] = []
  let start = 0
  let depth = 0
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '(') depth++
    else if (text[at] === ')') depth--
    else if (text[at] === sign && depth <= 0) {
      parts.push(text.slice(start, at))
      start = at + 1
    }
  }
  return [...parts, text.slice(start)]
}

function parseSelector(text: string): CssSelector | null {
  const parts = text.replaceAll('>', ' > ').trim().split(/\s+/)
  const steps: SelectorStep[] = []
  let specificity = 0
  let isDirectParent = false
  for (const part of parts.reverse()) {
    if (part === '>') {
      isDirectParent = true
      continue
    }
    const [, name, marks] = /^([a-zA-Z][\w-]*|\*)?((?:[.#][\w-]+)*)$/.exec(part) ?? []
    if (name === undefined && !marks) return null
    const named = marks?.match(/[.#][\w-]+/g) ?? []
    const classes = named.filter((mark) => mark[0] === '.').map((mark) => mark.slice(1))
    const id = named.find((mark) => mark[0] === '#')?.slice(1)
    const isAnyName = name === undefined || name === '*'
    steps.push({ ...(!isAnyName && { name }), ...(id && { id }), classes, isDirectParent })
    specificity += (id ? 10_000 : 0) + classes.length * 100 + (isAnyName ? 0 : 1)
    isDirectParent = false
  }
  return steps.length > 0 && steps.length <= MAX_STEPS ? { specificity, steps } : null
}

function matchesSteps(element: XmlElement, [step, ...outer]: readonly SelectorStep[]): boolean {
  if (!step || !matchesStep(element, step)) return false
  const next = outer[0]
  if (!next) return true
  // Only the nearest match is tried, so that no selector makes its search explode.
  let around = element.parent
  while (around && !next.isDirectParent && !matchesStep(around, next)) around = around.parent
  return around !== null && matchesSteps(around, outer)
}

function matchesStep({ name, attributes }: XmlElement, step: SelectorStep): boolean {
  if (step.name && step.name !== name) return false
  if (step.id && step.id !== attributes.get('id')) return false
  if (step.classes.length === 0) return true
  const own = attributes.get('class')?.split(/\s+/) ?? []
  return step.classes.every((wanted) => own.includes(wanted))
}

function withoutComments(text: string): string {
  let css = ''
  let at = 0
  while (at < text.length) {
    const start = text.indexOf('/*', at)
    if (start < 0) return css + text.slice(at)
    css += text.slice(at, start)
    const end = text.indexOf('*/', start + 2)
    if (end < 0) return css
    at = end + 2
  }
  return css
}

function endOfAtRule(css: string, start: number): number {
  let depth = 0
  for (let at = start; at < css.length; at++) {
    if (css[at] === ';' && depth === 0) return at + 1
    if (css[at] === '{') depth++
    if (css[at] === '}' && --depth <= 0) return at + 1
  }
  return css.length
}
