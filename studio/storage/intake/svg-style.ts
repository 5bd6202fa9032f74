import { parseCssColor } from '@/base/css-color'
import { lengthsIn, USUAL_TEXT_SIZE } from './svg-geometry'
import type { XmlElement } from './xml-document'

export type SvgStyle = Readonly<Record<string, string | undefined>>

interface Declarations {
  declarations: SvgStyle
  /** Those that win over all others. */
  important: SvgStyle
}

export interface CssRule extends Declarations {
  selector: CssSelector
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
  attributes: readonly AttributeTest[]
  /** How the step before it, which is further in, hangs on this one. */
  isDirectParent: boolean
  places: readonly string[]
}

interface AttributeTest {
  name: string
  /** Any value will do where there is none. */
  operator?: string
  value: string
}

const MAX_RULES = 2000
const MAX_STEPS = 8
const LONGEST_SELECTOR = 1000
/** Of those that an element hands on to its children. */
const MAX_VARIABLES = 100
/** Variables may stand for each other. */
const LONGEST_CHAIN = 16

const INHERITED = [
  ...['color', 'fill', 'fill-opacity', 'fill-rule', 'clip-rule', 'visibility', 'font-size'],
  ...['stroke', 'stroke-opacity', 'stroke-width', 'stroke-linecap', 'stroke-linejoin', 'stroke-miterlimit'],
  ...['stroke-dasharray', 'stroke-dashoffset', 'paint-order'],
]

const PRESENTATION_ATTRIBUTES = [
  ...INHERITED,
  ...['opacity', 'display', 'overflow', 'clip-path', 'mask', 'mask-type', 'filter', 'mix-blend-mode'],
  ...['isolation', 'stop-color', 'stop-opacity', 'marker-start', 'marker-mid', 'marker-end'],
  ...['vector-effect', 'transform', 'transform-origin', 'transform-box'],
]

const COLORED = new Set(['fill', 'stroke', 'color', 'stop-color', 'background', 'background-color'])
const NO_COLOR = /^(none|inherit|initial|unset|currentcolor|context-fill|context-stroke|url\(.*|var\(.*)$/is

const ATTRIBUTE_TESTS: Readonly<Record<string, (own: string, value: string) => boolean>> = {
  '=': (own, value) => own === value,
  '~=': (own, value) => own.split(/\s+/).includes(value),
  '|=': (own, value) => own === value || own.startsWith(`${value}-`),
  '^=': (own, value) => value !== '' && own.startsWith(value),
  '$=': (own, value) => value !== '' && own.endsWith(value),
  '*=': (own, value) => value !== '' && own.includes(value),
}

/** What a selector may ask of the place among the others. */
const PLACES: Readonly<Record<string, (element: XmlElement) => boolean>> = {
  ':root': ({ parent }) => !parent,
  ':first-child': (element) => element.parent?.children[0] === element,
  ':last-child': (element) => element.parent?.children.at(-1) === element,
  ':first-of-type': (element) => alikeBeside(element)[0] === element,
  ':last-of-type': (element) => alikeBeside(element).at(-1) === element,
}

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
    const declared = parseDeclarations(css.slice(open + 1, close))
    for (const part of css.slice(at, open).split(',')) {
      const selector = parseSelector(part)
      if (selector) rules.push({ selector, ...declared, order: firstOrder + rules.length })
    }
    at = close + 1
  }
  return rules
}

/** An element has one document, and so the same rules whenever something refers to it. */
const declaredStyles = new WeakMap<XmlElement, [name: string, value: string][]>()

/** What attributes, style blocks and the `style` attribute say of the element, the last one winning. */
function computeDeclaredStyle(element: XmlElement, rules: readonly CssRule[]): [string, string][] {
  const known = declaredStyles.get(element)
  if (known) return known
  const style: Record<string, string> = {}
  for (const name of PRESENTATION_ATTRIBUTES) {
    const value = element.attributes.get(name)?.trim()
    if (value && isReadable(name, value)) style[name] = value
  }
  const matching: Declarations[] = rules
    .filter(({ selector }) => matchesSteps(element, selector.steps))
    .sort((a, b) => a.selector.specificity - b.selector.specificity || a.order - b.order)
  matching.push(parseDeclarations(withoutComments(element.attributes.get('style') ?? '')))
  for (const { declarations } of matching) Object.assign(style, declarations)
  for (const { important } of matching) Object.assign(style, important)
  const declared = Object.entries(style)
  declaredStyles.set(element, declared)
  return declared
}

/** With what the element takes over from its parent; the size of its text is in px. */
export function computeStyle(element: XmlElement, rules: readonly CssRule[], parent: SvgStyle): SvgStyle {
  const declared = computeDeclaredStyle(element, rules)
  const style: Record<string, string | undefined> = {}
  for (const name of INHERITED) style[name] = parent[name]
  for (const name of Object.keys(parent).filter(isVariable).slice(0, MAX_VARIABLES))
    style[name] = parent[name]
  for (const [name, value] of declared) if (isVariable(name)) style[name] = value
  for (const [name, value] of declared) {
    if (isVariable(name)) continue
    const known = resolveVariable(value, style)
    const isInherited = known === 'inherit' || (known === 'unset' && INHERITED.includes(name))
    if (isInherited) style[name] = parent[name]
    else style[name] = known === 'unset' || known === 'initial' ? undefined : known
  }
  const around = Number(parent['font-size'] ?? USUAL_TEXT_SIZE)
  const lengths = lengthsIn({ width: around, height: around }, { em: around })
  style['font-size'] = String(lengths(style['font-size'], 'x', around))
  return style
}

