import { throwReaderError } from '@/assets/bounded-reading'
import { newReason } from '@/base/text-error'
import { referenceOf } from './svg-paint'
import { parseXmlDocument, type XmlElement } from './xml-document'

/** Browsers draw them in about two seconds, and nothing else on the page moves meanwhile. */
const MAX_REPEATED = 30_000
/** What browsers read. */
const LIMITS = { elements: 500_000, depth: 512 }
/** Of elements that draw each other. */
const LONGEST_CHAIN = 2000

const MAY_REPEAT = /<(?:\w+:)?use[\s/>]|url\(/i
const NAMED = /url\(\s*["']?#([^"')]+)/g
const DRAWN_AGAIN = new Set(['mask', 'clipPath'])

/**
 * Throws for a small file that a browser would draw for minutes: each `use` repeats all that it names, and so does whoever
 * names a mask or a clip path. Patterns and markers are drawn once.
 */
export function assertDrawable(svg: string): void {
  if (!MAY_REPEAT.test(svg)) return
  const root = parse(svg)
  if (!root) return
  const elementById = new Map<string, XmlElement>()
  const count = collect(root, elementById)
  if (countDrawn(root, elementById) - count <= MAX_REPEATED) return
  throwReaderError('too_many', newReason('errors.heavySvg'))
}

/** For files that the page draws itself, without an import. */
export async function assertDrawableFile(file: Blob): Promise<void> {
  if (file.type === 'image/svg+xml') assertDrawable(await file.text())
}

/** Null for files that are large themselves, and for those that no browser reads. */
function parse(svg: string): XmlElement | null {
  try {
    return parseXmlDocument(svg, 'svg', LIMITS)
  } catch {
    return null
  }
}

function collect(element: XmlElement, elementById: Map<string, XmlElement>): number {
  const id = element.attributes.get('id')
  if (id !== undefined && !elementById.has(id)) elementById.set(id, element)
  return element.children.reduce((count, child) => count + collect(child, elementById), 1)
}

function countDrawn(root: XmlElement, elementById: ReadonlyMap<string, XmlElement>): number {
  const known = new Map<XmlElement, number>()
  const count = (element: XmlElement, chain: number): number => {
    const before = known.get(element)
    if (before !== undefined) return before
    if (chain > LONGEST_CHAIN) return Number.POSITIVE_INFINITY
    known.set(element, 0) // what draws itself is left out
    const drawn = [...element.children, ...drawnBy(element, elementById)]
    const sum = drawn.reduce((total, each) => total + count(each, chain + 1), 1)
    known.set(element, sum)
    return sum
  }
  return count(root, 0)
}

function drawnBy(element: XmlElement, elementById: ReadonlyMap<string, XmlElement>): XmlElement[] {
  const named = Array.from(element.attributes.values(), (value) =>
    Array.from(value.matchAll(NAMED), ([, id = '']) => elementById.get(id)),
  )
  const masks = named.flat().filter((other) => other && DRAWN_AGAIN.has(other.name))
  return [element.name === 'use' && referenceOf(element, elementById), ...masks].filter((other) => !!other)
}
