import { type CssSelector, matchesSelector, parseSelector } from './css-selectors'
import { endOfAtRule, splitOutsideBrackets, withoutComments } from './css-text'
import { readSvgColor } from './svg-color'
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

const MAX_RULES = 2000
/** Of those that an element hands on to its children. */
const MAX_VARIABLES = 100
/** Variables may stand for each other. */
const LONGEST_CHAIN = 16
const LONGEST_VALUE = 10_000
const VARIABLE = /var\(\s*(--[\w-]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/

const INHERITED = [
  ...['color', 'fill', 'fill-opacity', 'fill-rule', 'clip-rule', 'visibility', 'font-size'],
  ...['stroke', 'stroke-opacity', 'stroke-width', 'stroke-linecap', 'stroke-linejoin', 'stroke-miterlimit'],
  ...['stroke-dasharray', 'stroke-dashoffset', 'paint-order'],
]

const PRESENTATION_ATTRIBUTES = [
  ...INHERITED,
  ...['opacity', 'display', 'overflow', 'clip-path', 'mask', 'mask-type', 'filter'],
  ...['stop-color', 'stop-opacity', 'marker-start', 'marker-mid', 'marker-end'],
  ...['vector-effect', 'transform', 'transform-origin', 'transform-box'],
]

const COLORED = new Set(['fill', 'stroke', 'color', 'stop-color', 'background', 'background-color'])
/** What is no colour, or not known before the variables are. */
const NO_COLOR = /^(none|inherit|initial|unset|currentcolor|context-fill|context-stroke|url\(.*|.*var\(.*)$/is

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
    for (const part of splitOutsideBrackets(css.slice(at, open), ',')) {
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
    .filter(({ selector }) => matchesSelector(element, selector))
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
    const known = resolveVariables(name, value, style)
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

/** What leads nowhere, or to no colour where one belongs, leaves the property as if nobody had set it. */
function resolveVariables(name: string, declared: string, style: SvgStyle): string {
  let value = declared
  for (let step = 0; step < LONGEST_CHAIN && value.includes('var('); step++) {
    value = value.replace(
      VARIABLE,
      (_, known: string, fallback?: string) => style[known] ?? fallback ?? 'var()',
    )
    if (value.length > LONGEST_VALUE) return 'unset'
  }
  if (value === declared) return value
  return value.includes('var(') || !isReadable(name, value.trim()) ? 'unset' : value.trim()
}

/** As in browsers, a colour that can't be read leaves in force what was said before it. */
function isReadable(name: string, value: string): boolean {
  return !COLORED.has(name) || NO_COLOR.test(value) || readSvgColor(value) !== null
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