function isVariable(name: string): boolean {
  return name.startsWith('--')
}

/** One that leads nowhere leaves the property as if nobody had set it. */
function resolveVariable(declared: string, style: SvgStyle): string {
  let value: string | undefined = declared
  for (let step = 0; step < LONGEST_CHAIN && value?.startsWith('var('); step++) {
    const [, name = '', fallback]: (string | undefined)[] =
      /^var\(\s*(--[\w-]+)\s*(?:,(.*))?\)$/s.exec(value) ?? []
    value = style[name] ?? fallback?.trim()
  }
  return value === undefined || value.startsWith('var(') ? 'unset' : value
}

/** As in browsers, a colour that can't be read leaves in force what was said before it. */
function isReadable(name: string, value: string): boolean {
  return !COLORED.has(name) || NO_COLOR.test(value) || parseCssColor(value) !== null
}

function parseDeclarations(text: string): Declarations {
  const declarations: Record<string, string> = {}
  const important: Record<string, string> = {}
  for (const declaration of splitOutsideBrackets(text, ';')) {
    const colon = declaration.indexOf(':')
    const written = declaration.slice(0, colon).trim()
    const name = isVariable(written) ? written : written.toLowerCase()
    const [value = '', mark] = declaration.slice(colon + 1).split('!')
    const said = value.trim()
    if (colon <= 0 || !said || !/^(--[\w-]+|[a-z-]+)$/.test(name) || !isReadable(name, said)) continue
    if (mark?.trim().toLowerCase() === 'important') important[name] = said
    else declarations[name] = said
  }
  return { declarations, important }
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
  if (text.length > LONGEST_SELECTOR) return null
  const parts = text.match(/>|(?:\[[^\]]*\]|[^\s>])+/g) ?? []
  const steps: SelectorStep[] = []
  let specificity = 0
  let isDirectParent = false
  for (const part of parts.reverse()) {
    if (part === '>') {
      isDirectParent = true
      continue
    }
    const [, name, marks] = /^([a-zA-Z][\w-]*|\*)?((?:[.#:][\w-]+|\[[^\]]*\])*)$/.exec(part) ?? []
    if (name === undefined && !marks) return null
    const named = marks?.match(/[.#:][\w-]+|\[[^\]]*\]/g) ?? []
    const places = named.filter((mark) => mark[0] === ':')
    if (!places.every((place) => Object.hasOwn(PLACES, place))) return null
    const classes = named.filter((mark) => mark[0] === '.').map((mark) => mark.slice(1))
    const id = named.find((mark) => mark[0] === '#')?.slice(1)
    const attributes = named.filter((mark) => mark[0] === '[').map(parseAttributeTest)
    const isAnyName = name === undefined || name === '*'
    steps.push({
      ...(!isAnyName && { name }),
      ...(id && { id }),
      classes,
      attributes,
      isDirectParent,
      places,
    })
    specificity +=
      (id ? 10_000 : 0) + (classes.length + attributes.length + places.length) * 100 + (isAnyName ? 0 : 1)
    isDirectParent = false
  }
  return steps.length > 0 && steps.length <= MAX_STEPS ? { specificity, steps } : null
}

function parseAttributeTest(mark: string): AttributeTest {
  const [, name = '', operator, value = ''] = /^\[\s*([\w:-]+)\s*(?:([~|^$*]?=)(.*))?\]$/s.exec(mark) ?? []
  return { name, ...(operator && { operator }), value: value.replaceAll(/['"]/g, '').trim() }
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

function matchesStep(element: XmlElement, step: SelectorStep): boolean {
  const { name, attributes } = element
  if (step.name && step.name !== name) return false
  if (step.id && step.id !== attributes.get('id')) return false
  if (!step.places.every((place) => PLACES[place]!(element))) return false
  const isAlike = step.attributes.every(({ name: wanted, operator, value }) => {
    const own = attributes.get(wanted)
    return own !== undefined && (!operator || ATTRIBUTE_TESTS[operator]!(own, value))
  })
  if (!isAlike || step.classes.length === 0) return isAlike
  const own = attributes.get('class')?.split(/\s+/) ?? []
  return step.classes.every((wanted) => own.includes(wanted))
}

/** Of each parent, sorted once by their names. */
const childrenByName = new WeakMap<XmlElement, Map<string, XmlElement[]>>()

function alikeBeside({ name, parent }: XmlElement): readonly XmlElement[] {
  if (!parent) return []
  let byName = childrenByName.get(parent)
  if (!byName) {
    byName = new Map(parent.children.map((child) => [child.name, []]))
    for (const child of parent.children) byName.get(child.name)!.push(child)
    childrenByName.set(parent, byName)
  }
  return byName.get(name)!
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
