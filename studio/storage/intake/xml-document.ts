/*
 * Reads XML text into a tree of elements in one pass, forgiving broken markup but throwing once a
 * limit on size, count or depth is passed. The helpers inside `parseXmlDocument` share the cursor
 * `at` into `text`: each reads from there and moves it on. An entity that stands for markup swaps
 * `text` for its value and puts the old place on the stack `around`, to which the main loop
 * returns when the value is used up.
 */
import { throwReaderError } from '@/assets/bounded-reading'

/** Elements of the document's own namespace go by their bare name. */
export interface XmlElement {
  name: string
  attributes: ReadonlyMap<string, string>
  children: XmlElement[]
  /** Of the element itself, without its children. */
  text: string
  parent: XmlElement | null
}

const MAX_LENGTH = 16 * 1024 * 1024
const USUAL_LIMITS = { elements: 50_000, depth: 200 }
/**
 * An average over the whole document: a single element may have more, as long as the total lasts.
 */
const ATTRIBUTES_AN_ELEMENT = 4

/**
 * Sticky like `SPACE`, so `match` finds it right at the cursor or not at all, instead of searching
 * ahead.
 */
const NAME = /[^\s"'<>/=]+/y
const SPACE = /\s*/y

const ENTITIES = Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" })
const ENTITY = /&(#x[0-9a-f]{1,6}|#\d{1,7}|[a-z_][\w.-]{0,63});/gi
const ENTITY_DECLARATION = /<!ENTITY\s+([a-z_][\w.-]{0,63})\s+(?:"([^"]*)"|'([^']*)')/gi
/** Characters that a document's own entities may stand for, in all places together. */
const MAX_ENTITY_TEXT = 1024 * 1024

/**
 * The root element; null where there is none. Nothing is fetched, and entities that the document defines itself add
 * no more than so much text, as a few of them could make a small file grow without end.
 */
export function parseXmlDocument(
  document: string,
  ownPrefix: string,
  limits: { elements: number; depth: number } = USUAL_LIMITS,
): XmlElement | null {
  if (document.length > MAX_LENGTH) throwReaderError('too_large', 'This file is too large to read.')
  let root: XmlElement | null = null
  // The innermost element not closed yet; `depth` counts it and its ancestors, so both must change
  // together.
  let open: XmlElement | null = null
  let depth = 0
  let elements = 0
  let attributesLeft = limits.elements * ATTRIBUTES_AN_ELEMENT
  let text = document
  let at = 0
  // A fresh copy for each call, so that entities declared by one document don't reach the next.
  const entities = new Map(ENTITIES)
  /** Entities that stand for elements, which are read in their place. */
  const markup = new Map<string, string>()
  /** What goes on behind the entities that are being read. */
  const around: { text: string; at: number }[] = []
  let entityTextLeft = MAX_ENTITY_TEXT

  const match = (pattern: RegExp) => {
    pattern.lastIndex = at
    const found = pattern.exec(text)?.[0] ?? ''
    at += found.length
    return found
  }
  // Returns where `end` begins and leaves the cursor behind it. Where it is missing, both are the
  // end of the text, so an unclosed comment or quote swallows the rest.
  const skipPast = (end: string) => {
    const found = text.indexOf(end, at)
    at = found < 0 ? text.length : found + end.length
    return found < 0 ? text.length : found
  }
  const readAttributes = () => {
    const attributes = new Map<string, string>()
    while (at < text.length) {
      match(SPACE)
      const name = match(NAME)
      if (!name) break
      match(SPACE)
      // A name without a value is dropped and reading goes on; a value without quotes ends the
      // list below.
      if (text[at] !== '=') continue
      at++
      match(SPACE)
      const quote = text[at]
      if (quote !== '"' && quote !== "'") break
      at++
      const start = at
      const value = text.slice(start, skipPast(quote))
      if (attributesLeft-- <= 0) throwReaderError('too_many', 'This file has too many attributes to read.')
      attributes.set(name, decodeEntities(value))
    }
    return attributes
  }

  while (at < text.length || leaveEntity()) {
    const tag = text.indexOf('<', at)
    const words = text.slice(at, tag < 0 ? text.length : tag)
    // Has to come before the words are added and the cursor moves, since it takes the words up to
    // the reference itself and counts its position from `at`.
    if (enterEntity(words)) continue
    if (open && words.trim()) open.text += decodeEntities(words)
    at += words.length
    if (tag < 0) continue
    if (text.startsWith('<!--', at)) skipPast('-->')
    else if (text.startsWith('<![CDATA[', at)) {
      const start = at + 9
      const end = skipPast(']]>')
      if (open) open.text += text.slice(start, end)
    } else if (text.startsWith('<?', at)) skipPast('?>')
    else if (text.startsWith('<!', at)) skipDeclaration()
    else if (text.startsWith('</', at)) {
      at += 2
      const name = bareName(match(NAME), ownPrefix)
      skipPast('>')
      let closing = open
      // Looks for the nearest open element of that name. In `<g><path></g>` the end tag closes
      // both `path` and `g`; one that matches nothing is ignored.
      while (closing && closing.name !== name) closing = closing.parent
      while (closing && open) {
        const left: XmlElement = open
        open = left.parent
        depth--
        if (left === closing) break
      }
    } else {
      at++
      const name = bareName(match(NAME), ownPrefix)
      const attributes = readAttributes()
      const isEmpty = text[at] === '/'
      // Quoted values have been read by now, so a ">" inside one doesn't end the tag.
      skipPast('>')
      // Once the root is closed, further elements are dropped.
      if (!name || (root && !open)) continue
      if (++elements > limits.elements)
        throwReaderError('too_many', 'This file has too many elements to read.')
      const element: XmlElement = { name, attributes, children: [], text: '', parent: open }
      open?.children.push(element)
      root ??= element
      if (isEmpty) continue
      if (++depth > limits.depth)
        throwReaderError('too_many', 'The elements of this file are nested too deeply.')
      open = element
    }
  }
  return root

  function enterEntity(words: string): boolean {
    if (markup.size === 0) return false
    for (const { 0: reference, 1: name = '', index } of words.matchAll(ENTITY)) {
      const value = markup.get(name)
      if (value === undefined) continue
      entityTextLeft -= value.length
      // The reference then stays in the text as written. An entity that names itself ends here at
      // the latest, as each round uses up some of the budget.
      if (entityTextLeft < 0) return false
      if (open) open.text += decodeEntities(words.slice(0, index))
      around.push({ text, at: at + index + reference.length })
      text = value
      at = 0
      return true
    }
    return false
  }

  function leaveEntity(): boolean {
    const next = around.pop()
    if (!next) return false
    text = next.text
    at = next.at
    return true
  }

  /** A document type may hold declarations of its own in brackets. */
  function skipDeclaration(): void {
    const start = at
    const end = skipPast('>')
    if (!text.slice(start, end).includes('[')) return
    // The first ">" may belong to a declaration inside the brackets, so reading starts over and
    // goes to the "]" before it looks for the closing ">".
    at = start
    for (const [, name = '', quoted = '', value = quoted] of text
      .slice(start, skipPast(']'))
      .matchAll(ENTITY_DECLARATION)) {
      // The first declaration of a name wins, and the five built-in ones can't be replaced.
      if (entities.has(name) || markup.has(name)) continue
      if (value.includes('<')) markup.set(name, value)
      else entities.set(name, decodeEntities(value))
    }
    skipPast('>')
  }

  function decodeEntities(encoded: string): string {
    if (!encoded.includes('&')) return encoded
    // Replaced text isn't decoded again, which is why values are decoded when they are declared.
    // Unknown names, and those beyond the budget, stay as written.
    return encoded.replace(ENTITY, (whole, name: string) => {
      if (name.startsWith('#')) return characterOf(name.slice(1))
      const value = entities.get(name)
      entityTextLeft -= value?.length ?? 0
      return value === undefined || entityTextLeft < 0 ? whole : value
    })
  }
}

/**
 * With the prefix "svg", `svg:path` becomes `path`, while other prefixes stay. Attribute names
 * don't pass through here, so `xlink:href` is kept whole.
 */
function bareName(name: string, ownPrefix: string): string {
  return name.startsWith(`${ownPrefix}:`) ? name.slice(ownPrefix.length + 1) : name
}

/** Of its number, which is hexadecimal behind an "x"; nothing where there is no such character. */
export function characterOf(digits: string): string {
  // "x41" and "65" both give "A". The range is checked below because `String.fromCodePoint` throws
  // above 0x10ffff.
  const code = /^x/i.test(digits) ? Number.parseInt(digits.slice(1), 16) : Number(digits)
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : ''
}
